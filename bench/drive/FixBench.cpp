// One fix, from its sentences to the finished state of guidance: against a full flat frame of the demo town, and on a very
// long route against a short one.
#include <chrono>
#include <cstdio>
#include <cstdlib>

#include "Bench.h"
#include "HugeTown.h"
#include "navi/TrNaviView.h"
#include "support/Allocations.h"
#include "support/Navigator.h"
#include "support/Story.h"

namespace {

template <class Work>
double MicrosOf(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count();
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

}  // namespace
