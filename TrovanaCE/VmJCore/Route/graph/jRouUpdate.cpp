#include "VmJCore/Route/graph/jRouUpdate.h"

#include <cstdlib>
#include <cstring>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/Paths.h"
#include "VmJCore/Route/graph/jNdxCache.h"
#include "VmJCore/Route/graph/jNdxGraph.h"

namespace {

constexpr char kMagic[4] = {'C', 'U', 'P', 'D'};
constexpr uint32_t kMaxWords = 0xFFFFF;
constexpr int kNoLink = -1;

bool ReadHeaderFrom(ByteStream& stream, jRouUpdate::Header& header) {
  header = {};
  uint32_t word = stream.Get<uint32_t>();
  if (std::memcmp(&word, kMagic, sizeof kMagic) == 0) {
    word = stream.Get<uint32_t>();
  } else if (word > 3) {
    return false;
  }
  header.version = word;
  if (word >= 4) {
    header.number = stream.Get<uint32_t>();
    const double local = stream.Get<double>();
    header.time = local > 0 ? local - TimeZoneBiasMin() / 1440.0 : 0;
  }
  if (word >= 3) header.map = stream.Get<uint16_t>();
  return stream.Good() && word != 0;
}

// The link from one way to an element, in whichever direction it is driven then.
int FindLink(const jNdxGraph& graph, int32_t from, int32_t to) {
  const uint32_t state = graph.StateOf(from);
  uint32_t link = graph.States()[state].FirstLink();
  for (const RoadLink next : graph.LinksOf(state)) {
    if (std::abs(graph.WayOf(next.Target())) == to) return static_cast<int>(link);
    ++link;
  }
  return kNoLink;
}

int FindTurn(const jNdxGraph& graph, uint32_t fromWord, uint32_t toWord) {
  const int32_t element = fromWord & 0xFFFFFF;
  const int32_t to = toWord & 0xFFFFFF;
  const int32_t count = static_cast<int32_t>(graph.ElementCount());
  const int32_t from = fromWord & jRouUpdate::kFromAgainst ? -element : element;
  if (from == to || element >= count || to >= count) return kNoLink;
  const int link = FindLink(graph, from, to);
  return link != kNoLink ? link : FindLink(graph, -from, to);
}

// The entries about elements of the chart. Where several are about the same one, the first has the last word.
template <class Change>
void ForEach(const std::vector<uint32_t>& words, uint32_t elementCount, Change change) {
  for (auto word = words.rbegin(); word != words.rend(); ++word) {
    if (const uint32_t element = *word >> 8; element < elementCount) change(element, *word & 0xFF);
  }
}

}  // namespace

bool jRouUpdate::ReadHeader(std::span<const uint8_t> file, Header& header) {
  MemoryReader stream(file.data(), file.size());
  return ReadHeaderFrom(stream, header);
}

void jRouUpdate::BindTo(std::span<uint8_t> file, uint16_t chartVersion) {
  MemoryReader stream(file.data(), file.size());
  Header header;
  if (!ReadHeaderFrom(stream, header) || header.version < 3 || header.map != 0) return;
  std::memcpy(&file[stream.Tell() - sizeof header.map], &chartVersion, sizeof header.map);  // It ends the header.
}

bool jRouUpdate::Read(std::span<const uint8_t> file, const jMapIdentity& chart) {
  *this = {};
  MemoryReader stream(file.data(), file.size());
  if (!ReadHeaderFrom(stream, header_)) return false;
  if (header_.map != 0 && header_.map != chart.version) return false;
  for (const Array array : {kSpeeds, kTurns, kOpen}) {
    if (!ReadArray(stream, array)) return false;
  }
  stream.Get<uint32_t>();
  for (const Array array : {kKinds, kCategories, kAvoidedRoads}) {
    if (stream.Left() != 0 && !ReadArray(stream, array)) return false;
  }
  return stream.Good();
}

bool jRouUpdate::ReadArray(ByteStream& stream, Array array) {
  uint32_t count = 0;
  if (!stream.ReadCount(count, sizeof(uint32_t)) || count > kMaxWords) return false;
  if (count == 0) return true;
  if (array == kTurns && header_.version >= 2) {
    allowedWords_ = stream.Get<uint32_t>();
    if (allowedWords_ > count) return false;
  }
  arrays_[array].resize(count);
  return stream.Read(arrays_[array].data(), count * sizeof(uint32_t));
}

void jRouUpdate::Apply(jNdxCache& cache, jNdxGraph& graph) const {
  const uint32_t count = graph.ElementCount();
  ApplySpeeds(cache, count);
  ApplyTurns(graph);
  ForEach(arrays_[kOpen], count, [&cache](uint32_t element, uint32_t directions) {
    cache.SetOpen(static_cast<int32_t>(element), directions & 1);
    cache.SetOpen(-static_cast<int32_t>(element), directions & 2);
  });
  ForEach(arrays_[kKinds], count, [&cache](uint32_t element, uint32_t kind) { cache.SetKind(element, kind); });
  ForEach(arrays_[kCategories], count,
          [&cache](uint32_t element, uint32_t category) { cache.SetCategory(element, category); });
  ForEach(arrays_[kAvoidedRoads], count,
          [&cache](uint32_t element, uint32_t avoided) { cache.SetFlag(element, RoadSpeeds::kAvoided, avoided != 0); });
}

void jRouUpdate::ApplySpeeds(jNdxCache& cache, uint32_t elementCount) const {
  const std::vector<uint32_t>& words = arrays_[kSpeeds];
  for (size_t i = words.size(); i-- > 0;) {
    const uint32_t word = words[i];
    const int32_t element = word >> 8 & kMaxElements;
    if (static_cast<uint32_t>(element) >= elementCount) continue;
    if (!(word & kAgainst)) cache.SetSpeed(element, word & 0xFF);
    if ((word & kAgainst) || !(word & kAlong)) cache.SetSpeed(-element, word & 0xFF);
  }
}

void jRouUpdate::ApplyTurns(jNdxGraph& graph) const {
  const std::vector<uint32_t>& words = arrays_[kTurns];
  for (size_t pair = words.size() / 2; pair-- > 0;) {
    const int link = FindTurn(graph, words[2 * pair], words[2 * pair + 1]);
    if (link == kNoLink) continue;
    const bool forbid = header_.version >= 2 ? 2 * pair >= allowedWords_ : !graph.Links()[link].IsBlocked();
    graph.SetBlocked(static_cast<uint32_t>(link), forbid);
  }
}

std::u16string jRouUpdate::PathFor(std::u16string_view chartPath, std::u16string_view kind) {
  std::u16string name(PathName(chartPath));
  name.append(u".").append(kind).append(u".upd");
  return JamsPath(name);
}
