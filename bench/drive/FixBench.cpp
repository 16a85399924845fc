// One fix, from its sentences to the finished state of guidance: against a full flat frame of the demo town, and on a very
// long route against a short one. And one search for dangers, against the same frame.
#include <cstdio>
#include <cstdlib>

#include "Bench.h"
#include "HugeTown.h"
#include "TrUtils/Geo.h"
#include "guidance/warnings/TrWarnings.h"
#include "navi/TrNaviView.h"
#include "poidata/warnings/DinPoiStore.h"
#include "support/Allocations.h"
#include "support/Navigator.h"
#include "support/StoryWarnings.h"

namespace {

template <class Work>
double MicrosOf(Work work) {
  return 1000 * TimeMs(std::ref(work));  // By reference, so that nothing is allocated.
}

double Percentile(std::vector<double> times, size_t percent) {
  std::ranges::sort(times);
  return times[times.size() * percent / 100];
}

double MapFrameMicros() {
  Story story;
  std::vector<double> times;
  story.Do([&] {
    TrNaviView& view = *GetCoreContext().view;
    view.SetCamera({.scale = 10000, .centre = {46.5, -14}, .rotationDeg = 0, .pitchDeg = 0}, false);
    for (int i = 0; i < 200; ++i) times.push_back(MicrosOf([&] { view.Update(kFullFrame, false); }));
  });
  return Percentile(times, 50);
}

// The time of each fix on the way between two places of the sheet, with an error of some metres.
std::vector<double> TimeDrive(const RoadChart& chart, PointD from, PointD to, size_t maxSeconds) {
  constexpr size_t kWarmUpSeconds = 300;
  MapFolder folder;
  folder.Write("land.trmap", chart.Build());
  Start start;
  jRouteMapSource source(start.maps, 0);
  Navigator car(start.maps);
  car.manager.SetWavePlayer(nullptr);
  if (!car.Route({source.SheetToGeo(from), source.SheetToGeo(to)})) std::abort();
  const RouteLine line(car.manager.GetRouteAccess().Records());

  std::minstd_rand random(1);
  std::normal_distribution error(0.0, 4.0);
  std::vector<double> times;
  times.reserve(maxSeconds);
  size_t allocations = 0, seconds = 0;
  for (const demo::CarState& state : line.Drive()) {
    if (++seconds > maxSeconds) break;
    const std::string sentences = demo::NmeaFix(line.ToGeo(state.at + demo::Vec{error(random), error(random)}),
                                                state.speedKmh, state.courseDeg, platform::UtcMicros() / 1000);
    const size_t before = AllocationCount();
    const double micros = MicrosOf([&] {
      car.Receive(sentences);
      car.Step(1000);
    });
    if (seconds <= kWarmUpSeconds) continue;
    allocations += AllocationCount() - before;
    times.push_back(micros);
  }
  std::fprintf(stderr, "%u ways, %u makes: %zu fixes, median %.1f us, 99%% %.1f us, %zu allocations\n",
               car.View().GetItemCount(), car.manager.GetMakeCounter(), times.size(), Percentile(times, 50),
               Percentile(times, 99), allocations);
  return times;
}

const Bench fixStep([] {
  const double frame = MapFrameMicros();
  const std::vector<double> times = TimeDrive(HugeTown(), {1500, 1000}, {400'500, 400'000}, 3900);
  std::printf("fix_step ratio %.3f\n", Percentile(times, 99) / frame);
});

// One road that winds to and fro, in rows of 200 pieces of 100 m.
const Bench longRouteFix([] {
  const auto place = [](int32_t i) {
    const int32_t row = i / 200, column = i % 200;
    return PlanePoint{(row % 2 ? 199 - column : column) * 1000, row * 1000};
  };
  RoadChart chart;
  for (int32_t i = 0; i <= 20'000; ++i)
    chart.Add({place(i), place(i + 1)}, {.from = uint32_t(i), .to = uint32_t(i + 1)});
  const auto slowStep = [&](int32_t ways) {
    return Percentile(TimeDrive(chart, {500, 0}, {double(place(ways).x), double(place(ways).y)}, 1400), 99);
  };
  std::vector<double> ratios;
  for (int round = 0; round < 5; ++round) ratios.push_back(slowStep(20'000) / slowStep(200));
  std::printf("long_route_fix ratio %.2f\n", Percentile(ratios, 50));
});

// The car drives north through 2,000 cameras, on a route with a point every 0.7 m, so that the corridor is full.
const Bench warningsStep([] {
  constexpr GeoPoint kStart = {46.5, -14};
  constexpr double kPieceM = 0.7, kSpeedKmh = 90;
  const double frame = MapFrameMicros();
  Story story;
  std::minstd_rand random(1);
  std::uniform_real_distribution around(-1500.0, 1500.0);
  std::vector<RoadsideObject> cameras;
  for (int32_t i = 0; i < 2000; ++i) {
    const GeoPoint at = OffsetPoint(OffsetPoint(kStart, 1000 + around(random), 0), around(random), 90);
    cameras.push_back({u"RADAR1", at, {{1705, i % 4 * 90}, {1709, 60}}});
  }
  PutObjects(story, ObjectLayer::kOwnCameras, cameras);

  jRouteRecord route;
  const auto plane = std::make_shared<TrCamera>();
  plane->Setup({kStart.lon, kStart.lat, kStart.lat, 10000, 100000});  // Its unit is a tenth of a metre.
  route.camera = plane;
  for (int i = 0; i < 12'000; ++i) route.points.push_back({0, -7 * i});

  TrResCatalog& catalog = *GetCoreContext().workSpace->GetResCatalog();
  jMapObjectDangerSource source(*GetCoreContext().objects, catalog);
  DinPoiStore store(catalog, *GetCoreContext().objects);
  // Each step counts with its median of several drives, so that the machine's interruptions don't pass for slow steps.
  constexpr int kDrives = 5;
  constexpr uint32_t kPointsAStep = 10;
  std::vector<std::vector<double>> steps(static_cast<size_t>(2000 / kPieceM / kPointsAStep));
  size_t zones = 0;
  for (int drive = 0; drive < kDrives; ++drive) {
    jRouteAhead corridor;
    jDangerAhead search;
    search.AddSource(source);
    search.SetRange(0, 1000);
    for (uint32_t step = 0; step < steps.size(); ++step) {
      const uint32_t point = step * kPointsAStep;
      steps[step].push_back(MicrosOf([&] {
        corridor.Update({&route, 1}, 1, {0, point}, 0, LookAheadDistance(kSpeedKmh));
        search.Evaluate(GeoToMap(route.ToGeo(route.points[point])), 0, kSpeedKmh, &corridor);
        store.BeginCycle();
        store.SetSpeed(kSpeedKmh);
        for (const DangerZone& zone : search.GetZones()) store.AddAheadObject(zone);
        store.EndCycle();
      }));
      zones += search.GetZones().size();
    }
  }
  if (zones == 0) std::abort();
  std::vector<double> times;
  for (const std::vector<double>& step : steps) times.push_back(Percentile(step, 50));
  std::fprintf(stderr, "the first search %.0f us, on a new route %.0f us, then median %.0f us, with %zu zones\n",
               steps[0][0], times[0], Percentile(times, 50), zones / kDrives / times.size());
  std::printf("warnings_step ratio %.3f\n", Percentile(times, 99) / frame);
});

}  // namespace
