// How the route manager reaches what lies above it: guidance, the voice and the application. Whoever makes the manager hands
// them in, and they outlive it. Core thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "VmJCore/Route/result/GuidanceTypes.h"

class MapRouter;
struct jRouteSettings;

class VoicePlayer {
public:
  virtual ~VoicePlayer() = default;
  virtual void Say(std::u16string_view word, bool moreFollows) = 0;
  // The player for what is said about the next turn, which can be withdrawn.
  virtual VoicePlayer& ForTurns() { return *this; }
  // The car has passed what all phrases up to now were about. One that hasn't begun yet isn't said any more.
  virtual void Withdraw() {}
};

class RouteHooks {
public:
  virtual ~RouteHooks() = default;
  // At the end of every make, also when the route stayed as it was.
  virtual void OnRouteChanged() = 0;
  // The car has arrived. The text is "@finish" or "@stopover".
  virtual void OnRoutePointReached(GeoPoint point, std::u16string_view text) = 0;
};

// A fix that was placed on a road element.
struct GuidanceFix {
  RouteEndpoint fix;
  uint32_t tick = 0;
  GeoPoint position;  // on the element when the fix is matched to it, else the fix's own
  EdgeProjection projection;
  int32_t way = 0;
  MapRouter* router = nullptr;  // for the names of roads off the route; may be null
  uint32_t node = kNoIndex;     // the way's place in the record being driven; none off the route
  bool matched = false;
};

class GuidanceHooks {
public:
  virtual ~GuidanceHooks() = default;

  // The router is that of the record's chart and layer, and has a graph. The next record and its router may be null.
  // Null when no list can be built.
  virtual std::shared_ptr<const ManeuverList> BuildManeuvers(MapRouter& router, const jRouteRecord& record,
                                                             const jRouteRecord* next, MapRouter* nextRouter) = 0;
  virtual std::vector<RouteItem> BuildRouteItems(const ManeuverList& maneuvers) = 0;
  // The block has another list now, or none.
  virtual void OnRouteSet(const RouteGuidance& guidance) = 0;
  // Brings the block up to date, and speaks when it is time.
  virtual void GenerateInstructions(RouteGuidance& guidance, const GuidanceFix& fix) = 0;

  virtual void SetPlayer(VoicePlayer* player) = 0;
  // Takes warnSec and the three switches of the distance warnings.
  virtual void SetWarnings(const jRouteSettings& settings) = 0;
};
