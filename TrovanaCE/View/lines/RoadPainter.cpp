#include "View/lines/RoadPainter.h"

#include <algorithm>

#include "TrUtils/NumCast.h"
#include "View/scene/Scene3D.h"
#include "style/TrResCatalog.h"

namespace {

constexpr double kMaxWidth = 1000;  // pixels
constexpr uint32_t kMaxTiltedWidth = 5000;

// Nearly level segments in a tilted view keep ends of three rows, or distant roads break up.
constexpr int32_t kNearlyLevel = 50000;  // of 65536
constexpr int32_t kEndRows = 2;

// Both sides of a road at one of its points. All lengths are eighths of a pixel.
struct Across {
  ScreenPoint left;
  ScreenPoint right;
};

Across SidesOf(ScreenPoint point, int64_t x, int64_t y) {
  return {{static_cast<int32_t>(point.x + x), static_cast<int32_t>(point.y + y)},
          {static_cast<int32_t>(point.x - x), static_cast<int32_t>(point.y - y)}};
}

// At the end of a segment, moved on a bit in its direction.
Across EndOf(const Direction& direction, ScreenPoint point, int32_t half, int32_t ahead = 0) {
  point.x += static_cast<int32_t>(int64_t{direction.ua16} * ahead >> 16);
  point.y += static_cast<int32_t>(int64_t{direction.ub16} * ahead >> 16);
  return SidesOf(point, -int64_t{direction.ub16} * half >> 16, int64_t{direction.ua16} * half >> 16);
}

// Where the sides of two segments meet, for turns of less than 90 degrees.
Across JointOf(const Direction& before, const Direction& after, int64_t cosine16, ScreenPoint point, int32_t half) {
  const int64_t x = -(int64_t{before.ub16} + after.ub16), y = int64_t{before.ua16} + after.ua16;
  return SidesOf(point, x * half / (cosine16 + 0x10000), y * half / (cosine16 + 0x10000));
}

int64_t Cosine16(const Direction& a, const Direction& b) {
  return (int64_t{a.ua16} * b.ua16 + int64_t{a.ub16} * b.ub16) >> 16;
}

// Tilted views show lines that run into the distance wider than their scale.
int32_t HalfWidth(const DrawPass& pass, const Direction& direction, ScreenPoint point, int32_t width) {
  if (!pass.params.tilted) return width * 4;
  const TrPerspective& perspective = pass.camera.Perspective();
  const RowScale scale = perspective.DepthScale(point.y >> 3);
  const uint32_t wide = perspective.WidthAt(scale, direction.ub16 / 65536.0, static_cast<uint32_t>(width));
  return static_cast<int32_t>(std::min(wide, kMaxTiltedWidth)) * 4;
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

}  // namespace

RoadPainter::RoadPainter(TrResCatalog& catalog, NightColors& nightColors) {
  const TrDictionary* const dictionary = catalog.GetDictionary(u"TrMap");
  const TrPresentation* const presentation = catalog.GetPresentation(u"TrMap");
  if (!dictionary || !presentation) return;
  const uint16_t code = dictionary->GetCode(dictionary->FindObjByAcron(u"_LINE_"));
  const TrPresentation::Object* const lines =
      presentation->GetObj(presentation->FindObj(TrPresentation::kAnyScale, code));
  if (!lines) return;
  const auto night = [&](uint32_t own, uint32_t day) { return own ? own : nightColors.Of(ColorFamily::kLine, day); };
  for (const TrPresentation::Variant& variant : lines->variants) {
    if (static_cast<uint32_t>(variant.condition) >= styles_.size()) continue;
    for (const TrPresentation::Style& style : variant.styles) {
      const auto* const line = std::get_if<LineStyle>(&style);
      if (!line) continue;
      const StyleColors& day = line->colors;
      styles_[variant.condition] = {.width = line->width,
                                    .day = {day.background, day.foreground},
                                    .night = {night(line->nightColors.background, day.background),
                                              night(line->nightColors.foreground, day.foreground)}};
    }
  }
}

std::vector<uint32_t> RoadPainter::Widths() const {
  std::vector<uint32_t> widths;
  for (const Style& style : styles_) widths.push_back(static_cast<uint32_t>(std::max(style.width, 0)));
  return widths;
}

void RoadPainter::Flush(jGraphics& graphics) {
  ribbons_.Flush(graphics);
  ribbons_.Clear();
}

void RoadPainter::Add(const DrawPass& pass, uint32_t roadClass) {
  if (roadClass >= styles_.size() || styles_[roadClass].width <= 0 || !pass.walk.ReadLine()) return;
  const Style& style = styles_[roadClass];
  colors_ = pass.params.night ? style.night : style.day;
  const double width = std::min(style.width * pass.params.roadUnit * pass.params.roadFactor, kMaxWidth);
  const int32_t pixels = std::max(SaturateCast<int32_t>(width), 1);
  ForEachPart(pass.walk.FlatShape(), [&](std::span<const ClipPoint> part) {
    if (pass.walk.HasHeights()) return AddRaised(pass, part, pixels, static_cast<int32_t>(roadClass));
    AddRibbon(pass, part, pixels);
  });
}

// A raised stretch is a wider line of the casing's colour under one of the road's.
void RoadPainter::AddRaised(const DrawPass& pass, std::span<const ClipPoint> line, int32_t width, int32_t priority) {
  constexpr double kCasing = 1.2;
  constexpr int32_t kAbove = 8;
  const auto isRaised = [line](size_t i) { return line[i].z != 0 || line[i + 1].z != 0; };
  for (size_t first = 0, last; first + 1 < line.size(); first = last) {
    for (last = first + 1; last + 1 < line.size() && isRaised(last) == isRaised(first);) ++last;
    const std::span<const ClipPoint> run = line.subspan(first, last - first + 1);
    if (!isRaised(first)) {
      AddRibbon(pass, run, width);
      continue;
    }
    pass.scene.AddWideLine(run, width * kCasing / 2, {.color = colors_.casing, .priority = priority});
    priority += kAbove;
    pass.scene.AddWideLine(run, width / 2.0, {.color = colors_.road, .priority = priority, .hasCasing = true});
  }
}

// Segments share the corners between them, but for sharp turns, where the batch fills the gap. The ends reach a little
// further, so that the roads of a junction join whatever their angles are.
void RoadPainter::AddRibbon(const DrawPass& pass, std::span<const ClipPoint> line, int32_t width) {
  BeginRibbon();
  ScreenPoint last = {line.front().x, line.front().y};
  Direction direction;  // of the segment that ends at the last point
  Across start = {};
  const auto addUpTo = [&](const Across& end) {
    AddQuad(pass, {start.left, start.right, end.right, end.left}, direction);
  };
  for (const ClipPoint point : line.subspan(1)) {
    const Direction onward(point.x - last.x, point.y - last.y);
    if (!onward.IsSet()) continue;
    const int32_t half = HalfWidth(pass, onward, last, width);
    if (!direction.IsSet()) {
      start = EndOf(onward, last, half, -half / 2);
    } else {
      const int32_t halfBefore = HalfWidth(pass, direction, last, width);
      if (const int64_t cosine16 = Cosine16(direction, onward); cosine16 > 0) {
        const Across joint = JointOf(direction, onward, cosine16, last, (halfBefore + half) / 2);
        addUpTo(joint);
        start = joint;
      } else {
        addUpTo(EndOf(direction, last, halfBefore));
        start = EndOf(onward, last, half);
      }
    }
    direction = onward;
    last = {point.x, point.y};
  }
  if (!direction.IsSet()) return;
  const int32_t half = HalfWidth(pass, direction, last, width);
  addUpTo(EndOf(direction, last, half, half / 2));
}

void RoadPainter::AddQuad(const DrawPass& pass, SegmentQuad quad, const Direction& direction) {
  if (pass.params.tilted) {
    if (!ProjectQuad(pass.camera.Perspective(), direction, quad)) return BeginRibbon();
  } else {
    for (ScreenPoint& corner : quad) corner = {corner.x >> 3, corner.y >> 3};
  }
  ribbons_.AddQuad(quad, direction);
}
