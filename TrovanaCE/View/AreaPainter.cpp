#include "View/AreaPainter.h"

#include "View/MapObjects.h"
#include "VmJCore/Graphics/MapOutputDevice.h"

namespace {

constexpr size_t kMaxFills = 4;
constexpr uint32_t kBlack = 0;

// A character repeated over the area. Lengths are hundredths of a millimetre and sizes points, half as large again.
AreaStyle PatternOf(const StyleItem& fill, const MapOutputDevice& device, uint32_t color) {
  const double length = device.MmToPixels(1.5 * 0.01);
  const double point = device.MmToPixels(1.5 * 25.4 / 72);
  const auto step = [length](const StyleLengths& steps) {
    return steps.IsEmpty() ? std::optional<int32_t>() : SaturateCast<int32_t>(steps.Values()[0] * length);
  };
  return {.font = fill.font,
          .size = fill.size * point,
          .symbol = static_cast<char16_t>(fill.symbols.Values()[0]),
          .color = color,
          .columnStep = step(fill.dx),
          .rowStep = step(fill.d),
          .offset = {SaturateCast<int32_t>(fill.x * length), SaturateCast<int32_t>(fill.y * length)}};
}

}  // namespace

// An area's own colour replaces those of its plain fills, and of a pattern that is marked or its only fill.
void AreaPainter::Draw(DrawPass& pass) {
  uint32_t color = kNoColor;
  fills_.clear();
  for (const SheetAttribute& attribute : pass.walk.Object().Attributes()) {
    if (attribute.code == kColor) color = pass.ColorOf(ColorFamily::kArea, attribute.Number());
    if (attribute.code != kStyle) continue;
    ForEachStyleItem(attribute.Text(), [this](std::u16string_view text) {
      if (fills_.size() == kMaxFills) return false;
      fills_.push_back(ParseStrokeItem(text));
      return true;
    });
  }
  if (!pass.walk.ReadArea()) return;
  const ScreenShape shape = pass.walk.ScreenArea();
  if (shape.sizes.empty()) return;
  ScreenPolygon polygon = {.points = shape.points, .ringSizes = shape.sizes};
  if (fills_.empty()) {
    polygon.color = color == kNoColor ? kBlack : color;
    return pass.device.FillPolygon(polygon);
  }
  for (const StyleItem& fill : fills_) {
    const uint32_t own = pass.ColorOf(ColorFamily::kArea, fill.color);
    if (fill.symbols.IsEmpty()) {
      polygon.color = color == kNoColor ? own : color;
      pass.device.FillPolygon(polygon);
    } else if (pass.params.IsFull()) {
      const bool takesColor = color != kNoColor && (fill.marked || fills_.size() == 1);
      pass.device.DrawAreaLabels(PatternOf(fill, pass.device, takesColor ? color : own), polygon);
    }
  }
}
