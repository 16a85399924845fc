#include "netsvc/traffic/JamRenderer.h"

#include <numeric>

#include "TrUtils/NumCast.h"
#include "TrUtils/logs/ErrorLog.h"
#include "View/MapObjects.h"
#include "View/lines/OffsetDash.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "mapdata/MapsDocument.h"

namespace {

constexpr size_t kMaxSpeeds = 32;  // This is the limit for one direction.
constexpr uint32_t kLastRoadKind = 3;
constexpr uint32_t kNoScaleLimit = 100, kDamagedScale = 100'000'000;
constexpr double kRouteOffsetMm = 0.45;  // This is one and a half times the width of the route's line.
constexpr int kStraightBelowPixels = 5;  // Smaller elements are drawn without their bends.

uint32_t NumberOf(const ChartCursor& object, uint16_t code) {
  const SheetAttribute* attribute = object.FindAttribute(code);
  return attribute ? attribute->Number() : 0;
}

}  // namespace

// Draws the jams of one frame.
class TrJamRenderer::Pass {
public:
  Pass(TrJamRenderer& layer, MapOutputDevice& device, const TrDrawParams& params, MapRouter& router)
      : layer_(layer),
        params_(params),
        camera_(layer.roads_.Camera()),
        graph_(*router.Graph()),
        traffic_(router.Traffic() && router.Traffic()->IsAvailable() ? router.Traffic() : nullptr),
        side_(router.Source().IsLeftTraffic() ? -1 : 1),
        view_(camera_.ScreenRectToPlane(params.flatRect)),
        routeOffset_(device.MmToPixels(kRouteOffsetMm) * params.resolutionFactor * params.sizes.route),
        painter_({device, params, layer.roads_, layer.mode_, side_ < 0}, layer.piece_) {}

  void DrawRoads();

private:
  void DrawObject(ChartCursor& object);
  std::optional<double> HalfWidthOf(ChartCursor& object) const;
  bool CollectSpeeds(uint32_t element);
  bool IsBlockedWithoutSpeed(uint32_t state) const;
  bool IsOneWay(uint32_t state) const;
  bool IsOutOfSight(const MapRect& flat) const;
  bool ReadCentreLine(uint32_t element);
  void DrawDirection(uint32_t state, std::span<const JamSpeed> speeds, double halfWidth);
  std::span<const PointD> SideLine(double distance);

  TrJamRenderer& layer_;
  const TrDrawParams& params_;
  const TrCamera& camera_;
  const jNdxGraph& graph_;
  const jJamLayer* const traffic_;
  const double side_;
  const MapRect view_;
  const double routeOffset_;  // Lines keep this far from the middle of the route.
  JamPainter painter_;
};

void TrJamRenderer::Pass::DrawRoads() {
  if (!layer_.roads_.SetView(view_, params_.styleScale)) return;
  for (ChartCursor object; layer_.roads_.NextVisible(object);) DrawObject(object);
}

// Most roads have nothing to show, so their attributes are read only when one has.
void TrJamRenderer::Pass::DrawObject(ChartCursor& object) {
  std::optional<double> halfWidth;
  for (uint32_t part = 0; part < object->partCount && object.SelectPart(part); ++part) {
    if (!object->part.rect.Overlaps(view_)) continue;
    for (SheetElement element; object.NextElementRect(element);) {
      const uint32_t number = element.geometry;
      if (number == 0 || !element.rect.Overlaps(view_) || !CollectSpeeds(number)) continue;
      if (!halfWidth) halfWidth = HalfWidthOf(object);
      if (!halfWidth) return;
      if (!ReadCentreLine(number)) continue;
      const bool isOnRoute = number < layer_.onRoute_.size() && layer_.onRoute_[number];
      const uint32_t along = jNdxGraph::StateOf(static_cast<int32_t>(number));
      DrawDirection(along, layer_.speeds_[0], isOnRoute ? routeOffset_ : *halfWidth);
      std::ranges::reverse(layer_.centreLine_);
      DrawDirection(jNdxGraph::ReverseOf(along), layer_.speeds_[1], isOnRoute ? routeOffset_ : *halfWidth);
    }
  }
}

// Empty for an object that is no road, or is not shown at this scale.
std::optional<double> TrJamRenderer::Pass::HalfWidthOf(ChartCursor& object) const {
  if (!object.ReadAttributes()) return routeOffset_ / 2;
  if (NumberOf(object, kSymbolClass) > kLastRoadKind) return {};
  const uint32_t largestScale = NumberOf(object, kShownUpTo);
  if (largestScale >= kDamagedScale) {
    LogPrintf("VIn");
    return {};
  }
  if (largestScale > kNoScaleLimit && params_.styleScale > largestScale) return {};
  const uint32_t roadClass = NumberOf(object, kRoadClass);
  if (roadClass >= layer_.roadWidths_.size()) return routeOffset_ / 2;
  return layer_.roadWidths_[roadClass] * params_.roadUnit * params_.roadFactor / 2;
}

// True when the element has something to show.
bool TrJamRenderer::Pass::CollectSpeeds(uint32_t element) {
  const uint32_t along = jNdxGraph::StateOf(static_cast<int32_t>(element)), against = jNdxGraph::ReverseOf(along);
  auto& [speedsAlong, speedsAgainst] = layer_.speeds_;
  speedsAlong.clear();
  speedsAgainst.clear();
  if (traffic_) {
    if (IsBlockedWithoutSpeed(along) && IsBlockedWithoutSpeed(against)) speedsAlong.push_back({});
    traffic_->AddSpeeds(along, speedsAlong);
    traffic_->AddSpeeds(against, speedsAgainst);
  }
  const bool hasArrows = layer_.oneWayArrows_ && (IsOneWay(along) || IsOneWay(against));
  if (speedsAlong.empty() && speedsAgainst.empty() && !hasArrows) return false;
  return !graph_.LinksOf(along).empty() || !graph_.LinksOf(against).empty();
}

bool TrJamRenderer::Pass::IsBlockedWithoutSpeed(uint32_t state) const {
  return !graph_.IsDrivable(state) && traffic_->SpeedKmh(state).value_or(0) == 0;
}

bool TrJamRenderer::Pass::IsOneWay(uint32_t state) const {
  return graph_.IsDrivable(state) && !graph_.IsDrivable(jNdxGraph::ReverseOf(state));
}

// True when the rectangle lies beside the tilted view, or too far back in it.
bool TrJamRenderer::Pass::IsOutOfSight(const MapRect& flat) const {
  const TrPerspective& perspective = camera_.Perspective();
  if (perspective.HorizonTest({flat.left, flat.top}) == kRightOfView) return true;
  if (perspective.HorizonTest({flat.right, flat.top}) == kLeftOfView) return true;
  return params_.flatRect.bottom - flat.bottom > params_.depths.jams &&
         perspective.DepthScale(flat.bottom).y < params_.minJamDepthScale;
}

bool TrJamRenderer::Pass::ReadCentreLine(uint32_t number) {
  SheetElement element;
  if (!layer_.roads_.ReadGeometry(number, element) || element.points.size() < 2) return false;
  const MapRect eighths = camera_.ProjectBounds(element.rect);
  const MapRect flat = {eighths.left / 8, eighths.top / 8, eighths.right / 8, eighths.bottom / 8};
  RowScale scale;
  if (params_.tilted) {
    if (IsOutOfSight(flat)) return false;
    scale = camera_.Perspective().DepthScale(std::midpoint(flat.top, flat.bottom));
  }
  const bool isTiny = (flat.right - flat.left) * scale.x < kStraightBelowPixels &&
                      (flat.bottom - flat.top) * scale.y < kStraightBelowPixels;
  const PlanePoint ends[] = {element.points.front(), element.points.back()};
  const std::span<const PlanePoint> points = isTiny ? ends : element.points;
  layer_.centreLine_.resize(points.size());
  camera_.PlaneToScreenBatch(points, layer_.centreLine_.data());
  return !layer_.covered_.Covers(layer_.centreLine_[points.size() / 2]);
}

void TrJamRenderer::Pass::DrawDirection(uint32_t state, std::span<const JamSpeed> speeds, double halfWidth) {
  const bool showsJams = !speeds.empty() && layer_.mode_ != JamMode::kNone;
  const bool isClosed = !graph_.IsDrivable(state) && !graph_.IsDrivable(jNdxGraph::ReverseOf(state));
  const double offset = halfWidth + painter_.LineWidth() / 2;
  if (layer_.oneWayArrows_ && IsOneWay(state)) painter_.PaintOneWay(SideLine(offset * (showsJams ? 0.8 : 0.5)));
  if (isClosed || (showsJams && speeds.size() == 1 && speeds[0].speedKmh == 0)) {
    constexpr JamSpeed kStanding[1] = {};
    painter_.PaintJam(layer_.centreLine_, kStanding);
  } else if (showsJams) {
    painter_.PaintJam(SideLine(offset), speeds.first(std::min(speeds.size(), kMaxSpeeds)));
  }
}

std::span<const PointD> TrJamRenderer::Pass::SideLine(double distance) {
  OffsetPolyline(layer_.centreLine_, side_ * distance, layer_.sideLine_);
  return layer_.sideLine_;
}

void TrJamRenderer::SetChart(int chart) {
  roads_.Close();
  chart_ = chart;
}

bool TrJamRenderer::OpenRoads(int chart) {
  return maps_.EnsureChartOpen(chart) && roads_.Open(*maps_.GetDescriptor(chart), ChartText::kRoads);
}

void TrJamRenderer::Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                         TrDeclutterGrid&) {
  if ((mode_ == JamMode::kNone && !oneWayArrows_) || chart_ == -1 || !source_) return;
  AntiAliasGuard guard(device.Graphics());
  device.Graphics().SetAntiAlias(false);
  covered_.Clear();
  const ChartRecord* above = nullptr;
  for (const int chart : maps_.ChartsInView()) {
    if (above) covered_.Add(above->coverage, camera, params.flatRect);
    DrawChart(chart, device, params, camera);
    above = maps_.GetChart(chart);
  }
  inUse_.clear();
}

void TrJamRenderer::DrawChart(int chart, MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera) {
  const std::shared_ptr<MapRouter>& router = inUse_.emplace_back(source_->JmnGetNdxJamData(chart));
  if (!router || !router->Graph() || !(router->Traffic() || oneWayArrows_) || !OpenRoads(chart)) return;
  if (roads_.Info().geometryCount != router->Graph()->ElementCount()) return;
  roads_.FollowView(camera);
  source_->JmnFillRouteFlagVec(chart, onRoute_);
  Pass(*this, device, params, *router).DrawRoads();
}
