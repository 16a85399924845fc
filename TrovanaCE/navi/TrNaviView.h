// The map view of the main screen: a plain view with everything that a drive needs. It owns the route with its layers, the
// car and the camera that follows it, the panels over the map and the door for other programs' commands. It stays among
// the charts, knows when to rest, and remembers from one start to the next what it showed.
//
// The core has one, from its start-up on. While it is asleep it draws nothing, but guidance goes on. Core thread only.
#pragma once

#include "mapview/TrView.h"

class CarTracker;
class NaviOnlineLayers;
class NaviRoute;
class NaviWarnings;
class TrAppExchange;
class TrAutoScale;
class TrMapScreen;
class TrNavPanels;
class jRouteManager;

// A listener is told of a new size of the map's picture, and of taps on the middle of its lower edge. Both calls pass
// the size.
class ViewListener {
public:
  virtual ~ViewListener() = default;
  virtual void OnViewResize(int /*width*/, int /*height*/) {}
  virtual void OnBottomTap(int /*width*/, int /*height*/) {}
};

class TrNaviView final : public TrView {
public:
  explicit TrNaviView(WorkSpace& workSpace);
  ~TrNaviView() override;

  // ---- The route
  NaviRoute& Route() { return *route_; }
  // Makes the route manager, once the view has its maps document. Until then there is none.
  void InitRouting();
  jRouteManager* GetRouteManager();
  // Makes the route from its points, and draws it.
  void MakeRoute();

  // ---- The drive
  CarTracker& Car() { return *car_; }
  TrAutoScale& Follower() const { return *follower_; }
  NaviWarnings& Warnings() { return *warnings_; }
  // Looks for dangers ahead of the car. Called for every fix.
  void CheckWarnings(GeoPoint position, double courseDeg, double speedKmh);
  void ForgetWarnings();
  // The tick while a dialog is open: the car is guided on, but the camera rests, unless only a box lies over the map.
  void OnModalTick(uint32_t tick);

  // ---- Over the map, and from outside
  NaviOnlineLayers& OnlineLayers() { return *online_; }
  TrMapScreen& MapScreen() { return *screen_; }
  TrNavPanels& Panels() { return *panels_; }
  TrAppExchange& Exchange() { return *exchange_; }

  // ---- What a start shows
  struct StartState {
    GeoPoint centre;
    uint32_t scale = 0xFFFFFFFF;  // none
    double rotationDeg = 0;       // It is saved, but not restored: every start has north up.
    double userPitchDeg = 0;
    double autoscalePitchDeg = 0;
  };
  StartState GetStartState() const;
  // Without a scale and a centre among the charts, the first chart shows. Without any charts the state is only kept, for a
  // start that has them again.
  void SetStartState(const StartState& state);

  void SetIdleValue(bool asleep) { asleep_ = asleep; }
  bool IsAsleep() const { return asleep_; }

  // False for a key that does nothing to the map.
  bool OnKey(int key);

  [[nodiscard]] Subscription AddViewListener(ViewListener& listener) { return listeners_.Add(listener); }

  void OnResize(MapOutputDevice& device) override;
  void OnMouseDown(int x, int y) override;
  void OnMouseMove(int x, int y) override;
  void OnMouseUp(int x, int y) override;
  // Follows the car, and draws now and then, also when nothing happens.
  void OnTick(uint32_t tick) override;
  void OnUserMoved(unsigned what) override;
  void OnBottomTap() override;

private:
  bool BeginUpdate(UpdateLevel level) override;
  void EndUpdate() override;
  ScreenPoint FindScreenAnchor() const override;
  void DrawRoute() override;
  void DrawRouteManager() override;
  void DrawOverlays() override;
  TrDeclutterGrid* FindPlaceRoom() override;
  void ShowFirstChart();
  void KeepCarAtAnchor();
  void LeaveOutForDriver();
  void ShowWarnedObject();
  void Tick(uint32_t tick);

  const uint32_t idleMs_;       // without a new picture, while the car's position is known
  const uint32_t idleNoGpsMs_;  // while it isn't
  bool asleep_ = false;
  Listeners<ViewListener> listeners_;
  const std::unique_ptr<NaviOnlineLayers> online_;
  const std::unique_ptr<NaviRoute> route_;
  const std::unique_ptr<NaviWarnings> warnings_;
  const std::unique_ptr<CarTracker> car_;
  const std::unique_ptr<TrAutoScale> follower_;
  const std::unique_ptr<TrAppExchange> exchange_;
  const std::unique_ptr<TrMapScreen> screen_;
  const std::unique_ptr<TrNavPanels> panels_;
};
