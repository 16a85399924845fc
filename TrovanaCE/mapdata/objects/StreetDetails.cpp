// What a set of streets knows of each: its extent, houses and crossings; and which roads belong to it.
#include <algorithm>
#include <cstdlib>

#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"
#include "mapdata/objects/MapObjectSet.h"

namespace {

// What a street with all the houses and crossings that can be counted takes, and more.
constexpr uint32_t kLargestStreet = 4 << 20;
// No street has more houses. What a damaged one has beyond isn't read, and a range of more isn't spelled out.
constexpr size_t kMostHouses = 8192;

struct HouseRange {
  int32_t first = 0;
  int32_t last = 0;
};

// "12->20"
bool ParseRange(std::u16string_view number, HouseRange& range) {
  const size_t arrow = number.find(u"->");
  if (arrow == number.npos) return false;
  range = {WcsToInt(number.substr(0, arrow)), WcsToInt(number.substr(arrow + 2))};
  return range.first >= 0 && range.last >= 0 && range.first != range.last &&
         std::abs(int64_t{range.last} - range.first) <= int64_t{2 * kMostHouses};
}

// The last house is the entry behind the range, and is left to it.
void AppendRange(const HouseRange& range, MapPoint from, MapPoint to, std::vector<HouseNumber>& houses) {
  const int32_t length = std::abs(range.last - range.first), way = range.first < range.last ? 1 : -1;
  const auto between = [length](int32_t a, int32_t b, int32_t i) {
    return static_cast<int32_t>(a + (int64_t{b} - a) * i / length);
  };
  for (int32_t i = 0; i < length && houses.size() + 1 < kMostHouses; i += 2) {
    const MapPoint at = {between(from.x, to.x, i), between(from.y, to.y, i)};
    houses.push_back({UIntToWcs(static_cast<uint32_t>(range.first + way * i)), at});
  }
}

}  // namespace

// The street's block and what follows it. Empty when there is none.
std::span<const uint8_t> MapObjectSet::StreetBytes(ObjectHandle street) const {
  const auto record = RecordBytes(street);
  if (IsLayer() || record.size() < sizeof(NamedRecord)) return {};
  const uint32_t size = std::clamp<uint32_t>(header_.largestStreet, sizeof(StreetBlock), kLargestStreet);
  const auto bytes = streets_.At(LoadBytes<NamedRecord>(record).detail, size);
  return bytes.size() < sizeof(StreetBlock) ? std::span<const uint8_t>() : bytes;
}

bool MapObjectSet::GetObjectGeometry(ObjectHandle street, StreetExtent& extent) const {
  const auto bytes = StreetBytes(street);
  if (bytes.empty()) return false;
  const auto block = LoadBytes<StreetBlock>(bytes);
  extent = {{block.west, block.south, block.east, block.north}, block.houses, block.crossings};
  return true;
}

std::vector<HouseNumber> MapObjectSet::GetHouseNumbers(ObjectHandle street) const {
  std::vector<HouseNumber> houses;
  auto bytes = StreetBytes(street);
  if (bytes.empty()) return houses;
  const auto block = LoadBytes<StreetBlock>(bytes);
  bytes = bytes.subspan(std::min(bytes.size(), sizeof block + block.crossings * sizeof(StreetCrossing)));

  for (uint32_t i = 0; i < block.houses && houses.size() < kMostHouses && bytes.size() > sizeof(MapPoint); ++i) {
    const auto text = bytes.subspan(sizeof(MapPoint));
    const auto end = std::ranges::find(text, 0);
    if (end == text.end()) break;
    HouseNumber house{
        MbToWcs({reinterpret_cast<const char*>(text.data()), static_cast<size_t>(end - text.begin())}, codePage_),
        LoadBytes<MapPoint>(bytes)};
    bytes = text.subspan(end - text.begin() + 1);

    HouseRange numbers;
    if (!houses.empty() && ParseRange(houses.back().number, numbers) && WcsToInt(house.number) == numbers.last) {
      const MapPoint from = houses.back().at;
      houses.pop_back();
      AppendRange(numbers, from, house.at, houses);
    }
    houses.push_back(std::move(house));
  }
  return houses;
}

std::vector<Crossing> MapObjectSet::GetCrossings(ObjectHandle street) const {
  std::vector<Crossing> crossings;
  auto bytes = StreetBytes(street);
  if (bytes.empty()) return crossings;
  const uint32_t count = LoadBytes<StreetBlock>(bytes).crossings;
  bytes = bytes.subspan(sizeof(StreetBlock));
  for (uint32_t i = 0; i < count && bytes.size() >= sizeof(StreetCrossing); ++i) {
    const auto stored = LoadBytes<StreetCrossing>(bytes);
    bytes = bytes.subspan(sizeof stored);
    ObjectWord word;
    word.record = stored.street & ~StreetCrossing::kIsRecord;
    if (word.record != stored.street || ReadWord(stored.street, word)) {
      crossings.push_back({word.record, {stored.lon, stored.lat}});
    }
  }
  return crossings;
}

bool MapObjectSet::GetRoadName(uint32_t road, RoadName& name) const {
  const uint64_t place = uint64_t{road} * sizeof(uint32_t);
  ObjectWord word;
  MapPoint at;
  if (place >= roads_.Size()) return false;
  const auto bytes = roads_.At(static_cast<uint32_t>(place), sizeof(uint32_t));
  if (bytes.size() < sizeof(uint32_t) || !ReadWord(LoadBytes<uint32_t>(bytes), word)) return false;
  name.name.clear();
  if (!GetObjectPoint(word.record, at, &name.name)) return false;
  name.street = word.record;
  name.category = word.Category() == ObjectWord::kNoCategory ? -1 : word.Category();
  return true;
}
