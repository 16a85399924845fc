#include "netsvc/traffic/JamManager.h"

#include <set>
#include <utility>

#include "TrUtils/NumCast.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/logs/ErrorLog.h"
#include "mapdata/MapsDocument.h"
#include "platform/Clock.h"

namespace {

constexpr uint32_t kErrorPauseMs = 15'000;

// 0 for a time that is not known.
uint32_t UnixTimeOf(double days) { return RoundCast<uint32_t>((days - UnixToOle(0)) * 86400); }

void Drop(HeldJams& jams) {
  jams.bytes = {};
  jams.version = 0;
}

}  // namespace

JamManager::JamManager(MapsDocument& maps, SrvProtProcessManager& processes)
    : maps_(maps), processes_(processes), renderer_(maps) {
  maps_.AddListener(this);
  processes_.AddTaskObject(TaskScheduler::kRepeat, this);
}

JamManager::~JamManager() {
  session_.Cancel();
  processes_.RemoveTask(static_cast<Task*>(this));
  maps_.RemoveListener(this);
}

// Which charts are wanted

JamManager::WantedChart JamManager::Want(int chart) const {
  const ChartRecord* record = maps_.GetChart(chart);
  return record ? WantedChart{chart, record->path} : WantedChart{};
}

JamManager::ChartState* JamManager::StateOf(int chart) {
  const ChartRecord* record = maps_.GetChart(chart);
  const auto found = record ? states_.find(record->mapId) : states_.end();
  return found != states_.end() ? &found->second : nullptr;
}

void JamManager::SetListenerCharts(uint32_t key, std::span<const int> charts) {
  std::vector<WantedChart>& wanted = listeners_[key].charts;
  if (std::ranges::equal(wanted, charts, {}, &WantedChart::index)) return;
  wanted.clear();
  for (const int chart : charts) wanted.push_back(Want(chart));
  if (RenewStates()) NotifyListeners();
}

// False when it is time to ask again.
bool JamManager::HasAskedFor(uint32_t mapId) const {
  const auto asked = askedTicks_.find(mapId);
  return asked != askedTicks_.end() && platform::TickCount() - asked->second < kPeriodMs;
}

// Afterwards exactly the wanted charts have a state, and a download is due when there is no recent news of one. True when
// something was read from the files.
bool JamManager::RenewStates() {
  std::map<uint32_t, ChartState> old = std::exchange(states_, {});
  bool loaded = false;
  for (const auto& [key, listener] : listeners_) {
    for (const WantedChart& wanted : listener.charts) {
      const ChartRecord* record = maps_.GetChart(wanted.index);
      if (!record || states_.contains(record->mapId)) continue;
      ChartState& state = states_[record->mapId] = std::move(old[record->mapId]);
      if (state.chart != -1) continue;
      state.chart = wanted.index;
      std::optional<HeldJams> jams = cache_.LoadJams(*record, JamCache::kFresh);
      std::optional<HeldUpdate> update = cache_.LoadUpdate(*record);
      if (jams) state.jams = std::move(*jams);
      if (update) state.update = std::move(*update);
      loaded = loaded || jams || update;
    }
  }
  for (const auto& [mapId, state] : states_) isWoken_ |= !HasAskedFor(mapId);
  return loaded;
}

void JamManager::SetJamsShown(bool shown) {
  showsJams_ = shown;
  if (!shown) {
    session_.Cancel();
    SetStatus(JamDownloadStatus::kNothing);
    askedTicks_.clear();
    for (auto& [mapId, state] : states_) Drop(state.jams);
  }
  std::erase_if(states_, [](const auto& entry) { return entry.second.jams.bytes.empty(); });  // They are read again.
  RenewStates();
  NotifyListeners();
}

// The held data may belong to a chart that is being replaced, and a running download uses the old chart indices.
void JamManager::OnAtlasCleared() {
  if (session_.IsRunning()) status_.state = JamDownloadStatus::kNothing;
  session_.Cancel();
  states_.clear();
  askedTicks_.clear();
  renderer_.SetChart(-1);
}

// Listeners get the data when they make their routers anew.
void JamManager::OnAtlasRebuilt() {
  for (auto& [key, listener] : listeners_) {
    for (WantedChart& wanted : listener.charts) wanted.index = maps_.FindChartByName(wanted.path);
  }
  states_.clear();
  RenewStates();
  SelectForward(maps_.FindChartByName(drawn_.path));
}

// Delivery

void JamManager::NotifyListeners(std::optional<int> only) {
  std::map<JamListener*, std::set<int>> chartsOfSink;
  for (const auto& [key, listener] : listeners_) {
    for (const WantedChart& wanted : listener.charts) {
      if (listener.sink && only.value_or(wanted.index) == wanted.index)
        chartsOfSink[listener.sink].insert(wanted.index);
    }
  }
  for (const auto& [sink, charts] : chartsOfSink) {
    bool delivered = false;
    for (const int chart : charts) delivered |= Deliver(*sink, chart);
    if (delivered && !only) sink->JmnAllMapsProceeded();
  }
}

// False when the chart has no state.
bool JamManager::Deliver(JamListener& sink, int chart) {
  if (ChartState* state = StateOf(chart); state && !state->update.bytes.empty()) {
    sink.JmnRefreshUpdate(chart, std::exchange(state->update.bytes, {}));
  }
  const ChartState* state = StateOf(chart);  // The listener may have changed the wanted charts.
  if (!state) return false;
  if (const HeldJams& jams = state->jams; showsJams_ && !jams.bytes.empty()) {
    const bool isStale = !(OleNow() - jams.time < kJamsFreshDays);
    sink.JmnRefreshJams(chart, {jams.bytes, jams.variant, jams.format, jams.time, isStale});
  } else {
    sink.JmnClearJams(chart);
  }
  return true;
}

bool JamManager::GetChartTimes(int chart, JamTimes& times) {
  const ChartRecord* record = maps_.GetChart(chart);
  if (!record) return false;
  if (const ChartState* state = StateOf(chart)) {
    times = {UnixTimeOf(state->jams.time), UnixTimeOf(state->update.time)};
    return true;
  }
  const std::optional<HeldJams> jams = cache_.LoadJams(*record, JamCache::kAnyAge);
  const std::optional<HeldUpdate> update = cache_.LoadUpdate(*record);
  times = {jams ? UnixTimeOf(jams->time) : 0, update ? UnixTimeOf(update->time) : 0};
  return jams || update;
}

// Downloads

// A request that comes during a download waits for its end.
bool JamManager::IsDueNow() { return !session_.IsRunning() && std::exchange(isWoken_, false); }

Job* JamManager::CreateJob() {
  if (!showsJams_) {
    NotifyListeners();
    return nullptr;
  }
  std::vector<JuxiChartEntry> charts;
  for (const auto& [mapId, state] : states_) {
    const ChartRecord& record = *maps_.GetChart(state.chart);
    askedTicks_[mapId] = platform::TickCount();
    charts.push_back({.chart = state.chart,
                      .mapId = mapId,
                      .version = static_cast<uint16_t>(record.version),
                      .subversion = static_cast<uint16_t>(record.subversion),
                      .stamp = record.roadElements,
                      .wanted = JuxiChartEntry::kJams | JuxiChartEntry::kUpdates | JuxiChartEntry::kExtras,
                      .jamVersion = state.jams.version,
                      .updateVersion = state.update.version});
  }
  if (charts.empty()) {
    if (trace_) LogPrintf("JM:DOSP:c2jm.empty");
    status_.state = JamDownloadStatus::kNothing;
    return nullptr;
  }
  JamDownloadSink& sink = *this;
  session_ = processes_.AdoptSession(std::make_unique<JuxiSession>(sink, UsersRequest(), std::move(charts)));
  status_.state = JamDownloadStatus::kRunning;
  return session_.Get();
}

void JamManager::OnChunk(const JamChunk& chunk) {
  const ChartRecord* record = maps_.GetChart(chunk.chart);
  ChartState* state = StateOf(chunk.chart);
  if (!state || record->mapId != chunk.mapId) return;
  state->jams.format = chunk.format;
  if (chunk.type == JamChunk::kUpdate) {
    if (chunk.variant != 0) return LogPrintf("VIn");
    state->update = {{chunk.payload.begin(), chunk.payload.end()}, chunk.time, chunk.version};
    cache_.SaveUpdate(*record, state->update);
  } else if (chunk.type == JamChunk::kJams) {
    if (chunk.variant >= kJamVariants) return LogPrintf("VIn");
    if (TakeJams(chunk, state->jams)) cache_.SaveJams(*record, state->jams);
  }
}

// A chunk that doesn't match the held jams drops them, so that the next download asks for whole data.
bool JamManager::TakeJams(const JamChunk& chunk, HeldJams& held) {
  const uint32_t size = chunk.unpackedSize;
  const bool namesAnotherBase = chunk.baseVersion != chunk.version;
  const bool isDifference = namesAnotherBase && chunk.baseVersion != 0;
  const bool hasAnotherSize = size != 0 && held.bytes.size() != size;
  std::optional<std::vector<uint8_t>> bytes =
      size != 0 ? UnpackJams(chunk.payload, size) : std::vector(chunk.payload.begin(), chunk.payload.end());
  if (!bytes || (namesAnotherBase && hasAnotherSize && !held.bytes.empty())) {
    Drop(held);
    return false;
  }
  if (isDifference) {
    if (held.version != chunk.baseVersion) return false;
    if (hasAnotherSize) {
      Drop(held);
      return false;
    }
    for (uint32_t i = 0; i < size; ++i) (*bytes)[i] ^= held.bytes[i];
  }
  held = {std::move(*bytes), chunk.variant, chunk.format, chunk.time, chunk.version};
  return true;
}

void JamManager::OnUpdateEnd() {
  SetStatus(JamDownloadStatus::kDone);
  NotifyListeners();
}

void JamManager::OnUpdateError(ErrorClass error) {
  SetStatus(JamDownloadStatus::kFailed, error);
  askedTicks_.clear();
  if (!errorToldTick_ || status_.changeTick - *errorToldTick_ >= kErrorPauseMs) {
    errorToldTick_ = status_.changeTick;
    if (errorSink_) errorSink_("errorupdate");
  }
  NotifyListeners();
}

void JamManager::SetStatus(JamDownloadStatus::State state, ErrorClass error) {
  status_ = {.state = state, .changeTick = platform::TickCount(), .errorClass = static_cast<uint32_t>(error)};
}

// Drawing

void JamManager::SelectForward(int chart) {
  if (chart == renderer_.GetChart()) return;
  drawn_ = Want(chart);
  renderer_.SetChart(drawn_.index);
}

void JamManager::SetJamLevel(int level) {
  const int allowed = std::clamp(level, 0, static_cast<int>(JamMode::kLinesWithSpeeds));
  if (allowed != level) LogPrintf("MBe");
  renderer_.SetMode(static_cast<JamMode>(allowed));
}
