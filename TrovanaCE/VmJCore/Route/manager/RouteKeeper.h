// The inside of the route manager: the route that is in force, and all that it is made from. The parts that follow the car
// and that take in traffic work on it; the rest of the program sees only jRouteManager.
//
// Every make ends in MakeRouteCore, which asks the route maker and then renews what depends on the route. Core thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "VmJCore/Route/make/RouteMaker.h"
#include "VmJCore/Route/manager/CatchAll.h"
#include "VmJCore/Route/manager/RouteJournal.h"
#include "VmJCore/Route/result/GuidanceTypes.h"
#include "VmJCore/Route/result/RouteLegend.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "VmJCore/Route/settings/RouteSettings.h"
#include "mapdata/MapsDocumentListener.h"

class GuidanceHooks;
class JamStore;
class RouteHooks;
class VoicePlayer;

// Switches for those who look for faults, from rtlog.ini.
struct RouteOptions {
  bool traceJams = false;
  bool journal = false;
  std::u16string journalFolder;  // empty: RtaLog beside the program
  bool recordPassages = false;   // for the traffic service
  uint32_t slowMakeMs = 10000;   // a make that takes so long is logged
  bool drawException = false;
};

// The part that follows the car along the route, as the keeper needs it.
class RouteFollower {
public:
  // Where the car was when guidance last placed it on a road; routes begin there. Null when that isn't known.
  virtual const RouteEndpoint* GetOnRouteFix() const = 0;
  // A make has run, and its route is about to be put into force.
  virtual void OnRouteMade(MakeReason reason) = 0;
  // Guidance().maneuvers has changed; it is null without a route. With fromRouteStart the car is taken to stand at the
  // record's start.
  virtual void OnRouteApplied(bool fromRouteStart) = 0;
  virtual void OnSettingsChanged(const RouteSettingsRecord& old) = 0;
  // Every chart index and every router is void from now on.
  virtual void OnAtlasCleared() = 0;

protected:
  ~RouteFollower() = default;
};

class RouteKeeper final : private MapsDocumentListener, private MapRouterFactory {
public:
  // The keys under which the jam store knows the charts of the route, and the chart under the car.
  static constexpr uint32_t kRouteChartsKey = 1;
  static constexpr uint32_t kCarChartKey = 2;
  static constexpr double kTrafficReachM = 3000;  // around the car; beyond a border this is another chart's

  RouteKeeper(MapsDocument& maps, JamStore* jams);
  ~RouteKeeper() override;
  RouteKeeper(const RouteKeeper&) = delete;
  RouteKeeper& operator=(const RouteKeeper&) = delete;

  // ---- Wiring; each may be null
  void SetFollower(RouteFollower* follower) { follower_ = follower; }
  void SetGuidanceHooks(GuidanceHooks* guidance);
  void SetVoice(VoicePlayer* voice);
  void SetHooks(RouteHooks* hooks) { hooks_ = hooks; }

  // ---- What it holds. The maker is another one after the atlas has changed.
  const RouteMapSet& Maps() const { return maps_; }
  JamStore* Jams() const { return jams_; }
  GuidanceHooks* GetGuidanceHooks() const { return guidanceHooks_; }
  RouteHooks* Hooks() const { return hooks_; }
  const RouteOptions& Options() const { return options_; }
  const jRouteSettings& Settings() const { return settings_; }
  jRouteMaker& Maker() { return *maker_; }
  RouteGuidance& Guidance() { return guidance_; }
  RouteJournal& Journal() { return journal_; }
  CatchAll& Guard() { return guard_; }
  const RouteLegendData& Legend();

  // The tick of the newest fix. One that lies up to a second before the last doesn't turn it back.
  uint32_t GetFixTick() const { return fixTick_; }
  void SetFixTick(uint32_t tick);

  // The router of a chart, which is made only when the chart is one of the first two of the route.
  std::shared_ptr<MapRouter> GetMapRouter(int chart, RouterKind layer) const;
  // All about an element. False when its router isn't loaded.
  bool GetElementInfo(int chart, RouterKind layer, uint32_t element, RoadElementInfo& info) const;

  // ---- Making the route
  bool HasRoutingStarted() const { return routingStarted_; }
  void StartRouting();
  // Without a position the follower's is taken. True when a route is in force afterwards, or routing hasn't started. While
  // the maker is at work, a call changes nothing.
  bool MakeRouteCore(MakeReason reason, const RouteEndpoint* position = nullptr);
  // Puts the first record ahead into force, or none.
  void ApplyRoute(bool fromRouteStart);
  // The car has reached a via point: that becomes the start, and the rest of the route comes into force.
  void StopoverReached(const RouteEndpoint* position);
  void ApplySettings(const RouteSettingsRecord& record);

private:
  void OnAtlasCleared() override;
  void OnAtlasLoaded() override { OnAtlasRebuilt(); }
  void OnAtlasRebuilt() override;
  std::shared_ptr<MapRouterBase> CreateMapRouter(SizeBudget& budget, int chart, RouterKind kind) override;
  void OnRouterMade(int chart) override;

  void NewMaker(std::u16string statePath);
  std::shared_ptr<const ManeuverList> BuildManeuvers();
  void TellJamsOfRoute();
  void SetJamErrorVoice();
  void ReloadRouters();

  RouteMapSet maps_;
  JamStore* const jams_;
  RouteFollower* follower_ = nullptr;
  GuidanceHooks* guidanceHooks_ = nullptr;
  VoicePlayer* voice_ = nullptr;
  RouteHooks* hooks_ = nullptr;

  const RouteOptions options_;
  jRouteSettings settings_;
  std::unique_ptr<jRouteMaker> maker_;
  RouteGuidance guidance_;
  std::optional<RouteLegendData> legend_;
  bool routingStarted_ = false;
  bool isMaking_ = false;
  uint32_t fixTick_ = 0;
  RouteJournal journal_;
  CatchAll guard_;
};
