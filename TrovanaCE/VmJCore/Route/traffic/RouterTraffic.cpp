#include "VmJCore/Route/traffic/RouterTraffic.h"

#include <utility>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/jStream.h"
#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "platform/Clock.h"

namespace {

constexpr size_t kLargestTable = 2048;  // more speeds go into a dense layer
constexpr int32_t kBypassMs = 20 * 60'000;
constexpr double kMinutesPerDay = 1440;

bool HasWay(const jNdxGraph& graph, int32_t way) { return std::abs(int64_t{way}) < graph.ElementCount(); }

// Records come from outside, and may be for another chart.
bool IsOnRoad(MapRouter& router, const JamRecord& record) {
  const jNdxGraph& graph = *router.Graph();
  return HasWay(graph, record.way) && HasWay(graph, record.nextWay) && router.Cache()->HasRoad(record.way);
}

// The records' roads lie all over a large graph, so each is fetched from memory while earlier ones are worked on.
constexpr size_t kRecordsAhead = 16;
void PrefetchState(const jNdxGraph& graph, int32_t way) {
  if (HasWay(graph, way)) __builtin_prefetch(&graph.States()[jNdxGraph::StateOf(way)]);
}

uint32_t TargetOf(const JamRecord& record) { return record.nextWay != 0 ? jNdxGraph::StateOf(record.nextWay) : 0; }

// A dense layer takes the first speed that it gets for a road as that of the whole road, unless it closes a turn.
bool SpeaksForWholeRoad(const JamRecord& record, int32_t previousWay) {
  return record.nextWay == 0 || (record.speedKmh != 0 && record.way != previousWay);
}

}  // namespace

// The forecast

void RouterTraffic::ApplyForecast() {
  const auto open = [this] { return router_.Source().OpenSeekableStream(ChartText::kJamStatistics); };
  if (!std::exchange(hasLookedForForecast_, true)) {
    if (const auto file = open()) forecast_ = ForecastTable::Load(*file, router_.Source().Identity());
  }
  if (!forecast_) return;
  const std::optional<uint32_t> slot = forecast_->FindSlot(TimeNow());
  if (slot && slot == forecastSlot_) return;
  forecastSlot_ = slot;
  const std::unique_ptr<jStream> file = slot ? open() : nullptr;
  std::vector<JamRecord> records;
  const bool hasSpeeds = file && ForecastTable::ReadSlot(*file, *slot, records) && !records.empty();
  router_.SetUsualSpeeds(hasSpeeds ? ForecastLayer(records) : nullptr);
}

std::unique_ptr<jJamLayer> RouterTraffic::ForecastLayer(std::span<const JamRecord> records) {
  const bool isDense = records.size() > kLargestTable;
  std::unique_ptr<jJamLayer> layer;
  if (isDense) {
    layer = std::make_unique<jJamDense>(*router_.Graph(), *router_.Cache());
  } else {
    layer = std::make_unique<jJamTable>(*router_.Graph(), jJamTable::kUsual);
  }
  int32_t previousWay = 0;
  for (const JamRecord& record : records) {
    const bool isWhole = isDense && SpeaksForWholeRoad(record, std::exchange(previousWay, record.way));
    if (!IsOnRoad(router_, record)) continue;
    layer->SetSpeed(jNdxGraph::StateOf(record.way), {record.speedKmh, isWhole ? 0 : TargetOf(record)});
  }
  layer->Finish();
  return layer;
}

// The traffic

// The usual speeds are made from open roads, or what traffic closes now would stay closed in them.
void RouterTraffic::BeginRefresh() {
  router_.ReopenWays();
  ApplyForecast();
}

bool RouterTraffic::RefreshJams(const JamData& jams, double now) {
  const jNdxGraph* const graph = router_.Graph();
  if (!graph) return false;
  if (jams.variant == kSnapshot) {
    if (jams.bytes.size() != size_t{graph->StateCount()} + graph->LinkCount()) return false;
    BeginRefresh();
    ApplySnapshot(jams.bytes, jams.isStale);
  } else {
    std::vector<JamRecord> records;
    if (!DecodeJamPacket(jams.bytes, records)) return false;
    BeginRefresh();
    ApplyRecords(records, (now - jams.time) * kMinutesPerDay);
  }
  return true;
}

bool RouterTraffic::ClearJams() {
  if (!router_.Graph()) return false;
  BeginRefresh();
  Install(nullptr);
  return true;
}

// A speed byte for each state, in the order of the chart's file, then one for each link.
void RouterTraffic::ApplySnapshot(std::span<const uint8_t> bytes, bool closuresOnly) {
  const jNdxGraph& graph = *router_.Graph();
  std::unique_ptr<jJamDense> traffic = NewDenseTraffic();
  std::vector<int32_t> closed;
  const auto elements = static_cast<int32_t>(graph.ElementCount());
  for (int32_t way = 1 - elements; way < elements; ++way) {
    const uint32_t speed = bytes[static_cast<size_t>(elements + way)] & jJamLayer::kNoSpeed;
    if (way == 0 || speed == jJamLayer::kNoSpeed || (closuresOnly && speed != 0)) continue;
    if (speed == 0 && router_.Cache()->HasRoad(way)) closed.push_back(way);
    traffic->SetSpeed(jNdxGraph::StateOf(way), {speed});
  }
  if (!closuresOnly) traffic->TakeLinkSpeeds(bytes.subspan(graph.StateCount()));
  Install(std::move(traffic), closed);
}

void RouterTraffic::ApplyRecords(std::span<const JamRecord> records, double minutesPassed) {
  std::unique_ptr<jJamLayer> traffic = NewTraffic(records.size());
  const bool isDense = dynamic_cast<jJamDense*>(traffic.get()) != nullptr;
  std::vector<int32_t> closed;
  int32_t previousWay = 0;  // of the records that were taken
  for (size_t i = 0; i < records.size(); ++i) {
    if (i + kRecordsAhead < records.size()) PrefetchState(*router_.Graph(), records[i + kRecordsAhead].way);
    const JamRecord& record = records[i];
    const bool closesRoad = record.nextWay == 0 && record.speedKmh == 0;
    if (!IsOnRoad(router_, record) || !(closesRoad || record.endMinutes >= minutesPassed)) continue;
    if (closesRoad) closed.push_back(record.way);
    const uint32_t state = jNdxGraph::StateOf(record.way);
    if (isDense ? SpeaksForWholeRoad(record, previousWay) : record.nextWay == 0)
      traffic->SetSpeed(state, {record.speedKmh});
    if (record.nextWay != 0) traffic->SetSpeed(state, {record.speedKmh, TargetOf(record)});
    previousWay = record.way;
  }
  if (!isDense && previousWay == 0) traffic = nullptr;
  Install(std::move(traffic), closed);
}

// A search reads either one dense layer or the tables, so a dense layer of traffic includes the usual speeds.
std::unique_ptr<jJamDense> RouterTraffic::NewDenseTraffic() {
  const jNdxGraph& graph = *router_.Graph();
  if (const auto* usual = dynamic_cast<const jJamDense*>(router_.UsualSpeeds()))
    return std::make_unique<jJamDense>(graph, *usual);
  auto base = std::make_unique<jJamDense>(graph, *router_.Cache());
  const auto* usual = dynamic_cast<const jJamTable*>(router_.UsualSpeeds());
  if (!usual) return base;
  for (const jJamTable::Entry& entry : usual->Entries())
    base->SetSpeed(entry.state, {entry.SpeedKmh(), entry.Target()});
  return std::make_unique<jJamDense>(graph, *base);
}

std::unique_ptr<jJamLayer> RouterTraffic::NewTraffic(size_t speedCount) {
  const auto* usual = dynamic_cast<const jJamTable*>(router_.UsualSpeeds());
  const size_t total = speedCount + (usual ? usual->Entries().size() : 0);
  if (total > kLargestTable || (router_.UsualSpeeds() && !usual)) return NewDenseTraffic();
  return std::make_unique<jJamTable>(*router_.Graph(), jJamTable::kTraffic);
}

void RouterTraffic::Install(std::unique_ptr<jJamLayer> traffic, std::span<const int32_t> closedWays) {
  if (traffic) traffic->Finish();
  router_.SetTraffic(std::move(traffic));
  router_.CloseWays(closedWays);
}

// The bypass

void RouterTraffic::AddBypass(std::span<const int32_t> ways) {
  for (const int32_t way : ways) bypassed_.push_back({way, platform::TickCount()});
}

std::vector<bool> RouterTraffic::FindBypassedStates() {
  const auto isOver = [now = platform::TickCount()](const Bypassed& bypassed) {
    return static_cast<int32_t>(now - bypassed.tick) >= kBypassMs;
  };
  while (!bypassed_.empty() && isOver(bypassed_.front())) bypassed_.pop_front();
  const jNdxGraph* const graph = router_.Graph();
  if (bypassed_.empty() || !graph) return {};
  std::vector<bool> states(graph->StateCount());
  for (const Bypassed& bypassed : bypassed_) {
    if (HasWay(*graph, bypassed.way)) states[jNdxGraph::StateOf(bypassed.way)] = true;
  }
  return states;
}

uint32_t RouterTraffic::MeanSpeedKmh(uint32_t state) {
  std::vector<JamSpeed> speeds;
  for (const jJamLayer* layer : {router_.Traffic(), router_.UsualSpeeds()}) {
    if (layer && speeds.empty()) layer->AddSpeeds(state, speeds);
  }
  if (speeds.empty()) return router_.Cache() ? router_.Cache()->SpeedKmh(jNdxGraph::WayOf(state)) : 0;
  uint32_t sum = 0;
  for (const JamSpeed speed : speeds) sum += speed.speedKmh;
  return sum / static_cast<uint32_t>(speeds.size());
}
