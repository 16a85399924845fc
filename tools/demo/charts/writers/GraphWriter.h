// Writes the road graph and the road cache of a chart from its roads, in the order of their elements in the road sheet.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <numbers>
#include <set>
#include <span>
#include <utility>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "VmJCore/Route/graph/GraphFormat.h"

namespace demo {

class GraphWriter {
public:
  using Bytes = std::vector<uint8_t>;

  struct Road {
    uint32_t from = 0;  // Junctions may have any numbers.
    uint32_t to = 0;
    uint8_t speedKmh = 50;  // 0 closes the road in this direction.
    uint8_t speedBackKmh = 50;
    uint8_t flags = 0;  // These are flags of RoadSpeeds.
    RoadKind kind = RoadKind::kUsual;
    uint32_t category = 4;
    uint32_t street = 0;
  };

  // Returns the road's element number. The points are those of the road sheet, with both ends.
  uint32_t AddRoad(const Road& road, std::span<const PlanePoint> points) {
    const uint32_t element = static_cast<uint32_t>(roads_.size());
    roads_.push_back(
        {road, LengthOf(points), BearingOf(points[0], points[1]), BearingOf(points[points.size() - 2], points.back())});
    for (const uint32_t junction : {road.from, road.to}) {
      if (junction >= junctions_.size()) junctions_.resize(junction + 1);
    }
    junctions_[road.from].push_back(static_cast<int32_t>(element));
    junctions_[road.to].push_back(-static_cast<int32_t>(element));
    return element;
  }
  // Forbids the turn from one element into the other, wherever they meet.
  void ForbidTurn(uint32_t from, uint32_t to) { forbidden_.emplace(from, to); }

  uint32_t ElementCount() const { return static_cast<uint32_t>(roads_.size()); }

  Bytes BuildGraph(const jMapIdentity& identity) const {
    std::vector<Uint24> lengths;
    for (const Element& element : roads_) lengths.emplace_back(element.length);
    std::vector<RoadLink> links;
    std::vector<uint32_t> states(1);  // state 0 is not used
    const int32_t count = static_cast<int32_t>(roads_.size());
    for (int32_t way = 1 - count; way < count; ++way) {
      const size_t first = links.size();
      if (way != 0) AddLinks(way, links);
      states.push_back(StateWord::Make(static_cast<uint32_t>(first), static_cast<uint32_t>(links.size() - first)));
    }

    GraphHeader header;
    header.identity = identity;
    header.elementCount = ElementCount();
    header.linkCount = static_cast<uint32_t>(links.size());
    Bytes bytes;
    Append(bytes, std::span(&header, 1));
    Append(bytes, std::span(lengths));
    Append(bytes, std::span(states));
    Append(bytes, std::span(links));
    return bytes;
  }

  Bytes BuildCache(const jMapIdentity& identity, double metresPerUnit) const {
    CacheHeader header;
    header.identity = identity;
    header.elementCount = ElementCount();
    header.turnUnit = std::max(1u, static_cast<uint32_t>(6 / metresPerUnit));
    std::vector<RoadSpeeds> speeds;
    std::vector<uint32_t> records;
    for (const Element& element : roads_) {
      const Road& road = element.road;
      speeds.push_back({SpeedByte(road.speedKmh), SpeedByte(road.speedBackKmh), road.flags});
      records.push_back(RoadRecord::Make(road.street, static_cast<uint32_t>(road.kind), road.category));
    }
    Bytes bytes;
    Append(bytes, std::span(&header, 1));
    Append(bytes, std::span(speeds));
    Append(bytes, std::span(records));
    return bytes;
  }

private:
  struct Element {
    Road road;
    uint32_t length = 1;
    double startBearing = 0;  // Bearings are in radians. Only their differences matter.
    double endBearing = 0;
  };

  static uint8_t SpeedByte(uint8_t speedKmh) {
    return static_cast<uint8_t>(speedKmh == 0 ? 0 : speedKmh << 1 | RoadSpeeds::kOpen);
  }
  static double BearingOf(PlanePoint a, PlanePoint b) { return std::atan2(double(b.y) - a.y, double(b.x) - a.x); }
  static uint32_t LengthOf(std::span<const PlanePoint> points) {
    double length = 0;
    for (size_t i = 1; i < points.size(); ++i) {
      length += std::hypot(double(points[i].x) - points[i - 1].x, double(points[i].y) - points[i - 1].y);
    }
    return std::max(1u, static_cast<uint32_t>(std::lround(length)));
  }

  // The bearing with which a way is entered, and that with which it is left.
  double BearingInto(int32_t way) const {
    return way > 0 ? roads_[way].startBearing : roads_[-way].endBearing + std::numbers::pi;
  }
  double BearingOutOf(int32_t way) const {
    return way > 0 ? roads_[way].endBearing : roads_[-way].startBearing + std::numbers::pi;
  }

  // Links a way to every way that leaves the junction at its end, except the way back.
  void AddLinks(int32_t way, std::vector<RoadLink>& links) const {
    const uint32_t junction = way > 0 ? roads_[way].road.to : roads_[-way].road.from;
    for (const int32_t next : junctions_[junction]) {
      if (next == -way) continue;
      const double turn = std::remainder(BearingInto(next) - BearingOutOf(way), 2 * std::numbers::pi);
      const uint32_t turnClass =
          std::min(3u, static_cast<uint32_t>(std::lround(std::abs(turn) * 4 / std::numbers::pi)));
      RoadLink link = RoadLink::Make(ElementCount() + static_cast<uint32_t>(next), turnClass);
      if (forbidden_.contains({std::abs(way), std::abs(next)})) link.word |= RoadLink::kBlocked;
      links.push_back(link);
    }
  }

  template <class T>
  static void Append(Bytes& bytes, std::span<T> records) {
    const auto* data = reinterpret_cast<const uint8_t*>(records.data());
    bytes.insert(bytes.end(), data, data + records.size_bytes());
  }

  std::vector<Element> roads_ = {Element{.road = {.speedKmh = 0, .speedBackKmh = 0}}};  // Element 0 is not used.
  std::vector<std::vector<int32_t>> junctions_;  // Each lists the ways that leave it.
  std::set<std::pair<uint32_t, uint32_t>> forbidden_;
};

}  // namespace demo
