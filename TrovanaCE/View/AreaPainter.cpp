#include "View/AreaPainter.h"

#include "View/MapObjects.h"
#include "View/scene/BuildingRenderer.h"
#include "View/scene/Scene3D.h"
#include "VmJCore/Graphics/MapOutputDevice.h"

namespace {

constexpr size_t kMaxFills = 4;
constexpr uint32_t kBlack = 0;
constexpr int32_t kFloorM = 3;
constexpr int32_t kUsualFloors = 5;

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
  const bool isBuilding = pass.raisesBuildings && pass.walk.IsBuildingSheet();
  const bool mayRise = isBuilding && pass.walk.IsNear() && !pass.walk.IsBelowChart();
  if (!pass.walk.ReadArea()) return;
  if (fills_.empty()) {
    if (color == kNoColor) color = kBlack;
    if (!mayRise || !Raise(pass, color)) Fill(pass, color);
  }
  for (const StyleItem& fill : fills_) {
    const bool isMain = fill.marked || fills_.size() == 1;
    const uint32_t own = pass.ColorOf(ColorFamily::kArea, fill.color), chosen = color == kNoColor ? own : color;
    if (isMain && mayRise && Raise(pass, chosen)) continue;
    // A building that is too far away to be raised keeps the plain roof that it has close by.
    if (fill.symbols.IsEmpty() || (isMain && isBuilding && !mayRise)) {
      Fill(pass, chosen);
    } else if (pass.params.IsFull()) {
      const ScreenShape shape = pass.walk.ScreenArea();
      pass.device.DrawAreaLabels(PatternOf(fill, pass.device, isMain ? chosen : own), {shape.points, shape.sizes});
    }
  }
}

void AreaPainter::Fill(DrawPass& pass, uint32_t color) {
  const ScreenShape shape = pass.walk.ScreenArea();
  if (!shape.sizes.empty()) pass.device.FillPolygon({shape.points, shape.sizes, color});
}

bool AreaPainter::Raise(DrawPass& pass, uint32_t color) {
  const ClippedShape& shape = pass.walk.FlatShape();
  Footprint building = {.points = shape.points,
                        .sizes = shape.sizes,
                        .heightM = kUsualFloors * kFloorM,
                        .color = color,
                        .key = pass.walk.Object()->index,
                        .cutRow = pass.walk.SheetClip().bottom};
  int32_t ownHeightM = 0;
  for (const SheetAttribute& attribute : pass.walk.Object().Attributes()) {
    if (attribute.code == kFloors && attribute.kind == SheetAttribute::kNumber) {
      building.heightM = SaturateCast<int32_t>(1.0 * IntegerOf(attribute) * kFloorM);
    }
    if (attribute.code == kHeight) ownHeightM = IntegerOf(attribute);
    if (attribute.code == kWallColor) building.wallColor = pass.ColorOf(ColorFamily::kArea, attribute.Number());
    if (attribute.code == kFront && !attribute.Text().empty()) building.mayHaveTextures = attribute.Text().size() == 1;
  }
  if (building.heightM == 0) return false;
  if (ownHeightM != 0) building.heightM = ownHeightM;
  pass.scene.AddArea(building);
  return true;
}
