// Fitting text into a width.
#include "VmJCore/Graphics/text/TextState.h"

constexpr char16_t kHyphen = u'-';

int WrapText(jGraphics& g, std::u16string& string, int width, char16_t breakChar, bool keepBreakChar) {
  TextState* text = TextOf(g);
  int lines = 1;
  double run = 0;
  size_t lineBegin = 0;
  size_t breakAt = string.npos;
  const TextStyles before = text ? text->styles : TextStyles{};
  TextStyles stylesAtBreak;

  // After a break this goes back to the start of the new line, whose characters are measured again.
  size_t i = 0;
  const auto beginLine = [&](size_t at) {
    i = lineBegin = at;
    run = 0;
    ++lines;
    breakAt = string.npos;
  };
  while (i < string.size()) {
    if (const size_t tag = text ? text->TakeTag(std::u16string_view(string).substr(i)) : 0) {
      i += tag;
      continue;
    }
    const char16_t c = string[i];
    if (c == u'\n') {
      beginLine(i + 1);
      continue;
    }
    if (text) run += static_cast<double>(text->AdvanceOf(text->GlyphOf(c))) / 1024;
    const bool endsPart = c == kHyphen && run <= width && (breakAt == string.npos || string[breakAt] == kHyphen);
    if (c == breakChar || endsPart) {
      breakAt = i;
      if (text) stylesAtBreak = text->styles;
    } else if (run > width && breakAt != string.npos) {
      if (text) text->SelectStyles(stylesAtBreak);
      if (keepBreakChar || string[breakAt] != breakChar) {
        string.insert(++breakAt, 1, u'\n');
      } else {
        string[breakAt] = u'\n';
      }
      beginLine(breakAt + 1);
      continue;
    } else if (run > width && i > lineBegin) {  // a character wider than the line stands alone on it
      string.insert(i, 1, u'\n');
      beginLine(i + 1);
      continue;
    }
    ++i;
  }
  if (text) text->SelectStyles(before);
  return lines;
}

size_t FitText(jGraphics& g, std::u16string_view string, int width, TextSize* fitted) {
  TextSize size = MeasureText(g, string);
  size_t count = string.size();
  if (size.width > width) {
    // Only the whole pixels of each character are added, so the sum stays below the measured width.
    int sum = 0, last = 0;
    size_t i = 0;
    while (sum < width && i < string.size()) {
      last = static_cast<int>(GetCharWidth(g, string[i++]));
      sum += last;
    }
    count = i > 0 ? i - 1 : 0;
    size.width = sum - last;
  }
  if (fitted) *fitted = size;
  return count;
}
