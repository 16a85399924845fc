// Choosing the font of a context.
#include <algorithm>
#include <cmath>
#include <limits>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/text/TextState.h"
#include "VmJCore/Graphics/text/jFontSet.h"

namespace {

bool IsSize(double size) { return size >= 3 && size <= 1500; }

void SelectFace(TextState& text, const jFontSet& fonts, std::u16string_view name, const FontStyle& style) {
  text.faceName = name.substr(0, kFontNameLength);
  text.face = &fonts.Faces()[std::max(fonts.FindFace(name), 0)];
  text.SelectStyles({style});
}

void UpdateScale(TextState& text) {
  text.scale.y = SaturateCast<int32_t>(text.size * 4 + 0.5);
  text.scale.x = SaturateCast<int32_t>(text.widthPercent * text.size * 0.04 + 0.5);
  text.extraAdvance = SaturateCast<int32_t>(text.widthPercent * text.size * text.spacing * 0.0512 + 0.5);
}

void UpdateAngle(TextState& text, double angleDeg) {
  if (text.angleDeg == angleDeg) return;
  text.angleDeg = angleDeg;
  // The value is truncated, but a rounding error must not cost a step: at 90 degrees the text runs up by the full 256.
  const auto part = [](double value) { return SaturateCast<int32_t>(value * 256 + std::copysign(1e-6, value)); };
  const double radians = angleDeg * kRadPerDeg;
  text.scale.dirX = part(std::cos(radians));
  text.scale.dirY = part(-std::sin(radians));
}

}  // namespace

TextState* TextOf(jGraphics& g) {
  const jFontSet* fonts = g.GetFontSet();
  if (!fonts || fonts->Faces().empty()) return nullptr;
  std::shared_ptr<TextState>& text = g.Text();
  if (!text) text = std::make_shared<TextState>();
  const uint32_t serial = fonts->Faces()[0].serial;
  if (text->fontSerial != serial) {
    text->fontSerial = serial;
    SelectFace(*text, *fonts, std::u16string(text->faceName), text->styles.font);
    UpdateScale(*text);
  }
  return text.get();
}

void TextState::SelectStyles(const TextStyles& wanted) {
  styles = wanted;
  const FontStyle& font = wanted.font;
  const int combination = (font.bold ? 1 : 0) + (font.italic ? 2 : 0) + (font.halo ? 4 : 0);
  firstGlyph = uint32_t{face->record.variantOfStyle[combination]} * face->record.glyphCount;
}

bool SetFont(jGraphics& g, std::u16string_view face, const FontStyle& style, double size, double angleDeg,
             uint32_t color) {
  return SetFontEx(g, face, style, size, 95, 5, angleDeg, color);
}

bool SetFontEx(jGraphics& g, std::u16string_view face, const FontStyle& style, double size, double widthPercent,
               double spacing, double angleDeg, uint32_t color) {
  const bool valid = IsSize(size) && widthPercent >= 30 && widthPercent <= 300 && spacing >= -70 && spacing <= 300;
  TextState* text = valid ? TextOf(g) : nullptr;
  if (!text) return false;
  SelectFace(*text, *g.GetFontSet(), face, style);
  text->size = size;
  text->widthPercent = widthPercent;
  text->spacing = spacing;
  text->color = color;
  UpdateAngle(*text, angleDeg);
  UpdateScale(*text);
  return true;
}

bool SetFontStyle(jGraphics& g, const FontStyle& style) {
  TextState* text = TextOf(g);
  if (!text) return false;
  text->SelectStyles({style});
  return true;
}

bool SetFontSize(jGraphics& g, double size) {
  TextState* text = IsSize(size) ? TextOf(g) : nullptr;
  if (!text) return false;
  text->size = size;
  UpdateScale(*text);
  return true;
}

double GetFontSize(jGraphics& g) {
  const TextState* text = TextOf(g);
  return text ? text->size : 0;
}

void SetTextAngle(jGraphics& g, double angleDeg) {
  if (TextState* text = TextOf(g)) UpdateAngle(*text, angleDeg);
}

void SetTextDirection(jGraphics& g, int x, int y) {
  TextState* text = TextOf(g);
  if (!text) return;
  text->scale.dirX = x;
  text->scale.dirY = y;
  text->angleDeg = std::numeric_limits<double>::quiet_NaN();  // NaN differs from every angle that may follow.
}

void SetTextColor(jGraphics& g, uint32_t color) {
  if (TextState* text = TextOf(g)) text->color = color;
}

void SetTextAlign(jGraphics& g, int flags) {
  if (TextState* text = TextOf(g)) text->align = flags;
}

FontMetrics GetFontMetrics(jGraphics& g) {
  const TextState* text = TextOf(g);
  if (!text) return {};
  const auto pixels = [text](int units) { return SaturateCast<int>(units * text->size / kFontUnits + 0.5); };
  const FontFaceRecord& record = text->face->record;
  return {pixels(kFontUnits), pixels(record.ascent), pixels(record.descent), pixels(record.lineGap)};
}
