// Seeded trips through the demo country's capital and its estate with the awkward junctions: each turn is told in time,
// with the right side, and not in front of another road that the words could mean.
#include <gtest/gtest.h>

#include <random>
#include <set>

#include "charts/Charts.h"
#include "guidance/Streets.h"
#include "support/TripDuties.h"

namespace {

struct Heard {
  double leftM;
  double leftSec;
  std::string phrase;
};
// The phrases for each maneuver, by its place on the route.
using HeardByPlace = std::map<double, std::vector<Heard>>;

HeardByPlace DriveAndListen(Navigator& car, const RouteLine& line) {
  HeardByPlace heard;
  for (const demo::CarState& state : line.Drive()) {
    car.Receive(line.ToGeo(state.at), state.speedKmh, state.courseDeg);
    for (int quarter = 0; quarter < 4; ++quarter) {
      car.Step(250);
      const double leftM = car.View().GetDistanceToManeuver();
      for (std::string& phrase : std::exchange(car.phrases.said, {})) {
        const double place = line.nodeEnds[0].at(car.View().GetNextNode());
        heard[place].push_back({leftM, leftM / std::max(state.speedKmh / 3.6, 1.0), std::move(phrase)});
      }
    }
  }
  return heard;
}

bool NamesDistance(const Heard& heard) { return heard.phrase.starts_with("in") || heard.phrase.starts_with("nearest"); }

void CheckDuty(const Duty& duty, const HeardByPlace& heard) {
  constexpr double kInTimeSec = 2, kAlwaysM = 25, kToleranceM = 5;
  SCOPED_TRACE(duty.words + " at " + std::to_string(duty.alongM));
  const auto own = heard.find(duty.alongM);
  if (own == heard.end() || NamesDistance(own->second.back())) {
    // It follows another maneuver so closely that it was told with that one.
    const auto next = heard.lower_bound(duty.alongM);
    ASSERT_TRUE(next != heard.begin());
    const std::string& before = std::prev(next)->second.back().phrase;
    EXPECT_LT(duty.alongM - std::prev(next)->first, 60);
    EXPECT_NE(before.find(duty.words, before.find("then")), before.npos) << before;
    return;
  }
  const Heard& last = own->second.back();
  EXPECT_GT(last.leftSec, kInTimeSec) << last.phrase;
  EXPECT_LT(last.leftM, std::max(duty.otherRoadM, kAlwaysM) + kToleranceM) << last.phrase;
  std::set<std::string> once;
  for (const Heard& each : own->second) {
    const std::string& phrase = each.phrase;
    EXPECT_TRUE(once.insert(phrase).second) << "twice: " << phrase;
    const size_t side = std::min({phrase.find("left"), phrase.find("right"), phrase.size()});
    const bool isRight = duty.words.starts_with("cycle") ? phrase.find(duty.words) != phrase.npos
                                                         : phrase.substr(side).starts_with(duty.words);
    EXPECT_TRUE(isRight || phrase.starts_with("nearest")) << phrase;
  }
}

}  // namespace

TEST(TripsTest, EachTurnIsToldOnceInTimeAndWithItsSide) {
  constexpr demo::Vec kEstate = {650, 1550};
  MapFolder folder;
  const demo::Country country = demo::MakeCountry({});
  const demo::Region& region = country.regions[0];
  ASSERT_TRUE(demo::WriteRegionChart(country, region, 1, u"\\Maps\\West.trmap"));
  Start start;
  std::mt19937 random(1);
  const auto somewhereNear = [&](demo::Vec centre, double radiusM) {
    for (;;) {
      const demo::Road& road = region.roads[random() % region.roads.size()];
      const demo::Vec middle = demo::PointAt(road.points, Length(road.points) / 2);
      if (road.kind == demo::Road::kPlain && Distance(middle, centre) < radiusM) return country.ToGeo(middle);
    }
  };
  size_t duties = 0;
  for (int trip = 0; trip < 300; ++trip) {
    SCOPED_TRACE("trip " + std::to_string(trip));
    Navigator car(start.maps);
    const GeoPoint from = trip % 3 ? somewhereNear(region.MainTown().centre, 2500) : somewhereNear(kEstate, 450);
    if (!car.Route({from, somewhereNear(kEstate, trip % 2 ? 450 : 2500)})) continue;
    const jRouteRecord record = car.manager.GetRouteAccess().Records()[0];
    const RouteLine line({&record, 1});
    const std::vector<Duty> expected = TripDuties(region, record, line.nodeEnds[0]).List();
    const HeardByPlace heard = DriveAndListen(car, line);
    for (const Duty& duty : expected) CheckDuty(duty, heard);
    duties += expected.size();
  }
  EXPECT_GT(duties, 800u);
}
