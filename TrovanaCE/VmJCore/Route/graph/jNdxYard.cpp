#include "VmJCore/Route/graph/jNdxYard.h"

#include <algorithm>
#include <cstring>

#include "VmJCore/Route/graph/ReadRecords.h"

namespace {

struct YardFile {
  YardHeader header;
  std::vector<uint16_t> lengths;
  std::vector<YardState> states;
  std::vector<YardLink> links;

  bool Read(jStream& stream, const jMapIdentity& identity) {
    const YardHeader expected;
    return stream.ReadExact(&header, sizeof header) && std::memcmp(header.magic, expected.magic, 4) == 0 &&
           header.version <= expected.version && header.identity.mapId == identity.mapId &&
           header.identity.version == identity.version && header.elementCount != 0 &&
           header.elementCount <= kMaxElements && header.linkCount <= GraphHeader::kMaxLinks && header.unit != 0 &&
           ReadRecords(stream, header.elementCount, lengths) && ReadRecords(stream, 2 * header.elementCount, states) &&
           ReadRecords(stream, header.linkCount, links);
  }
};

template <class T>
void Append(std::vector<uint8_t>& bytes, const T& record) {
  const auto* data = reinterpret_cast<const uint8_t*>(&record);
  bytes.insert(bytes.end(), data, data + sizeof record);
}

// As a road graph's file, so that it is checked like one. An exit has no links: they lead elsewhere.
std::vector<uint8_t> GraphFile(const YardFile& yard) {
  GraphHeader header;
  header.elementCount = yard.header.elementCount;
  header.linkCount = yard.header.linkCount;
  std::vector<uint8_t> bytes;
  Append(bytes, header);
  for (const uint16_t length : yard.lengths) {
    Append(bytes, Uint24(std::min((length + 1u) * yard.header.unit - 1, kNeverCost)));
  }
  for (const YardState state : yard.states) {
    Append(bytes, StateWord::Make(state.FirstLink(), state.word & YardState::kExit ? 0 : state.LinkCount()));
  }
  for (const YardLink link : yard.links) {
    RoadLink turn = RoadLink::Make(link.Target(), 0, 0);  // nobody minds turns in a yard
    if (link.word & YardLink::kBlocked) turn.word |= RoadLink::kBlocked;
    Append(bytes, turn);
  }
  return bytes;
}

std::vector<uint8_t> CacheFile(const YardFile& yard, uint32_t speedKmh) {
  const uint32_t count = yard.header.elementCount;
  CacheHeader header;
  header.elementCount = count;
  std::vector<uint8_t> bytes;
  Append(bytes, header);
  const auto speedOf = [&](uint32_t state) {
    return static_cast<uint8_t>(yard.states[state].word & YardState::kClosed ? 0 : speedKmh << 1 | RoadSpeeds::kOpen);
  };
  for (uint32_t element = 0; element < count; ++element) {
    Append(bytes, RoadSpeeds{.along = speedOf(count + element), .against = speedOf(count - element)});
  }
  bytes.resize(bytes.size() + count * sizeof(uint32_t));  // no streets
  return bytes;
}

// Those that lead nowhere are left out.
std::vector<jNdxYard::Exit> FindExits(const YardFile& yard) {
  std::vector<jNdxYard::Exit> exits;
  const int32_t count = static_cast<int32_t>(yard.header.elementCount);
  for (int32_t way = 1 - count; way < count; ++way) {
    const YardState state = yard.states[way + count];
    const uint32_t end = state.FirstLink() + state.LinkCount();
    if (!(state.word & YardState::kExit) || state.LinkCount() == 0 || end > yard.links.size()) continue;
    const YardLink road = yard.links[end - 1];
    if (road.Target() == 0) continue;
    exits.push_back({.way = way,
                     .roadElement = static_cast<int32_t>(road.Target()),
                     .position = static_cast<uint8_t>(road.Position()),
                     .canLeave = !(road.word & YardLink::kBlocked),
                     .canEnter = !(road.word & YardLink::kNoEntry)});
  }
  return exits;
}

}  // namespace

bool jNdxYard::Load(jStream& stream, const jMapIdentity& identity, uint32_t speedKmh) {
  YardFile file;
  if (!file.Read(stream, identity)) return false;
  jNdxYard yard;
  jMemStream cache(CacheFile(file, std::clamp(speedKmh, 1u, 20u))), graph(GraphFile(file));
  if (!yard.cache_.Load(cache, {}) || !yard.graph_.Load(graph, {}, yard.cache_)) return false;
  yard.exits_ = FindExits(file);
  *this = std::move(yard);
  return true;
}
