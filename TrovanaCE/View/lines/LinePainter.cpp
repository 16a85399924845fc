#include "View/lines/LinePainter.h"

#include <algorithm>
#include <cmath>

#include "View/MapObjects.h"
#include "View/lines/OffsetDash.h"
#include "View/lines/RoadPainter.h"
#include "View/lines/WidePolyline.h"
#include "View/scene/Scene3D.h"
#include "VmJCore/Graphics/MapOutputDevice.h"

namespace {

constexpr double kMaxWidth = 1000;    // pixels
constexpr int32_t kHollowInset = 40;  // hollow lines are so much narrower, in width units
constexpr int32_t kBorderWidth = 20;  // both together

PointD ToPixels(ClipPoint p) { return {p.x * 0.125, p.y * 0.125}; }

// Calls segment(from, to) for each segment of a part.
template <class Point, class Segment>
void ForEachSegment(std::span<const Point> part, Segment segment) {
  for (size_t i = 1; i < part.size(); ++i) segment(part[i - 1], part[i]);
}

// A dashed line between two hairlines of its colour becomes a wider line under a dashed one, so that the borders follow
// every bend. True when that is what the strokes are.
bool MergeBorders(LineStrokes& line) {
  auto& strokes = line.strokes;
  if (line.count != 4 || strokes[1].pattern.Values().size() != 2) return false;
  for (const int solid : {0, 2, 3}) {
    if (!strokes[solid].pattern.IsEmpty()) return false;
  }
  for (const int border : {2, 3}) {
    if (strokes[border].color != strokes[1].color || strokes[border].width != 0 || strokes[border].offset == 0)
      return false;
  }
  if (strokes[0].color == strokes[1].color || strokes[0].offset != 0 || strokes[1].offset != 0 ||
      strokes[2].offset != -int64_t{strokes[3].offset}) {
    return false;
  }
  std::swap(strokes[0].color, strokes[1].color);
  strokes[0].width += kBorderWidth;
  line.count = 2;
  return true;
}

}  // namespace

void LinePainter::Draw(DrawPass& pass, bool areRoadsClassified) {
  Look look;
  std::u16string_view style;
  int32_t level = -1;
  uint32_t roadClass = kNoClass;
  for (const SheetAttribute& attribute : pass.walk.Object().Attributes()) {
    if (!IsShownAt(attribute, pass.params.styleScale)) return;
    switch (attribute.code) {
      case kRoadClass:
        roadClass = attribute.Number();
        break;
      case kStyle:
        style = attribute.Text();
        break;
      case kColor:
        look.color = IntegerOf(attribute);
        break;
      case kLineWidth:
        look.width = IntegerOf(attribute);
        break;
      case kOffset:
        look.offset = IntegerOf(attribute);
        break;
      case kLineLevel:
        level = IntegerOf(attribute);
        break;
    }
  }
  if (areRoadsClassified && roadClass != kNoClass) return roads_.Add(pass, roadClass);
  DrawLine(pass, StrokesOf(style, look), level);
}

// The object's own attributes replace those of a marked stroke, and without a style they are the line.
LineStrokes LinePainter::StrokesOf(std::u16string_view style, const Look& look) {
  LineStrokes line;
  if (!style.empty()) {
    line = ParseLineStyle(style);
    if (line.marked < 0 || line.marked >= line.count) return line;
  } else {
    if (look.color < 0) return line;
    line.count = 1;
    line.marked = 0;
  }
  LineStroke& marked = line.strokes[line.marked];
  if (look.color >= 0) marked.color = static_cast<uint32_t>(look.color);
  if (look.width >= 0) marked.width = look.width;
  if (look.offset >= 0) marked.offset = look.offset;
  return line;
}

void LinePainter::DrawLine(DrawPass& pass, LineStrokes line, int32_t level) {
  const auto isDashed = [](const LineStroke& stroke) { return !stroke.pattern.IsEmpty(); };
  if (line.count == 0 || !pass.walk.ReadLine(std::ranges::any_of(line.Strokes(), isDashed))) return;

  const bool isHollow = level == 1 && line.count == 1;
  const bool hasBorders = MergeBorders(line);
  for (const LineStroke& stroke : line.Strokes()) {
    if (stroke.color == kNoColor) continue;
    const uint32_t color = pass.ColorOf(ColorFamily::kLine, stroke.color);
    const double units = 1.0 * stroke.width - (isHollow ? kHollowInset : 0);
    const double width = std::min(units * pass.params.roadUnit, kMaxWidth);
    if (width + 0.5 < 2) {
      if (!isHollow) DrawThin(pass, stroke, color);
    } else if (pass.walk.HasHeights()) {
      Raise(pass, width, color, level, &stroke != line.strokes.data());
    } else if (hasBorders && &stroke == line.strokes.data()) {
      DrawSegments(pass, width, color);
    } else if (!stroke.pattern.IsEmpty()) {
      DrawDashes(pass, stroke, width, color);
    } else {
      DrawWide(pass, width, color, isHollow);
    }
  }
}

void LinePainter::Raise(DrawPass& pass, double width, uint32_t color, int32_t level, bool hasCasing) {
  constexpr double kPrioritiesInLevel = 8;
  const FaceLook look = {
      .color = color, .priority = SaturateCast<int16_t>(kPrioritiesInLevel * level), .hasCasing = hasCasing};
  ForEachPart(pass.walk.FlatShape(),
              [&](std::span<const ClipPoint> part) { pass.scene.AddWideLine(part, width / 2, look); });
}

void LinePainter::DrawThin(DrawPass& pass, const LineStroke& stroke, uint32_t color) {
  jGraphics& graphics = pass.device.Graphics();
  ForEachPart(pass.walk.ScreenLine(), [&](std::span<const ScreenPoint> part) {
    if (stroke.offset == 0) {
      return ForEachSegment(part,
                            [&](ScreenPoint a, ScreenPoint b) { graphics.DrawPixelLine(a.x, a.y, b.x, b.y, color); });
    }
    line_.clear();
    for (const ScreenPoint p : part) line_.push_back({1.0 * p.x, 1.0 * p.y});
    OffsetPolyline(line_, stroke.offset * pass.params.roadUnit, moved_);
    ForEachSegment(std::span<const PointD>(moved_),
                   [&](PointD a, PointD b) { graphics.DrawPixelLineF(a.x, a.y, b.x, b.y, color); });
  });
}

void LinePainter::DrawWide(DrawPass& pass, double width, uint32_t color, bool isHollow) {
  jGraphics& graphics = pass.device.Graphics();
  if (pass.params.tilted) {
    return ForEachPart(pass.walk.FlatShape(), [&](std::span<const ClipPoint> part) {
      DrawThickPolyline3D(graphics, pass.camera.Perspective(), FlatLine(part), width, color, isHollow);
    });
  }
  const auto draw = isHollow ? OutlineThickPolyline : DrawThickPolyline;
  ForEachPart(pass.walk.ScreenLine(),
              [&](std::span<const ScreenPoint> part) { draw(graphics, part, SaturateCast<int>(width + 0.5), color); });
}

void LinePainter::DrawDashes(DrawPass& pass, const LineStroke& stroke, double width, uint32_t color) {
  std::array<double, 16> pattern;
  size_t count = 0;
  double period = 0;
  for (const int32_t length : stroke.pattern.Values()) {
    pattern[count] = length * pass.params.roadUnit;
    period += pattern[count++];
  }
  pass.device.Graphics().SetColor(color);
  const ClippedShape& shape = pass.walk.FlatShape();
  size_t index = 0;
  ForEachPart(shape, [&](std::span<const ClipPoint> part) {
    FlatLine(part);
    if (!shape.starts.empty() && period > 0) StartBefore(std::fmod(shape.starts[index++] / 8, period));
    DrawDashedPolyline(pass.device, pass.camera.Perspective(), line_, std::span(pattern).first(count),
                       pass.params.tilted ? width / 2 : width);
  });
}

// Where a line enters the picture, its pattern is under way.
void LinePainter::StartBefore(double distance) {
  const PointD way = {line_[1].x - line_[0].x, line_[1].y - line_[0].y};
  if (const double length = VectorLength(way); length > 0) line_[0] = Lerp(line_[0], line_[1], -distance / length);
}

// Each segment by itself, with smooth edges.
void LinePainter::DrawSegments(DrawPass& pass, double width, uint32_t color) {
  jGraphics& graphics = pass.device.Graphics();
  graphics.SetColor(color);
  graphics.SetLineWidth(SaturateCast<int>(width + 0.5));
  ForEachPart(pass.walk.FlatShape(), [&](std::span<const ClipPoint> part) {
    ForEachSegment(FlatLine(part), [&](PointD a, PointD b) {
      if (pass.params.tilted) {
        DrawThickSegment3D(graphics, pass.camera.Perspective(), a, b, width / 2);
      } else {
        pass.device.DrawWideSegment(a.x, a.y, b.x, b.y);
      }
    });
  });
}

std::span<const PointD> LinePainter::FlatLine(std::span<const ClipPoint> part) {
  line_.clear();
  for (const ClipPoint point : part) line_.push_back(ToPixels(point));
  return line_;
}
