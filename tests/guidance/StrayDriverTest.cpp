// A driver crosses the demo country, through yards and over the borders of its charts, who does as the route of the moment
// says, but now and then drives off towards some other place, and meets jams. Such a driver must always arrive.
#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "TrUtils/Geo.h"
#include "TrUtils/TimeUtils.h"
#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/make/RouteMaker.h"
#include "VmJCore/Route/roads/RouteMapSet.h"
#include "VmJCore/Route/traffic/RouterTraffic.h"
#include "mapdata/MapFolder.h"
#include "navserv/JamPacketWriter.h"
#include "support/DemoDevice.h"
#include "support/Navigator.h"

namespace {

using demo::Vec;

// A traffic service that knows of one jam at a time.
class OneJam final : public JamStore {
public:
  explicit OneJam(MapsDocument& maps) : maps_(maps) {}

  // Data that are much newer than the last make the manager look at the whole leg, not only at the car's chart.
  void Report(int chart, int32_t way, uint32_t newerBySec) {
    packet_ = navserv::WriteJamPacket({{way, 0, 999, 1}});
    times_.jams += newerBySec;
    listener_->JmnRefreshJams(chart, {packet_, RouterTraffic::kRecords, 10, OleNow()});
    listener_->JmnAllMapsProceeded();
  }

private:
  MapsDocument& GetMapsDocument() override { return maps_; }
  void SetListenerSink(uint32_t, JamListener* listener) override { listener_ = listener; }
  bool GetChartTimes(int, JamTimes& times) override { return times = times_, true; }

  void SetJamsFolder(std::u16string_view) override {}
  void SetListenerCharts(uint32_t, std::span<const int>) override {}
  void NotifyListeners(std::optional<int>) override {}
  void SetJamsShown(bool) override {}
  void RequestUpdate() override {}
  JamDownloadStatus GetStatus() const override { return {}; }
  void SetTraceFlag(bool) override {}
  void SetErrorSink(std::function<void(std::string_view)>) override {}
  TrMapLayer& GetRenderer() override { std::abort(); }
  void SelectForward(int) override {}
  int GetRendererChart() const override { return -1; }
  void SetRouteLink(JamRouteQuery*) override {}
  void SetRendererView(std::span<const uint32_t>) override {}
  void SetRendererOption(bool) override {}
  bool GetRendererOption() const override { return false; }
  void SetJamLevel(int) override {}
  int GetJamLevel() const override { return 0; }

  MapsDocument& maps_;
  JamListener* listener_ = nullptr;
  navserv::Bytes packet_;
  JamTimes times_;
};

// A car that can change from one line to another without stopping.
class Car {
public:
  explicit Car(std::span<const jRouteRecord> records) : line_(records), profile_(line_.Drive()) {}

  GeoPoint Position() const { return line_.ToGeo(demo::PointAt(line_.points, along_)); }
  double SpeedKmh() const { return speedKmh_; }
  double CourseDeg() const {
    const Vec ahead = Direction();
    return std::fmod(std::atan2(ahead.x, ahead.y) / kRadPerDeg + 360, 360);
  }
  double RestM() const { return Length(line_.points) - along_; }

  void DriveOneSecond() {
    const auto next = std::ranges::upper_bound(profile_, along_, {}, &demo::CarState::along);
    const double wantedKmh = next == profile_.end() ? 0 : std::max(next->speedKmh, 8.0);
    speedKmh_ = std::clamp(wantedKmh, speedKmh_ - 15, speedKmh_ + 8);
    along_ = std::min(along_ + speedKmh_ / 3.6, Length(line_.points));
  }

  // False when the records don't pass the car in its direction, about so far from their start.
  bool ChangeTo(std::span<const jRouteRecord> records, double expectedM, double toleranceM) {
    constexpr double kWindowM = 120, kStepM = 1;
    RouteLine other(records);
    const Vec here = other.ToMetres(Position());
    const double fromM = std::max(expectedM - kWindowM, 0.0),
                 toM = std::min(expectedM + kWindowM, Length(other.points));
    std::optional<double> best;
    for (double along = fromM; along <= toM; along += kStepM) {
      Vec ahead;
      const double distanceM = Distance(demo::PointAt(other.points, along, &ahead), here);
      if (distanceM >= toleranceM || Dot(ahead, Direction()) < 0.3) continue;
      toleranceM = distanceM;
      best = along;
    }
    if (!best) return false;
    line_ = std::move(other);
    profile_ = line_.Drive();
    along_ = *best;
    return true;
  }

private:
  Vec Direction() const {
    Vec ahead;
    demo::PointAt(line_.points, along_, &ahead);
    return ahead;
  }

  RouteLine line_;
  std::vector<demo::CarState> profile_;
  double along_ = 0;
  double speedKmh_ = 0;
};

struct Tally {
  int strayings = 0, jams = 0, avoidedJams = 0;
};

class Journey {
public:
  Journey(MapsDocument& maps, uint32_t seed, Tally& tally)
      : maps_(maps), jams_(maps), navigator_(maps, &jams_), random_(seed), tally_(tally) {}

  void Run();

private:
  // In the capital, in the country around it, or in the region to the south.
  GeoPoint Somewhere() {
    const double a = random_() % 1000 / 1000.0, b = random_() % 1000 / 1000.0;
    const uint32_t where = random_() % 3;
    if (where == 0) return {46.485 + 0.03 * a, -14.02 + 0.04 * b};
    return where == 1 ? GeoPoint{46.44 + 0.13 * a, -14.08 + 0.28 * b} : GeoPoint{46.335 + 0.11 * a, -13.78 + 0.21 * b};
  }
  std::span<const jRouteRecord> Records() const { return navigator_.manager.GetRouteAccess().Records(); }
  bool HasFinished() const { return !navigator_.arrivals.empty() && navigator_.arrivals.back() == u"@finish"; }
  bool JoinRoute(Car& car, double toleranceM) const;
  bool Stray(Car& car);
  void MeetJam();

  MapsDocument& maps_;
  OneJam jams_;
  Navigator navigator_;
  std::mt19937 random_;
  Tally& tally_;
};

bool Journey::JoinRoute(Car& car, double toleranceM) const {
  const jRouteResult& view = navigator_.View();
  if (view.GetCurrentNode() == kNoIndex16 || view.GetRecordIndex() == kNoIndex) return false;
  const std::span<const jRouteRecord> ahead = Records().subspan(view.GetRecordIndex());
  return car.ChangeTo(ahead, ahead[0].lengthM - view.GetRouteTotals().distToEndM, toleranceM);
}

bool Journey::Stray(Car& car) {
  const RouteMapSet charts(maps_);
  const jRouteSettings settings;
  SavedRoutes elsewhere;
  elsewhere.SetFinish(Somewhere());
  jRouteMaker maker(charts, settings);
  maker.SetRouteSet(&elsewhere);
  RouteEndpoint here;
  here.position = car.Position();
  here.courseDeg = car.CourseDeg();
  here.speedKmh = 50;
  maker.Make(MakeReason::kNewPoints, &here);
  return maker.GetOutcome() == RouteOutcome::kWhole && maker.Records().back().lengthM > 0 &&
         maker.ComputeRouteTotals().distToEndM + maker.ComputeRouteTotals().restOfLegM > 3000 &&
         car.ChangeTo(maker.Records(), 0, 3);
}

void Journey::MeetJam() {
  const jRouteResult& view = navigator_.View();
  if (view.GetCurrentNode() == kNoIndex16 || view.GetLayer() != RouterKind::kRoads) return;
  const std::vector<int32_t>& ways = view.GetManeuvers()->route.ways;
  const size_t jammed = view.GetCurrentNode() + 3 + random_() % 10;
  if (jammed + 1 >= ways.size()) return;
  const int32_t way = ways[jammed];
  const GeoPoint finish = Records().back().finish.point;
  const int lastLeg = Records().back().leg;
  jams_.Report(view.GetMapIndex(), way, random_() % 2 ? 3600 : 60);
  ++tally_.jams;
  tally_.avoidedJams += std::ranges::count(view.GetManeuvers()->route.ways, way) == 0;

  EXPECT_EQ(Records().back().finish.point, finish);
  EXPECT_EQ(Records().back().finishKind, RouteEndKind::kRouteEnd);
  EXPECT_EQ(Records().back().leg, lastLeg);
  for (size_t i = 1; i < Records().size(); ++i) {
    const jRouteRecord &before = Records()[i - 1], &next = Records()[i];
    EXPECT_LT(GeoDistanceMeters(before.ToGeo(before.points.back()), next.ToGeo(next.points.front())), 30) << i;
  }
}

void Journey::Run() {
  constexpr int kLongestSec = 3 * 3600, kEventsUntilSec = 1500, kMaxUnguidedSec = 20;
  std::vector<GeoPoint> through(2 + (random_() % 3 == 0));
  for (GeoPoint& point : through) point = Somewhere();
  ASSERT_TRUE(navigator_.Route(through));
  Car car(Records());
  std::normal_distribution<double> noise;
  uint32_t makes = navigator_.manager.GetMakeCounter();
  int strayingUntil = 0, unguidedSec = 0;
  bool isOnRoute = true;
  for (int second = 0; !HasFinished(); ++second) {
    const GeoPoint at = car.Position();
    SCOPED_TRACE(testing::Message() << std::setprecision(8) << "second " << second << " at " << at.lat << ","
                                    << at.lon);
    ASSERT_LT(second, kLongestSec);
    navigator_.Receive({at.lat + noise(random_) * 2e-5, at.lon + noise(random_) * 3e-5}, car.SpeedKmh(),
                       car.CourseDeg());
    const int chart = navigator_.View().GetMapIndex();
    const bool staysOnChart = isOnRoute && Records().size() == 1;
    for (int half = 0; half < 2; ++half) navigator_.Step(500);
    if (HasFinished()) break;
    // Charts are ordered from the detailed to the coarse.
    ASSERT_FALSE(staysOnChart && navigator_.View().GetMapIndex() > chart);
    // On a motorway's last stretch before a border there may be no whole route until the border is near.
    const bool isWhole = navigator_.manager.GetOutcome() == RouteOutcome::kWhole;
    unguidedSec = isWhole && navigator_.View().GetDistanceToManeuver() < 0 ? unguidedSec + 1 : 0;
    ASSERT_LT(unguidedSec, kMaxUnguidedSec);

    const bool mayHappen = isOnRoute && second > 5 && second < kEventsUntilSec && car.RestM() > 300;
    if (mayHappen && random_() % 100 == 0) MeetJam();
    if (std::exchange(makes, navigator_.manager.GetMakeCounter()) != navigator_.manager.GetMakeCounter()) {
      isOnRoute = isOnRoute && JoinRoute(car, 25);
    } else if (mayHappen && random_() % 150 == 0 && Stray(car)) {
      ++tally_.strayings;
      isOnRoute = false;
      strayingUntil = second + 20 + static_cast<int>(random_() % 60);
    }
    if (!isOnRoute && second >= strayingUntil) isOnRoute = JoinRoute(car, car.RestM() < 1 ? 25 : 3);
    car.DriveOneSecond();
  }
  std::vector<std::u16string> expected(through.size() - 2, u"@stopover");
  expected.push_back(u"@finish");
  EXPECT_EQ(navigator_.arrivals, expected);
  if (isOnRoute) { EXPECT_LT(car.RestM(), 60); }
}

}  // namespace

TEST(StrayDriverTest, AlwaysArrives) {
  const DemoDevice device;
  Start start(u"\\Navi\\TrMaps");
  Tally tally;
  std::vector<uint32_t> seeds(40);
  std::iota(seeds.begin(), seeds.end(), 0);
  // These journeys meet the rare cases at the borders of charts.
  seeds.insert(seeds.end(), {51, 98, 272, 495, 701, 852, 858});
  for (const uint32_t seed : seeds) {
    SCOPED_TRACE("journey " + std::to_string(seed));
    Journey(start.maps, seed, tally).Run();
  }
  EXPECT_GT(tally.strayings, 100);
  EXPECT_GT(tally.jams, 100);
  EXPECT_GT(tally.avoidedJams, tally.jams * 3 / 4);
}
