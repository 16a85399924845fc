#include "View/names/LabelPainter.h"

#include <algorithm>
#include <utility>

#include "TrUtils/text/Strings.h"
#include "View/MapObjects.h"
#include "View/StyleString.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "geo/camera/DeclutterGrid.h"

namespace {

constexpr int32_t kSymbolMargin = 10;
constexpr int32_t kAboveLine = 4;  // pixels, besides half the letters' height
constexpr std::u16string_view kBetweenTokens = u" #";

// More than a screen is as good as any number.
int32_t Pixels(double value) { return SaturateCast<int16_t>(value); }

// A point near or behind the eye of a tilted camera is projected so far away that a box around it would overflow.
bool IsFarOffScreen(ScreenPoint point) { return Pixels(point.x) != point.x || Pixels(point.y) != point.y; }

// --- Symbols: "#fS52-C:12 r0x0000FF s65", several one after another

// What follows the word, when the token begins with it.
bool Take(std::u16string_view token, std::u16string_view word, std::u16string_view& value) {
  if (!token.starts_with(word)) return false;
  value = token.substr(word.size());
  return true;
}

// Answers how much of the text belongs to the token for certain: names of fonts may hold blanks.
size_t ReadToken(std::u16string_view token, SymbolStyle& symbol) {
  std::u16string_view value;
  if (Take(token, u"f", value)) {
    const size_t colon = value.find_first_of(u":#");
    if (colon == value.npos || value[colon] == u'#') {
      symbol.font = value.substr(0, value.find_first_of(kBetweenTokens));
      return 1;
    }
    symbol.font = value.substr(0, colon);
    symbol.size = SaturateCast<int32_t>(WcsToDouble(value.substr(colon + 1)));
    return colon + 1;
  }
  if (Take(token, u"r", value)) {
    symbol.colors.foreground = WcsHexToUInt(value);
  } else if (Take(token, u"orient=", value)) {
    symbol.angleDeg = WcsToInt(value);
  } else if (Take(token, u"x", value) || Take(token, u"shiftx=", value)) {
    symbol.offset.x = WcsToInt(value);
  } else if (Take(token, u"y", value) || Take(token, u"shifty=", value)) {
    symbol.offset.y = WcsToInt(value);
  } else if (Take(token, u"s", value)) {
    symbol.symbol = static_cast<char16_t>(WcsToInt(value));
  }
  return 0;
}

// The text begins with the '#' of a symbol; answers the rest, which begins with that of the next one.
std::u16string_view ReadSymbol(std::u16string_view text, SymbolStyle& symbol) {
  for (text.remove_prefix(1);;) {
    const size_t end = text.find_first_of(kBetweenTokens, ReadToken(text, symbol));
    if (end == text.npos) return {};
    const size_t next = std::min(text.find_first_not_of(kBetweenTokens, end), text.size());
    if (text[end] == u'#') return text.substr(next - 1);
    text.remove_prefix(next);
  }
}

// --- Names

// A road's number on a coloured shield: "~r2E6FB7~A1".
std::optional<uint32_t> TakeShieldColor(std::u16string_view& text) {
  if (!text.starts_with(u"~r")) return std::nullopt;
  const uint32_t color = ParseHexColor(text.substr(2));
  text.remove_prefix(1);
  if (const size_t end = text.find(u'~'); end != text.npos) text.remove_prefix(end + 1);
  return color;
}

// As wide as the number with half its height on both sides.
void AddShield(uint32_t color, int32_t kind, MapLabel& label) {
  const auto& [anchor, shift, box] = label.style.placed;
  const int32_t margin = label.style.margin;
  const int32_t top = box.top + margin, bottom = box.bottom - margin, side = (bottom - top) / 2 - margin;
  const MapRect shield = {box.left - side - anchor.x, top - anchor.y, box.right + side - anchor.x, bottom - anchor.y};
  label.boxes[0] = {.anchor = anchor, .rect = shield, .shape = ShapeStyle::kFill, .firstColor = color};
  if (kind & 8) label.boxes[0].shape = ShapeStyle::kNothing;
  label.boxes[1] = {
      .anchor = anchor, .rect = shield, .shape = ShapeStyle::kFrame, .firstColor = label.style.colors.foreground};
  label.style.colors.background = kNoColor;
}

}  // namespace

void LabelPainter::DrawSymbol(DrawPass& pass) {
  const ScreenPoint anchor = pass.walk.GetObjectPoint();
  if (IsFarOffScreen(anchor) || pass.grid.TestPoint(anchor)) return;
  std::u16string_view text;
  for (const SheetAttribute& attribute : pass.walk.Object().Attributes()) {
    if (!IsShownAt(attribute, pass.params.styleScale)) return;
    if (attribute.code == kStyle) text = attribute.Text();
  }
  if (text.starts_with(u"##")) text.remove_prefix(1);
  while (text.starts_with(u'#')) {
    SymbolStyle symbol;
    symbol.colors.background = pass.params.textBackground;
    text = ReadSymbol(text, symbol);
    symbol.size = Pixels(symbol.size * pass.params.symbolFactor);
    symbol.offset = {Pixels(symbol.offset.x * pass.params.roadUnit), Pixels(symbol.offset.y * pass.params.roadUnit)};
    symbol.margin = kSymbolMargin;
    pass.device.MeasureLabel(anchor, symbol);
    pass.device.DrawLabel(symbol);
  }
}

bool LabelPainter::IsSuppressed(std::u16string_view name) const {
  return std::ranges::any_of(suppressed, [name](std::u16string_view s) { return !s.empty() && WcsHasPrefix(name, s); });
}

// False when there is nothing to write at this scale.
bool LabelPainter::ReadLabel(const DrawPass& pass, MapLabel& label, int32_t& boxKind) const {
  TextStyle& style = label.style;
  style.colors.background = pass.params.textBackground;
  style.margin = pass.params.labelMargin;
  int across = kAlignLeft, down = kAlignTop;
  for (const SheetAttribute& attribute : pass.walk.Object().Attributes()) {
    if (!IsShownAt(attribute, pass.params.styleScale)) return false;
    const int32_t value = IntegerOf(attribute);
    switch (attribute.code) {
      case kAngle:
        style.angleDeg = value * 0.1;
        break;
      case kOffset:
        style.offset.y = Pixels(value * pass.params.roadUnit);
        break;
      case kTextSize:
        style.size = value;
        break;
      case kAlignAcross:
        across = value == 1 ? kAlignLeft : value == 2 ? kAlignRight : kAlignCenter;
        break;
      case kAlignDown:
        down = value == 3 ? kAlignBottom : value == 4 ? kAlignBaseline : kAlignTop;
        break;
      case kText:
        label.text = attribute.Text();
        break;
      case kFont:
        style.font = attribute.Text();
        break;
      case kShieldBox:
        boxKind = value;
        break;
      case kColor:
        style.colors.foreground = attribute.Number();
        break;
    }
  }
  style.alignment = across | down;
  if (style.alignment == 0) style.alignment = kAlignBottom;
  return !label.text.empty() && !IsSuppressed(label.text);
}

bool LabelPainter::AddName(DrawPass& pass, TrLabelList& names, const Place& place) {
  const TrDrawParams& params = pass.params;
  if (place.anchor.y < params.textHorizon || IsFarOffScreen(place.anchor) || pass.grid.TestPoint(place.anchor)) {
    return true;
  }
  MapLabel label;
  int32_t boxKind = 0;
  if (!ReadLabel(pass, label, boxKind) || names.HasNameOf(pass.walk.ObjectKey())) return true;
  TextStyle& style = label.style;
  ScreenPoint shift = {0, std::exchange(style.offset.y, 0)};
  const std::optional<uint32_t> shieldColor = TakeShieldColor(label.text);
  if (shieldColor && pass.walk.IsBelowChart()) return true;
  const bool isAlong = place.length > 0 && !shieldColor;
  label.isOfRoad = isAlong || shieldColor;
  if (isAlong) {
    label.direction = place.direction;
    style.angleDeg = place.direction.angleDeg;
    shift.y = -Pixels(pass.device.MmToPixels(style.size * params.unitMm * 0.5)) - kAboveLine;
  }
  pass.device.PlaceText(place.anchor, shift, style, label.text);
  const int32_t width = style.placed.box.right - style.placed.box.left;
  if (isAlong && (width > place.length || names.IsRepeatedNear(place.anchor, width, label.text))) return true;
  if (label.isOfRoad && CrossesPlace(pass.placeRoom, style.placed, label.direction)) return false;
  if (!TakeRoom(pass.grid, params.viewRect, style.placed, label.direction)) return true;
  if (isAlong) style.placed.shift = place.direction.Unrotate(shift);
  style.colors = {pass.ColorOf(ColorFamily::kTextBackground, style.colors.background),
                  pass.ColorOf(ColorFamily::kText, style.colors.foreground)};
  if (shieldColor) AddShield(pass.ColorOf(ColorFamily::kTextBackground, *shieldColor), boxKind, label);
  names.Add(pass.camera, pass.walk.ObjectKey(), label);
  return true;
}

void LabelPainter::AddPointName(DrawPass& pass, TrLabelList& names) {
  AddName(pass, names, {.anchor = pass.walk.GetObjectPoint()});
}

// In the middle of the line, and never upside down.
bool LabelPainter::AddAlong(DrawPass& pass, TrLabelList& names, std::span<const ScreenPoint> line) {
  const LineMiddle middle = PolylineMidpoint(line);
  if (middle.segment < 0) return true;
  const ScreenPoint from = line[middle.segment], to = line[middle.segment + 1];
  if (IsFarOffScreen(from) || IsFarOffScreen(to)) return true;  // A damaged chart can put a point anywhere.
  int32_t dx = to.x - from.x, dy = to.y - from.y;
  if (dx < 1) {
    dx = -dx;
    dy = -dy;
  }
  return AddName(pass, names, {middle.point, DirectionD(-dy, dx), middle.lineLength});
}

// Along the longest part that is in view, or along the first of its halves that has room.
void LabelPainter::AddLineName(DrawPass& pass, TrLabelList& names) {
  if (!pass.walk.ReadLine()) return;
  std::span<const ScreenPoint> longest;
  LineMiddle middle;
  ForEachPart(pass.walk.ScreenLine(), [&](std::span<const ScreenPoint> part) {
    const LineMiddle own = PolylineMidpoint(part);
    if (own.lineLength <= middle.lineLength) return;
    middle = own;
    longest = part;
  });
  if (AddAlong(pass, names, longest)) return;
  const auto behind = longest.begin() + middle.segment + 1;
  half_.assign(longest.begin(), behind);
  half_.push_back(middle.point);
  AddAlong(pass, names, half_);
  half_.assign(1, middle.point);
  half_.insert(half_.end(), behind, longest.end());
  AddAlong(pass, names, half_);
}
