// The style strings of map objects: what a line or an area looks like, told by the chart itself.
//
// A style is a row of items that each begin with '#' and go on with directives, one letter and its argument each, parted
// by one character: "#r9FC4E8 w60#rFFFFFF w10 p40:30". For a line each item is a stroke, drawn in this order; for an area
// each is a fill. Nothing fails: what can't be understood ends its item, and what was read until then counts.
//
// Everything here is a plain value, and reading allocates nothing. Any thread may call.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

// A short list of numbers, written "40:30". Numbers beyond its capacity are dropped.
template <class Number, size_t kRoom>
class StyleList {
public:
  void Add(Number value) {
    if (count_ < kRoom) values_[count_++] = value;
  }
  std::span<const Number> Values() const& { return {values_.data(), count_}; }
  void Values() && = delete;  // would outlive the list
  bool IsEmpty() const { return count_ == 0; }

private:
  uint32_t count_ = 0;
  std::array<Number, kRoom> values_ = {};
};
using StyleLengths = StyleList<int32_t, 16>;

struct StyleItem {
  uint32_t color = 0;               // r  0x00BBGGRR, written RRGGBB
  int32_t width = 0;                // w
  int32_t x = 0;                    // x
  int32_t y = 0;                    // y  of a line: how far it lies beside its object, to the right
  int32_t o = 0;                    // o
  int32_t ax = 0;                   // ax
  StyleLengths pattern;             // p  dash, gap, dash...
  StyleLengths d;                   // d
  StyleLengths dx;                  // dx
  StyleList<uint16_t, 14> symbols;  // s
  std::u16string_view font;         // f  part of the style string
  double size = 0;                  //    "Arial:10", times z
  bool marked = false;              // *
};

// Missing leading digits count as zeros. `used` receives the number of digits read.
uint32_t ParseHexColor(std::u16string_view text, size_t* used = nullptr);

// The text begins behind the item's '#' and may go on behind its end.
StyleItem ParseStrokeItem(std::u16string_view text);

// Calls item(text) with the text behind the '#' of each item, until it answers false. None for a text that begins with
// another character; a second '#' at the start is passed over.
template <class Item>
void ForEachStyleItem(std::u16string_view style, Item item) {
  if (!style.starts_with(u'#')) return;
  size_t at = style.starts_with(u"##") ? 1 : 0;
  for (; at != std::u16string_view::npos; at = style.find(u'#', at + 1)) {
    if (!item(style.substr(at + 1))) return;
  }
}

struct LineStroke {
  uint32_t color = 0;  // 0x00BBGGRR
  int32_t width = 0;
  int32_t offset = 0;  // sideways, to the right
  StyleLengths pattern;
};

struct LineStrokes {
  static constexpr int kMaxStrokes = 16;

  std::span<const LineStroke> Strokes() const& { return {strokes.data(), static_cast<size_t>(count)}; }
  void Strokes() && = delete;  // would outlive the line

  int count = 0;
  int marked = -1;  // the stroke whose look the object's own attributes replace
  std::array<LineStroke, kMaxStrokes> strokes;
};

// Items with a font or symbols are no strokes. A style that begins with exactly one '#' and with "rRRGGBB w" is one
// stroke of this colour and width, whatever follows; "##" in front has it read whole.
LineStrokes ParseLineStyle(std::u16string_view style);
