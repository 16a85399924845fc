// Polygons and road segments against cairo, both anti-aliased on 16-bit pixels.
#include <cairo.h>

#include <cmath>
#include <numbers>
#include <random>
#include <span>
#include <vector>

#include "Bench.h"
#include "Ink.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/raster/jPolygonBatch.h"

namespace {

constexpr int kShapes = 10000;

class CairoSurface {
public:
  CairoSurface() { cairo_set_fill_rule(context_, CAIRO_FILL_RULE_EVEN_ODD); }
  ~CairoSurface() {
    cairo_destroy(context_);
    cairo_surface_destroy(surface_);
  }
  operator cairo_t*() const { return context_; }
  void SetColor(uint32_t color) {
    cairo_set_source_rgb(context_, (color & 0xFF) / 255.0, (color >> 8 & 0xFF) / 255.0, (color >> 16 & 0xFF) / 255.0);
  }
  uint64_t Ink() const { return ::Ink(surface_); }

private:
  cairo_surface_t* surface_ = cairo_image_surface_create(CAIRO_FORMAT_RGB16_565, kWidth, kHeight);
  cairo_t* context_ = cairo_create(surface_);
};

class Random {
public:
  double Between(double low, double high) { return std::uniform_real_distribution<double>(low, high)(engine_); }
  uint32_t Color() { return engine_() & 0xFFFFFF; }

private:
  std::mt19937 engine_{1};
};

struct Point {
  double x, y;
};

struct Polygon {
  uint32_t color;
  Point points[20];
};

// Ragged areas from the size of a house to that of a wood.
std::vector<Polygon> Polygons() {
  Random random;
  std::vector<Polygon> polygons(kShapes);
  for (Polygon& polygon : polygons) {
    polygon.color = random.Color();
    const Point centre = {random.Between(0, kWidth), random.Between(0, kHeight)};
    const double radius = 8 * std::pow(10, random.Between(0, 1));
    for (int i = 0; i < 20; ++i) {
      const double angle = i * std::numbers::pi / 10, distance = radius * random.Between(0.6, 1);
      polygon.points[i] = {centre.x + distance * std::cos(angle), centre.y + distance * std::sin(angle)};
    }
  }
  return polygons;
}

struct Road {
  uint32_t color;
  ScreenPoint from, to;
};

std::vector<Road> Roads() {
  Random random;
  std::vector<Road> roads(kShapes);
  for (Road& road : roads) {
    road.color = random.Color();
    const double x = random.Between(0, kWidth), y = random.Between(0, kHeight);
    const double angle = random.Between(0, 2 * std::numbers::pi), length = random.Between(10, 100);
    road.from = {static_cast<int>(x), static_cast<int>(y)};
    road.to = {static_cast<int>(x + length * std::cos(angle)), static_cast<int>(y + length * std::sin(angle))};
  }
  return roads;
}

const Bench polygons([] {
  const std::vector<Polygon> polygons = Polygons();
  const auto g = jGraphics::Create(nullptr, kWidth, kHeight);
  CairoSurface cairo;
  const auto ours = [&] {
    for (const Polygon& polygon : polygons) {
      g->BeginPath();
      PathStep step = PathStep::kMoveTo;
      for (const Point& point : polygon.points) {
        g->PathAddPointF(point.x, point.y, step);
        step = PathStep::kLineTo;
      }
      g->PathClose();
      g->FillPath(polygon.color);
    }
    return Ink(*g);
  };
  const auto theirs = [&] {
    for (const Polygon& polygon : polygons) {
      cairo.SetColor(polygon.color);
      for (const Point& point : polygon.points) cairo_line_to(cairo, point.x, point.y);
      cairo_close_path(cairo);
      cairo_fill(cairo);
    }
    return cairo.Ink();
  };
  Compare("polygons", ours, theirs, kBenchRounds, kInkTolerance);
});

const Bench roads([] {
  const std::vector<Road> roads = Roads();
  const auto g = jGraphics::Create(nullptr, kWidth, kHeight);
  CairoSurface cairo;
  const auto strokeWith = [&](int width) {
    return [&, width] {
      cairo_set_line_width(cairo, width);
      for (const Road& road : roads) {
        cairo.SetColor(road.color);
        cairo_move_to(cairo, road.from.x, road.from.y);
        cairo_line_to(cairo, road.to.x, road.to.y);
        cairo_stroke(cairo);
      }
      return cairo.Ink();
    };
  };
  for (const auto& [name, width] : {std::pair{"roads_width_1", 1}, {"roads_width_5", 5}, {"roads_width_20", 20}}) {
    const auto ours = [&, width = width] {
      for (const Road& road : roads) { g->DrawLine(road.from.x, road.from.y, road.to.x, road.to.y, width, road.color); }
      return Ink(*g);
    };
    Compare(name, ours, strokeWith(width), kBenchRounds, kInkTolerance);
  }

  // As the map draws them: all roads of one colour at once. That is one batch for us, and one path for cairo.
  constexpr size_t kBatchSize = 500;
  jPolygonBatch batch;
  for (const auto& [name, width] : {std::pair{"roads_batched_5", 5}, {"roads_batched_20", 20}}) {
    const auto ours = [&, width = width] {
      for (size_t first = 0; first < roads.size(); first += kBatchSize) {
        const uint32_t color = roads[first].color;
        for (const Road& road : std::span(roads).subspan(first, kBatchSize)) {
          const Direction direction(road.to.x - road.from.x, road.to.y - road.from.y);
          batch.BeginPolyline(color, color);
          batch.AddQuad(WideSegmentQuad(direction, road.from, road.to, width, width), direction);
        }
        batch.Flush(*g);
        batch.Clear();
      }
      return Ink(*g);
    };
    const auto theirs = [&, width = width] {
      cairo_set_line_width(cairo, width);
      for (size_t first = 0; first < roads.size(); first += kBatchSize) {
        cairo.SetColor(roads[first].color);
        for (const Road& road : std::span(roads).subspan(first, kBatchSize)) {
          cairo_move_to(cairo, road.from.x, road.from.y);
          cairo_line_to(cairo, road.to.x, road.to.y);
        }
        cairo_stroke(cairo);
      }
      return cairo.Ink();
    };
    Compare(name, ours, theirs, kBenchRounds, kInkTolerance);
  }
});

}  // namespace
