// The packet in which a chart's jams come from the traffic service. Any thread may decode one.
//
//   "JA", "M" or for a scrambled body "C", "05", 16 bytes that aren't used, u32 count of records, two blocks
//   block:  u32 count; unless that is 0, four fields: way, next way, end, speed
//   field:  u32 size, then a byte for the coding and the values of all records in it
#pragma once

#include <cstdint>
#include <span>
#include <vector>

struct JamRecord {
  int32_t way = 0;
  int32_t nextWay = 0;      // the speed is that of those who drive on there; 0 for all
  uint32_t endMinutes = 0;  // after the time of the data
  uint8_t speedKmh = 0;     // 0: closed

  bool operator==(const JamRecord&) const = default;
};

// The records come sorted by way, and of one way those without a next way first. False for a damaged packet.
[[nodiscard]] bool DecodeJamPacket(std::span<const uint8_t> packet, std::vector<JamRecord>& records);
