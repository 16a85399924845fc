#include "VmJCore/Route/graph/RoadTables.h"

namespace {

constexpr uint8_t kRanks[] = {0, 12, 11, 11, 9, 8, 5, 4, 3, 14, 12, 10, 7, 6, 2, 1, 15, 10, 13};
constexpr uint8_t kDefaultSpeeds[] = {30, 60, 60, 40, 40, 5, 20, 7, 7, 100, 90, 80, 40, 30, 5, 60, 110, 70, 100};

// A set of numbers below 32.
template <class... Numbers>
constexpr uint32_t Set(Numbers... numbers) {
  return ((1u << numbers) | ...);
}
constexpr bool Has(uint32_t set, uint32_t number) { return number < 32 && (set >> number & 1) != 0; }

}  // namespace

bool IsQuayKind(uint32_t kind) { return Has(Set(24, 25), kind); }

uint32_t NormaliseRoadKind(uint32_t kind) {
  if (Has(Set(10, 25), kind)) return 5;
  return kind == 12 ? 11 : kind;
}

bool IsCategoryGroupA(uint32_t category) { return Has(Set(1, 16, 18), category); }

uint32_t CategoryRank(uint32_t category) { return category < sizeof kRanks ? kRanks[category] : 0; }

uint32_t DefaultSpeedOfCategory(uint32_t category) {
  return category < sizeof kDefaultSpeeds ? kDefaultSpeeds[category] : 60;
}

bool IsListedRoad(uint32_t kind, uint32_t category) {
  return Has(Set(1, 2, 9, 10, 16, 18), category) || Has(Set(3, 5, 6, 7, 9, 10, 11, 12, 14, 21, 24, 25), kind);
}

bool IsUnlistedRoad(uint32_t kind, uint32_t category) {
  return !IsListedRoad(kind, category) && !Has(Set(1, 16, 22), kind);
}
