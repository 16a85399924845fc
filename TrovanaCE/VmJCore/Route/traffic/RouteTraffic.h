// The route manager's side towards the traffic services: it puts their jams and road updates on the routers and has the
// route made again, tells the map layer of jams what to draw from, and hands out the car's passages.
//
// News that comes before routing has started is passed over; routers ask for it when they are made. Core thread only.
#pragma once

#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/traffic/TariRecord.h"

class RouteKeeper;
class RouteTracking;

class RouteTraffic final : public TariDataSource, private JamListener, private JamRouteQuery {
public:
  // It listens to the keeper's jam store, if there is one, as long as it lives.
  RouteTraffic(RouteKeeper& keeper, RouteTracking& tracking);
  ~RouteTraffic();
  RouteTraffic(const RouteTraffic&) = delete;
  RouteTraffic& operator=(const RouteTraffic&) = delete;

  // Routes around the kilometre that follows the element under the car.
  void Bypass();
  void AppendPassages(std::vector<TariRecord>& records) override;

private:
  void JmnRefreshUpdate(int chart, std::span<const uint8_t> roadUpdate) override;
  void JmnRefreshJams(int chart, const JamData& jams) override;
  void JmnClearJams(int chart) override;
  void JmnAllMapsProceeded() override;
  std::shared_ptr<MapRouter> JmnGetNdxJamData(int chart) override;
  void JmnFillRouteFlagVec(int chart, std::vector<bool>& onRoute) override;

  void Register(JamListener* listener, JamRouteQuery* query);
  template <class Operation>
  void OnNews(const char* name, Operation operation);
  uint32_t MapIdOf(int chart) const;

  RouteKeeper& keeper_;
  RouteTracking& tracking_;
};
