// What is known of each road element of a chart: how fast it is driven in each direction, whether at all, what it is, and
// which street it belongs to. Update files, route settings and traffic change it in memory; loading it again undoes that.
//
// Elements and ways must be the chart's, except where it says otherwise. Core thread only.
#pragma once

#include <cassert>
#include <cstdint>
#include <cstdlib>
#include <span>
#include <vector>

#include "VmJCore/Route/RouteTypes.h"
#include "VmJCore/Route/graph/GraphFormat.h"

class jStream;

class jNdxCache {
public:
  // False for data that are damaged or not the chart's; the cache is then as it was before.
  bool Load(jStream& stream, const jMapIdentity& identity);

  uint32_t ElementCount() const { return static_cast<uint32_t>(speeds_.size()); }
  uint32_t TurnUnit() const { return turnUnit_; }
  size_t GetDataSize() const;

  uint32_t SpeedKmh(int32_t way) const { return Direction(way) >> 1; }
  // True when there is a road in this direction, whether open or closed.
  bool HasRoad(int32_t way) const { return Direction(way) != 0; }
  // Closed roads keep their speed.
  bool IsClosed(int32_t way) const { return Direction(way) != 0 && !IsOpen(way); }
  bool IsOpen(int32_t way) const { return (Direction(way) & RoadSpeeds::kOpen) != 0; }

  // A speed of 0 removes the road in this direction.
  void SetSpeed(int32_t way, uint32_t speedKmh);
  void SetOpen(int32_t way, bool open);
  // Removes every way that is closed or has no speed.
  void DropClosed();

  uint8_t Flags(uint32_t element) const { return speeds_[element].flags; }  // RoadSpeeds'
  void SetFlag(uint32_t element, uint8_t flag, bool on);

  // These accessors return 0 for elements that the chart doesn't have or doesn't describe.
  uint32_t Record(uint32_t element) const { return element < records_.size() ? records_[element] : 0; }
  uint32_t Street(uint32_t element) const { return RoadRecord::Street(Record(element)); }
  uint32_t Kind(uint32_t element) const { return RoadRecord::Kind(Record(element)); }
  uint32_t Category(uint32_t element) const { return RoadRecord::Category(Record(element)); }
  void SetKind(uint32_t element, uint32_t kind);
  void SetCategory(uint32_t element, uint32_t category);

  // False for a way that the chart doesn't have.
  bool GetInfo(int32_t way, RoadElementInfo& info) const;

private:
  uint8_t Direction(int32_t way) const {
    assert(static_cast<uint32_t>(std::abs(way)) < speeds_.size());
    const RoadSpeeds& speeds = speeds_[static_cast<uint32_t>(std::abs(way))];
    return way > 0 ? speeds.along : speeds.against;
  }
  uint8_t& Direction(int32_t way) {
    assert(static_cast<uint32_t>(std::abs(way)) < speeds_.size());
    RoadSpeeds& speeds = speeds_[static_cast<uint32_t>(std::abs(way))];
    return way > 0 ? speeds.along : speeds.against;
  }

  uint32_t turnUnit_ = 0;
  std::vector<RoadSpeeds> speeds_;
  std::vector<uint32_t> records_;
};
