#include "VmJCore/Route/roads/MapRouter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "TrUtils/ValueChecks.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/files/jStream.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "VmJCore/Route/graph/jRouUpdate.h"
#include "VmJCore/Route/settings/RouteSettings.h"
#include "geo/lines/Polylines.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/chart/ChartFormat.h"

namespace {

double StraightLength(std::span<const PlanePoint> line) {
  const PlanePoint from = line.front(), to = line.back();
  return std::sqrt(DistanceSquared({double(from.x), double(from.y)}, {double(to.x), double(to.y)}));
}

// Returns how much less than its straight line an element may count, since lengths and costs are whole numbers: a smoothed
// time is rounded down up to three times.
double Shortfall(double straight, double length) {
  constexpr double kRounding = 6;
  return std::max(straight + kRounding - std::max(kRounding, length), 0.0);
}

}  // namespace

std::shared_ptr<MapRouter> MapRouter::Create(MapsDocument& maps, SizeBudget& budget, int chart,
                                             const jRouteSettings& settings, RouterKind kind) {
  const ChartRecord* record = maps.GetChart(chart);
  if (kind == RouterKind::kYards && !(record && record->Has(ChartRecord::kHasYards) && settings.useYards)) {
    return nullptr;
  }
  std::shared_ptr<MapRouter> router(new MapRouter(maps, budget, chart, settings, kind));
  return router->source_.IsOpen() ? router : nullptr;
}

MapRouter::MapRouter(MapsDocument& maps, SizeBudget& budget, int chart, const jRouteSettings& settings, RouterKind kind)
    : budget_(budget), chart_(chart), settings_(settings), source_(maps, chart, kind) {}

MapRouter::~MapRouter() { budget_.Release(accounted_); }

void MapRouter::Account() {
  budget_.Release(accounted_);
  accounted_ = source_.GetDataSize() + roads_.cache.GetDataSize() + roads_.graph.GetDataSize();
  for (const auto& layer : {traffic_.get(), usualSpeeds_.get()}) accounted_ += layer ? layer->GetDataSize() : 0;
  budget_.Add(chart_, accounted_);
}

bool MapRouter::Reload() { return Reload(nullptr); }

bool MapRouter::ApplyUpdate(std::span<const uint8_t> file) {
  jRouUpdate update;
  if (!update.Read(file, source_.Identity())) return false;
  if (makersUpdate_ != 0 && update.GetHeader().number == makersUpdate_) return true;
  return Reload(&update);
}

bool MapRouter::Reload(const jRouUpdate* makersUpdate) {
  tried_ = true;
  if (source_.IsSubRouter()) return ReadYards();
  Roads roads;
  if (!ReadRoads(roads)) return false;

  jRouUpdate fromFile;
  if (!makersUpdate && ReadUpdate(u"prod", fromFile)) makersUpdate = &fromFile;
  makersUpdate_ = makersUpdate ? makersUpdate->GetHeader().number : 0;
  if (makersUpdate) makersUpdate->Apply(roads.cache, roads.graph);
  jRouUpdate limits, own;
  if (settings_.useLimits && ReadUpdate(u"limits", limits)) limits.Apply(roads.cache, roads.graph);
  if (ReadUpdate(u"user", own)) own.Apply(roads.cache, roads.graph);

  roads.cache.DropClosed();
  if (settings_.routeType != kWalkingRoute) CloseUnwanted(roads.cache);
  roads.graph.Refresh(roads.cache);

  jNdxGraph& old = roads_.graph;
  // After an error of the device the file is opened anew, and may be another one.
  if (roads.graph.StateCount() == old.StateCount() && roads.graph.LinkCount() == old.LinkCount()) {
    roads.graph.SetPlaces(old.TakePlaces());
  } else {
    traffic_ = nullptr;
    usualSpeeds_ = nullptr;
  }
  jams_.OnRoadsChanged();
  roads_ = std::move(roads);
  Account();
  return true;
}

bool MapRouter::ReadRoads(Roads& roads) const {
  const auto cache = source_.OpenStream(ChartText::kRoadCache);
  const auto graph = source_.OpenStream(ChartText::kRoadGraph);
  return cache && graph && roads.cache.Load(*cache, source_.Identity()) &&
         roads.graph.Load(*graph, source_.Identity(), roads.cache);
}

void MapRouter::PrepareSearch() {
  constexpr uint32_t kRepaid = 2;
  if (source_.IsSubRouter() || ++searches_ != kRepaid) return;
  roads_.graph.SetPlaces(ReadPlaces());
  Account();
}

// Where many elements count for less than their straight lines, as in a chart with coarse units, the lines count for less,
// too.
jNdxGraph::Places MapRouter::ReadPlaces() {
  constexpr std::array<float, 4> kShares = {0.99f, 0.96f, 0.9f, 0.75f};
  constexpr double kMostSlack = 0.01;  // of the sheet's width
  const jNdxGraph& graph = roads_.graph;
  std::array<double, kShares.size()> slacks{};
  std::vector<PlanePoint> points(graph.ElementCount());
  for (uint32_t element = 1; element < graph.ElementCount(); ++element) {
    const std::span<const PlanePoint> line = source_.ReadPoints(element);
    if (line.empty()) return {};
    points[element] = line.front();
    const double straight = StraightLength(line);
    for (size_t i = 0; i < kShares.size(); ++i) slacks[i] += Shortfall(kShares[i] * straight, graph.Length(element));
  }
  const MapRect& extent = source_.Sheet()->Info().extent;
  size_t best = 0;
  while (best + 1 < kShares.size() && slacks[best] > kMostSlack * (double(extent.right) - extent.left)) ++best;
  return {std::move(points), kShares[best], static_cast<float>(slacks[best])};
}

bool MapRouter::ReadYards() {
  const auto stream = source_.OpenStream(ChartText::kYardGraph);
  auto yard = std::make_unique<jNdxYard>();
  if (!stream || !yard->Load(*stream, source_.Identity(), yardSpeedKmh_)) return false;
  roads_ = {yard->Cache(), yard->Graph()};
  yard_ = std::move(yard);
  Account();
  return true;
}

void MapRouter::SetYardParameter(uint32_t speedKmh) {
  if (!source_.IsSubRouter()) return;
  const auto speed = static_cast<uint32_t>(ClampDouble(speedKmh, 1, 20));
  if (std::exchange(yardSpeedKmh_, speed) != speed && tried_) ReadYards();
}

double MapRouter::MetresToUnits(double metres) {
  const double metresPerUnit = source_.MetresPerUnit();
  return metresPerUnit > 0 ? metres / metresPerUnit : 0;
}

double MapRouter::CrossTrackUnits() { return MetresToUnits(settings_.offRouteM); }

bool MapRouter::ReadUpdate(std::u16string_view kind, jRouUpdate& update) const {
  const std::u16string path = jRouUpdate::PathFor(source_.ChartPath(), kind);
  std::vector<uint8_t> file;
  if (!ReadWholeFile(path, file)) return false;
  if (update.Read(file, source_.Identity())) return true;
  LogPrintf("Road update '%s' is damaged or for another map, not used.", WcsToMb(path).c_str());
  return false;
}

// They keep their speeds: a drive that begins or ends on one may use it.
void MapRouter::CloseUnwanted(jNdxCache& cache) const {
  for (uint32_t element = 1; element < cache.ElementCount(); ++element) {
    const uint8_t flags = cache.Flags(element);
    const auto kind = static_cast<RoadKind>(cache.Kind(element));
    const bool unwanted = (flags & RoadSpeeds::kAvoided) ||                            //
                          kind == RoadKind::kClosed1 || kind == RoadKind::kClosed2 ||  //
                          ((flags & RoadSpeeds::kToll) && !settings_.usePaidRoads) ||  //
                          (kind == RoadKind::kSideWay && !settings_.useSideWays) ||    //
                          (cache.Category(element) == kGroundRoad && !settings_.useGroundRoads);
    if (!unwanted) continue;
    cache.SetOpen(static_cast<int32_t>(element), false);
    cache.SetOpen(-static_cast<int32_t>(element), false);
  }
}

bool MapRouter::IsUsable(int32_t way) {
  const uint32_t element = static_cast<uint32_t>(std::abs(way));
  if (!Load() || element >= roads_.graph.ElementCount()) return false;
  if (settings_.routeType == kWalkingRoute) return element != 0;
  if (!roads_.cache.HasRoad(way)) return false;
  if (roads_.cache.IsClosed(way)) return true;
  // A table also has closed turns, which don't close the road.
  const auto* traffic = dynamic_cast<const jJamDense*>(traffic_.get());
  return !traffic || traffic->SpeedKmh(roads_.graph.StateOf(way)) != 0;
}

uint32_t MapRouter::OpenSpeedKmh(int32_t way) const {
  if (const uint32_t speed = roads_.cache.SpeedKmh(way)) return speed;
  const auto closed = std::ranges::lower_bound(roads_.closed, way, {}, &ClosedWay::way);
  return closed != roads_.closed.end() && closed->way == way ? closed->speedKmh : 0;
}

void MapRouter::SetTraffic(std::unique_ptr<jJamLayer> layer) {
  traffic_ = std::move(layer);
  Account();
}

void MapRouter::CloseWays(std::span<const int32_t> ways) {
  for (const int32_t way : ways) {
    if (!roads_.cache.HasRoad(way)) continue;
    roads_.closed.push_back({way, roads_.cache.SpeedKmh(way), roads_.cache.IsOpen(way)});
    roads_.cache.SetSpeed(way, 0);
    roads_.graph.RefreshElement(roads_.cache, static_cast<uint32_t>(std::abs(way)));
  }
  std::ranges::sort(roads_.closed, {}, &ClosedWay::way);
}

void MapRouter::ReopenWays() {
  for (const auto& [way, speedKmh, isOpen] : std::exchange(roads_.closed, {})) {
    roads_.cache.SetSpeed(way, speedKmh);
    roads_.cache.SetOpen(way, isOpen);
    roads_.graph.RefreshElement(roads_.cache, static_cast<uint32_t>(std::abs(way)));
  }
}

void MapRouter::SetUsualSpeeds(std::unique_ptr<jJamLayer> layer) {
  usualSpeeds_ = std::move(layer);
  Account();
}
