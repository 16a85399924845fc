// When a car has arrived, and when it only seems so.
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "VmJCore/Route/RouteHooks.h"
#include "guidance/Guidance.h"
#include "platform/Clock.h"
#include "support/RouteLand.h"

namespace {

struct Arrivals final : RouteHooks {
  void OnRouteChanged() override {}
  void OnRoutePointReached(GeoPoint, std::u16string_view) override { ++count; }
  int count = 0;
};

// In a tunnel the receiver's last fix stays. When it errs, one fix lies there, and the car stays where it is.
enum class Receiver { kSees, kIsLost, kErrs };

struct Move {
  Spot to;
  double speedKmh;
  int arrivals;  // in all, when the car has come there and has waited
  int waitSec = 0;
  Receiver receiver = Receiver::kSees;
};

struct Trip {
  const char* name;
  std::vector<Spot> route;
  std::vector<Move> moves;
  uint32_t offRouteM = 30;
  RouteType type = kFastestRoute;
};

// A main street with a street to the north at 1000 m, and beside it one with two carriageways and a gap at 700 m that only
// the driver knows.
LandChart Town() {
  constexpr LandChart::Look kOneWay = {.speedBackKmh = 0};
  LandChart town({-1000, -1000}, {4000, 1000});
  town.Road({{0, 0}, {1000, 0}});
  town.Road({{1000, 0}, {2500, 0}});
  town.Road({{2500, 0}, {3900, 0}});
  town.Road({{1000, 0}, {1000, 300}});
  town.Road({{0, -500}, {1500, -500}}, kOneWay);
  town.Road({{1500, -500}, {1500, -488}}, kOneWay);
  town.Road({{1500, -488}, {0, -488}}, kOneWay);
  town.Road({{0, -488}, {0, -500}}, kOneWay);
  return town;
}

class Driver {
public:
  explicit Driver(const Trip& trip) : land_({Town()}), at_(trip.route.front()) {
    fix_.hdop = 1;
    land_.manager->SetGuidance(&guidance_);
    land_.manager->SetRouteHooks(&arrivals_);
    RouteSettingsRecord settings = land_.manager->GetRouteSettings();
    settings.offRouteM = trip.offRouteM;
    settings.routeType = trip.type;
    land_.manager->SetRouteSettings(settings);
    EXPECT_TRUE(land_.Route(trip.route));
  }
  // With a fix each second.
  void Make(const Move& move) {
    const bool isSeen = move.receiver != Receiver::kIsLost;
    if (move.receiver == Receiver::kErrs) return Step(move.to, move.speedKmh, isSeen);
    const double east = move.to.x - at_.x, north = move.to.y - at_.y, lengthM = std::hypot(east, north);
    fix_.courseDeg = std::atan2(east, north) * 180 / std::numbers::pi;
    for (double along = 0; along < lengthM; along += move.speedKmh / 3.6) {
      Step({at_.x + east * along / lengthM, at_.y + north * along / lengthM}, move.speedKmh, isSeen);
    }
    at_ = move.to;
    for (int second = 0; second < move.waitSec; ++second) Step(at_, 0, isSeen);
  }
  int Arrivals() const { return arrivals_.count; }

private:
  void Step(Spot at, double speedKmh, bool isSeen) {
    if (isSeen) {
      fix_.position = PlaceAt(at);
      fix_.speedKmh = speedKmh;
    }
    fix_.ageMs = isSeen ? 0 : fix_.ageMs + 1000;
    clock_.Advance(1000);
    land_.manager->CalcStateOnRoute(fix_, platform::TickCount());
  }

  platform::TestClock clock_{1000, 0};
  Guidance guidance_;
  struct Arrivals arrivals_;
  RouteLand land_;
  RouteEndpoint fix_;
  Spot at_;
};

}  // namespace

TEST(Arrival, ACarArrivesWhereItComesNoCloserAndHasNoTurnToMake) {
  using enum Receiver;
  const Trip trips[] = {
      {"misses the last turn", {{600, 0}, {1000, 20}}, {{{1300, 0}, 50, 0}}},
      {"misses it, and waits at the next light", {{600, 0}, {1000, 45}}, {{{1030, 0}, 30, 0, 60}}},
      {"waits at a light before the last turn",
       {{600, 0}, {1000, 20}},
       {{{994, 0}, 40, 0, 60}, {{1000, 0}, 10, 0}, {{1000, 20}, 20, 1, 4}}},
      {"parks before the last turn", {{600, 0}, {1000, 20}}, {{{994, 0}, 40, 1, 150}}},
      {"passes the finish at speed", {{100, 0}, {700, 0}}, {{{640, 0}, 130, 0}, {{800, 0}, 130, 1}}},
      {"passes a stop at speed where the road goes on under another number",
       {{1600, 0}, {2499, 0}, {3800, 0}},
       {{{2420, 0}, 150, 0}, {{2700, 0}, 150, 1}}},
      {"parks 20 m short", {{100, 0}, {700, 0}}, {{{680, 0}, 40, 1, 5}}},
      {"turns round sooner than the route", {{400, 0}, {300, 0}}, {{{450, 0}, 40, 0}, {{290, 0}, 36, 1}}},
      {"turns round sooner, between two carriageways",
       {{300, -500}, {500, -488}},
       {{{700, -500}, 40, 0}, {{700, -488}, 12, 0}, {{540, -488}, 40, 0}, {{500, -488}, 40, 1, 4}}},
      {"passes the finish on the other carriageway", {{300, -500}, {500, -488}}, {{{800, -500}, 40, 0}}},
      {"leaves a tunnel 120 m before the finish",
       {{100, 0}, {2000, 0}},
       {{{880, 0}, 70, 0}, {{1880, 0}, 70, 0, 0, kIsLost}, {{1960, 0}, 70, 0}, {{2010, 0}, 50, 1}}},
      {"parks at a house 70 m from its street", {{100, 0}, {700, 70}}, {{{650, 0}, 40, 0}, {{700, 70}, 20, 1, 4}}},
      {"leaves a tunnel 300 m behind the finish",
       {{100, 0}, {1600, 0}},
       {{{1300, 0}, 70, 0}, {{1900, 0}, 70, 0, 0, kIsLost}, {{1980, 0}, 70, 1}}},
      {"makes two stops within 30 m",
       {{100, 0}, {500, 0}, {530, 0}, {900, 0}},
       {{{500, 0}, 40, 1, 300}, {{535, 0}, 10, 2}}},
      {"walks beside the street", {{100, 0}, {300, 0}}, {{{250, 8}, 5, 0}, {{300, 8}, 5, 1}}, 30, kWalkingRoute},
      {"may stray far, and waits 80 m before the finish",
       {{100, 0}, {700, 0}},
       {{{620, 0}, 40, 0, 60}, {{700, 0}, 40, 1, 4}},
       500},
      {"passes the finish on a road that the chart lacks",
       {{100, 0}, {700, 0}},
       {{{500, 0}, 40, 0}, {{550, 60}, 40, 0}, {{800, 60}, 40, 0}}},
      {"has one wild fix abeam of the finish",
       {{100, 0}, {700, 0}},
       {{{600, 0}, 40, 0}, {{700, 20}, 40, 0, 0, kErrs}, {{640, 0}, 20, 0}, {{710, 0}, 40, 1}}},
      {"has one wild fix behind the finish",
       {{100, 0}, {700, 0}},
       {{{600, 0}, 40, 0}, {{760, 20}, 40, 0, 0, kErrs}, {{640, 0}, 20, 0}, {{710, 0}, 40, 1}}},
      {"has one wild fix far off the road",
       {{100, 0}, {700, 0}},
       {{{600, 0}, 40, 0}, {{700, 300}, 40, 0, 0, kErrs}, {{640, 0}, 20, 0}, {{710, 0}, 40, 1}}},
  };
  for (const Trip& trip : trips) {
    Driver driver(trip);
    for (const Move& move : trip.moves) {
      driver.Make(move);
      EXPECT_EQ(driver.Arrivals(), move.arrivals)
          << "A driver " << trip.name << ", near " << move.to.x << ", " << move.to.y;
    }
  }
}
