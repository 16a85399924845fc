// Lines and outlines of a sheet taken to the screen: projected, thinned and cut, against merely copying their points.
#include <cmath>
#include <cstring>
#include <random>
#include <vector>

#include "Bench.h"
#include "View/lines/ClipBatch.h"

namespace {

constexpr MapRect kView = {0, 0, 800, 480};
constexpr int kFrames = 20;  // in one run

// A sheet of streets, or of outlines as long and crooked as a river's, half as wide again as the view.
struct Sheet {
  Sheet(size_t elementCount, size_t pointCount, int stepPixels) {
    info.geometryCount = static_cast<uint32_t>(elementCount);
    points.resize(elementCount * pointCount);
    std::mt19937 random(1);
    const auto any = [&random](int reach) { return static_cast<int>(random() % (2 * reach + 1)) - reach; };
    for (size_t i = 0; i < elementCount; ++i) {
      PlanePoint* const line = points.data() + i * pointCount;
      SheetElement element = {
          .geometry = static_cast<uint32_t>(i), .rect = kNoBounds, .points = {line, pointCount}, .heights = {}};
      PlanePoint at = {any(600 * kUnits), any(360 * kUnits)};
      const int dx = any(stepPixels * kUnits), dy = any(stepPixels * kUnits);
      for (size_t k = 0; k < pointCount; ++k) {
        line[k] = at;
        element.rect.Extend(at.x, at.y);
        at = {at.x + dx + any(kUnits), at.y + dy + any(kUnits)};
      }
      elements.push_back(element);
    }
  }

  static constexpr int kUnits = 26;  // in a pixel
  SheetInfo info;
  std::vector<PlanePoint> points;
  std::vector<SheetElement> elements;
};

void CompareClip(const char* name, const Sheet& sheet, double pitchDeg) {
  TrCamera camera;
  camera.SetPixelsPerMm(3.8);
  camera.SetScreenAnchor({400, 240});
  camera.SetState({.scale = 10000, .centre = {59.93, 30.31}, .rotationDeg = 30, .pitchDeg = pitchDeg});
  camera.Setup({.lon = 30.31, .lat = 59.93, .refLat = 59.93, .scale = 10000, .unitsPerMetre = 100000});
  MapRect box = kView;
  if (pitchDeg > 0) camera.Perspective().SetupForView(kView, kView, box);

  TrClipBatch batch;
  const auto frame = [&] {
    batch.Begin(camera, box, sheet.info);
    if (pitchDeg > 0) {
      batch.SetBandTable(box, {{{56, 90}, {48, 70}, {40, 60}, {32, 50}, {24, 40}, {16, 30}, {16, 24}, {16, 16}}});
    } else {
      batch.SetThresholds2D(24);
    }
    uint64_t kept = 0;
    for (const SheetElement& element : sheet.elements) {
      batch.ResetRefs();
      batch.AddLine(element);
      if (batch.WriteLines()) kept += batch.Shape().points.size();
    }
    return kept;
  };
  std::vector<PlanePoint> copy(sheet.points.size());
  const auto copyFrame = [&] {
    PlanePoint* to = copy.data();
    for (const SheetElement& element : sheet.elements) {
      std::memcpy(to, element.points.data(), element.points.size_bytes());
      to += element.points.size();
    }
    return uint64_t(copy.back().x);
  };
  const auto repeat = [](const auto& draw) {
    return [&draw] {
      uint64_t sum = 0;
      for (int i = 0; i < kFrames; ++i) sum += draw();
      return sum;
    };
  };
  CompareWithFloor(name, repeat(frame), repeat(copyFrame));
}

const Bench clip([] {
  const Sheet streets(20'000, 5, 8), rivers(500, 200, 1);
  CompareClip("clip_streets", streets, 0);
  CompareClip("clip_streets_tilted", streets, 60);
  CompareClip("clip_rivers", rivers, 0);
  CompareClip("clip_rivers_tilted", rivers, 60);
});

}  // namespace
