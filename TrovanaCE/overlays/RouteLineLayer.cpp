#include "overlays/RouteLineLayer.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "TrUtils/NumCast.h"
#include "View/scene/Scene3D.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Route/RouteManager.h"
#include "geo/camera/TrCamera.h"
#include "geo/lines/BoxClip.h"
#include "overlays/Ground.h"
#include "overlays/RouteLook.h"

namespace {

constexpr size_t kStretch = 64;  // This many segments share one bounding rectangle.

// The scene sorts each part of the route as if it lay this many metres above the roads.
enum Raise : int32_t { kCasingRaise = 3, kLineRaise = 4, kArrowRaise = 5 };

double Distance(PointD a, PointD b) { return std::sqrt(DistanceSquared(a, b)); }

// Returns the unit vector from one point to another. The two must differ.
PointD DirectionOf(PointD from, PointD to) {
  const double length = Distance(from, to);
  return {(to.x - from.x) / length, (to.y - from.y) / length};
}

// Returns the point that lies `ahead` along the direction and `aside` across it.
PointD Beside(PointD at, PointD direction, double ahead, double aside) {
  return {at.x + direction.x * ahead - direction.y * aside, at.y + direction.y * ahead + direction.x * aside};
}

// Returns a triangle whose base is centred on the point, and whose tip lies one and a half bases ahead.
std::array<PointD, 3> Arrow(PointD at, PointD direction, double halfWidth) {
  return {Beside(at, direction, 0, halfWidth), Beside(at, direction, 0, -halfWidth),
          Beside(at, direction, 3 * halfWidth, 0)};
}

// Simplifies the line (Douglas-Peucker), and appends the result without its first point. Many short segments would give
// a wide line a ragged edge, and take longer to draw.
void AddBends(std::span<const PointD> line, std::vector<PointD>& bends) {
  constexpr double kUnnoticed = 0.3;  // pixels
  const PointD from = line.front(), step = {line.back().x - from.x, line.back().y - from.y};
  const double length = std::max(LengthSquared(step), 1e-9);
  size_t farthest = 0;
  double most = kUnnoticed * kUnnoticed;
  for (size_t i = 1; i + 1 < line.size(); ++i) {
    const double part = ((line[i].x - from.x) * step.x + (line[i].y - from.y) * step.y) / length;
    const double aside = DistanceSquared(line[i], Lerp(from, line.back(), std::clamp(part, 0.0, 1.0)));
    if (aside <= most) continue;
    most = aside;
    farthest = i;
  }
  if (farthest != 0) {
    AddBends(line.first(farthest + 1), bends);
    AddBends(line.subspan(farthest), bends);
  } else if (line.back() != bends.back()) {
    bends.push_back(line.back());
  }
}

}  // namespace

// Draws one frame. It is fed the points of the route in order, and draws each piece of the line as soon as that ends.
class TrRouteLineLayer::Painter {
public:
  Painter(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera, TrScene3D* scene, Piece& piece);

  void AddRecord(const jRouteRecord& record, const Measures& measures);
  void Flush();
  void DrawConnector(GeoPoint from, GeoPoint to);

private:
  bool IsInView(const MapRect& eighths) const;
  void AddPoint(PointD point, int16_t height, double alongM);
  void Stroke(double width, uint32_t color, Raise raise);
  void StrokeSegment(PointD from, PointD to, double width, uint32_t color);
  void DrawArrows();
  void DrawArrow(PointD at, PointD direction, double height, double slope);
  // Both take flat points, and leave out a shape that reaches behind the eye.
  bool BuildPath(std::span<const PointD> ring);
  void Fill(std::span<const PointD> ring, uint32_t color);

  // On the ground, buildings would hide the line.
  bool GoesToScene() const { return scene_ && (isRaised_ || scene_->HasBuildings()); }
  FaceLook LookInScene(uint32_t color, Raise raise) const {
    return {color, camera_.ScaleLength(raise), scene_->HighestRoadPriority() + raise, raise == kLineRaise};
  }

  jGraphics& graphics_;
  const TrDrawParams& params_;
  const TrCamera& camera_;
  TrScene3D* const scene_;  // It is null unless the scene accepts faces in this frame.
  const RouteLook look_;
  const MapRect clip_;
  double arrowSpacingM_ = 50;

  Piece& piece_;
  bool isRaised_ = false;
  SegmentEmitter clipper_;
  std::optional<PointD> previous_;
  int16_t previousHeight_ = 0;
  double previousAlongM_ = 0;
};

TrRouteLineLayer::Painter::Painter(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                                   TrScene3D* scene, Piece& piece)
    : graphics_(device.Graphics()),
      params_(params),
      camera_(camera),
      scene_(scene && scene->IsOpen() ? scene : nullptr),
      look_(device, params, camera),
      clip_(GroundWithin(params, params.depths.route)),
      piece_(piece),
      clipper_(clip_) {
  constexpr double kLeastSpacing = 50, kMostSpacingM = 1e8;  // pixels, metres
  while (camera.ScaleLength(arrowSpacingM_) < kLeastSpacing && arrowSpacingM_ < kMostSpacingM) arrowSpacingM_ *= 2;
}

bool TrRouteLineLayer::Painter::IsInView(const MapRect& eighths) const {
  return eighths.right / 8 + 1 >= clip_.left && eighths.left / 8 - 1 <= clip_.right &&
         eighths.bottom / 8 + 1 >= clip_.top && eighths.top / 8 - 1 <= clip_.bottom;
}

void TrRouteLineLayer::Painter::AddRecord(const jRouteRecord& record, const Measures& measures) {
  TrCamera plane = camera_;
  plane.SetPlane(record.camera->Plane());
  const bool hasHeights = scene_ && params_.junctions3D;  // The route lies flat where the roads do.
  const auto add = [&](size_t i) {
    AddPoint(plane.PlaneToScreen(record.points[i]), hasHeights ? record.heights[i] : int16_t{0}, measures.alongM[i]);
  };
  add(0);
  for (size_t stretch = 0; stretch < measures.stretches.size(); ++stretch) {
    const size_t first = stretch * kStretch, last = std::min(first + kStretch, record.points.size() - 1);
    // The straight line to the end of a stretch lies within its bounds, so it is as invisible as the stretch.
    for (size_t i = IsInView(plane.ProjectBounds(measures.stretches[stretch])) ? first + 1 : last; i <= last; ++i)
      add(i);
  }
}

void TrRouteLineLayer::Painter::AddPoint(PointD point, int16_t height, double alongM) {
  constexpr double kLeastStep = 2;  // pixels
  const bool isRaised = height != 0 || previousHeight_ != 0;
  if (previous_ && std::abs(point.x - previous_->x) < kLeastStep && std::abs(point.y - previous_->y) < kLeastStep &&
      height == previousHeight_) {
    return;
  }
  if (isRaised != isRaised_) Flush();
  isRaised_ = isRaised;

  VisibleSegment visible;
  if (clipper_.AddPointValued(point, height, visible) && visible.from != visible.to) {
    const auto append = [&](PointD at, int16_t heightThere) {
      piece_.points.push_back(at);
      if (isRaised_) piece_.heights.push_back(heightThere);
      const double part = at == point ? 1 : Distance(*previous_, at) / Distance(*previous_, point);
      piece_.alongM.push_back(std::lerp(previousAlongM_, alongM, part));
    };
    if (piece_.points.empty()) append(visible.from, visible.fromValue);
    append(visible.to, visible.toValue);
    if (visible.to != point) Flush();
  } else if (point != previous_) {
    Flush();
  }
  previous_ = point;
  previousHeight_ = height;
  previousAlongM_ = alongM;
}

void TrRouteLineLayer::Painter::Flush() {
  if (piece_.points.empty()) return;
  piece_.bends.assign(1, piece_.points.front());
  AddBends(piece_.points, piece_.bends);
  Stroke(look_.CasingWidth(), look_.colors.edge, kCasingRaise);
  Stroke(look_.lineWidth, look_.colors.inner, kLineRaise);
  DrawArrows();
  piece_.points.clear();
  piece_.heights.clear();
  piece_.alongM.clear();
}

void TrRouteLineLayer::Painter::Stroke(double width, uint32_t color, Raise raise) {
  if (GoesToScene()) {
    const std::span<const PointD> line = isRaised_ ? piece_.points : piece_.bends;
    return scene_->AddRouteRibbon(line, piece_.heights, width / 2, LookInScene(color, raise));
  }
  for (size_t i = 1; i < piece_.bends.size(); ++i) StrokeSegment(piece_.bends[i - 1], piece_.bends[i], width, color);
}

// The segment lies on the ground with bevelled ends, so that it joins its neighbours.
void TrRouteLineLayer::Painter::StrokeSegment(PointD from, PointD to, double width, uint32_t color) {
  const PointD direction = DirectionOf(from, to);
  const TrPerspective& perspective = camera_.Perspective();
  const auto halfWidthAt = [&](PointD point) {
    if (!params_.tilted) return width / 2;
    constexpr double kParts = 16;  // The perspective takes integers, so widths are in these parts of a pixel.
    const RowScale row = perspective.DepthScale(SaturateCast<int32_t>(point.y));
    return perspective.WidthAt(row, std::abs(direction.y), SaturateCast<uint32_t>(width * kParts)) / kParts / 2;
  };
  const double a = halfWidthAt(from), b = halfWidthAt(to);
  constexpr double kBevel = 0.866;  // This puts the corners of both ends on a circle.
  const PointD outline[] = {Beside(from, direction, 0, a),
                            Beside(from, direction, -a * kBevel, a / 2),
                            Beside(from, direction, -a * kBevel, -a / 2),
                            Beside(from, direction, 0, -a),
                            Beside(to, direction, 0, -b),
                            Beside(to, direction, b * kBevel, -b / 2),
                            Beside(to, direction, b * kBevel, b / 2),
                            Beside(to, direction, 0, b)};
  Fill(outline, color);
}

void TrRouteLineLayer::Painter::DrawArrows() {
  const auto& [points, heights, alongM, bends] = piece_;
  const int32_t farthestRow = GroundWithin(params_, params_.depths.texts).top;
  double nextM = std::max(1.0, std::ceil(alongM.front() / arrowSpacingM_)) * arrowSpacingM_;
  for (size_t i = 1; i < points.size(); ++i) {
    const PointD from = points[i - 1], to = points[i];
    for (; nextM < alongM[i]; nextM += arrowSpacingM_) {
      const double part = (nextM - alongM[i - 1]) / (alongM[i] - alongM[i - 1]);
      const PointD at = Lerp(from, to, part);
      if (at.y < farthestRow) continue;
      const double fromHeight = isRaised_ ? heights[i - 1] : 0, toHeight = isRaised_ ? heights[i] : 0;
      DrawArrow(at, DirectionOf(from, to), std::lerp(fromHeight, toHeight, part),
                (toHeight - fromHeight) / Distance(from, to));
    }
  }
}

void TrRouteLineLayer::Painter::DrawArrow(PointD at, PointD direction, double height, double slope) {
  constexpr double kCoarseSpacingM = 200;  // From this spacing on, arrows are only outlined.
  const bool isOutline = arrowSpacingM_ >= kCoarseSpacingM;
  const std::array<PointD, 3> corners = Arrow(at, direction, look_.baseWidth);
  const uint32_t color = look_.colors.routeDirArrow;
  if (GoesToScene()) {
    std::array<ScreenPoint, 3> points;
    std::ranges::transform(corners, points.begin(), [](PointD p) {
      return ScreenPoint{RoundCast<int32_t>(p.x), RoundCast<int32_t>(p.y)};
    });
    const int32_t base = RoundCast<int32_t>(height),
                  tip = RoundCast<int32_t>(height + slope * Distance(at, corners[2]));
    // It is ordered by the highest stretch that it may touch, or the line would cover a part of it.
    scene_->AddRouteArrow(points, std::array{base, base, tip}, LookInScene(color, kArrowRaise), isOutline,
                          std::max(base, tip));
  } else if (!isOutline) {
    Fill(corners, color);
  } else if (BuildPath(corners)) {
    graphics_.StrokePath(1, color);
  }
}

void TrRouteLineLayer::Painter::DrawConnector(GeoPoint fromPlace, GeoPoint toPlace) {
  constexpr uint32_t kColor = 0;
  const PointD from = camera_.GeoToScreen(fromPlace);
  SegmentEmitter clipper(clip_);
  VisibleSegment visible;
  clipper.AddPoint(from, visible);
  if (!clipper.AddPoint(camera_.GeoToScreen(toPlace), visible) || visible.from == visible.to) return;

  // The arrows count their steps from the connector's own start, wherever the view cuts it.
  const double dot = std::max(1.0, std::trunc(1.5 * look_.baseWidth)), step = 2 * dot;
  const double first = std::floor(Distance(from, visible.from) / step) * step, end = Distance(from, visible.to);
  if (end - first <= step) return;
  const PointD direction = DirectionOf(from, visible.to);
  for (double along = first; end - along > dot; along += step) {
    Fill(Arrow(Beside(from, direction, along, 0), direction, look_.baseWidth / 2), kColor);
  }
}

bool TrRouteLineLayer::Painter::BuildPath(std::span<const PointD> ring) {
  graphics_.BeginPath();
  for (const PointD& flat : ring) {
    PointD point;
    if (!camera_.Perspective().ProjectPoint(flat, point)) return false;
    graphics_.PathAddPointF(point.x, point.y, &flat == ring.data() ? PathStep::kMoveTo : PathStep::kLineTo);
  }
  graphics_.PathClose();
  return true;
}

void TrRouteLineLayer::Painter::Fill(std::span<const PointD> ring, uint32_t color) {
  if (BuildPath(ring)) graphics_.FillPath(color);
}

// ---- The layer

void TrRouteLineLayer::SetRouteManager(const jRouteManager* manager) {
  manager_ = manager;
  measuredMake_.reset();
}

void TrRouteLineLayer::Measure() {
  measuredMake_ = manager_->GetMakeCounter();
  measures_.clear();
  double alongM = 0;
  for (const jRouteRecord& record : manager_->GetRouteAccess().Records()) {
    Measures& measures = measures_.emplace_back();
    measures.alongM.push_back(alongM);
    const double metresPerUnit = record.MetresPerUnit();
    for (size_t i = 1; i < record.points.size(); ++i) {
      const PlanePoint from = record.points[i - 1], to = record.points[i];
      alongM += std::hypot(double(to.x) - from.x, double(to.y) - from.y) * metresPerUnit;
      measures.alongM.push_back(alongM);
      if ((i - 1) % kStretch == 0) measures.stretches.push_back({from.x, from.y, from.x, from.y});
      measures.stretches.back().Extend(to.x, to.y);
    }
  }
}

void TrRouteLineLayer::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                            TrDeclutterGrid&) {
  if (!manager_ || !manager_->IsRoute()) return;
  if (measuredMake_ != manager_->GetMakeCounter()) Measure();
  const AntiAliasGuard restore(device.Graphics());
  device.Graphics().SetAntiAlias(true);

  const std::span<const jRouteRecord> records = manager_->GetRouteAccess().Records();
  Painter painter(device, params, camera, scene_, piece_);
  for (size_t i = 0; i < records.size(); ++i) painter.AddRecord(records[i], measures_[i]);
  painter.Flush();
  painter.DrawConnector(records.front().start.point, records.front().start.matched);
  painter.DrawConnector(records.back().finish.matched, records.back().finish.point);
}
