// What a context remembers of its text. For the text painter's own files; everybody else goes through drawText.h.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "VmJCore/Graphics/text/GlyphPainter.h"
#include "VmJCore/Graphics/text/drawText.h"

struct jFontFace;

// The styles that are on: those of the font, and within a string also those of its tags.
struct TextStyles {
  FontStyle font;
  bool subscript = false;
  bool superscript = false;
};

// A line of a string that was laid out; its width in 1024ths of a pixel.
struct TextLine {
  std::u16string_view text;
  int64_t width;
};

struct TextState {
  uint32_t fontSerial = 0;  // The serial identifies the font set, since a new set may have the address of an old one.
  const jFontFace* face = nullptr;
  std::u16string faceName = u"Arial";  // This is the name that was asked for, not the one that was found.
  TextStyles styles;
  uint32_t firstGlyph = 0;  // This is the first glyph of the variant that the styles select.

  double size = 14;
  double widthPercent = 95;
  double spacing = 5;
  double angleDeg = 0;
  GlyphScale scale;
  int32_t extraAdvance = 0;  // This is added after each character, in 1024ths of a pixel.

  int align = 0;
  uint32_t color = 0;

  std::vector<TextLine> lines;  // These are the lines of the last layout.
  int64_t widest = 0;
  std::u16string wrapped;

  void SelectStyles(const TextStyles& styles);
  // These return a character's glyph, numbered through all variants, and its advance.
  uint32_t GlyphOf(char16_t c) const;
  int64_t AdvanceOf(uint32_t glyph) const;
  // Switches the style when the text begins with a tag. Returns the tag's length, or 0 without a tag.
  size_t TakeTag(std::u16string_view text);

  void LayOut(std::u16string_view text);
};

// The state of a context whose font set has a face; null when there is none.
TextState* TextOf(jGraphics& g);
