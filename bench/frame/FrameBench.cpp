// Whole map pictures of 800 x 480: how long they take over a pan, and how that compares with cairo drawing no more than
// their shapes.
#include <cairo.h>

#include <algorithm>
#include <chrono>
#include <cstdio>

#include "Bench.h"
#include "MapProgram.h"
#include "View/MapObjects.h"
#include "View/MapRenderer.h"
#include "support/Allocations.h"

namespace {

constexpr uint32_t kScales[] = {10000, 50000, 300000, 3000000};

// --- A pan over the map

constexpr int kPanFrames = 60;

// Along a curve, a finger's pace a frame, and turning a little.
void Pan(MapProgram& program, uint32_t scale, double pitchDeg, UpdateLevel level, std::vector<double>* times) {
  program.Look(scale, pitchDeg);
  for (int i = 0; i < kPanFrames; ++i) {
    TrCamera& camera = program.view->GetCamera();
    const ScreenPoint anchor = camera.GetScreenAnchor();
    const MapPoint next = camera.ScreenToMap({anchor.x + 17, anchor.y - 12 + i / 4});
    camera.SetState({.centre = MapToGeo(next), .rotationDeg = camera.GetState().rotationDeg + 0.2});
    const auto start = std::chrono::steady_clock::now();
    program.view->Update(level, false);
    const std::chrono::duration<double, std::milli> took = std::chrono::steady_clock::now() - start;
    if (times) times->push_back(took.count());
  }
}

void MeasurePans(MapProgram& program, const char* country) {
  for (const uint32_t scale : kScales) {
    for (const double pitchDeg : {0.0, 60.0}) {
      for (const UpdateLevel level : {kQuickFrame, kFullFrame}) {
        std::vector<double> times;
        times.reserve(kPanFrames);
        program.RenewView();
        Pan(program, scale, pitchDeg, level, nullptr);
        const size_t before = AllocationCount();
        Pan(program, scale, pitchDeg, level, &times);
        const double allocations = 1.0 * (AllocationCount() - before) / kPanFrames;
        std::ranges::sort(times);
        std::fprintf(stderr, "%s 1:%-8u %-6s %-5s median %5.2f ms  worst %5.2f ms  allocations %.1f\n", country, scale,
                     pitchDeg > 0 ? "tilted" : "flat", level == kQuickFrame ? "quick" : "full", times[kPanFrames / 2],
                     times.back(), allocations);
      }
    }
  }
}

// --- The shapes of one picture, for cairo

struct Shape {
  uint32_t color = 0;
  double width = 0;  // 0: an area
  uint32_t casing = kNoColor;
  std::vector<PointD> points = {};
  std::vector<uint32_t> sizes = {};
};

class Recorder {
public:
  explicit Recorder(MapProgram& program) : program_(program) {
    TrResCatalog& catalog = program.catalog;
    const uint16_t code =
        catalog.GetDictionary(u"TrMap")->GetCode(catalog.GetDictionary(u"TrMap")->FindObjByAcron(u"_LINE_"));
    const TrPresentation& styles = *catalog.GetPresentation(u"TrMap");
    for (const auto& variant : styles.GetObj(styles.FindObj(TrPresentation::kAnyScale, code))->variants) {
      roads_.push_back(std::get<LineStyle>(variant.styles.front()));
    }
  }

  // What the last picture shows but for its names.
  std::vector<Shape> Record() {
    TrPolylineBatch walk;
    const TrDrawParams& params = program_.view->Params();
    if (!walk.BeginWalk(*program_.maps, program_.view->GetCamera(), params, kFilter, false)) return {};
    while (walk.NextSheet()) {
      while (walk.NextObject()) AddObject(walk, params);
    }
    walk.EndWalk();
    return std::move(shapes_);
  }

private:
  static constexpr WalkFilter kFilter = {.lineBox = 2, .areaBox = 5, .buildingGap = 1, .gap = 3};

  void AddObject(TrPolylineBatch& walk, const TrDrawParams& params) {
    const ChartCursor& object = walk.Object();
    const auto number = [&object](uint16_t code) {
      const SheetAttribute* attribute = object.FindAttribute(code);
      return attribute ? attribute->Number() : kNoColor;
    };
    if (object.Class() == kAreaClass && walk.ReadArea()) {
      Add(walk.FlatShape(), {.color = number(kColor)});
    } else if (object.Class() == kLineClass && number(kRoadClass) < roads_.size() && walk.ReadLine()) {
      const LineStyle& road = roads_[number(kRoadClass)];
      Add(walk.FlatShape(), {.color = road.colors.background,
                             .width = std::max(1.0, road.width * params.roadUnit * params.roadFactor),
                             .casing = road.colors.foreground});
    } else if (object.Class() == kLineClass && object.FindAttribute(kStyle) && walk.ReadLine()) {
      const LineStrokes line = ParseLineStyle(object.FindAttribute(kStyle)->Text());
      for (const LineStroke& stroke : line.Strokes()) {
        Add(walk.FlatShape(), {.color = stroke.color, .width = std::max(1.0, stroke.width * params.roadUnit)});
      }
    }
  }

  void Add(const ClippedShape& from, Shape shape) {
    shape.sizes.assign(from.sizes.begin(), from.sizes.end());
    for (const ClipPoint p : from.points) {
      PointD screen;
      program_.view->GetCamera().Perspective().ProjectSubpixel({p.x, p.y}, true, screen);
      shape.points.push_back(screen);
    }
    shapes_.push_back(std::move(shape));
  }

  MapProgram& program_;
  std::vector<LineStyle> roads_;
  std::vector<Shape> shapes_;
};

class CairoPicture {
public:
  CairoPicture() { cairo_set_fill_rule(context_, CAIRO_FILL_RULE_EVEN_ODD); }
  ~CairoPicture() {
    cairo_destroy(context_);
    cairo_surface_destroy(surface_);
  }

  // Areas without smooth edges, as we have them; all casings of roads before the roads.
  uint64_t Draw(const std::vector<Shape>& shapes) {
    for (const Shape& shape : shapes) {
      if (shape.width == 0) Fill(shape);
      if (shape.width > 0 && shape.casing == kNoColor) Stroke(shape, shape.color, shape.width);
    }
    for (const Shape& shape : shapes) {
      if (shape.casing != kNoColor) Stroke(shape, shape.casing, shape.width + 2);
    }
    for (const Shape& shape : shapes) {
      if (shape.casing != kNoColor) Stroke(shape, shape.color, shape.width);
    }
    return cairo_image_surface_get_data(surface_)[100000];
  }

private:
  void SetPath(const Shape& shape, uint32_t color) {
    cairo_set_source_rgb(context_, (color & 0xFF) / 255.0, (color >> 8 & 0xFF) / 255.0, (color >> 16 & 0xFF) / 255.0);
    const PointD* next = shape.points.data();
    for (const uint32_t size : shape.sizes) {
      cairo_new_sub_path(context_);
      for (const PointD* const end = next + size; next != end; ++next) cairo_line_to(context_, next->x, next->y);
    }
  }
  void Fill(const Shape& shape) {
    SetPath(shape, shape.color);
    cairo_set_antialias(context_, CAIRO_ANTIALIAS_NONE);
    cairo_fill(context_);
  }
  void Stroke(const Shape& shape, uint32_t color, double width) {
    SetPath(shape, color);
    cairo_set_antialias(context_, CAIRO_ANTIALIAS_DEFAULT);
    cairo_set_line_width(context_, width);
    cairo_stroke(context_);
  }

  cairo_surface_t* surface_ = cairo_image_surface_create(CAIRO_FORMAT_RGB16_565, kScreenWidth, kScreenHeight);
  cairo_t* context_ = cairo_create(surface_);
};

void CompareFrames(MapProgram& program, const char* country) {
  for (const uint32_t scale : kScales) {
    for (const double pitchDeg : {0.0, 60.0}) {
      program.Look(scale, pitchDeg);
      const auto draw = [&program] {
        for (int i = 0; i < 10; ++i) program.view->Update(kFullFrame, false);
        return uint64_t{program.device.Graphics().GetRow(100)[100]};
      };
      draw();
      const std::vector<Shape> shapes = Recorder(program).Record();
      CairoPicture cairo;
      const auto drawShapes = [&] {
        uint64_t sum = 0;
        for (int i = 0; i < 10; ++i) sum += cairo.Draw(shapes);
        return sum;
      };
      const std::string name =
          std::string("frame_") + country + "_" + std::to_string(scale) + (pitchDeg > 0 ? "_tilted" : "");
      CompareWithYardstick(name.c_str(), draw, drawShapes);
    }
  }
}

const Bench frames([] {
  for (const bool isGreat : {false, true}) {
    MapProgram program(isGreat);
    const char* const country = isGreat ? "great" : "demo";
    MeasurePans(program, country);
    CompareFrames(program, country);
  }
});

}  // namespace
