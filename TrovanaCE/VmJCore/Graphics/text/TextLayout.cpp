// Cuts a string into lines and measures their widths.
#include <algorithm>
#include <bitset>
#include <limits>

#include "TrUtils/NumCast.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"
#include "VmJCore/Graphics/text/TextState.h"
#include "VmJCore/Graphics/text/jFontSet.h"

namespace {

// Labels are laid out in every frame: a font that lacks a character would fill the log with it.
void ReportMissing(char16_t c, std::u16string_view faceName) {
  thread_local std::bitset<0x10000> reported;
  if (reported[c]) return;
  reported[c] = true;
  LogPrintf("Character 0x%04X (%s) does not exist in the font %s", c, WcsToMb({&c, 1}).c_str(),
            WcsToMb(faceName).c_str());
}

}  // namespace

uint32_t TextState::GlyphOf(char16_t c) const {
  const uint16_t glyph = face->GlyphOf(c);
  return firstGlyph + (glyph != 0 ? glyph : face->map[0]);
}

int64_t TextState::AdvanceOf(uint32_t glyph) const { return extraAdvance + int64_t{face->advances[glyph]} * scale.x; }

size_t TextState::TakeTag(std::u16string_view text) {
  if (text.empty() || text[0] != u'<') return 0;
  const bool on = !text.substr(1).starts_with(u'/');
  const size_t begin = on ? 1 : 2, end = text.find(u'>', begin);
  if (end == text.npos) return 0;

  const std::u16string_view name = text.substr(begin, end - begin);
  TextStyles wanted = styles;
  if (WcsICmp(name, u"b") == 0) {
    wanted.font.bold = on;
  } else if (WcsICmp(name, u"i") == 0) {
    wanted.font.italic = on;
  } else if (WcsICmp(name, u"u") == 0) {
    wanted.font.underline = on;
  } else if (WcsICmp(name, u"sub") == 0) {
    wanted.subscript = on;
  } else if (WcsICmp(name, u"super") == 0) {
    wanted.superscript = on;
  } else {
    return 0;
  }
  SelectStyles(wanted);
  return end + 1;
}

void TextState::LayOut(std::u16string_view text) {
  const TextStyles before = styles;
  lines.clear();
  widest = 0;
  size_t begin = 0;
  int64_t width = 0;
  const auto endLine = [&](size_t end) {
    lines.push_back({text.substr(begin, end - begin), width});
    widest = std::max(widest, width);
    begin = end + 1;
    width = 0;
  };
  for (size_t i = 0; i < text.size(); ++i) {
    if (const size_t tag = TakeTag(text.substr(i))) {
      i += tag - 1;
    } else if (text[i] == u'\n') {
      endLine(i);
    } else {
      if (face->GlyphOf(text[i]) == 0) ReportMissing(text[i], faceName);
      width += AdvanceOf(GlyphOf(text[i]));
    }
  }
  endLine(text.size());
  SelectStyles(before);
}

double GetCharWidth(jGraphics& g, char16_t c) {
  const TextState* text = TextOf(g);
  return text ? static_cast<double>(text->AdvanceOf(text->GlyphOf(c))) / 1024 : 0;
}

TextSize MeasureText(jGraphics& g, std::u16string_view string) {
  TextState* text = TextOf(g);
  if (!text) return {};
  text->LayOut(string);
  constexpr int64_t kMost = std::numeric_limits<int>::max();
  return {static_cast<int>(std::min(text->widest >> 10, kMost)),
          SaturateCast<int>(static_cast<double>(text->lines.size()) * text->size + 0.5)};
}

TextBox MeasureTextBox(jGraphics& g, std::u16string_view string) {
  TextBox box{MeasureText(g, string), {}};
  const TextState* text = TextOf(g);
  if (!text) return box;
  if (text->styles.font.halo) {
    const int height = box.size.height;
    const int roomX = SaturateCast<int>(height * 0.15), roomY = SaturateCast<int>(height * 0.14);
    box.size.width += roomX;
    box.size.height += roomY;
    box.offset = {SaturateCast<int>(roomX * 0.75), roomY >> 2};
  }
  if (text->styles.font.italic) box.size.width += SaturateCast<int>(box.size.height * 0.12);
  return box;
}

TextSize MeasureTextChars(jGraphics& g, std::u16string_view string, double* widths) {
  for (size_t i = 0; i < string.size(); ++i) widths[i] = GetCharWidth(g, string[i]);
  return MeasureText(g, string);
}
