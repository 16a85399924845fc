// Drawing text.
#include <algorithm>
#include <cstdlib>

#include "TrUtils/NumCast.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/text/TextState.h"
#include "VmJCore/Graphics/text/jFontSet.h"

namespace {

// This leaves room for the text's extent within the range of path coordinates.
constexpr int kPositionLimit = 0x0FFFFFFF;

bool IsPosition(int x, int y) {
  return std::abs(int64_t{x}) <= kPositionLimit && std::abs(int64_t{y}) <= kPositionLimit;
}

void DrawGlyphs(jGraphics& g, TextState& text, GlyphPen pen, std::u16string_view line) {
  GlyphPainter& painter = GlyphPainter::OfThread();
  for (size_t i = 0; i < line.size(); ++i) {
    if (const size_t tag = text.TakeTag(line.substr(i))) {
      i += tag - 1;
      continue;
    }
    const uint32_t glyph = text.GlyphOf(line[i]);
    const int down = text.styles.superscript ? -64 : text.styles.subscript ? 128 : 0;
    painter.Paint(g, *text.face, glyph, text.scale, pen.Moved(text.scale, 0, int64_t{down} * text.scale.y), text.color);
    pen = pen.Moved(text.scale, text.AdvanceOf(glyph), 0);
  }
}

// Returns the distance from the top of a glyph's grid to the baseline, in 1024ths of a pixel.
int64_t BaselineOf(const TextState& text) { return int64_t{text.face->record.ascent + kFontLineTop} * text.scale.y; }

void DrawUnderline(jGraphics& g, const TextState& text, const GlyphPen& pen, int64_t width) {
  const int64_t top = BaselineOf(text) + int64_t{20} * text.scale.y;
  const int64_t bottom = top + int64_t{15} * text.scale.y;
  g.BeginPath();
  const auto add = [&](int64_t along, int64_t down, PathStep step) {
    const GlyphPen at = pen.Moved(text.scale, along, down);
    g.PathAddPoint(static_cast<int32_t>(at.x >> 16), static_cast<int32_t>(at.y >> 16), step);
  };
  add(0, top, PathStep::kMoveTo);
  add(width, top, PathStep::kLineTo);
  add(width, bottom, PathStep::kLineTo);
  add(0, bottom, PathStep::kLineTo);
  add(0, top, PathStep::kLineTo);
  g.FillPathSolid(text.color);
}

// Upright letters stand on a whole row of pixels: between two rows they would be blurred.
GlyphPen OnWholeRow(const TextState& text, GlyphPen pen) {
  if (text.scale.dirX != 256 || text.scale.dirY != 0) return pen;
  const int64_t baseline = GlyphPen{}.Moved(text.scale, 0, BaselineOf(text)).y;
  const int64_t row = (pen.y + baseline + (1 << (kPenShift - 1))) >> kPenShift;
  return {pen.x, (row << kPenShift) - baseline};
}

// Draws the lines of the last layout.
void DrawLines(jGraphics& g, TextState& text, int x, int y) {
  const TextStyles before = text.styles;
  int64_t down = -kFontLineTop;
  if ((text.align & kAlignBaseline) == kAlignBaseline) {
    down = -(text.face->record.ascent + kFontLineTop);
  } else if (text.align & kAlignBottom) {
    down = kFontLineTop - static_cast<int64_t>(text.lines.size() + 1) * kFontUnits;
  }
  GlyphPen origin{int64_t{x} << kPenShift, int64_t{y} << kPenShift};
  origin = origin.Moved(text.scale, 0, down * text.scale.y);
  const int across = text.align & kAlignCenter;
  const int parts = across == kAlignCenter ? 2 : 1;
  const int64_t widest = across == kAlignCenter || across == kAlignRight ? text.widest : 0;
  origin.x -= widest * text.scale.dirX / parts;
  origin.y -= widest * text.scale.dirY / parts;
  for (const TextLine& line : text.lines) {
    const int64_t indent = widest == 0 ? 0 : (widest - line.width) / parts;
    const GlyphPen pen = OnWholeRow(text, origin.Moved(text.scale, indent, 0));
    DrawGlyphs(g, text, pen, line.text);
    if (text.styles.font.underline) DrawUnderline(g, text, pen, line.width);
    origin = origin.Moved(text.scale, 0, int64_t{kFontUnits} * text.scale.y);
  }
  text.SelectStyles(before);
}

}  // namespace

void DrawText(jGraphics& g, int x, int y, std::u16string_view string) {
  TextState* text = TextOf(g);
  if (!text || !IsPosition(x, y)) return;
  text->LayOut(string);
  // A text that begins this far outside the clip can't reach into it, whatever its direction.
  const int64_t reach =
      static_cast<int64_t>(string.size()) * text->scale.x + static_cast<int64_t>(text->lines.size()) * text->scale.y;
  if (x < -reach || x > g.GetWidth() + reach || y < -reach || y > g.GetHeight() + reach) return;
  DrawLines(g, *text, x, y);
}

void DrawTextHalo(jGraphics& g, int x, int y, std::u16string_view string, uint32_t textColor, uint32_t haloColor,
                  FontStyle style) {
  TextState* text = TextOf(g);
  if (!text || !IsPosition(x, y)) return;
  text->SelectStyles({style});
  text->LayOut(string);
  if (style.halo) {
    text->color = haloColor;
    DrawLines(g, *text, x, y);
    style.halo = false;
    text->SelectStyles({style});
  }
  text->color = textColor;
  DrawLines(g, *text, x, y);
}

void DrawTextAligned(jGraphics& g, const MapRect& box, std::u16string_view string, int align, uint32_t textColor,
                     uint32_t haloColor, const FontStyle& style) {
  const auto lines = std::count(string.begin(), string.end(), u'\n') + 1;
  const int height = SaturateCast<int>(static_cast<double>(lines) * GetFontSize(g) + 0.5);
  const auto middle = [](int from, int to) { return static_cast<int>((int64_t{from} + to) / 2); };
  int x = box.left, y = box.top;
  if ((align & kAlignCenter) == kAlignCenter) {
    x = middle(box.left, box.right);
  } else if ((align & kAlignCenter) == kAlignRight) {
    x = box.right;
  }
  if ((align & kAlignBaseline) == kAlignBaseline) {
    // Capital letters are 5/8 of a line high: their middle comes to the middle of the box.
    y = middle(box.top, box.bottom) + SaturateCast<int>(height * 0.625) / 2;
  } else if ((align & kAlignBaseline) == kAlignBottom) {
    y = box.bottom;
  }
  SetTextAlign(g, align);
  DrawTextHalo(g, x, y, string, textColor, haloColor, style);
}

void DrawTextWrapped(jGraphics& g, const MapRect& box, std::u16string_view string, int align, uint32_t textColor,
                     uint32_t haloColor, const FontStyle& style) {
  TextState* text = TextOf(g);
  if (!text) return;
  const int width = box.right - box.left;
  // The text is measured with the styles that it will be drawn with, not with those that the last text left on.
  text->SelectStyles({style});
  const size_t fitting = FitText(g, string, width);
  // Drawn in one piece, several lines would begin in the middle of the box and run out of it.
  const bool centresLines = (align & kAlignBaseline) == kAlignBaseline && string.find(u'\n') != string.npos;
  if (!centresLines && (fitting < 2 || fitting >= string.size())) {
    return DrawTextAligned(g, box, string, align, textColor, haloColor, style);
  }
  text->wrapped = string;
  const int lines = WrapText(g, text->wrapped, width, u' ', false);
  int height = (box.bottom - box.top) / lines;
  std::u16string_view rest = text->wrapped;
  int top = box.top;
  // Lines that share a large box would stand far apart. In the middle of it they stay together.
  if ((align & kAlignBaseline) == kAlignBaseline) {
    height = std::min(height, MeasureText(g, rest.substr(0, rest.find(u'\n'))).height * 4 / 3);
    top += (box.bottom - box.top - height * lines) / 2;
  }
  for (;; top += height) {
    const size_t end = rest.find(u'\n');
    DrawTextAligned(g, {box.left, top, box.right, top + height}, rest.substr(0, end), align, textColor, haloColor,
                    style);
    if (end == rest.npos) return;
    rest.remove_prefix(end + 1);
  }
}

void DrawTextAlignedSized(jGraphics& g, const MapRect& box, std::u16string_view string, double height, int align,
                          uint32_t textColor, uint32_t haloColor, const FontStyle& style) {
  SetFontSize(g, height * 1.6);
  DrawTextAligned(g, box, string, align, textColor, haloColor, style);
}

void DrawTextWrappedSized(jGraphics& g, const MapRect& box, std::u16string_view string, double height, int align,
                          uint32_t textColor, uint32_t haloColor, const FontStyle& style) {
  SetFontSize(g, height * 1.6);
  DrawTextWrapped(g, box, string, align, textColor, haloColor, style);
}
