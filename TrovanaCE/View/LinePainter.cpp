#include "View/LinePainter.h"

#include <algorithm>
#include <cmath>

#include "View/MapObjects.h"
#include "View/OffsetDash.h"
#include "View/WidePolyline.h"
#include "View/style/TrResCatalog.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "mapview/geo/WideSegments.h"

namespace {

constexpr double kMaxWidth = 1000;  // pixels
constexpr uint32_t kMaxTiltedWidth = 5000;
constexpr int32_t kHollowInset = 40;  // hollow lines are so much narrower, in width units
constexpr int32_t kBorderWidth = 20;  // both together

// Nearly level segments in a tilted view keep ends of three rows, or distant roads break up.
constexpr int32_t kNearlyLevel = 50000;  // of 65536
constexpr int32_t kEndRows = 2;

PointD ToPixels(ClipPoint p) { return {p.x * 0.125, p.y * 0.125}; }
ScreenPoint ToScreenPoint(ClipPoint p) { return {p.x, p.y}; }

// Calls segment(from, to) for each segment of a part.
template <class Point, class Segment>
void ForEachSegment(std::span<const Point> part, Segment segment) {
  for (size_t i = 1; i < part.size(); ++i) segment(part[i - 1], part[i]);
}

template <class Part>
void ForEachFlatPart(const ClippedShape& shape, Part part) {
  size_t begin = 0;
  for (const uint32_t size : shape.sizes) {
    part(shape.points.subspan(begin, size));
    begin += size;
  }
}

int64_t Cosine16(const Direction& a, const Direction& b) {
  return (int64_t{a.ua16} * b.ua16 + int64_t{a.ub16} * b.ub16) >> 16;
}

// False when it lies beside the view or behind the eye.
bool ProjectQuad(const TrPerspective& perspective, const Direction& direction, SegmentQuad& quad) {
  int sides = kLeftOfView | kRightOfView;
  for (ScreenPoint& corner : quad) {
    sides &= perspective.HorizonTest({corner.x >> 3, corner.y >> 3});
    PointD screen;
    if (!perspective.ProjectSubpixel(corner, true, screen)) return false;
    corner = {SaturateCast<int32_t>(screen.x), SaturateCast<int32_t>(screen.y)};
  }
  if (direction.ua16 < -kNearlyLevel) {
    quad[1].y = std::max(quad[1].y, quad[0].y + kEndRows);
    quad[2].y = std::max(quad[2].y, quad[3].y + kEndRows);
  } else if (direction.ua16 > kNearlyLevel) {
    quad[0].y = std::max(quad[0].y, quad[1].y + kEndRows);
    quad[3].y = std::max(quad[3].y, quad[2].y + kEndRows);
  }
  return sides == kInView;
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

// Along the direction a bit ahead.
LinePainter::Across::Across(ScreenPoint point, const Direction& direction, int32_t half, int32_t ahead)
    : Across(point, -int64_t{direction.ub16} * half >> 16, int64_t{direction.ua16} * half >> 16) {
  const auto x = static_cast<int32_t>(int64_t{direction.ua16} * ahead >> 16);
  const auto y = static_cast<int32_t>(int64_t{direction.ub16} * ahead >> 16);
  left = {left.x + x, left.y + y};
  right = {right.x + x, right.y + y};
}

// Where the sides of two segments meet.
LinePainter::Across::Across(ScreenPoint point, const Direction& before, const Direction& after, int64_t cosine16,
                            int32_t half)
    : Across(point, -(int64_t{before.ub16} + after.ub16) * half / (cosine16 + 0x10000),
             (int64_t{before.ua16} + after.ua16) * half / (cosine16 + 0x10000)) {}

LinePainter::LinePainter(TrResCatalog& catalog, NightColors& nightColors) {
  const TrDictionary* const dictionary = catalog.GetDictionary(u"TrMap");
  const TrPresentation* const presentation = catalog.GetPresentation(u"TrMap");
  if (!dictionary || !presentation) return;
  const uint16_t code = dictionary->GetCode(dictionary->FindObjByAcron(u"_LINE_"));
  const TrPresentation::Object* const lines =
      presentation->GetObj(presentation->FindObj(TrPresentation::kAnyScale, code));
  if (!lines) return;
  const auto night = [&](uint32_t own, uint32_t day) { return own ? own : nightColors.Of(ColorFamily::kLine, day); };
  for (const TrPresentation::Variant& variant : lines->variants) {
    if (static_cast<uint32_t>(variant.condition) >= roads_.size()) continue;
    for (const TrPresentation::Style& style : variant.styles) {
      const auto* const line = std::get_if<LineStyle>(&style);
      if (!line) continue;
      const StyleColors& day = line->colors;
      roads_[variant.condition] = {.width = line->width,
                                   .day = {day.background, day.foreground},
                                   .night = {night(line->nightColors.background, day.background),
                                             night(line->nightColors.foreground, day.foreground)}};
    }
  }
}

void LinePainter::Flush(jGraphics& graphics) {
  ribbons_.Flush(graphics);
  ribbons_.Clear();
}

void LinePainter::Draw(DrawPass& pass, bool areRoadsClassified) {
  Look look;
  std::u16string_view style;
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
        look.isHollow = IntegerOf(attribute) == 1;
        break;
    }
  }
  if (areRoadsClassified && roadClass != kNoClass) {
    if (roadClass < roads_.size() && roads_[roadClass].width > 0 && pass.walk.ReadLine())
      AddRoad(pass, roads_[roadClass]);
  } else {
    DrawLine(pass, style, look);
  }
}

// Roads

void LinePainter::AddRoad(const DrawPass& pass, const RoadStyle& style) {
  colors_ = pass.params.night ? style.night : style.day;
  const double width = std::min(style.width * pass.params.roadUnit * pass.params.roadFactor, kMaxWidth);
  ForEachFlatPart(pass.walk.FlatShape(), [&](std::span<const ClipPoint> part) {
    BeginRibbon();
    AddRibbon(pass, part, std::max(SaturateCast<int32_t>(width), 1));
  });
}

// Segments share the corners between them, but for sharp turns, where the batch fills the gap. The ends reach a little
// further, so that the roads of a junction join whatever their angles are.
void LinePainter::AddRibbon(const DrawPass& pass, std::span<const ClipPoint> line, int32_t width) {
  const auto halfAt = [&](ScreenPoint p, const Direction& direction) { return HalfWidth(pass, p, direction, width); };
  ScreenPoint last = ToScreenPoint(line.front());
  Direction direction;  // of the segment that ends at the last point
  Across start;
  for (const ClipPoint point : line.subspan(1)) {
    const ScreenPoint next = ToScreenPoint(point);
    const Direction onward(next.x - last.x, next.y - last.y);
    if (!onward.IsSet()) continue;
    const int32_t half = halfAt(last, onward);
    if (!direction.IsSet()) {
      start = Across(last, onward, half, -half / 2);
    } else {
      const int32_t halfBefore = halfAt(last, direction);
      const int64_t cosine16 = Cosine16(direction, onward);
      if (cosine16 > 0) {
        const Across joint(last, direction, onward, cosine16, (halfBefore + half) / 2);
        AddSegment(pass, direction, start, joint);
        start = joint;
      } else {
        AddSegment(pass, direction, start, Across(last, direction, halfBefore, 0));
        start = Across(last, onward, half, 0);
      }
    }
    direction = onward;
    last = next;
  }
  if (!direction.IsSet()) return;
  const int32_t half = halfAt(last, direction);
  AddSegment(pass, direction, start, Across(last, direction, half, half / 2));
}

// In eighths of a pixel. Tilted views show lines that run into the distance wider than their scale.
int32_t LinePainter::HalfWidth(const DrawPass& pass, ScreenPoint point, const Direction& direction, int32_t width) {
  if (!pass.params.tilted) return width * 4;
  const TrPerspective& perspective = pass.camera.Perspective();
  const double depthwards = direction.ub16 / 65536.0;
  const uint32_t wide =
      perspective.WidthAt(perspective.DepthScale(point.y >> 3), depthwards, static_cast<uint32_t>(width));
  return static_cast<int32_t>(std::min(wide, kMaxTiltedWidth)) * 4;
}

void LinePainter::AddSegment(const DrawPass& pass, const Direction& direction, const Across& from, const Across& to) {
  SegmentQuad quad = {from.left, from.right, to.right, to.left};
  if (pass.params.tilted) {
    if (!ProjectQuad(pass.camera.Perspective(), direction, quad)) return BeginRibbon();
  } else {
    for (ScreenPoint& corner : quad) corner = {corner.x >> 3, corner.y >> 3};
  }
  ribbons_.AddQuad(quad, direction);
}

// Lines that bring their own look

void LinePainter::DrawLine(DrawPass& pass, std::u16string_view style, const Look& look) {
  LineStrokes line;
  if (!style.empty()) {
    line = ParseLineStyle(style);
    if (line.marked >= 0 && line.marked < line.count) {
      LineStroke& marked = line.strokes[line.marked];
      if (look.color >= 0) marked.color = static_cast<uint32_t>(look.color);
      if (look.width >= 0) marked.width = look.width;
      if (look.offset >= 0) marked.offset = look.offset;
    }
  } else if (look.color >= 0) {
    line.count = 1;
    line.strokes[0] = {.color = static_cast<uint32_t>(look.color),
                       .width = std::max(look.width, 0),
                       .offset = std::max(look.offset, 0),
                       .pattern = {}};
  }
  if (line.count == 0 || !pass.walk.ReadLine()) return;

  const bool isHollow = look.isHollow && line.count == 1;
  const bool hasBorders = MergeBorders(line);
  for (const LineStroke& stroke : line.Strokes()) {
    if (stroke.color == kNoColor) continue;
    const uint32_t color = pass.ColorOf(ColorFamily::kLine, stroke.color);
    const double units = 1.0 * stroke.width - (isHollow ? kHollowInset : 0);
    const double width = std::min(units * pass.params.roadUnit, kMaxWidth);
    if (width + 0.5 < 2) {
      if (!isHollow) DrawThin(pass, stroke, color);
    } else if (hasBorders && &stroke == line.strokes.data()) {
      DrawSegments(pass, width, color);
    } else if (!stroke.pattern.IsEmpty()) {
      DrawDashes(pass, stroke, width, color);
    } else {
      DrawWide(pass, width, color, isHollow);
    }
  }
}

void LinePainter::DrawThin(DrawPass& pass, const LineStroke& stroke, uint32_t color) {
  jGraphics& graphics = pass.device.Graphics();
  pass.walk.ScreenLine().ForEachPart([&](std::span<const ScreenPoint> part) {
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
    return ForEachFlatPart(pass.walk.FlatShape(), [&](std::span<const ClipPoint> part) {
      DrawThickPolyline3D(graphics, pass.camera.Perspective(), FlatLine(part), width, color, isHollow);
    });
  }
  const auto draw = isHollow ? OutlineThickPolyline : DrawThickPolyline;
  pass.walk.ScreenLine().ForEachPart(
      [&](std::span<const ScreenPoint> part) { draw(graphics, part, SaturateCast<int>(width + 0.5), color); });
}

void LinePainter::DrawDashes(DrawPass& pass, const LineStroke& stroke, double width, uint32_t color) {
  std::array<double, 16> pattern;
  size_t count = 0;
  for (const int32_t length : stroke.pattern.Values()) pattern[count++] = length * pass.params.roadUnit;
  pass.device.Graphics().SetColor(color);
  ForEachFlatPart(pass.walk.FlatShape(), [&](std::span<const ClipPoint> part) {
    DrawDashedPolyline(pass.device, pass.camera.Perspective(), FlatLine(part), std::span(pattern).first(count),
                       pass.params.tilted ? width / 2 : width);
  });
}

// Each segment by itself, with smooth edges.
void LinePainter::DrawSegments(DrawPass& pass, double width, uint32_t color) {
  jGraphics& graphics = pass.device.Graphics();
  graphics.SetColor(color);
  graphics.SetLineWidth(SaturateCast<int>(width + 0.5));
  ForEachFlatPart(pass.walk.FlatShape(), [&](std::span<const ClipPoint> part) {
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
