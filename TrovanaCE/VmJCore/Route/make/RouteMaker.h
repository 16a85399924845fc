// Turns the route points into the route, and keeps it. Legs whose ends haven't moved are taken over from the route before,
// and a route that comes out as the rest of the old one leaves that in place.
//
// The route manager has one, and replaces it when the atlas changes. Others may make their own for a single route, as
// long as a manager provides the routers. Core thread only.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "TrUtils/Timers.h"
#include "VmJCore/Route/make/RouteAssembly.h"
#include "VmJCore/Route/make/RouteOutcome.h"
#include "VmJCore/Route/result/RouteRecord.h"
#include "VmJCore/Route/settings/RouteSettings.h"

class JamStore;
class SavedRoutes;

// The error log tells these numbers.
enum class MakeReason : uint32_t {
  kNewJams = 0,
  kBypass = 1,
  kNewPoints = 2,
  kNewSettings = 4,
  kFirstFix = 5,  // there is a destination, and now also a place to start from
  kLeftRoute = 6,
  kBetterChart = 7,  // the car has reached a more detailed one
  kNewAtlas = 8,
  kLeftChart = 9,
};

struct RouteMakerSetup {
  JamStore* jams = nullptr;
  // Called when another route replaces the one being driven without the driver asking for it; at most once in five seconds.
  std::function<void()> onNewRoute = {};
  // A route over many charts takes long to make, so it is handed to the next maker in this file. Empty: nowhere.
  std::u16string statePath = {};
};

class jRouteMaker {
public:
  // Maps and settings outlive the maker.
  jRouteMaker(const RouteMapSet& maps, const jRouteSettings& settings, RouteMakerSetup setup = {});
  ~jRouteMaker();
  jRouteMaker(const jRouteMaker&) = delete;
  jRouteMaker& operator=(const jRouteMaker&) = delete;

  void SetRouteSet(SavedRoutes* points) { points_ = points; }
  SavedRoutes* GetRouteSet() const { return points_; }
  bool HasNoDestination() const;

  // A position that is set stands in for the start. True when the result is the route now, which may be none; false when
  // the old one stays.
  bool Make(MakeReason reason, const RouteEndpoint* position = nullptr);
  // The car has reached the first via point, which becomes the start.
  void StopoverReached(const RouteEndpoint* position);
  // The car has left the first record ahead for the next.
  void DropPassedPoint();
  // Also empties the route points, and saves that.
  void ClearRoute();

  // The whole route, and the part of it that the car hasn't passed. No record is empty.
  std::span<const jRouteRecord> Records() const { return records_; }
  std::span<const jRouteRecord> Ahead() const { return Records().subspan(passed_); }
  // The first record ahead; null without one.
  const jRouteRecord* Current() const { return Ahead().empty() ? nullptr : &Ahead().front(); }
  RouteOutcome GetOutcome() const { return outcome_; }
  RouteTotals ComputeRouteTotals() const;
  const GeoRect& GetBounds() const { return bounds_; }
  // For each element up to the highest one on the route: whether the route uses it.
  const std::vector<bool>& GetElementFlags(int chart, RouterKind layer) const;
  // The first so many charts that the legs need, in the order of the table.
  std::vector<int> GetMapIndexArray(size_t maximum) const;

  uint32_t GetMakeCounter() const { return makeCounter_; }
  void ContinueCounting(uint32_t makeCounter) { makeCounter_ = makeCounter; }

private:
  RouteContext Context() const { return {maps_, settings_, *search_}; }
  // Fills records_, which is empty; old is the route before. False when that is to stay whatever records_ holds.
  bool MakeFromRouteSet(MakeReason reason, const RouteEndpoint* position, std::vector<jRouteRecord>& old,
                        size_t passed);
  // The same for new jams, in traffic/RecalcRoute.cpp. The records ahead get their new times in any case.
  bool RecalcRoute(int coveringChart, const RouteEndpoint* position, std::span<jRouteRecord> followed);
  struct Stretch;
  Stretch RecalcFirstLeg(int coveringChart, const RouteEndpoint* position, std::span<const jRouteRecord> followed,
                         double lostSec);
  Stretch RecalcLaterLeg(std::span<const jRouteRecord> followed, double lostSec);
  void MakeWithReuse(const LegRequest& request, const std::vector<jRouteRecord>& old);
  bool ReuseLeg(const jRouteSegment& leg, const std::vector<jRouteRecord>& old);
  void NotifyNewRoute();
  // Numbers the records within their legs and marks their elements.
  void OnRecordsChanged();

  void LoadState();
  void SaveState() const;

  const RouteMapSet& maps_;
  const jRouteSettings& settings_;
  const RouteMakerSetup setup_;
  const std::vector<jMapIdentity> identities_;  // of the charts that the records' numbers refer to
  const std::unique_ptr<RouteSearch> search_;
  SavedRoutes* points_ = nullptr;

  std::vector<jRouteRecord> records_;
  size_t passed_ = 0;
  GeoRect bounds_;
  std::map<std::pair<int, RouterKind>, std::vector<bool>> elementFlags_;

  // Of the last make.
  std::vector<jRouteSegment> legs_;
  jRouteSettings madeWith_;
  RouteOutcome outcome_ = RouteOutcome::kNotTried;
  int startChart_ = -1;
  int firstLegChart_ = -1;
  uint32_t makeCounter_ = 0;
  TickTimer newRouteTimer_;
};
