// Turns the receiver's latest fix into the car that the view draws, with the route manager's help, which snaps the fix to
// the road and guides from it. For a simulated drive it makes up the fixes itself.
//
// The result is the NaviState of the view's drawing parameters. Core thread only.
#pragma once

#include <optional>
#include <span>

#include "View/MapLayer.h"
#include "geo/earth/GeoPath.h"

class GpsState;
class TrNaviView;
struct GpsFixRecord;
struct jRouteRecord;

class CarTracker {
public:
  // Without a GPS state there never is a car.
  CarTracker(TrNaviView& view, GpsState* gps) : view_(view), gps_(gps) {}

  // Moves a simulated car on, and reads the latest fix. True when the position state has changed.
  bool Step(uint32_t now);
  // Grows with every change of the position state, and of whether the car leads the view.
  uint32_t CountStateChanges() const { return stateChanges_; }
  // False while the receiver tells a place beyond the maps.
  bool IsOnMaps() const { return isOnMaps_; }
  // False while the car stands there. The view may show it all the same, if the user wants that.
  bool LeadsView() const { return leadsView_; }
  // The receiver's speed; -1 without a fix.
  double GetSpeedKmh() const;

  // ---- Simulated drives. Real fixes don't count meanwhile. False when there is nothing to drive along.
  // When the route changes on the way, the car goes on along the new one. At the end the route is back with all its stops.
  bool SimulateRoute();
  bool SimulateAlongPoints(std::span<const GeoPoint> points);
  void StopSimulation();
  bool IsSimulating() const { return simulating_; }
  bool IsSimulatingRoute() const { return simulating_ && drivenMake_; }

private:
  void ProcessFix();
  void TakeFix(const GpsFixRecord& fix, const GpsFixRecord& newest);
  void LosePosition(NaviState::Position state);
  void ForgetDriving();
  void LookUpMaps(GeoPoint point);
  bool IsOnRoute(GeoPoint point) const;
  void SetState(NaviState::Position state);

  void SimulationStep(uint32_t now);
  bool StartSimulation();
  void AddToPath(std::span<const jRouteRecord> records, size_t firstPoint);
  void TakeNewRoute();
  void AdaptSpeed(uint32_t elapsedMs);
  void EndSimulation();
  void RestoreRoute();

  TrNaviView& view_;
  GpsState* const gps_;
  uint32_t stateChanges_ = 0;
  bool isOnMaps_ = true;
  GeoPoint lookedUpAt_;  // Where the maps were last asked for that, and when.
  uint32_t lookedUpTick_ = 0;
  bool leadsView_ = true;
  GeoPoint foundAt_;         // The first fix of this run of them.
  bool hasDriven_ = false;   // The car has moved away from there.
  bool processing_ = false;  // It guards against re-entry: guidance may draw a frame or show a message.

  bool simulating_ = false;
  bool atSimulationStart_ = false;
  GeoBounds path_;
  std::optional<uint32_t> drivenMake_;  // of the route that the path was taken from
  std::optional<uint32_t> lastSimulationTick_;
  double simulatedKmh_ = 0;
};
