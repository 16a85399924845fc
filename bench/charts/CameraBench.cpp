// Sheet points to the screen, against merely copying them: how far the way that all drawing goes is from the speed of
// memory.
#include <cstring>
#include <vector>

#include "Bench.h"
#include "geo/camera/TrCamera.h"

namespace {

constexpr size_t kPoints = 10'000'000;

TrCamera SheetOnView() {
  TrCamera camera;
  camera.SetPixelsPerMm(3.8);
  camera.SetScreenAnchor({400, 240});
  camera.SetState({.scale = 10000, .centre = {59.93, 30.31}, .rotationDeg = 30});
  camera.Setup({.lon = 30.3, .lat = 59.9, .refLat = 60, .scale = 10000, .unitsPerMetre = 100000});
  return camera;
}

std::vector<PlanePoint> Points() {
  std::vector<PlanePoint> points(kPoints);
  for (size_t i = 0; i < kPoints; ++i) {
    points[i] = {static_cast<int32_t>(i * 7919 % 200000) - 100000, static_cast<int32_t>(i * 104729 % 200000) - 100000};
  }
  return points;
}

const Bench planeToScreen([] {
  const TrCamera camera = SheetOnView();
  const std::vector<PlanePoint> points = Points();
  std::vector<ScreenPoint> screen(kPoints);
  std::vector<PlanePoint> copy(kPoints);
  const auto ours = [&] {
    for (size_t i = 0; i < kPoints; ++i) screen[i] = camera.PlaneToScreen8(points[i]);
    return uint64_t(screen[kPoints / 2].x);
  };
  const auto theirs = [&] {
    std::memcpy(copy.data(), points.data(), kPoints * sizeof(PlanePoint));
    return uint64_t(copy[kPoints / 2].x);
  };
  CompareWithFloor("plane_to_screen", ours, theirs);
});

}  // namespace
