#include "VmJCore/Route/graph/jNdxGraph.h"

#include <algorithm>
#include <cstring>

#include "TrUtils/logs/ErrorLog.h"
#include "VmJCore/Route/graph/ReadRecords.h"
#include "VmJCore/Route/graph/jNdxCache.h"

namespace {

constexpr uint32_t kClosedSpeedKmh = 2;

bool ReadHeader(jStream& stream, const jMapIdentity& identity, GraphHeader& header) {
  const bool read = stream.ReadExact(&header, sizeof header);
  if (!read || header.marker != GraphHeader::kMarker) {
    LogPrintf("jRgNdxDataXi::load::readver");
    return false;
  }
  if (std::memcmp(header.magic, GraphHeader::kMagic, 4) != 0 || header.version != GraphHeader::kVersion) {
    LogPrintf("jRgNdxDataXi::load::wrong tag\ver");
    return false;
  }
  if (const jMapIdentity own = header.identity; !own.Matches(identity)) {
    LogPrintf("jRgNdxDataXi::load::no same");
    return false;
  }
  if (header.elementCount > kMaxElements || header.linkCount > GraphHeader::kMaxLinks || header.scale == 0) {
    LogPrintf("jRgNdxDataXi::load::amedge");
    return false;
  }
  if (header.elementCount == 0) {
    LogPrintf("jRgNdxDataXi::load::init arrays");
    return false;
  }
  return true;
}

// The file numbers states from the last way against its points to the last one along them.
constexpr uint32_t kNoState = 1;  // which no file can name
void TakeLinks(uint32_t elementCount, std::vector<RoadLink>& links) {
  for (RoadLink& link : links) {
    const uint32_t inFile = link.Target();
    const bool isState = inFile != 0 && inFile < 2 * elementCount;
    const uint32_t target = isState ? jNdxGraph::StateOf(static_cast<int32_t>(inFile - elementCount)) : kNoState;
    link.word += target - inFile;
  }
}

// False when a state has links that aren't there, or that lead to none.
bool TakeStates(const std::vector<uint32_t>& words, std::span<const RoadLink> links, std::vector<RoadState>& states) {
  states.resize(words.size());
  const int32_t elementCount = static_cast<int32_t>(words.size() / 2);
  for (int32_t way = 1 - elementCount; way < elementCount; ++way) {
    const RoadState from{words[way + elementCount]};
    if (from.LinkCount() == 0) continue;
    if (from.FirstLink() + from.LinkCount() > links.size()) return false;
    for (const RoadLink link : links.subspan(from.FirstLink(), from.LinkCount())) {
      if (link.Target() == kNoState) return false;
    }
    states[jNdxGraph::StateOf(way)].word =
        StateWord::Make(from.FirstLink(), from.LinkCount()) | (from.word & StateWord::kUturnBlocked);
  }
  return true;
}

uint64_t RandomOf(uint32_t state) {
  const uint64_t number = (state + 1) * 0x9E3779B97F4A7C15;
  return (number ^ number >> 32) * 0xD6E8FEB86659FD93;
}

}  // namespace

bool jNdxGraph::Load(jStream& stream, const jMapIdentity& identity, const jNdxCache& cache) {
  GraphHeader header;
  if (!ReadHeader(stream, identity, header)) return false;
  const uint32_t count = header.elementCount;
  std::vector<Uint24> lengths;
  std::vector<uint32_t> words;
  jNdxGraph graph;
  if (!ReadRecords(stream, count, lengths) || !ReadRecords(stream, 2 * count, words) ||
      !ReadRecords(stream, header.linkCount, graph.links_)) {
    LogPrintf("jRgNdxDataXi::load::read (%u)", 11 * count + 4 * header.linkCount);
    return false;
  }
  TakeLinks(count, graph.links_);
  if (cache.ElementCount() < count || !TakeStates(words, graph.links_, graph.states_)) {
    LogPrintf("jRgNdxDataXi::load::links");
    return false;
  }
  graph.scale_ = header.scale;
  graph.lengths_.reserve(count);
  for (const Uint24 length : lengths) graph.lengths_.push_back(length.Get() * 255 / header.scale);
  graph.states_[0].word = graph.states_[1].word = RoadState::kNoWay;
  graph.Refresh(cache);
  *this = std::move(graph);
  return true;
}

size_t jNdxGraph::GetDataSize() const {
  return lengths_.size() * sizeof lengths_[0] + states_.size() * sizeof states_[0] + links_.size() * sizeof links_[0] +
         places_.points.size() * sizeof places_.points[0];
}

void jNdxGraph::Refresh(const jNdxCache& cache) {
  turnUnit_ = static_cast<uint32_t>(uint64_t{scale_} * cache.TurnUnit() / 255);
  for (uint32_t element = 1; element < ElementCount(); ++element) RefreshElement(cache, element);
  if (!hasOpenJunctions_) FindOpenJunctions();
}

void jNdxGraph::FindOpenJunctions() {
  // Where each way leads, its U-turn included: the sum of random numbers stands for the set. 0 where a turn is forbidden
  // or dear.
  std::vector<uint64_t> onward(StateCount());
  for (uint32_t state = 0; state < StateCount(); ++state) {
    uint64_t sum = RandomOf(ReverseOf(state));
    bool isFree = !UturnOf(state).IsBlocked();
    for (const RoadLink link : LinksOf(state)) {
      sum += RandomOf(link.Target());
      isFree &= !link.IsBlocked() && link.Factor() <= RoadLink::kWholeFactor;
    }
    onward[state] = isFree ? sum : 0;
    states_[state].word |= RoadState::kOpenJunction;
  }
  for (uint32_t state = 0; state < StateCount(); ++state) {
    for (const RoadLink link : LinksOf(state)) {
      const uint32_t other = ReverseOf(link.Target());
      if (onward[state] == 0 || onward[state] != onward[other]) states_[other].word &= ~RoadState::kOpenJunction;
    }
  }
  hasOpenJunctions_ = true;
}

void jNdxGraph::RefreshElement(const jNdxCache& cache, uint32_t element) {
  for (const int32_t way : {static_cast<int32_t>(element), -static_cast<int32_t>(element)}) {
    RoadState& state = states_[StateOf(way)];
    const bool closed = cache.IsClosed(way);
    state.word &= ~(RoadState::kNoWay | RoadState::kClosed);
    state.word |= closed ? RoadState::kClosed : cache.HasRoad(way) ? 0 : RoadState::kNoWay;
    const uint32_t speed = closed ? kClosedSpeedKmh : cache.SpeedKmh(way);
    const uint64_t time = speed == 0 ? kNeverCost : uint64_t{lengths_[element]} * 64 / speed;
    state.driveTime = static_cast<uint32_t>(std::min<uint64_t>(time, kNeverCost));
  }
}

bool jNdxGraph::HasLink(int32_t way, int32_t next) const {
  const auto leadsThere = [target = StateOf(next)](RoadLink link) { return link.Target() == target; };
  return std::ranges::any_of(LinksOf(StateOf(way)), leadsThere);
}

void jNdxGraph::AddSuccessors(int32_t way, std::vector<int32_t>& ways) const {
  for (const RoadLink link : LinksOf(StateOf(way))) {
    if (IsDrivable(link.Target())) ways.push_back(WayOf(link.Target()));
  }
}

void jNdxGraph::SetBlocked(uint32_t link, bool blocked) {
  uint32_t& word = links_[link].word;
  word = blocked ? word | RoadLink::kBlocked : word & ~RoadLink::kBlocked;
  hasOpenJunctions_ = false;
}
