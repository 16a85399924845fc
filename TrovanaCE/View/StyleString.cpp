#include "View/StyleString.h"

#include <algorithm>

#include "TrUtils/NumCast.h"
#include "TrUtils/text/Format.h"

namespace {

int HexDigitValue(char16_t c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  return -1;
}

// What is left of an item. Past its end there are only zeros.
class ItemReader {
public:
  explicit ItemReader(std::u16string_view text) : text_(text) {}

  char16_t Peek() const { return text_.empty() ? u'\0' : text_.front(); }
  char16_t Take() {
    const char16_t c = Peek();
    Skip(1);
    return c;
  }
  void Skip(size_t count) { text_.remove_prefix(std::min(count, text_.size())); }

  uint32_t Color() {
    size_t used;
    const uint32_t color = ParseHexColor(text_, &used);
    Skip(used);
    return color;
  }
  double Double() {
    size_t used;
    const double value = WcsToDoubleEx(text_, &used);
    Skip(used);
    return value;
  }
  int32_t Number() {
    size_t used;
    const int32_t value = WcsToLong(text_, &used);
    if (used < text_.size() && text_[used] == '.') return SaturateCast<int32_t>(Double() + 0.5);
    Skip(used);
    return value;
  }
  template <class Value, size_t kRoom>
  void Numbers(StyleList<Value, kRoom>& list) {
    list = {};
    do { list.Add(static_cast<Value>(Number())); } while (Peek() == ':' && Take());
  }
  // Up to the character or the end of the item; the character is passed over.
  std::u16string_view UpTo(char16_t end) {
    const std::u16string_view found = text_.substr(0, text_.find(end));
    Skip(found.size() + 1);
    return found;
  }

private:
  std::u16string_view text_;
};

// "#rRRGGBB wN" says all: nothing behind it is read.
bool ParseShortForm(std::u16string_view style, LineStroke& stroke) {
  if (style.size() < 10 || style[1] != 'r' || style[8] != ' ' || style[9] != 'w') return false;
  stroke.color = ParseHexColor(style.substr(2));
  stroke.width = ItemReader(style.substr(10)).Number();
  return true;
}

}  // namespace

uint32_t ParseHexColor(std::u16string_view text, size_t* used) {
  uint32_t rgb = 0;
  size_t count = 0;
  for (; count < 6 && count < text.size() && HexDigitValue(text[count]) >= 0; ++count) {
    rgb = rgb << 4 | static_cast<uint32_t>(HexDigitValue(text[count]));
  }
  if (used) *used = count;
  return (rgb & 0xFF) << 16 | (rgb & 0xFF00) | rgb >> 16;
}

StyleItem ParseStrokeItem(std::u16string_view text) {
  StyleItem item;
  ItemReader reader(text.substr(0, text.find(u'#')));
  double zoom = 1;
  while (const char16_t letter = reader.Take()) {
    switch (letter) {
      case 'r':
        item.color = reader.Color();
        break;
      case 'w':
        item.width = reader.Number();
        break;
      case 'x':
        item.x = reader.Number();
        break;
      case 'y':
        item.y = reader.Number();
        break;
      case 'o':
        item.o = reader.Number();
        break;
      case 'p':
        reader.Numbers(item.pattern);
        break;
      case 'd':
        reader.Numbers(reader.Take() == 'x' ? item.dx : item.d);
        break;
      case 's':
        reader.Numbers(item.symbols);
        break;
      case 'f':
        item.font = reader.UpTo(u':');
        item.size = reader.Double();
        break;
      case 'z':
        zoom = reader.Double();
        break;
      case '*':
        item.marked = true;
        break;
      // The rest means nothing here, but for the ax of 'a'.
      case 'a':
        if (reader.Take() == 'x') {
          item.ax = reader.Number();
          break;
        }
        reader.Number();
        break;
      case 't':
        reader.Take();
        [[fallthrough]];
      case 'l':
      case 'm':
      case 'n':
      case 'e':
      case 'b':
        reader.Double();
        break;
      case 'k':
        reader.UpTo(u'}');
        continue;  // nothing parts it from the next directive
      default:
        item.marked = false;
        return item;
    }
    reader.Skip(1);
  }
  item.size *= zoom;
  return item;
}

LineStrokes ParseLineStyle(std::u16string_view style) {
  LineStrokes line;
  if (!style.starts_with(u'#')) return line;
  if (ParseShortForm(style, line.strokes[0])) {
    line.count = 1;
    return line;
  }
  ForEachStyleItem(style, [&line](std::u16string_view text) {
    const StyleItem item = ParseStrokeItem(text);
    if (!item.font.empty() || !item.symbols.IsEmpty()) return true;
    if (item.marked) line.marked = line.count;
    line.strokes[line.count++] = {item.color, item.width, item.y, item.pattern};
    return line.count < LineStrokes::kMaxStrokes;
  });
  return line;
}
