// rmstate.bin: the route as one route maker hands it to the next. Little endian, without padding; a list is a u32 count and
// its entries.
//
//   "Tr", "ROMA", u16 6, the list of the charts' identities, the list of records, the list of legs
//
// The file only saves time, so one that is damaged is simply not used.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "VmJCore/Route/make/RouteLeg.h"
#include "VmJCore/Route/result/RouteRecord.h"

struct RouteState {
  std::vector<jMapIdentity> maps;
  std::vector<jRouteRecord> records;
  std::vector<jRouteSegment> legs;
};

std::vector<uint8_t> WriteRouteState(const RouteState& state);
// Empty unless the file is whole and every record agrees with itself. The records have no cameras yet.
std::optional<RouteState> ReadRouteState(std::span<const uint8_t> file);
// Gives the records their cameras. False when one of them doesn't fit its chart.
bool BindToCharts(RouteState& state, const RouteMapSet& maps);
