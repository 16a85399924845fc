// The car's own passages, from which the traffic service learns how fast the roads are. Core thread only.
#pragma once

#include <cstdint>
#include <vector>

// One stretch of a road element that was driven. A jam that the driver reports has only the element and the entry time.
struct TariRecord {
  uint32_t mapId = 0;
  uint16_t version = 0;  // of the chart
  uint16_t subversion = 0;
  int32_t element = 0;
  uint32_t routeReference = 0;
  uint32_t entryTime = 0;  // seconds since 1970, UTC
  uint32_t exitTime = 0;
  uint8_t coveredPercent = 0;  // of the element's length
  uint8_t startPercent = 0;

  bool operator==(const TariRecord&) const = default;
};

class TariDataSource {
public:
  // Appends the passages since the last call, oldest first.
  virtual void AppendPassages(std::vector<TariRecord>& records) = 0;

protected:
  ~TariDataSource() = default;
};
