// The one door through which the program reaches routing: it makes the route from the route points, keeps it, and makes it
// again when the points, the settings, the charts or the traffic change.
//
// Nothing is routed before the first MakeRoute. There is one manager for a maps document, which it gives its routers. No
// exception leaves it: the operation ends, answers false, and the error log tells its name. Core thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "VmJCore/Route/make/RouteOutcome.h"
#include "VmJCore/Route/result/RouteLegend.h"
#include "VmJCore/Route/result/RouteResult.h"
#include "VmJCore/Route/settings/RouteSettings.h"

class GuidanceHooks;
class JamStore;
class MapsDocument;
class RouteHooks;
class RouteKeeper;
class RouteTracking;
class RouteTraffic;
class SavedRoutes;
class TariDataSource;
class VoicePlayer;
class jGraphics;

class jRouteManager {
public:
  // The jam store may be null. Everything that a manager is given outlives it.
  explicit jRouteManager(MapsDocument& maps, JamStore* jams = nullptr);
  ~jRouteManager();
  jRouteManager(const jRouteManager&) = delete;
  jRouteManager& operator=(const jRouteManager&) = delete;

  // ---- Wiring. Each may be null. Without guidance a route has no maneuvers.
  void SetGuidance(GuidanceHooks* guidance);
  void SetWavePlayer(VoicePlayer* player);
  void SetRouteHooks(RouteHooks* hooks);
  // The route leads through the points of the store's current route.
  void SetRouteSet(SavedRoutes* points);

  // ---- Making the route
  // From the points as they are now. The car's place on the road stands in for the start. False when there is no route.
  bool MakeRoute();
  RouteSettingsRecord GetRouteSettings() const;
  // A record that differs makes the route again; one that isn't valid changes nothing.
  void SetRouteSettings(const RouteSettingsRecord& record);

  // ---- Following the car
  // For each position of the car, also an unset one when it is lost. It may make the route again, speak, and report an
  // arrival. True when the route view can be asked for the car's place on the road.
  bool CalcStateOnRoute(const RouteEndpoint& fix, uint32_t tick);
  // Lets the manager's time pass without a fix.
  void SetTick(uint32_t tick);
  // The road under the car; false when it is on none.
  bool GetCurEdgeInfo(RoadElementInfo& info);
  // The driver's answer to TrApp::AskSendJam.
  void AnswerJamSuspicion(bool isJam);

  // ---- Traffic
  // For twenty minutes routes avoid the kilometre ahead of the car.
  void Bypass();
  TariDataSource& Passages();

  // ---- Reading it
  bool IsRoute() const;
  RouteOutcome GetOutcome() const;
  const jRouteResult& GetRouteView() const { return view_; }
  const jRouteAccess& GetRouteAccess() const { return access_; }
  // Holds until the next make.
  const RouteLegendData& Legend();
  // The first so many charts that the route needs, in the order of the table.
  std::vector<int> GetMapIndexArray(size_t maximum) const;
  // Grows with every make, so that readers notice a new route.
  uint32_t GetMakeCounter() const;

  // Tells of the last exception, when rtlog.ini asks for that.
  void Draw(jGraphics& graphics);

private:
  const std::unique_ptr<RouteKeeper> keeper_;
  const std::unique_ptr<RouteTracking> tracking_;
  const std::unique_ptr<RouteTraffic> traffic_;
  const jRouteResult view_;
  const jRouteAccess access_;
};
