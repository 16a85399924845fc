#include "netsvc/traffic/JamPainter.h"

#include "TrUtils/NumCast.h"
#include "TrUtils/text/Strings.h"
#include "View/MapLayer.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Graphics/text/drawText.h"
#include "VmJCore/Route/graph/jNdxGraph.h"
#include "geo/SpeedColours.h"
#include "geo/lines/BoxClip.h"
#include "mapdata/chart/ChartSheet.h"

namespace {

constexpr std::u16string_view kSymbolFace = u"S52-C", kPlainFace = u"NONAME";
constexpr uint32_t kOneWayByDay = 0x00FF00, kOneWayAtNight = 0x00A000;
constexpr double kSmallestLabelledScale = 0.2;  // Further back in a tilted view, lines get no labels.
constexpr double kRoomPerMark = 3.2;            // A mark needs this many times its own size.
constexpr double kSpareRoom = 1.5;              // A line gets marks when it is this many times as long as they need.
constexpr uint32_t kLargeScale = 150'000;       // At smaller scales, lines and marks are drawn a little smaller.
constexpr double kShortestLine = 0.000001;

double JamSizeFactor(const TrDrawParams& params) {
  static constexpr double kFactors[] = {1.0, 0.85, 1.15, 0.7, 1.3};  // The index is the SizeMode.
  return kFactors[static_cast<int>(params.sizeMode)] * (params.scale > kLargeScale ? 0.9 : 1.0) * 0.95;
}

double ResolutionShare(const TrDrawParams& params) { return std::clamp(params.resolutionFactor * 2 / 7, 0.1, 1.0); }

PointD Unit(PointD v) {
  const double length = VectorLength(v);
  return length > 0 ? PointD{v.x / length, v.y / length} : PointD{};
}

PointD Moved(PointD point, PointD way, double times = 1) { return {point.x + way.x * times, point.y + way.y * times}; }

void SetTextWay(jGraphics& graphics, PointD unit, double sign) {
  SetTextDirection(graphics, RoundCast<int>(unit.x * sign * 256), RoundCast<int>(unit.y * sign * 256));
}

void DrawTextAt(jGraphics& graphics, PointD point, std::u16string_view text) {
  DrawText(graphics, RoundCast<int>(point.x), RoundCast<int>(point.y), text);
}

}  // namespace

JamPainter::JamPainter(const JamDrawContext& context, std::vector<PointD>& piece)
    : context_(context),
      graphics_(context.device.Graphics()),
      piece_(piece),
      sizeFactor_(JamSizeFactor(context.params)),
      lineWidth_(Mm(ResolutionShare(context.params) * 0.8)),
      glyphSize_(Mm(ResolutionShare(context.params) * 2.8 * 9 / 7)) {}

double JamPainter::Mm(double mm) const { return context_.device.MmToPixels(mm * sizeFactor_); }

// Clips the line to the view, and calls `paint` once for each visible piece, which is then in piece_.
template <class Paint>
void JamPainter::ForEachVisiblePiece(std::span<const PointD> line, Paint paint) {
  const MapRect& box = context_.params.flatRect;
  if (std::ranges::all_of(line, [&](PointD point) { return ClipRegionCode(box, point) == 0; })) {
    piece_.assign(line.begin(), line.end());
    if (piece_.size() >= 2) paint();
    return;
  }
  SegmentEmitter emitter(box);
  piece_.clear();
  for (const PointD point : line) {
    VisibleSegment visible;
    if (!emitter.AddPoint(point, visible)) continue;
    if (piece_.empty()) piece_.push_back(visible.from);
    piece_.push_back(visible.to);
    if (ClipRegionCode(box, point) == 0) continue;
    paint();
    piece_.clear();
  }
  if (!piece_.empty()) paint();
}

// True when all of the piece is near enough for labels. A piece that reaches behind the eye is emptied.
bool JamPainter::TiltPiece() {
  const TrPerspective& perspective = context_.roads.Camera().Perspective();
  if (!perspective.IsOn()) return true;
  bool isNear = true;
  for (PointD& point : piece_) {
    RowScale scale;
    if (!perspective.ProjectPoint(point, point, nullptr, &scale)) {
      piece_.clear();
      return false;
    }
    isNear = isNear && scale.y >= kSmallestLabelledScale;
  }
  return isNear;
}

void JamPainter::PaintJam(std::span<const PointD> line, std::span<const JamSpeed> speeds) {
  uint32_t sum = 0;
  for (const JamSpeed& speed : speeds) sum += speed.speedKmh;
  const auto mean = static_cast<uint32_t>(sum / speeds.size());
  const uint32_t color = SpeedColour(static_cast<int>(mean), !context_.params.night);
  const double room = static_cast<double>(speeds.size()) * glyphSize_ / 2 * kRoomPerMark;
  const bool isLabelled = context_.mode != JamMode::kLines && sum != 0;

  ForEachVisiblePiece(line, [&] {
    const double length = TiltPiece() && isLabelled ? PolylineLength(piece_) : 0;
    if (length <= room * kSpareRoom) return Stroke(color);
    if (context_.mode == JamMode::kSigns) return DrawSign(length, mean, color);
    Stroke(color);
    DrawSpeeds(length, room, speeds);
  });
}

void JamPainter::PaintOneWay(std::span<const PointD> line) {
  ForEachVisiblePiece(line, [&] {
    TiltPiece();
    DrawArrows();
  });
}

void JamPainter::Stroke(uint32_t color) {
  graphics_.SetColor(color);
  graphics_.SetLineWidthF(lineWidth_);
  for (size_t i = 1; i < piece_.size(); ++i) {
    context_.device.DrawWideSegment(piece_[i - 1].x, piece_[i - 1].y, piece_[i].x, piece_[i].y);
  }
}

void JamPainter::DrawArrows() {
  const double length = PolylineLength(piece_);
  if (length <= glyphSize_ * kRoomPerMark * kSpareRoom) return;
  const std::u16string_view glyph = context_.isLeftTraffic ? u"a" : u"t";
  SetFont(graphics_, kSymbolFace, {}, Mm(2.5), 0, context_.params.night ? kOneWayAtNight : kOneWayByDay);
  SetTextAlign(graphics_, kAlignBaseline);
  const double step = MeasureText(graphics_, glyph).width * 0.9;
  for (double at = 0; step > 0 && at < length - step * 0.6; at += step) {
    PlaceOnLine place;
    if (!PointAlongPolyline(piece_, length, kShortestLine, place, at / length - 0.5)) return;
    if (place.direction == PointD{}) continue;
    SetTextWay(graphics_, Unit(place.direction), -1);
    DrawTextAt(graphics_, place.point, glyph);
  }
}

// Draws a plate with the speed beside the middle of the line.
void JamPainter::DrawSign(double length, uint32_t speedKmh, uint32_t color) {
  PlaceOnLine middle;
  if (!PointAlongPolyline(piece_, length, kShortestLine, middle)) return;
  PointD centre = middle.point;
  if (middle.direction != PointD{}) {
    const PointD way = Unit(middle.direction);
    const double sign = context_.isLeftTraffic ? 1 : -1;
    SetFont(graphics_, kSymbolFace, {}, Mm(36), 0, color);
    SetTextAlign(graphics_, kAlignBaseline);
    SetTextWay(graphics_, way, sign);
    DrawTextAt(graphics_, middle.point, u"w");
    centre = Moved(centre, {way.y, -way.x}, sign * context_.device.MmToPixels(2.5) / 2);
  }
  SetFont(graphics_, kPlainFace, {}, Mm(2.8));
  SetTextAlign(graphics_, kAlignCenter | kAlignBaseline);
  const FontMetrics metrics = GetFontMetrics(graphics_);
  DrawTextAt(graphics_, {centre.x, centre.y + metrics.size * 0.5 - metrics.descent}, UIntToWcs(speedKmh));
}

// Draws a row of speeds on the outer side of the line, from the front backwards, each with a mark for its turn. The
// numbers stand upright whichever way the line runs.
void JamPainter::DrawSpeeds(double length, double room, std::span<const JamSpeed> speeds) {
  const double markSize = glyphSize_ / 2;
  PlaceOnLine place;
  if (!PointAlongPolyline(piece_, length, kShortestLine, place, (room - 3 * markSize) / length / 2)) return;
  const PointD way = Unit(place.direction);
  const bool runsRight = way.x > 0, day = !context_.params.night;
  const bool hangsBelow = runsRight != context_.isLeftTraffic;
  const PointD toMark = RotateVector({markSize / 2, context_.isLeftTraffic ? -markSize : markSize}, way.x, way.y);

  AntiAliasGuard guard(graphics_);
  graphics_.SetAntiAlias(true);
  SetFont(graphics_, kPlainFace, {}, glyphSize_);
  SetTextAlign(graphics_, (runsRight ? kAlignRight : kAlignLeft) | (hangsBelow ? kAlignTop : kAlignBottom));
  SetTextWay(graphics_, way, runsRight ? 1 : -1);
  PointD at = place.point;
  for (const JamSpeed& speed : speeds) {
    if (speed.speedKmh == 0) continue;
    const uint32_t color = SpeedColour(static_cast<int>(speed.speedKmh), day);
    const std::u16string text = UIntToWcs(speed.speedKmh);
    DrawTextOutlined(graphics_, SaturateCast<int>(at.x), SaturateCast<int>(at.y), text, color, LabelHaloColour(day));
    DrawTurnMark(Moved(at, toMark), speed.target, color);
    at = Moved(at, way, -(static_cast<double>(text.size()) + 1.2) * markSize);
  }
}

// Draws an arrow towards the road that the speed applies to, or a dot when it applies to all of them.
void JamPainter::DrawTurnMark(PointD centre, uint32_t target, uint32_t color) {
  const double size = glyphSize_ / 2;
  const PointD direction = target != 0 ? DirectionInto(target) : PointD{};
  if (std::abs(direction.x) < 0.1 && std::abs(direction.y) < 0.1) {
    return graphics_.FillCircleF(centre.x, centre.y, size / 4, color);
  }
  const PointD way = Unit(direction);
  const PointD tip = Moved(centre, way, size / 2);
  for (const PointD end : {PointD{-size / 2, 0}, PointD{size / 4, size / 4}, PointD{size / 4, -size / 4}}) {
    const PointD from = Moved(centre, RotateVector(end, way.x, way.y));
    graphics_.DrawLineF(from.x, from.y, tip.x, tip.y, std::max(size / 6, 1.0), color);
  }
}

// Returns the direction in which a state begins, in the flat picture. It is zero when the element can't be read.
PointD JamPainter::DirectionInto(uint32_t state) {
  SheetElement element;
  if (!context_.roads.ReadGeometry(jNdxGraph::ElementOf(state), element) || element.points.size() < 2) return {};
  const size_t count = element.points.size();
  const auto point = [&](size_t i) {
    return context_.roads.Camera().PlaneToScreen(element.points[jNdxGraph::WayOf(state) > 0 ? i : count - 1 - i]);
  };
  const PointD first = point(0);
  return Moved(point(1) == first && count > 2 ? point(2) : point(1), first, -1);
}
