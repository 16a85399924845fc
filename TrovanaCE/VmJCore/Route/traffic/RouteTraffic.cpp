#include "VmJCore/Route/traffic/RouteTraffic.h"

#include "TrUtils/TimeUtils.h"
#include "TrUtils/logs/ErrorLog.h"
#include "VmJCore/Route/RouteMath.h"
#include "VmJCore/Route/follow/RouteTracking.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "core/TrApp.h"
#include "geo/camera/TrCamera.h"
#include "mapdata/MapsDocument.h"
#include "platform/Clock.h"

namespace {

constexpr double kBypassM = 1000;
constexpr uint32_t kCloseScale = 100'000;

// Empty for a passage that took less than a second.
std::optional<TariRecord> RecordOf(const PassageRecord& passage, const ChartRecord& chart) {
  const auto now = static_cast<uint32_t>(TimeNow());
  const auto timeOf = [now](uint32_t tick) { return now - (platform::TickCount() - tick + 500) / 1000; };
  TariRecord record = {.mapId = chart.mapId,
                       .version = static_cast<uint16_t>(chart.version),
                       .subversion = static_cast<uint16_t>(chart.subversion),
                       .element = passage.way,
                       .entryTime = now};
  const bool isReport =
      passage.entryTick == 0 && passage.exitTick == 0 && passage.entryPercent == 0 && passage.exitPercent == 0;
  if (isReport) return record;
  record.routeReference = passage.routeReference;
  record.entryTime = timeOf(passage.entryTick);
  record.exitTime = timeOf(passage.exitTick);
  record.coveredPercent = static_cast<uint8_t>(passage.exitPercent - passage.entryPercent);
  record.startPercent = passage.entryPercent;
  return record.entryTime != record.exitTime ? std::optional(record) : std::nullopt;
}

}  // namespace

RouteTraffic::RouteTraffic(RouteKeeper& keeper, RouteTracking& tracking) : keeper_(keeper), tracking_(tracking) {
  Register(this, this);
}

RouteTraffic::~RouteTraffic() { Register(nullptr, nullptr); }

void RouteTraffic::Register(JamListener* listener, JamRouteQuery* query) {
  JamStore* const jams = keeper_.Jams();
  if (!jams) return;
  jams->SetListenerSink(RouteKeeper::kRouteChartsKey, listener);
  jams->SetListenerSink(RouteKeeper::kCarChartKey, listener);
  jams->SetRouteLink(query);
}

// News from the jam store

template <class Operation>
void RouteTraffic::OnNews(const char* name, Operation operation) {
  if (keeper_.HasRoutingStarted()) keeper_.Guard().Run(name, operation);
}

uint32_t RouteTraffic::MapIdOf(int chart) const {
  const ChartRecord* record = keeper_.Maps().Document().GetChart(chart);
  return record ? record->mapId : 0;
}

void RouteTraffic::JmnRefreshUpdate(int chart, std::span<const uint8_t> roadUpdate) {
  OnNews("JmnRefreshUpdate", [&] {
    keeper_.Journal().WriteRoadUpdate(MapIdOf(chart), roadUpdate);
    if (const auto router = keeper_.GetMapRouter(chart, RouterKind::kRoads)) router->ApplyUpdate(roadUpdate);
  });
}

void RouteTraffic::JmnRefreshJams(int chart, const JamData& jams) {
  OnNews("JmnRefreshJams", [&] {
    const double now = OleNow();
    keeper_.Journal().WriteJams(MapIdOf(chart), jams, now);
    if (const auto yards = keeper_.Maps().FindRouter(chart, RouterKind::kYards)) yards->SetYardParameter(jams.format);
    if (const auto router = keeper_.Maps().FindRouter(chart)) {
      router->Jams().RefreshJams(jams, now);
    } else if (keeper_.Maker().HasNoDestination()) {
      keeper_.Maps().GetRouter(chart);  // the map shows jams without a route too; a new router asks for them itself
    }
  });
}

void RouteTraffic::JmnClearJams(int chart) {
  OnNews("JmnClearJams", [&] {
    keeper_.Journal().WriteClearJams(MapIdOf(chart));
    if (const auto router = keeper_.Maps().FindRouter(chart)) router->Jams().ClearJams();
  });
}

void RouteTraffic::JmnAllMapsProceeded() {
  OnNews("JmnAllMapsProceeded", [&] {
    keeper_.Journal().WriteAllMapsProceeded();
    keeper_.MakeRouteCore(MakeReason::kNewJams);
  });
}

// The map layer's questions

// Only the arrows of one-way roads are worth reading a chart's roads for: those of the chart under the car and, on a close
// map, which shows few charts, those of its neighbours.
std::shared_ptr<MapRouter> RouteTraffic::JmnGetNdxJamData(int chart) {
  return keeper_.Guard().Run("JmnGetNdxJamData", [&] {
    const TrCamera* const camera = GetApp().GetCamera();
    const bool isClose = camera && camera->GetState().scale <= kCloseScale;
    const bool makesRouter = keeper_.Maker().HasNoDestination() && keeper_.Jams()->GetRendererOption() &&
                             (isClose || chart == keeper_.Jams()->GetRendererChart());
    return makesRouter ? keeper_.Maps().GetRouter(chart) : keeper_.Maps().FindRouter(chart);
  });
}

void RouteTraffic::JmnFillRouteFlagVec(int chart, std::vector<bool>& onRoute) {
  onRoute = keeper_.Maker().GetElementFlags(chart, RouterKind::kRoads);
}

// The driver's wishes and the car's passages

void RouteTraffic::Bypass() {
  const jRouteRecord* const record = keeper_.Maker().Current();
  const uint32_t node = keeper_.Guidance().currentNode;
  const auto router = record ? keeper_.Maps().GetRouter(record->chart, record->layer) : nullptr;
  if (!router || node == kNoIndex) return;
  if (node >= record->items.size()) return LogPrintf("VIn");
  std::vector<int32_t> ways;
  double left = router->MetresToUnits(kBypassM);
  for (size_t i = node + 1; i < record->items.size() && left >= 0; ++i) {
    ways.push_back(record->ways[i]);
    left -= record->items[i].length;
  }
  if (ways.empty()) return;
  router->Jams().AddBypass(ways);
  keeper_.MakeRouteCore(MakeReason::kBypass);
}

void RouteTraffic::AppendPassages(std::vector<TariRecord>& records) {
  keeper_.Guard().Run("append_tari_data", [&] {
    PassageLog* const log = tracking_.Passages();
    const ChartRecord* const chart = keeper_.Maps().Document().GetChart(tracking_.GetChart());
    // The ways of yards have numbers of their own, which the service would take for roads.
    if (!log || !chart || tracking_.GetLayer() != RouterKind::kRoads) return;
    for (PassageRecord passage; log->PopPassage(passage);) {
      if (const auto record = RecordOf(passage, *chart)) records.push_back(*record);
    }
  });
}
