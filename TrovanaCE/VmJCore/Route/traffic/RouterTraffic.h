// Fills the two layers of speeds of a chart's router: the usual ones from the chart's forecast, and the traffic from jam
// data. It also knows the roads that the driver asked to bypass. That is a wish and no speed: only searches mind it.
//
// A road that jam data close is out of the router's roads until other data come, or none are left. Core thread only.
#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "VmJCore/Route/traffic/ForecastTable.h"

class MapRouter;
class jJamDense;
class jJamLayer;
struct JamData;

class RouterTraffic {
public:
  // The variants of jam data.
  enum Variant : uint32_t { kSnapshot, kRecords };

  explicit RouterTraffic(MapRouter& router) : router_(router) {}

  // `now` is in days since 1899-12-30, UTC. After false, which damaged data give, the traffic is as it was.
  bool RefreshJams(const JamData& jams, double now);
  bool ClearJams();
  // For the next twenty minutes searches avoid these ways.
  void AddBypass(std::span<const int32_t> ways);
  // Returns a flag for each state, or nothing when no way is to be bypassed now.
  std::vector<bool> FindBypassedStates();

  // Of all that is known for the state and the turns from it: in traffic, or else as usual.
  uint32_t MeanSpeedKmh(uint32_t state);

  // The usual speeds contain those of the roads, and are made anew with the next refresh.
  void OnRoadsChanged() { forecastSlot_.reset(); }

private:
  struct Bypassed {
    int32_t way;
    uint32_t tick;
  };

  void BeginRefresh();
  void ApplyForecast();
  std::unique_ptr<jJamLayer> ForecastLayer(std::span<const JamRecord> records);
  void ApplySnapshot(std::span<const uint8_t> bytes, bool closuresOnly);
  void ApplyRecords(std::span<const JamRecord> records, double minutesPassed);
  std::unique_ptr<jJamDense> NewDenseTraffic();
  std::unique_ptr<jJamLayer> NewTraffic(size_t speedCount);
  void Install(std::unique_ptr<jJamLayer> traffic, std::span<const int32_t> closedWays = {});

  MapRouter& router_;
  std::optional<ForecastTable> forecast_;
  bool hasLookedForForecast_ = false;
  std::optional<uint32_t> forecastSlot_;  // the one in the router
  std::deque<Bypassed> bypassed_;         // oldest first
};
