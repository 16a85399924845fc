#include "charts/YardGraph.h"

#include "VmJCore/Route/graph/jNdxYard.h"
#include "charts/MapObjects.h"

namespace demo {

namespace {

constexpr int32_t kWaysInYard = 3;
constexpr uint32_t kShownUpToScale = 15000;

// Returns the way that leads away from the yard's middle on this element.
int32_t WayFromMiddle(int32_t element) { return element % kWaysInYard == 0 ? element : -element; }

// Appends the links of a way, and returns the flags of its state.
uint32_t AddLinks(const Region& region, int32_t way, int32_t elementCount, std::vector<YardLink>& links) {
  const int32_t element = std::abs(way), yard = (element - 1) / kWaysInYard, first = yard * kWaysInYard + 1;
  if (way != WayFromMiddle(element)) {
    for (int32_t other = first; other < first + kWaysInYard; ++other) {
      if (other != element) links.push_back({static_cast<uint32_t>(elementCount + WayFromMiddle(other))});
    }
    return 0;
  }
  if (way > 0) return 0;  // the parking place leads nowhere
  const Yard::Gate& gate = region.yards[yard].gates[element - first];
  links.push_back({(gate.road + 1) | static_cast<uint32_t>(std::lround(gate.along * 255 / 2)) << 25});
  return YardState::kExit;
}

std::vector<uint8_t> BuildGraph(const Region& region, const MapSheet& sheet, const jMapIdentity& identity) {
  const auto count = static_cast<int32_t>(sheet.ObjectCount());
  const double unit = sheet.Builder().ReadersUnit();
  std::vector<uint16_t> lengths;
  for (int32_t element = 0; element < count; ++element) {
    const std::span<const PlanePoint> ends = sheet.Builder().PointsOf(element);
    const double length = std::hypot(ends[1].x - ends[0].x, ends[1].y - ends[0].y) / unit;
    lengths.push_back(static_cast<uint16_t>(std::lround(length)));
  }
  std::vector<YardState> states(1);  // state 0 is not used
  std::vector<YardLink> links;
  for (int32_t way = 1 - count; way < count; ++way) {
    const auto first = static_cast<uint32_t>(links.size());
    const uint32_t flags = way == 0 ? YardState::kClosed : AddLinks(region, way, count, links);
    states.push_back({flags | first << 2 | (static_cast<uint32_t>(links.size()) - first) << 24});
  }
  YardHeader header;
  header.identity = identity;
  header.elementCount = sheet.ObjectCount();
  header.linkCount = static_cast<uint32_t>(links.size());
  std::vector<uint8_t> bytes;
  AppendRecord(bytes, header);
  AppendRecords(bytes, lengths);
  AppendRecords(bytes, states);
  AppendRecords(bytes, links);
  return bytes;
}

}  // namespace

void AddYards(ChartWriter& chart, const Country& country, const Region& region, const jMapIdentity& identity) {
  if (region.yards.empty()) return;
  MapSheet sheet(chart, country, region.yards[0].middle);
  sheet.AddPlaceholder();
  for (const Yard& yard : region.yards) {
    for (const Yard::Gate& gate : yard.gates) sheet.AddYardWay({gate.at, yard.middle});
    sheet.AddYardWay({yard.middle, yard.parking});
  }
  chart.AddMember(ChartText::kYardGraph, "yard_graph", BuildGraph(region, sheet, identity));
  chart.Set(ChartText::kYards, "yards");
  chart.BeginGroup({.scaleUpTo = kShownUpToScale, .drawOrder = kLineOrder + 1});
  chart.AddSheet("yards", sheet.Bounds(), sheet.Finish());
}

}  // namespace demo
