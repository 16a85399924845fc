// Text on a graphics context: choosing a font, measuring, fitting into a width, drawing at any angle.
//
// A context draws with the font chosen last, at the start with Arial of 14 pixels. Without a font set there is no face:
// then nothing is drawn, measures are 0 and what could fail is false.
//
// Strings may carry tags: <b>, <i>, <u>, <sub>, <super>, each with its closing form, in any case. Whatever else looks
// like a tag is text. A tag that a string leaves open ends with the string.
//
// A string is as wide as it is drawn: measuring and drawing step from glyph to glyph by the same rule. A character that
// the face lacks shows the face's sign for that; the log names each such character once.
//
// Sizes are pixels from line to line, colours 0x00BBGGRR. Like its context, text belongs to one thread at a time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "TrUtils/MapTypes.h"

class jGraphics;

struct FontStyle {
  bool bold = false;
  bool italic = false;
  bool underline = false;
  bool halo = false;  // the thicker letters that are drawn under a text to set it off
};

// Where the given point lies on the text: one horizontal and one vertical flag.
enum TextAlign : int {
  kAlignLeft = 0,
  kAlignRight = 2,
  kAlignCenter = 6,
  kAlignTop = 0,
  kAlignBottom = 8,
  kAlignBaseline = 24,
};

struct TextSize {
  int width = 0;
  int height = 0;

  bool operator==(const TextSize&) const = default;
};

// ---- The font. An unknown face name takes the first face; names are cut to what a font file can hold.
// Sizes are 3..1500. With another size, or on a context without fonts, nothing changes and the result is false. Angles
// are degrees, counter-clockwise.
bool SetFont(jGraphics& g, std::u16string_view face, const FontStyle& style, double size, double angleDeg = 0,
             uint32_t color = 0);
// Also sets the letters' width in percent, 30..300, and the space between them, -70..300. SetFont uses 95 and 5.
bool SetFontEx(jGraphics& g, std::u16string_view face, const FontStyle& style, double size, double widthPercent,
               double spacing, double angleDeg = 0, uint32_t color = 0);
bool SetFontStyle(jGraphics& g, const FontStyle& style);
bool SetFontSize(jGraphics& g, double size);
double GetFontSize(jGraphics& g);
void SetTextAngle(jGraphics& g, double angleDeg);
// The direction of the text on the screen, x right and y down, in 256ths.
void SetTextDirection(jGraphics& g, int x, int y);
void SetTextColor(jGraphics& g, uint32_t color);
void SetTextAlign(jGraphics& g, int flags);  // of TextAlign

struct FontMetrics {
  int size = 0;
  int ascent = 0;
  int descent = 0;
  int lineGap = 0;
};
FontMetrics GetFontMetrics(jGraphics& g);
double GetCharWidth(jGraphics& g, char16_t c);

// ---- Measuring
TextSize MeasureText(jGraphics& g, std::u16string_view text);
// A text's size including the room for a halo and slanted letters, and the text's position within it.
struct TextBox {
  TextSize size;
  ScreenPoint offset;
};
TextBox MeasureTextBox(jGraphics& g, std::u16string_view text);
// Also gives the width of each character, those of tags included. `widths` must have room for all of them.
TextSize MeasureTextChars(jGraphics& g, std::u16string_view text, double* widths);

// Wraps the text to the width by inserting line feeds. Each replaces the last breakChar that fits, or follows it when
// that is kept; a line without one breaks behind a hyphen, or else between letters. Returns the number of lines.
int WrapText(jGraphics& g, std::u16string& text, int width, char16_t breakChar, bool keepBreakChar);
// Returns how many characters from the start fit into the width. `fitted` receives their size.
size_t FitText(jGraphics& g, std::u16string_view text, int width, TextSize* fitted = nullptr);

// ---- Drawing. Level text moves up or down by half a pixel at most, so that its letters stand on a whole row.
void DrawText(jGraphics& g, int x, int y, std::u16string_view text);
// Draws the halo first, when the style has one, and then the text over it.
void DrawTextHalo(jGraphics& g, int x, int y, std::u16string_view text, uint32_t textColor, uint32_t haloColor,
                  FontStyle style);
// Draws the text with a halo whatever the style says.
inline void DrawTextOutlined(jGraphics& g, int x, int y, std::u16string_view text, uint32_t textColor,
                             uint32_t haloColor, FontStyle style = {}) {
  style.halo = true;
  DrawTextHalo(g, x, y, text, textColor, haloColor, style);
}
// Draws the text in a box, at its sides or in its middle as the flags say.
void DrawTextAligned(jGraphics& g, const MapRect& box, std::u16string_view text, int align, uint32_t textColor,
                     uint32_t haloColor, const FontStyle& style);
// Works like DrawTextAligned, but wraps the text to the box's width. Each line gets an equal share of the height.
void DrawTextWrapped(jGraphics& g, const MapRect& box, std::u16string_view text, int align, uint32_t textColor,
                     uint32_t haloColor, const FontStyle& style);
// Works like DrawTextAligned, with a font size that suits letters of this height.
void DrawTextAlignedSized(jGraphics& g, const MapRect& box, std::u16string_view text, double height, int align,
                          uint32_t textColor, uint32_t haloColor, const FontStyle& style);
void DrawTextWrappedSized(jGraphics& g, const MapRect& box, std::u16string_view text, double height, int align,
                          uint32_t textColor, uint32_t haloColor, const FontStyle& style);
