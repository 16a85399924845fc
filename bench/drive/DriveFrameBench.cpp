// A drive through the demo town in the whole program: what route, arrows and panels add to a frame, what share of a core
// standing and driving take, and the memory.
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fstream>

#include "Bench.h"
#include "View/scene/Scene3D.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Route/RouteManager.h"
#include "core/TrApp.h"
#include "navi/TrNaviView.h"
#include "support/Allocations.h"
#include "support/Navigator.h"
#include "support/StoryDrive.h"

namespace {

constexpr uint32_t kScale = 5000;
constexpr double kPitchDeg = 60;
constexpr size_t kSeconds = 120;

TrNaviView& View() { return *GetCoreContext().view; }

// The car stands in the town with a route ahead of it.
struct Trip {
  Trip() {
    Stand(4);
    story.Do([&] { GetApp().SetRouteFinish({town.lat + 0.02, town.lon + 0.02}); });
    if (!GetApp().IsRoute()) std::abort();
    line.emplace(View().GetRouteManager()->GetRouteAccess().Records());
    states = line->Drive();
  }
  void Stand(size_t seconds) {
    for (; seconds > 0; --seconds) {
      Fix(story, town);
      story.Wait(1000);
    }
  }
  void Drive(size_t seconds) {
    for (; seconds > 0; --seconds) {
      const demo::CarState& car = states.at(driven++);
      Fix(story, line->ToGeo(car.at), car.speedKmh, car.courseDeg);
      story.Wait(1000);
    }
  }

  Story story;
  const GeoPoint town = GetApp().GetCameraState();
  std::optional<RouteLine> line;
  std::vector<demo::CarState> states;
  size_t driven = 0;
};

// The seconds are the story's, which pass as quickly as the program gets through them.
void ReportLoad(const char* name, Trip& trip, void (Trip::*pass)(size_t)) {
  const int framesBefore = trip.story.FrameCount();
  const size_t allocationsBefore = AllocationCount();
  const std::clock_t start = std::clock();
  (trip.*pass)(kSeconds);
  const double busy = 1.0 * (std::clock() - start) / CLOCKS_PER_SEC;
  std::fprintf(stderr, "%s: %.2f%% of a core, %.1f frames and %.1f allocations a second\n", name, 100 * busy / kSeconds,
               1.0 * (trip.story.FrameCount() - framesBefore) / kSeconds,
               1.0 * (AllocationCount() - allocationsBefore) / kSeconds);
}

void ReportMemory() {
  std::ifstream status("/proc/self/status");
  for (std::string line; std::getline(status, line);) {
    if (line.starts_with("VmRSS:"))
      std::fprintf(stderr, "memory after the drive, without a window: %.1f MB\n", std::stod(line.substr(6)) / 1024);
  }
}

// The yardstick is a plain view with the camera and the settings of the driver's.
void CompareWithBareMap(const char* name) {
  constexpr int kFrames = 20;
  TrNaviView& view = View();
  view.SetCamera({.scale = kScale, .pitchDeg = kPitchDeg}, false);
  view.Update(kFullFrame, false);

  WorkSpace& workSpace = *GetCoreContext().workSpace;
  MapOutputDevice device;
  device.Init(workSpace, view.GetDevice()->GetWidth(), view.GetDevice()->GetHeight(), GetCoreContext().pixelsPerMm);
  TrView bare(workSpace);
  bare.SetMapContext(GetCoreContext().maps);
  bare.OnResize(device);
  bare.SetViewRect(view.GetViewRect(), true);
  bare.Params() = view.Params();
  bare.Scene().SetMode(view.Scene().GetMode());
  bare.GetCamera() = view.GetCamera();

  const auto frames = [](TrView& drawn) {
    for (int i = 0; i < kFrames; ++i) drawn.Update(kFullFrame, false);
    return uint64_t{kFrames};
  };
  CompareWithYardstick(
      name, [&] { return frames(view); }, [&] { return frames(bare); }, 41);
  const size_t before = AllocationCount();
  frames(view);
  std::fprintf(stderr, "%s: %zu allocations in %d frames at 1:%u and %.0f degrees\n", name, AllocationCount() - before,
               kFrames, view.GetCameraState().scale, view.GetCameraState().pitchDeg);
}

// It is the first of its group, so the memory is its own.
const Bench driveFrame([] {
  Trip trip;
  trip.Stand(10);
  ReportLoad("standing", trip, &Trip::Stand);
  trip.Drive(20);
  ReportLoad("driving", trip, &Trip::Drive);
  ReportMemory();
  // By now the car is in open country, where the bare map costs least.
  trip.story.Do([] { CompareWithBareMap("drive_frame"); });
});

// Shortly before a turn in the town, so that its arrow shows.
const Bench townFrame([] {
  Trip trip;
  trip.Drive(10);
  while (View().Params().navi.toManeuverM > 50) trip.Drive(1);
  trip.story.Do([] { CompareWithBareMap("drive_frame_town"); });
});

}  // namespace
