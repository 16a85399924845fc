// Guides the driver along the route. The route manager calls it: for each new route it builds the maneuvers, and for each
// fix it works out what lies ahead, for the panels to read through jRouteResult, and speaks when it is time.
//
// One instance serves one route manager, which it outlives. Core thread only.
#pragma once

#include "VmJCore/Route/RouteHooks.h"
#include "guidance/voice/VoiceAnnouncer.h"

class Guidance final : public GuidanceHooks {
public:
  std::shared_ptr<const ManeuverList> BuildManeuvers(MapRouter& router, const jRouteRecord& record,
                                                     const jRouteRecord* next, MapRouter* nextRouter) override;
  std::vector<RouteItem> BuildRouteItems(const ManeuverList& maneuvers) override;
  void OnRouteSet(const RouteGuidance& guidance) override;
  void GenerateInstructions(RouteGuidance& guidance, const GuidanceFix& fix) override;

  void SetPlayer(VoicePlayer* player) override { announcer_.SetPlayer(player); }
  void SetWarnings(const jRouteSettings& settings) override;

private:
  void Announce(const RouteGuidance& guidance, const GuidanceFix& fix, bool isNewElement);

  VoiceAnnouncer announcer_;
};
