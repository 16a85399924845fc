// The traffic that is usual on a chart's roads: a block of speeds for every period of the year, kind of day and slot of
// the day. Only the table of contents is kept in memory. Core thread only.
//
//   "JVS", "01" or "02" and 8 bytes, u32 map id, u16 version, i32 minutes ahead of UTC, u32 stamp, u8 periods
//   period:   u8 profiles, the profile of each weekday from Sunday on, the profiles
//   profile:  u16 slots, and for each u32 size, u32 CRC-32 and so many bytes
//   slot:     nothing, or u32 count and for each record i32 way, i32 next way, u8 km/h
#pragma once

#include <array>
#include <optional>

#include "VmJCore/Route/RouteTypes.h"
#include "VmJCore/Route/traffic/JamPacket.h"

class jStream;

class ForecastTable {
public:
  // Empty when the file is damaged or for another chart.
  static std::optional<ForecastTable> Load(jStream& file, const jMapIdentity& chart);

  // A slot is known by its place in the file. The last seconds of a day may have none.
  std::optional<uint32_t> FindSlot(int64_t unixSeconds) const;
  // False when the slot is damaged. Whether the chart has the ways is not checked.
  [[nodiscard]] static bool ReadSlot(jStream& file, uint32_t slot, std::vector<JamRecord>& records);

private:
  using Profile = std::vector<uint32_t>;  // its slots
  struct Period {
    std::array<uint8_t, 7> profileOfWeekday = {};
    std::vector<Profile> profiles;
  };

  static bool ReadPeriod(jStream& file, Period& period);

  int32_t zoneMinutes_ = 0;
  std::vector<Period> periods_;
};
