// Lines and areas that are cut at a box must look as if nothing had been cut.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>

#include "View/lines/ClipBatch.h"
#include "View/lines/WidePolyline.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "support/Allocations.h"

namespace {

constexpr MapRect kView = {0, 0, 320, 240};
constexpr GeoPoint kTown = {59.93, 30.31};

class Random {
public:
  explicit Random(uint32_t seed) : engine_(seed) {}
  int operator()(int low, int high) { return std::uniform_int_distribution<int>(low, high)(engine_); }
  bool Chance(int percent) { return (*this)(1, 100) <= percent; }

private:
  std::mt19937 engine_;
};

// A sheet whose elements lie where they are wanted in the flat picture.
class Sheet {
public:
  explicit Sheet(uint32_t scale = 10000, double rotationDeg = 0, double pitchDeg = 0) {
    camera.SetPixelsPerMm(4);
    camera.SetScreenAnchor({160, 120});
    camera.SetState({.scale = scale, .centre = kTown, .rotationDeg = rotationDeg, .pitchDeg = pitchDeg});
    camera.Setup({.lon = kTown.lon, .lat = kTown.lat, .refLat = kTown.lat, .scale = 10000, .unitsPerMetre = 400000});
  }

  PlanePoint At(ScreenPoint pixel) const { return camera.UnturnedToPlane(camera.Unturn(pixel)); }

  // Elements refer to their points, which must be reserved.
  SheetElement Add(std::span<const PlanePoint> points, uint32_t flags = 0) {
    SheetElement element = {
        .geometry = info.geometryCount++, .flags = flags, .rect = kNoBounds, .points = points, .heights = {}};
    for (const PlanePoint p : points) element.rect.Extend(p.x, p.y);
    return element;
  }

  TrCamera camera;
  SheetInfo info;
};

bool IsInside(std::span<const ClipPoint> ring, PointD p) {
  bool inside = false;
  for (size_t i = 0; i < ring.size(); ++i) {
    const ClipPoint a = ring[i], b = ring[(i + 1) % ring.size()];
    if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (p.y - a.y) * (1.0 * b.x - a.x) / (1.0 * b.y - a.y)) inside = !inside;
  }
  return inside;
}

bool IsInside(const ClippedShape& shape, PointD p) {
  bool inside = false;
  size_t begin = 0;
  for (const uint32_t size : shape.sizes) {
    inside ^= IsInside(shape.points.subspan(begin, size), p);
    begin += size;
  }
  return inside;
}

double DistanceToRing(std::span<const ClipPoint> ring, PointD p) {
  double nearest = 1e9;
  for (size_t i = 0; i < ring.size(); ++i) {
    const ClipPoint a = ring[i], b = ring[(i + 1) % ring.size()];
    const PointD way = {1.0 * b.x - a.x, 1.0 * b.y - a.y}, to = {p.x - a.x, p.y - a.y};
    const double length = LengthSquared(way);
    const double t = length > 0 ? std::clamp((to.x * way.x + to.y * way.y) / length, 0.0, 1.0) : 0;
    nearest = std::min(nearest, VectorLength({to.x - way.x * t, to.y - way.y * t}));
  }
  return nearest;
}

// Outlines that cross themselves, go about the view many times, touch its corners and run along its sides, in elements
// that begin anywhere and run either way.
TEST(ClipBatch, KeepsTheInsideOfAnyOutline) {
  Random random(1);
  TrClipBatch batch;
  int filled = 0, empty = 0;
  for (int round = 0; round < 3000; ++round) {
    Sheet sheet(random(2000, 50000), random(0, 359));
    const int reach = random.Chance(80) ? random(200, 2000) : 200000;
    std::vector<PlanePoint> outline;
    const int count = random(3, 20);
    const int turns = random(1, 3);
    const bool goesAbout = random.Chance(50);
    for (int i = 0; i < count; ++i) {
      const double angle = 6.28318 * turns * i / count, far = random(reach / 4, reach);
      ScreenPoint p = {160 + random(-reach, reach), 120 + random(-reach, reach)};
      if (goesAbout) p = {160 + static_cast<int>(far * std::cos(angle)), 120 + static_cast<int>(far * std::sin(angle))};
      if (random.Chance(20)) p.x = random.Chance(50) ? kView.left : kView.right;
      if (random.Chance(20)) p.y = random.Chance(50) ? kView.top : kView.bottom;
      outline.push_back(sheet.At(p));
    }
    outline.push_back(outline.front());

    std::vector<std::vector<PlanePoint>> elements;
    for (size_t from = 0; from + 1 < outline.size();) {
      const size_t to = std::min(from + random(1, count), outline.size() - 1);
      elements.emplace_back(outline.begin() + from, outline.begin() + to + 1);
      from = to;
    }
    sheet.info.geometryCount = 0;
    std::vector<SheetElement> added;
    for (auto& element : elements) {
      const bool reversed = random.Chance(30);
      if (reversed) std::reverse(element.begin(), element.end());
      added.push_back(sheet.Add(
          element, (&element == &elements[0] ? SheetPart::kBeginsRing : 0) | (reversed ? SheetPart::kReversed : 0)));
    }
    batch.Begin(sheet.camera, kView, sheet.info);
    batch.SetThresholds2D(0);
    batch.ResetRefs();
    for (const SheetElement& element : added) batch.AddLine(element);
    batch.WriteAreas();

    std::vector<ClipPoint> whole;
    for (const PlanePoint p : outline)
      whole.push_back({sheet.camera.PlaneToScreen8(p).x, sheet.camera.PlaneToScreen8(p).y});
    for (const ClipPoint p : batch.Shape().points) {
      ASSERT_TRUE(p.x >= 0 && p.x <= kView.right * 8 && p.y >= 0 && p.y <= kView.bottom * 8) << "round " << round;
    }
    for (int i = 0; i < 30; ++i) {
      const PointD p = {random(1, kView.right * 8 - 1) + 0.3, random(1, kView.bottom * 8 - 1) + 0.3};
      if (DistanceToRing(whole, p) < 2) continue;
      const bool inside = IsInside(whole, p);
      ASSERT_EQ(IsInside(batch.Shape(), p), inside) << "round " << round << " at " << p.x << " " << p.y;
      ++(inside ? filled : empty);
    }
  }
  EXPECT_GT(std::min(filled, empty), 10000);  // both were tried
}

// Draws what the batch has, the way the map does.
void Fill(jGraphics& graphics, const TrPerspective& perspective, const ClippedShape& shape) {
  graphics.BeginPath();
  size_t at = 0;
  for (const uint32_t size : shape.sizes) {
    for (const size_t begin = at; at < begin + size; ++at) {
      PointD p = {shape.points[at].x / 8.0, shape.points[at].y / 8.0};
      ASSERT_TRUE(perspective.ProjectPoint(p, p));
      graphics.PathAddPointF(p.x, p.y, at == begin ? PathStep::kMoveTo : PathStep::kLineTo);
    }
    graphics.PathClose();
  }
  graphics.FillPath(0xFFFFFF);
}

int LargestDifference(const jGraphics& a, const jGraphics& b) {
  int largest = 0;
  for (int y = 0; y < a.GetHeight(); ++y) {
    for (int x = 0; x < a.GetWidth(); ++x) {
      largest = std::max(largest, std::abs((a.GetRow(y)[x] & 31) - (b.GetRow(y)[x] & 31)));
    }
  }
  return largest;
}

// The view at any angle and tilt, and what it shows of the ground.
struct View {
  explicit View(Random& random)
      : sheet(random(2000, 50000), random(0, 359), random.Chance(50) ? random(10, 65) : 0), ground(kDrawn) {
    TrPerspective& perspective = sheet.camera.Perspective();
    isTilted = perspective.IsOn();
    if (isTilted) perspective.SetupForView(kView, kDrawn, ground);
  }
  void Begin(TrClipBatch& batch, const MapRect& box, int gap) const {
    batch.Begin(sheet.camera, box, sheet.info);
    if (isTilted) {
      GapBands bands;
      for (int i = 0; i < 8; ++i) bands[i] = {gap * (8 - i), gap * (8 - i)};
      batch.SetBandTable(ground, bands);
    } else {
      batch.SetThresholds2D(gap);
    }
  }
  // As far as the eye allows below the view.
  MapRect Wide() const { return {ground.left - 1000, ground.top - 1000, ground.right + 1000, ground.bottom + 20}; }

  static constexpr MapRect kDrawn = {-8, -8, 328, 248};
  Sheet sheet;
  MapRect ground;
  bool isTilted;
};

TEST(ClipBatch, LeavesNoSeam) {
  Random random(2);
  TrClipBatch batch;
  const auto cut = jGraphics::Create(nullptr, kView.right, kView.bottom);
  const auto whole = jGraphics::Create(nullptr, kView.right, kView.bottom);
  for (int round = 0; round < 600; ++round) {
    View view(random);
    std::vector<PlanePoint> ring;
    const int count = random(4, 60), reach = random(100, 800);
    for (int i = 0; i < count; ++i) {
      const double angle = 6.28318 * i / count, far = random(reach / 2, reach);
      ring.push_back(view.sheet.At({random(100, 220) + static_cast<int>(far * std::cos(angle)),
                                    random(80, 160) + static_cast<int>(far * std::sin(angle))}));
    }
    ring.push_back(ring.front());
    const SheetElement element = view.sheet.Add(ring, SheetPart::kBeginsRing);
    const auto draw = [&](const MapRect& box, jGraphics& graphics) {
      graphics.Clear(0);
      view.Begin(batch, box, 8);
      batch.AddLine(element);
      if (batch.WriteAreas()) Fill(graphics, view.sheet.camera.Perspective(), batch.Shape());
    };
    draw(view.ground, *cut);
    draw(view.Wide(), *whole);
    ASSERT_LT(LargestDifference(*cut, *whole), 14) << "round " << round;  // of 31: less than half a pixel
  }
}

// Pixels of a that are set though neither the same one nor a neighbour is set in b.
int Strays(const jGraphics& a, const jGraphics& b) {
  int strays = 0;
  for (int y = 1; y + 1 < a.GetHeight(); ++y) {
    for (int x = 1; x + 1 < a.GetWidth(); ++x) {
      if (a.GetRow(y)[x] == 0) continue;
      bool found = false;
      for (int row = y - 1; row <= y + 1; ++row) {
        for (int column = x - 1; column <= x + 1; ++column) found |= b.GetRow(row)[column] != 0;
      }
      strays += !found;
    }
  }
  return strays;
}

TEST(ClipBatch, LeavesNoEndsInSight) {
  Random random(3);
  TrClipBatch batch;
  const auto cut = jGraphics::Create(nullptr, kView.right, kView.bottom);
  const auto whole = jGraphics::Create(nullptr, kView.right, kView.bottom);
  for (int round = 0; round < 600; ++round) {
    View view(random);
    std::vector<PlanePoint> line;
    ScreenPoint at = {random(-400, 700), random(-400, 600)};
    for (int i = random(2, 40); i > 0; --i) {
      line.push_back(view.sheet.At(at));
      at = {at.x + random(-150, 150), at.y + random(-150, 150)};
    }
    const SheetElement element = view.sheet.Add(line);
    const int width = random(2, 40);
    const auto draw = [&](MapRect box, jGraphics& graphics) {
      graphics.Clear(0);
      const int margin = width / 2 + 2;
      view.Begin(batch, {box.left - margin, box.top - margin, box.right + margin, box.bottom + margin}, 8);
      batch.AddLine(element);
      batch.WriteLines();
      size_t begin = 0;
      for (const uint32_t size : batch.Shape().sizes) {
        std::vector<PointD> exact;
        std::vector<ScreenPoint> pixels;
        for (const ClipPoint p : batch.Shape().points.subspan(begin, size)) {
          exact.push_back({p.x / 8.0, p.y / 8.0});
          pixels.push_back({(p.x + 4) >> 3, (p.y + 4) >> 3});
        }
        begin += size;
        if (view.isTilted) {
          DrawThickPolyline3D(graphics, view.sheet.camera.Perspective(), exact, width, 0xFFFFFF);
        } else {
          DrawThickPolyline(graphics, pixels, width, 0xFFFFFF);
        }
      }
    };
    draw(view.ground, *cut);
    draw(view.Wide(), *whole);
    // Whole pixels may shift the tip of a sharp turn a little further.
    ASSERT_LT(Strays(*whole, *cut), 8) << "round " << round;
    ASSERT_LT(Strays(*cut, *whole), 8) << "round " << round;
  }
}

// The points of what a batch answers, one part after another, in eighths of a pixel from the anchor.
using Parts = std::vector<std::vector<std::array<int, 2>>>;
Parts PartsOf(const ClippedShape& shape) {
  Parts parts;
  size_t at = 0;
  for (const uint32_t size : shape.sizes) {
    parts.emplace_back();
    for (const size_t end = at + size; at < end; ++at) parts.back().push_back({shape.points[at].x, shape.points[at].y});
  }
  return parts;
}

// Sheet units are eighths of a pixel.
struct SmallSheet : Sheet {
  SmallSheet() : Sheet(10000) {
    camera.SetScreenAnchor({0, 0});
    camera.Setup({.lon = kTown.lon, .lat = kTown.lat, .refLat = kTown.lat, .scale = 10000, .unitsPerMetre = 32000});
    camera.SetState({.centre = kTown});
  }
};

TEST(ClipBatch, ThinsAndTurnsLines) {
  SmallSheet sheet;
  TrClipBatch batch;
  const auto lines = [&](const MapRect& box, int gap, std::vector<PlanePoint> points, uint32_t flags = 0) {
    sheet.info.geometryCount = 0;
    const SheetElement element = sheet.Add(points, flags);
    batch.Begin(sheet.camera, box, sheet.info);
    batch.SetThresholds2D(gap);
    batch.AddLine(element);
    return batch.WriteLines() ? PartsOf(batch.Shape()) : Parts();
  };
  const MapRect box = {-100, -100, 100, 100};
  EXPECT_EQ(lines(box, 8, {{0, 0}, {3, 3}, {6, 3}, {9, 3}, {11, 3}}), (Parts{{{0, 0}, {6, 3}, {11, 3}}}));
  // Before a long step the last dropped point is kept, and after it any.
  EXPECT_EQ(lines(box, 8, {{0, 0}, {2, 2}, {100, 0}, {101, 0}, {102, 0}, {200, 0}}),
            (Parts{{{0, 0}, {2, 2}, {100, 0}, {101, 0}, {102, 0}, {200, 0}}}));
  EXPECT_EQ(lines(kOpenClip, 8, {{0, 0}, {1, 0}, {2, 0}}), (Parts{{{0, 0}, {1, 0}, {2, 0}}}));
  EXPECT_EQ(lines(box, 8, {{0, 0}}), Parts{});
  EXPECT_EQ(lines(box, 8, {{0, 0}, {80, 80}, {160, 0}}, SheetPart::kReversed), (Parts{{{160, 0}, {80, 80}, {0, 0}}}));
  // Out on the right and in again.
  EXPECT_EQ(lines(box, 8, {{0, 0}, {1600, 0}, {1600, 80}, {0, 80}}), (Parts{{{0, 0}, {800, 0}}, {{800, 80}, {0, 80}}}));
  EXPECT_EQ(lines(box, 8, {{900, 0}, {1600, 0}, {900, 900}}), Parts{});
}

TEST(ClipBatch, SharesElements) {
  // Two fields with a crooked border between them that leaves the view.
  SmallSheet sheet;
  const std::vector<PlanePoint> border = {{0, -1600}, {37, -333}, {-51, 41}, {23, 977}, {0, 1600}};
  const std::vector<PlanePoint> left = {{0, 1600}, {-1600, 0}, {0, -1600}}, right = {{0, 1600}, {1600, 0}, {0, -1600}};
  SheetElement shared = sheet.Add(border, SheetPart::kBeginsRing);
  const SheetElement leftSide = sheet.Add(left), rightSide = sheet.Add(right);
  TrClipBatch batch;
  batch.Begin(sheet.camera, {-100, -100, 100, 100}, sheet.info);
  batch.SetThresholds2D(8);
  const auto area = [&](const SheetElement& side) {
    batch.ResetRefs();
    batch.AddLine(shared);
    batch.AddLine(side);
    EXPECT_TRUE(batch.WriteAreas());
    EXPECT_EQ(batch.Shape().sizes.size(), 1u);
    return std::vector<ClipPoint>(batch.Shape().points.begin(), batch.Shape().points.end());
  };
  const std::vector<ClipPoint> a = area(leftSide);
  shared.points = left;  // not looked at again
  const std::vector<ClipPoint> b = area(rightSide);
  ASSERT_GE(std::min(a.size(), b.size()), 6u);
  EXPECT_TRUE(std::equal(a.begin(), a.begin() + 4, b.begin()));
  for (const PointD p : {PointD{-700, 5}, PointD{700, 5}, PointD{-52, 41.5}, PointD{-48, 41.5}}) {
    EXPECT_NE(IsInside(a, p), IsInside(b, p));
  }
}

TEST(ClipBatch, RaisesLines) {
  SmallSheet sheet;
  sheet.info.highest = 100;
  TrClipBatch batch;
  const auto heights = [&](std::vector<PlanePoint> points, std::vector<int16_t> heights) {
    sheet.info.geometryCount = 0;
    SheetElement element = sheet.Add(points);
    element.heights = heights;
    batch.Begin(sheet.camera, {-1000, -1000, 1000, 1000}, sheet.info);
    batch.SetBandTable({-1000, -1000, 1000, 1000}, {});
    batch.AddLine(element);
    batch.WriteLines();
    return std::vector<ClipPoint>(batch.Shape().points.begin(), batch.Shape().points.end());
  };
  EXPECT_EQ(heights({{0, 0}, {1000, 0}}, {2, 12}), (std::vector<ClipPoint>{{0, 0, 2}, {300, 0, 5}, {1000, 0, 12}}));
  EXPECT_EQ(heights({{0, 0}, {1000, 0}}, {12, 2}), (std::vector<ClipPoint>{{0, 0, 12}, {200, 0, 10}, {1000, 0, 2}}));
  EXPECT_EQ(heights({{-4000, 0}, {5000, 0}}, {4, 4}),
            (std::vector<ClipPoint>{{-4000, 0, 4}, {500, 0, 4}, {5000, 0, 4}}));
  // Cut at the box half way up.
  EXPECT_EQ(heights({{7000, 0}, {9000, 0}}, {0, 4}), (std::vector<ClipPoint>{{7000, 0, 0}, {8000, 0, 2}}));
  // What lies too close is dropped, but never the end: the next line begins there.
  EXPECT_EQ(heights({{0, 0}, {100, 0}, {200, 0}, {210, 0}, {220, 0}}, {0, 0, 0, 0, 0}),
            (std::vector<ClipPoint>{{0, 0, 0}, {100, 0, 0}, {220, 0, 0}}));
}

TEST(ClipBatch, TakesWhatDamagedChartsHold) {
  SmallSheet sheet;
  Random random(4);
  std::vector<std::vector<PlanePoint>> rings;
  std::vector<SheetElement> elements;
  for (int i = 0; i < 5000; ++i) {
    const int x = random(-700, 700), y = random(-700, 700);
    rings.push_back({{x, y}, {x + 50, y}, {x, y + 50}, {x, y}});
  }
  for (int i = 0; i < 500; ++i) {
    rings.emplace_back();
    for (int k = random(1, 9); k > 0; --k)
      rings.back().push_back({random(INT32_MIN, INT32_MAX), random(INT32_MIN, INT32_MAX)});
  }
  for (const auto& ring : rings) elements.push_back(sheet.Add(ring, SheetPart::kBeginsRing));
  for (int i = 0; i < 500; ++i) elements[random(0, 5499)].rect = {random(-900, 900), random(-900, 900), 0, 0};
  elements[7].geometry = 70000;

  TrClipBatch batch;
  const auto write = [&](bool tilted) {
    batch.Begin(sheet.camera, {-100, -100, 100, 100}, sheet.info);
    if (tilted) {
      batch.SetBandTable({-100, -100, 100, 100}, {});
    } else {
      batch.SetThresholds2D(8);
    }
    size_t points = 0;
    for (const auto object : {std::span(elements), std::span(elements).subspan(5000)}) {
      batch.ResetRefs();
      for (const SheetElement& element : object) batch.AddLine(element);
      EXPECT_TRUE(batch.WriteAreas());
      for (const uint32_t size : batch.Shape().sizes) points += size;
      EXPECT_TRUE(batch.WriteLines());
    }
    return points;
  };
  const size_t points = write(false);
  EXPECT_GT(points, 300u);
  write(true);
  const size_t before = AllocationCount();
  EXPECT_EQ(write(false), points);
  write(true);
  EXPECT_EQ(AllocationCount(), before);
}

}  // namespace
