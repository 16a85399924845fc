// Random routes, driven with a poor receiver, and checked against nothing but the geometry of the line that was driven.
#include <gtest/gtest.h>

#include <random>
#include <set>

#include "charts/Charts.h"
#include "guidance/Streets.h"

namespace {

using demo::Vec;

// Blocks of 300 m with what real maps have: two avenues with separate carriageways, whose junctions are several elements a
// few metres long; roundabouts of many pieces; a side road 22 m beside a street; and a bridge that passes over a junction.
void DrawTown(Streets& streets) {
  const std::set<std::pair<double, double>> rings = {{300, 300}, {1200, 1200}};
  const auto drawStreet = [&](double fixed, bool isRow, Streets::Road road, bool reversed = false) {
    const std::vector<double> stops = isRow ? std::vector<double>{0, 300, 600, 893, 907, 1200, 1500}
                                            : std::vector<double>{0, 300, 593, 607, 900, 922, 1200, 1500};
    const auto place = [&](double along) { return isRow ? Vec{along, fixed} : Vec{fixed, along}; };
    const auto gap = [&](double along) { return rings.contains({place(along).x, place(along).y}) ? 20 : 0; };
    for (size_t i = 0; i + 1 < stops.size(); ++i) {
      const double from = stops[i] + gap(stops[i]), to = stops[i + 1] - gap(stops[i + 1]);
      demo::Line line = {place(from), place(to)};
      if (to - from > 100) line = {place(from), place(from + 4), place(from + 7), place(to - 5), place(to)};
      if (reversed) std::ranges::reverse(line);
      road.street = static_cast<uint32_t>(fixed) * 2 + isRow;
      for (size_t k = 0; k + 1 < line.size(); ++k) streets.AddCurve({line[k], line[k + 1]}, road);
    }
  };
  const Streets::Road avenue = {.speedKmh = 70, .speedBackKmh = 0, .category = 1};
  for (const double y : {0, 300, 900, 1200, 1500}) drawStreet(y, true, {});
  for (const double x : {0, 300, 600, 1200, 1500}) drawStreet(x, false, {});
  drawStreet(593, true, avenue);
  drawStreet(607, true, avenue, true);
  drawStreet(907, false, avenue);
  drawStreet(893, false, avenue, true);
  for (const auto& [x, y] : rings) streets.AddRoundabout({x, y});
  streets.Add({{0, 922}, {300, 922}, {600, 922}}, {.speedKmh = 30, .speedBackKmh = 30});
  streets.Add({{0, 1500}, {600, 922}}, {.kind = RoadKind::kBridge});
}

// The error of a receiver wanders slowly, with a little jitter on top; now and then fixes are missing.
class Receiver {
public:
  explicit Receiver(uint32_t seed) : random_(seed), errorM_(5 + seed % 11) {}

  void Send(Navigator& car, const RouteLine& line, const demo::CarState& state) {
    drift_ = drift_ * 0.9 + Vec{Normal(), Normal()} * (0.25 * errorM_);
    const Vec error = drift_ * std::min(1.0, errorM_ / std::max(Length(drift_), 1e-9)) + Vec{Normal(), Normal()};
    if (gapSec_ == 0 && random_() % 90 == 0) gapSec_ = 2 + random_() % 3;
    if (gapSec_ > 0) return void(--gapSec_);
    const double course = state.speedKmh < 1 ? random_() % 360 : state.courseDeg + Normal() * (2 + 40 / state.speedKmh);
    car.Receive(line.ToGeo(state.at + error), state.speedKmh, std::fmod(course + 720, 360));
  }

private:
  double Normal() { return std::normal_distribution()(random_); }

  std::mt19937 random_;
  double errorM_;
  Vec drift_;
  int gapSec_ = 0;
};

// With a wait of 20 seconds wherever the car is slowest, at every third such place.
std::vector<demo::CarState> WithStops(const std::vector<demo::CarState>& drive) {
  std::vector<demo::CarState> states;
  for (size_t i = 0, slowPlaces = 0; i < drive.size(); ++i) {
    states.push_back(drive[i]);
    const bool isSlowest = i > 0 && i + 1 < drive.size() && drive[i].speedKmh < 18 &&
                           drive[i].speedKmh < drive[i - 1].speedKmh && drive[i].speedKmh <= drive[i + 1].speedKmh;
    if (isSlowest && ++slowPlaces % 3 == 0) states.insert(states.end(), 20, {drive[i].at, drive[i].along});
  }
  states.insert(states.end(), 15, drive.back());
  return states;
}

// Positive when the line bends to the left there.
double BendAt(const RouteLine& line, double along, double beforeM, double afterM) {
  const Vec here = demo::PointAt(line.points, along);
  return Cross(Unit(here - demo::PointAt(line.points, std::max(along - beforeM, 0.0))),
               Unit(demo::PointAt(line.points, along + afterM) - here));
}

struct Tally {
  int drives = 0, turns = 0;
};

void CheckPhrase(const std::string& phrase, const RouteLine& line, double carAlong, double junction, Tally& tally) {
  const std::string first = phrase.substr(0, phrase.find(" then"));
  const auto has = [&](const char* word) { return first.find(word) != first.npos; };
  const bool left = has("turnleft") || has("leftthen") || has("leftagain");
  if (!left && !has("turnright") && !has("rightthen") && !has("rightagain")) return;
  ++tally.turns;
  EXPECT_LT(carAlong, junction) << phrase;
  if (junction < 5 || junction > Length(line.points) - 5) return;  // no line to measure
  // A turn may be drawn sharp or as a wide curve.
  const double sign = left ? 1 : -1;
  EXPECT_GT(std::max(sign * BendAt(line, junction, 10, 10), sign * BendAt(line, junction, 40, 60)), 0.1) << phrase;
}

void DriveNoisily(MapsDocument& maps, const std::vector<GeoPoint>& through, uint32_t seed, Tally& tally) {
  SCOPED_TRACE("drive " + std::to_string(seed));
  Navigator car(maps);
  if (!car.Route(through)) return;
  const RouteLine line(car.manager.GetRouteAccess().Records());
  const auto isShort = [](const jRouteRecord& record) { return record.lengthM < 100; };
  if (std::ranges::any_of(car.manager.GetRouteAccess().Records(), isShort)) return;

  // The first fix and each via point make the route anew, from where the car is. A drive counts only when that leaves the
  // route as it was, since the car here keeps to its line.
  const auto isSameRoute = [&](double along) {
    return std::abs(car.View().GetDistanceToEnd() - (Length(line.points) - along)) < 50;
  };
  const std::vector<demo::CarState> drive = WithStops(line.Drive());
  car.Receive(line.ToGeo(drive[0].at), 5, drive[0].courseDeg);
  car.Step(1000);
  if (!isSameRoute(0) || car.View().GetItemCount() != line.nodeEnds[0].size()) return;
  const std::span<const jRouteRecord> legs = car.manager.GetRouteAccess().Records();
  if (legs.size() > 1 && legs[0].ways.back() != legs[1].ways.front()) return;  // it would turn round at the via point

  Receiver receiver(seed);
  car.phrases.said.clear();
  uint32_t makes = car.manager.GetMakeCounter();
  std::set<std::pair<double, std::string>> said;
  for (const demo::CarState& state : drive) {
    receiver.Send(car, line, state);
    for (int quarter = 0; quarter < 4; ++quarter) {
      const double along = state.along + state.speedKmh / 3.6 * quarter / 4;
      const size_t arrived = car.arrivals.size();
      car.Step(250);
      if (arrived != car.arrivals.size()) {
        makes = car.manager.GetMakeCounter();
        ASSERT_NEAR(along, line.nodeEnds.at(arrived).back(), 60);
        if (!isSameRoute(along)) return;
      }
      ASSERT_EQ(car.manager.GetMakeCounter(), makes) << "a new route at " << along;
      const std::vector<std::string> phrases = std::exchange(car.phrases.said, {});
      if (car.View().GetNextNode() == kNoIndex16) continue;
      const std::vector<double>& ends = line.nodeEnds[car.arrivals.size()];
      const size_t fromEnd = car.View().GetItemCount() - car.View().GetNextNode();
      if (fromEnd > ends.size()) continue;  // a junction just before the via point
      const double junction = ends[ends.size() - fromEnd];
      ASSERT_NEAR(junction - car.View().GetDistanceToManeuver(), along, 100);
      for (const std::string& phrase : phrases) {
        EXPECT_TRUE(said.emplace(junction, phrase).second) << "twice: " << phrase;
        CheckPhrase(phrase, line, along, junction, tally);
      }
    }
  }
  ++tally.drives;
  std::vector<std::u16string> expected(through.size() - 2, u"@stopover");
  expected.push_back(u"@finish");
  EXPECT_EQ(car.arrivals, expected);
  EXPECT_FALSE(car.manager.IsRoute());
}

// Now and then a fix is far off, as between high houses. That neither ends the route nor changes it. False when the
// first fix makes another route.
bool DriveWithWildFixes(MapsDocument& maps, GeoPoint start, GeoPoint finish, uint32_t seed) {
  constexpr double kFinishM = 80;
  SCOPED_TRACE("wild drive " + std::to_string(seed));
  Navigator car(maps);
  if (!car.Route({start, finish}) || car.manager.GetRouteAccess().GetRecordCount() > 1) return false;
  const RouteLine line(car.manager.GetRouteAccess().Records());
  const std::vector<demo::CarState> drive = WithStops(line.Drive());
  car.Receive(line.ToGeo(drive[0].at), 5, drive[0].courseDeg);
  car.Step(1000);
  const double lengthM = Length(line.points);
  if (lengthM < 200 || std::abs(car.View().GetDistanceToEnd() - lengthM) > 10) return false;

  std::mt19937 random(seed);
  const auto upTo = [&random](double most) { return most * (random() % 1000) / 1000; };
  const uint32_t makes = car.manager.GetMakeCounter();
  for (const demo::CarState& state : drive) {
    const double angle = upTo(2 * std::numbers::pi), errorM = random() % 20 == 0 ? 50 + upTo(350) : 0;
    const Vec error = Vec{std::cos(angle), std::sin(angle)} * errorM;
    car.Receive(line.ToGeo(state.at + error), state.speedKmh, state.courseDeg);
    for (int quarter = 0; quarter < 4; ++quarter) car.Step(250);
    if (lengthM - state.along < kFinishM) continue;
    EXPECT_TRUE(car.arrivals.empty()) << state.along << " of " << lengthM;
    EXPECT_EQ(car.manager.GetMakeCounter(), makes) << state.along << " of " << lengthM;
    if (testing::Test::HasFailure()) return true;
  }
  EXPECT_EQ(car.arrivals, std::vector<std::u16string>{u"@finish"});
  return true;
}

void DriveRandomRoutes(MapsDocument& maps, uint32_t count, const std::function<GeoPoint(Vec)>& place) {
  Tally tally;
  uint32_t wildDrives = 0;
  for (uint32_t seed = 0; seed < count; ++seed) {
    std::mt19937 random(seed);
    std::vector<GeoPoint> through(seed % 3 == 0 ? 3 : 2);
    for (GeoPoint& point : through) point = place({random() % 1000 / 1000.0, random() % 1000 / 1000.0});
    DriveNoisily(maps, through, seed, tally);
    wildDrives += DriveWithWildFixes(maps, through.front(), through.back(), seed);
  }
  EXPECT_GT(wildDrives, count / 3);
  EXPECT_GT(tally.drives, count / 2);
  EXPECT_GT(tally.turns, 2 * tally.drives);
}

}  // namespace

TEST(NoisyDrivesTest, InAnUntidyTown) {
  Streets streets;
  DrawTown(streets);
  DriveRandomRoutes(streets.Open(), 200, [&](Vec part) { return streets.At(part * 1500); });
}

TEST(NoisyDrivesTest, InTheDemoCountry) {
  MapFolder folder;
  const demo::Country country = demo::MakeCountry({});
  ASSERT_TRUE(demo::WriteRegionChart(country, country.regions[0], 1, u"\\Maps\\West.trmap"));
  Start start;
  DriveRandomRoutes(start.maps, 100, [&](Vec part) { return country.ToGeo((part - Vec{0.5, 0.5}) * 3600); });
}

TEST(NoisyDrivesTest, AWrongTurnBringsANewRouteWithinSeconds) {
  Streets streets;
  DrawTown(streets);
  MapsDocument& maps = streets.Open();
  // The route leads up the street at x = 1200; the car turns off to the left or the right, or takes the avenue.
  const demo::Line wrongWays[] = {{{1200, 50}, {1200, 300}, {1480, 300}},
                                  {{1200, 50}, {1200, 300}, {920, 300}},
                                  {{1200, 350}, {1200, 607}, {920, 607}}};
  for (uint32_t seed = 0; seed < 30; ++seed) {
    const demo::Line& wrong = wrongWays[seed % 3];
    Navigator car(maps);
    ASSERT_TRUE(car.Route({streets.At(wrong[0]), streets.At({1200, 1100})}));
    const RouteLine line(car.manager.GetRouteAccess().Records());
    demo::Line driven;
    for (const Vec place : wrong) driven.push_back(line.ToMetres(streets.At(place)));
    Receiver receiver(seed);
    uint32_t makes = 0, secondsOff = 0;
    for (const demo::CarState& state : demo::DriveAlong(driven, std::vector(3, 50.0))) {
      receiver.Send(car, line, state);
      for (int quarter = 0; quarter < 4; ++quarter) car.Step(250);
      if (state.along < Distance(driven[0], driven[1])) makes = car.manager.GetMakeCounter();
      secondsOff += state.along >= Distance(driven[0], driven[1]) && car.manager.GetMakeCounter() == makes;
    }
    EXPECT_LE(secondsOff, 12) << seed;
    EXPECT_NE(car.View().GetCurrentNode(), kNoIndex16) << seed;
  }
}
