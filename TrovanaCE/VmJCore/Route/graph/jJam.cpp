#include "VmJCore/Route/graph/jJam.h"

#include <algorithm>
#include <cassert>

#include "TrUtils/logs/ErrorLog.h"
#include "VmJCore/Route/graph/jNdxCache.h"
#include "VmJCore/Route/graph/jNdxGraph.h"

namespace {

// States come from traffic data, which may be older than the chart.
bool HasState(const jNdxGraph& graph, uint32_t state) {
  if (state < graph.StateCount()) return true;
  LogPrintf("VIn");
  return false;
}

// Seven bits hold a speed. Data may have faster ones, of which the low bits alone would be a jam.
uint8_t Stored(uint32_t speedKmh) { return static_cast<uint8_t>(std::min(speedKmh, jJamLayer::kNoSpeed - 1)); }

// Gives the speed to all links of a state.
void FillLinks(uint8_t* allLinks, RoadState from, uint8_t speed) {
  uint8_t* const links = allLinks + from.FirstLink();
  const uint32_t count = from.LinkCount();
  // Most states have one to four links. These four places are all of them, without a loop of unforeseen length.
  if (count >= 1 && count <= 4) {
    links[0] = links[(count - 1) / 2] = links[count / 2] = links[count - 1] = speed;
  } else {
    std::fill_n(links, count, speed);
  }
}

}  // namespace

jJamLayer::jJamLayer(const jNdxGraph& graph) : hasSpeed_(graph.StateCount() / 64 + 1) {}

jJamDense::jJamDense(const jNdxGraph& graph, const jNdxCache& cache)
    : jJamLayer(graph),
      graph_(graph),
      states_(graph.StateCount()),
      links_(graph.LinkCount()),
      changed_(graph.StateCount()) {
  const std::span<const RoadState> roads = graph.States();
  uint8_t *const states = states_.data(), *const links = links_.data();
  for (uint32_t state = 0; state < roads.size(); ++state) {
    const auto speed = static_cast<uint8_t>(cache.SpeedKmh(graph.WayOf(state)));
    states[state] = speed;
    FillLinks(links, roads[state], speed);
  }
}

jJamDense::jJamDense(const jNdxGraph& graph, const jJamDense& base)
    : jJamLayer(base), graph_(graph), states_(base.states_), links_(base.links_), changed_(base.states_.size()) {}

std::optional<uint32_t> jJamDense::SpeedKmh(uint32_t state) const {
  if (!HasState(graph_, state)) return std::nullopt;
  const uint32_t speed = states_[state] & kNoSpeed;
  return speed == kNoSpeed ? std::nullopt : std::optional(speed);
}

void jJamDense::AddSpeeds(uint32_t state, std::vector<JamSpeed>& speeds) const {
  if (!HasState(graph_, state) || !changed_[state]) return;
  const auto add = [&speeds](uint8_t value, uint32_t target) {
    if ((value & kSet) && (value & kNoSpeed) != kNoSpeed) speeds.push_back({value & kNoSpeed, target});
  };
  const size_t before = speeds.size();
  uint32_t link = graph_.States()[state].FirstLink();
  for (const RoadLink to : graph_.LinksOf(state)) add(links_[link++], to.Target());
  // The speed towards the only road that goes on is that of the state.
  if (speeds.size() != before + 1) add(states_[state], 0);
}

void jJamDense::SetSpeed(uint32_t state, JamSpeed speed) {
  if (!HasState(graph_, state)) return;
  changed_[state] = true;
  NoteSpeedFor(state);
  const uint8_t value = static_cast<uint8_t>(Stored(speed.speedKmh) | kSet);
  if (speed.target == 0) return SetStateSpeed(state, value);
  uint32_t link = graph_.States()[state].FirstLink();
  for (const RoadLink to : graph_.LinksOf(state)) {
    if (to.Target() == speed.target) {
      links_[link] = value;
      return;
    }
    ++link;
  }
}

void jJamDense::TakeLinkSpeeds(std::span<const uint8_t> speeds) {
  assert(speeds.size() == links_.size());
  for (uint32_t state = 0; state < states_.size(); ++state) {
    const RoadState& from = graph_.States()[state];
    for (uint32_t link = from.FirstLink(); link < from.FirstLink() + from.LinkCount(); ++link) {
      if ((speeds[link] & kNoSpeed) == kNoSpeed) continue;
      links_[link] = speeds[link];
      NoteSpeedFor(state);
    }
  }
}

// Also for all who drive on from there.
void jJamDense::SetStateSpeed(uint32_t state, uint8_t speed) {
  states_[state] = speed;
  FillLinks(links_.data(), graph_.States()[state], speed & kNoSpeed);
}

std::span<const jJamTable::Entry> jJamTable::EntriesOf(uint32_t state) const {
  if (!finished_ || state >= graph_.StateCount() || !HasSpeedFor(state)) return {};
  const auto first = std::ranges::lower_bound(entries_, state, {}, &Entry::state);
  const auto last = std::ranges::upper_bound(entries_, state, {}, &Entry::state);
  return {first, last};
}

std::optional<uint32_t> jJamTable::SpeedKmh(uint32_t state) const {
  const std::span<const Entry> entries = EntriesOf(state);
  if (use_ != kTraffic || entries.empty()) return std::nullopt;
  return entries.front().SpeedKmh();
}

void jJamTable::AddSpeeds(uint32_t state, std::vector<JamSpeed>& speeds) const {
  if (use_ != kTraffic) return;
  for (const Entry& entry : EntriesOf(state)) speeds.push_back({entry.SpeedKmh(), entry.Target()});
}

void jJamTable::SetSpeed(uint32_t state, JamSpeed speed) {
  if (!HasState(graph_, state)) return;
  finished_ = false;
  NoteSpeedFor(state);
  entries_.push_back({state, (speed.target & 0xFFFFFF) | uint32_t{Stored(speed.speedKmh)} << 24 |
                                 (use_ == kTraffic ? Entry::kSet : 0)});
}

// As in a dense layer the later speed holds, and one without a target replaces all that were set for its state before.
void jJamTable::Finish() {
  std::ranges::reverse(entries_);
  std::ranges::stable_sort(entries_, {}, &Entry::state);
  std::optional<uint32_t> replaced;
  auto kept = entries_.begin();
  for (const Entry& entry : entries_) {
    if (entry.state == replaced) continue;
    if (entry.Target() == 0) replaced = entry.state;
    *kept++ = entry;
  }
  entries_.erase(kept, entries_.end());
  const auto key = [](const Entry& entry) { return uint64_t{entry.state} << 32 | entry.Target(); };
  std::ranges::stable_sort(entries_, {}, key);
  entries_.erase(std::ranges::unique(entries_, {}, key).begin(), entries_.end());
  finished_ = true;
}
