#include "View/scene/BuildingRenderer.h"

#include <cmath>

#include "TrUtils/Geo.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Graphics/raster/PixelBlock.h"
#include "geo/camera/TrCamera.h"

namespace {

constexpr uint32_t kOutlineColor = 0x909090;
// Shares of a pixel.
constexpr int kShareBits = 6;
constexpr uint32_t kOpaque = 1 << kShareBits, kTranslucent = 32, kTranslucentTextured = 49;
constexpr double kShade = -50;  // what a wall's light adds to each channel of its colour
constexpr int kRoofLight = 20;  // a roof is so much lighter than textured walls
constexpr double kTexelsPerMetre = 10;
constexpr double kMostTexelsInPixel = 10;  // further away textures would only flicker
constexpr int32_t kLowestTexturedM = 6;
constexpr double kBandM = 1;  // at the foot and the top of a textured wall there are no windows

uint32_t Lightened(uint32_t color, int by) {
  uint32_t result = 0;
  for (const int shift : {0, 8, 16}) result |= std::clamp<int>((color >> shift & 0xFF) + by, 0, 0xFF) << shift;
  return result;
}

// On the screen, where y grows downwards.
bool IsClockwise(std::span<const PointD> ring) {
  double area = 0;
  for (size_t i = 1; i < ring.size(); ++i) area += (ring[i - 1].x - ring[i].x) * (ring[i - 1].y + ring[i].y);
  return area > 0;
}

EyePoint Step(const EyePoint& from, const EyePoint& to, double share) {
  return {(to.x - from.x) * share, (to.y - from.y) * share, (to.depth - from.depth) * share};
}

}  // namespace

void TrBuildingRenderer::Clear() {
  buildings_.clear();
  points_.clear();
  sizes_.clear();
}

void TrBuildingRenderer::AddBuilding(const Footprint& footprint) {
  if (footprint.sizes.empty() || footprint.sizes[0] < 3) return;
  Building& building = buildings_.emplace_back(
      Building{footprint, static_cast<uint32_t>(points_.size()), static_cast<uint32_t>(footprint.points.size()),
               static_cast<uint32_t>(sizes_.size()), static_cast<uint32_t>(footprint.sizes.size())});
  building.footprint.points = {};
  building.footprint.sizes = {};
  for (const ClipPoint point : footprint.points) points_.push_back({point.x * 0.125, point.y * 0.125});
  sizes_.insert(sizes_.end(), footprint.sizes.begin(), footprint.sizes.end());
}

void TrBuildingRenderer::Draw(MapOutputDevice& device, const TrCamera& camera, BuildingStyle style, bool isNight) {
  if (buildings_.empty()) return;
  if (style.isTextured) textures_.Load(device, isNight);
  graphics_ = &device.Graphics();
  camera_ = &camera;
  style_ = style;
  hasTextures_ = style.isTextured && !textures_.IsEmpty();
  share_ = !style.isTranslucent ? kOpaque : style.isTextured ? kTranslucentTextured : kTranslucent;
  metre_ = camera.ScaleLength(1);
  const double pitch = camera.GetState().pitchDeg * kRadPerDeg, eyeDistance = camera.Perspective().EyeDistance();
  eye_ = {1.0 * camera.GetScreenAnchor().x, camera.GetScreenAnchor().y + eyeDistance * std::sin(pitch)};
  eyeHeight_ = eyeDistance * std::cos(pitch);
  mask_.Reset(device.GetWidth(), device.GetHeight());

  order_.Begin(eye_);
  for (const Building& building : buildings_) order_.Add({&points_[building.firstPoint], sizes_[building.firstRing]});
  for (const uint32_t building : order_.Sort()) DrawBuilding(buildings_[building]);
}

// The building at hand

void TrBuildingRenderer::DrawBuilding(const Building& building) {
  footprint_ = &building.footprint;
  ground_ = std::span(points_).subspan(building.firstPoint, building.pointCount);
  rings_ = std::span(sizes_).subspan(building.firstRing, building.ringCount);
  height_ = std::max(footprint_->heightM, 0) * metre_;
  walls_.clear();
  if (!ProjectRoof()) return;
  if (height_ < eyeHeight_) DrawRoof();
  std::ranges::sort(walls_, {}, &Wall::distance);
  for (const Wall& wall : walls_) DrawWall(wall);
}

bool TrBuildingRenderer::Project(PointD flat, double height, Corner& corner) const {
  return camera_->Perspective().ProjectPointHeight(flat, height, corner.screen, &corner.depth);
}

// Also finds the walls. A hole that reaches behind the eye is left out; the outer ring takes the building with it.
bool TrBuildingRenderer::ProjectRoof() {
  tops_.resize(ground_.size());
  roof_.clear();
  roofSizes_.clear();
  uint32_t first = 0;
  for (const uint32_t size : rings_) {
    bool isSeen = true;
    for (uint32_t i = first; i < first + size; ++i) isSeen &= Project(ground_[i], height_, tops_[i]);
    if (!isSeen && first == 0) return false;
    if (isSeen) {
      for (uint32_t i = first; i < first + size; ++i) roof_.push_back(ToScanPoint(tops_[i].screen));
      roofSizes_.push_back(size);
      FindWalls(first, size, first != 0);
    }
    first += size;
  }
  double depth = 0;
  for (uint32_t i = 0; i < rings_[0]; ++i) depth += tops_[i].depth / rings_[0];
  const bool isNear = depth * kTexelsPerMetre <= camera_->Perspective().EyeDistance() * metre_ * kMostTexelsInPixel;
  isFlat_ = !style_.isTextured || !footprint_->mayHaveTextures || !isNear;
  return true;
}

void TrBuildingRenderer::FindWalls(uint32_t first, uint32_t count, bool isHole) {
  const double turn = IsClockwise(ground_.subspan(first, count)) ? -1 : 1;
  for (uint32_t i = first; i + 1 < first + count; ++i) {
    const PointD a = ground_[i], b = ground_[i + 1];
    const double facing = turn * ((a.y - eye_.y) * (a.x - b.x) + (a.x - eye_.x) * (b.y - a.y));
    if (isHole ? facing > 0 : facing < 0) continue;
    Wall wall;
    // The light depends on the wall's direction alone, which eighths of a pixel tell more exactly.
    const ScreenPoint way = ToScanPoint({(b.x - a.x) * 8, (b.y - a.y) * 8});
    double unused;
    if (!camera_->Perspective().WallFacing({0, 0}, way, unused, &wall.light)) continue;
    if (!Project(a, 0, wall.from) || !Project(b, 0, wall.to)) continue;
    wall.distance = static_cast<float>(DistanceSquared(Midpoint(a, b), eye_));
    wall.point = i;
    wall.light *= turn;
    walls_.push_back(wall);
  }
}

void TrBuildingRenderer::DrawRoof() {
  if (style_.isTranslucent && isFlat_) {
    std::span<const ScreenPoint> rest = roof_;
    for (const uint32_t size : roofSizes_) {
      Outline(rest.first(size));
      rest = rest.subspan(size);
    }
  }
  const bool followsWalls = hasTextures_ && !style_.isTranslucent;
  Fill(roof_, roofSizes_, followsWalls ? Lightened(PixelToColor(textures_.KeyPixel()), kRoofLight) : footprint_->color);
}

void TrBuildingRenderer::DrawWall(const Wall& wall) {
  const std::array<ScreenPoint, 4> corners = {ToScanPoint(wall.from.screen), ToScanPoint(wall.to.screen),
                                              ToScanPoint(tops_[wall.point + 1].screen),
                                              ToScanPoint(tops_[wall.point].screen)};
  if (DrawTexturedWall(wall, corners)) return;
  if (style_.isTranslucent) Outline(corners);
  const uint32_t color = hasTextures_ ? PixelToColor(textures_.KeyPixel()) : footprint_->color;
  const bool isShaded = !hasTextures_ || !style_.isTranslucent;
  Fill(corners, {}, isShaded ? Lightened(color, static_cast<int>(wall.light * kShade)) : color);
}

// False, and nothing is drawn, for a wall that has to stay plain.
bool TrBuildingRenderer::DrawTexturedWall(const Wall& wall, const std::array<ScreenPoint, 4>& corners) {
  const PointD a = ground_[wall.point], b = ground_[wall.point + 1];
  const bool isCut = a.y == b.y && a.y >= footprint_->cutRow;  // no wall stands there
  if (!hasTextures_ || isFlat_ || footprint_->heightM < kLowestTexturedM || isCut) return false;

  const double foot = kBandM * metre_, top = height_ - foot;
  std::array<Corner, 4> front;
  if (!Project(a, foot, front[0]) || !Project(b, foot, front[1]) || !Project(b, top, front[2]) ||
      !Project(a, top, front[3])) {
    return false;
  }
  std::array<ScreenPoint, 4> band;
  std::ranges::transform(front, band.begin(), [](const Corner& corner) { return ToScanPoint(corner.screen); });
  const uint32_t bare = PixelToColor(textures_.KeyPixel());
  Fill(std::array{band[3], band[2], corners[2], corners[3]}, {}, bare);
  Fill(std::array{corners[0], corners[1], band[1], band[0]}, {}, bare);
  // Tiles are counted from an end that wasn't cut off, so that they stay where they are while the map moves.
  const bool isTurned = a.y >= footprint_->cutRow;
  FillTextured(band, TilesOf(wall, front[isTurned ? 2 : 3], front[isTurned ? 3 : 2], top));
  return true;
}

// The tiles begin at the upper corner, which lies at the height of the top.
WallTiles TrBuildingRenderer::TilesOf(const Wall& wall, const Corner& upper, const Corner& upperEnd, double top) const {
  const ScreenPoint anchor = camera_->GetScreenAnchor();
  const double eyeDistance = camera_->Perspective().EyeDistance();
  const auto seen = [&](const Corner& corner) {
    const double zoom = corner.depth / eyeDistance;
    return EyePoint{(corner.screen.x - anchor.x) * zoom, (corner.screen.y - anchor.y) * zoom, corner.depth};
  };
  const double texel = metre_ / kTexelsPerMetre, tileHeight = texel * textures_.Height();
  const double length = std::sqrt(DistanceSquared(ground_[wall.point], ground_[wall.point + 1]));
  WallTiles tiles = {.origin = seen(upper), .along = {}, .down = {}};
  tiles.columns = length / (texel * textures_.Width());
  tiles.rows = top / tileHeight;
  tiles.along = Step(tiles.origin, seen(upperEnd), 1 / tiles.columns);
  tiles.down = Step(seen(tops_[wall.point]), seen(wall.from), tileHeight / height_);
  tiles.pattern = footprint_->key;
  tiles.tint = footprint_->wallColor == kNoColor ? textures_.KeyPixel() : ColorToPixel(footprint_->wallColor);
  return tiles;
}

// Through the mask

// Runs are mixed in whole blocks. Behind a run's end the share is 0, which leaves a pixel as it is.
void TrBuildingRenderer::Fill(std::span<const ScreenPoint> points, std::span<const uint32_t> sizes, uint32_t color) {
  const BlockMixer mixer(ColorToPixel(color));
  const Lanes shares = Lanes{} + static_cast<uint16_t>(share_);
  scanner_.Scan(points, sizes, graphics_->GetClip(), [&](int y, int first, int end) {
    uint16_t* const row = graphics_->GetRow(y);
    mask_.Take(y, first, end, [&](int x, int to) {
      for (; x < to; x += kBlock) mixer.Mix(row + x, FirstLanes(shares, to - x));
    });
  });
}

void TrBuildingRenderer::FillTextured(std::span<const ScreenPoint> points, const WallTiles& tiles) {
  const WallTextures::Sampler sampler(textures_, tiles, camera_->GetScreenAnchor(),
                                      camera_->Perspective().EyeDistance());
  const Lanes shares = Lanes{} + static_cast<uint16_t>(share_);
  scanner_.Scan(points, {}, graphics_->GetClip(), [&](int y, int first, int end) {
    uint16_t* const row = graphics_->GetRow(y);
    mask_.Take(y, first, end, [&](int x, int to) {
      std::array<uint16_t, CoverageMask::kLongestStretch + kBlock> texels;
      sampler.Sample(x, y, to - x, texels.data());
      for (const uint16_t* next = texels.data(); x < to; x += kBlock, next += kBlock)
        BlendBlock<kShareBits>(row + x, LoadBlock(next), FirstLanes(shares, to - x));
    });
  });
}

void TrBuildingRenderer::Outline(std::span<const ScreenPoint> ring) {
  const uint32_t share = style_.isTextured ? share_ : kOpaque;
  ScreenPoint last = ring.back();
  for (const ScreenPoint point : ring) {
    ScanLine(last, point, graphics_->GetClip(), [&](int x, int y) {
      uint16_t& pixel = graphics_->GetRow(y)[x];
      mask_.Take(y, x, x + 1, [&](int, int) { pixel = MixPixel(pixel, ColorToPixel(kOutlineColor), share); });
    });
    last = point;
  }
}
