#include "View/scene/Scene3D.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "TrUtils/NumCast.h"
#include "View/MapLayer.h"
#include "View/scene/BuildingRenderer.h"
#include "View/scene/ShadowMask.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "geo/camera/TrCamera.h"

namespace {

constexpr double kStoreyM = 3;
constexpr int32_t kHighestRow = -100, kLowestRow = 10000;  // faces that reach beyond them lie at the eye

PointD Moved(PointD point, PointD by, double times) { return {point.x + by.x * times, point.y + by.y * times}; }

}  // namespace

TrScene3D::TrScene3D()
    : shadows_(std::make_unique<TrShadowMask>()), buildings_(std::make_unique<TrBuildingRenderer>()) {}

TrScene3D::~TrScene3D() = default;

void TrScene3D::InvalidateTextures() { buildings_->InvalidateTextures(); }

void TrScene3D::BeginFrame(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera) {
  Clear();
  if (!params.tilted || !params.IsFull() || !(camera.ScaleLength(1) > 0)) return;
  device_ = &device;
  params_ = &params;
  camera_ = &camera;
  shadows_->BeginFrame(device.GetWidth(), device.GetHeight());
}

void TrScene3D::Clear() {
  camera_ = nullptr;
  highestRoadPriority_ = 0;
  faces_.clear();
  points_.clear();
  buildings_->Clear();
}

void TrScene3D::Draw() {
  if (!IsOpen()) return;
  shadows_->Draw(device_->Graphics(), params_->drawRect);
  const BuildingStyle style = {
      .isTextured = mode_ == SceneMode::kTextured || mode_ == SceneMode::kTexturedTransparent,
      .isTranslucent = mode_ == SceneMode::kTransparent || mode_ == SceneMode::kTexturedTransparent};
  buildings_->Draw(*device_, *camera_, style, params_->night);
  DrawFaces();
  Clear();
}

void TrScene3D::DrawFaces() {
  std::ranges::sort(faces_, {}, [](const Face& face) { return std::tuple(face.level, face.priority, face.first); });
  for (const Face& face : faces_) {
    const std::span<const ScreenPoint> points = std::span(points_).subspan(face.first, face.count);
    if (face.isOutline) {
      device_->StrokeOutline({.points = points, .color = face.color});
    } else {
      device_->FillPolygon({.points = points, .color = face.color});
    }
  }
}

bool TrScene3D::HasBuildings() const { return !buildings_->IsEmpty(); }

void TrScene3D::AddArea(const Footprint& building) {
  if (IsOpen()) buildings_->AddBuilding(building);
}

double TrScene3D::HeightInPixels(double tenths) const { return camera_->ScaleLength(tenths / 10); }

void TrScene3D::AddWideLine(std::span<const ClipPoint> line, double halfWidth, const FaceLook& look) {
  if (!IsOpen()) return;
  highestRoadPriority_ = std::max(highestRoadPriority_, look.priority);
  line_.clear();
  for (const ClipPoint point : line) line_.push_back({{point.x * 0.125, point.y * 0.125}, HeightInPixels(point.z)});
  AddRibbon(halfWidth, look, true);
}

void TrScene3D::AddRouteRibbon(std::span<const PointD> line, std::span<const int32_t> heights, double halfWidth,
                               const FaceLook& look) {
  if (!IsOpen()) return;
  line_.clear();
  for (size_t i = 0; i < line.size(); ++i)
    line_.push_back({line[i], HeightInPixels(i < heights.size() ? heights[i] : 0)});
  AddRibbon(halfWidth, look, false);
}

void TrScene3D::AddRouteArrow(std::span<const ScreenPoint> points, std::span<const int32_t> heights,
                              const FaceLook& look, bool isOutline, std::optional<double> orderHeight) {
  if (!IsOpen() || points.size() < 3) return;
  line_.clear();
  double sum = 0;
  for (size_t i = 0; i < points.size(); ++i) {
    const int32_t height = i < heights.size() ? heights[i] : 0;
    line_.push_back({{1.0 * points[i].x, 1.0 * points[i].y}, HeightInPixels(height)});
    sum += height;
  }
  AddFace(line_, HeightInPixels(orderHeight.value_or(sum / static_cast<double>(points.size()))), look, isOutline);
}

// From the middle of a ribbon to its left side. It is as wide as a line on the ground would be there.
PointD TrScene3D::SideOffset(PointD direction, PointD at, double halfWidth) const {
  constexpr double kFine = 64;
  const TrPerspective& perspective = camera_->Perspective();
  const RowScale scale = perspective.DepthScale(SaturateCast<int32_t>(at.y));
  const double half = perspective.WidthAt(scale, direction.y, SaturateCast<uint32_t>(halfWidth * kFine)) / kFine;
  return {-direction.y * half, direction.x * half};
}

// Each segment is a face. At a gentle bend two of them share their edge; at a sharp one, which would pinch the ribbon,
// each has its own and a third face fills the corner.
void TrScene3D::AddRibbon(double halfWidth, const FaceLook& look, bool hasShadow) {
  constexpr double kGentle = 0.8;  // the cosine of a bend
  line_.erase(std::ranges::unique(line_, {}, &RaisedPoint::flat).begin(), line_.end());
  const auto directionFrom = [this](size_t i) {
    const PointD way = Moved(line_[i + 1].flat, line_[i].flat, -1);
    return Moved({}, way, 1 / std::max(VectorLength(way), 1e-9));
  };
  const auto addQuad = [&](const RaisedPoint& from, PointD fromSide, const RaisedPoint& to, PointD toSide) {
    const std::array<RaisedPoint, 4> corners = {{{Moved(from.flat, fromSide, 1), from.height},
                                                 {Moved(from.flat, fromSide, -1), from.height},
                                                 {Moved(to.flat, toSide, -1), to.height},
                                                 {Moved(to.flat, toSide, 1), to.height}}};
    if (hasShadow && (from.height > 0 || to.height > 0)) AddShadow(corners);
    AddFace(corners, (from.height + to.height) / 2, look);
  };
  const auto reaching = [&](const RaisedPoint& point, PointD way, double sign) {
    constexpr double kOverlap = 1.5;  // pixels of the screen
    if (!look.hasCasing) return point;
    const RowScale scale = camera_->Perspective().DepthScale(SaturateCast<int32_t>(point.flat.y));
    const double onScreen = std::max(VectorLength({way.x * scale.x, way.y * scale.y}), 0.1);
    return RaisedPoint{Moved(point.flat, way, sign * kOverlap / onScreen), point.height};
  };
  if (line_.size() < 2) return;
  PointD direction = directionFrom(0), start = SideOffset(direction, line_[0].flat, halfWidth);
  for (size_t i = 1; i < line_.size(); ++i) {
    const RaisedPoint& at = line_[i];
    const PointD onward = i + 1 < line_.size() ? directionFrom(i) : direction;
    const double cosine = direction.x * onward.x + direction.y * onward.y;
    PointD end = SideOffset(direction, at.flat, halfWidth), next = SideOffset(onward, at.flat, halfWidth);
    if (cosine > kGentle) {
      end = next = Moved({}, Moved(end, next, 1), 1 / (1 + cosine));
    } else {
      const std::array<RaisedPoint, 4> corner = {{{Moved(at.flat, end, 1), at.height},
                                                  {Moved(at.flat, next, 1), at.height},
                                                  {Moved(at.flat, end, -1), at.height},
                                                  {Moved(at.flat, next, -1), at.height}}};
      AddFace(corner, at.height, look);
    }
    addQuad(reaching(line_[i - 1], direction, -1), start, reaching(at, direction, 1), end);
    start = next;
    direction = onward;
  }
}

void TrScene3D::AddFace(std::span<const RaisedPoint> corners, double height, const FaceLook& look, bool isOutline) {
  const auto first = static_cast<uint32_t>(points_.size());
  for (const RaisedPoint& corner : corners) {
    PointD screen;
    const bool isSeen = camera_->Perspective().ProjectPointHeight(corner.flat, corner.height, screen);
    points_.push_back(ToScanPoint(screen));
    if (!isSeen || points_.back().y < kHighestRow || points_.back().y > kLowestRow) return points_.resize(first);
  }
  // Rounding must not put what is raised by exactly a storey into the one below.
  const double storeys = (height + look.raise) / camera_->ScaleLength(kStoreyM) + 1e-9;
  faces_.push_back({.level = SaturateCast<int32_t>(storeys),
                    .priority = look.priority,
                    .first = first,
                    .count = static_cast<uint32_t>(corners.size()),
                    .color = look.color & 0xFFFFFF,
                    .isOutline = isOutline});
}

void TrScene3D::AddShadow(const std::array<RaisedPoint, 4>& corners) {
  std::array<ScreenPoint, 4> ground;
  for (size_t i = 0; i < corners.size(); ++i) {
    PointD screen;
    if (!camera_->Perspective().ProjectPoint(corners[i].flat, screen)) return;
    ground[i] = ToScanPoint(screen);
  }
  shadows_->AddPolygon(ground);
}
