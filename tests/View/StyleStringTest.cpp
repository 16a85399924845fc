#include "View/StyleString.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

struct Stroke {
  uint32_t color;
  int width;
  int offset = 0;
  std::vector<int32_t> pattern = {};

  bool operator==(const Stroke&) const = default;
};

std::vector<Stroke> StrokesOf(std::u16string_view style) {
  std::vector<Stroke> strokes;
  const LineStrokes line = ParseLineStyle(style);
  for (const LineStroke& s : line.Strokes()) {
    strokes.push_back({s.color, s.width, s.offset, {s.pattern.Values().begin(), s.pattern.Values().end()}});
  }
  return strokes;
}

TEST(StyleString, ReadsLineStyles) {
  const struct {
    const char16_t* style;
    std::vector<Stroke> strokes;
  } cases[] = {
      // The short form ends behind its width; a second '#' has it read whole.
      {u"#r0000FF w20 p10:5#rFFFFFF w8", {{0xFF0000, 20}}},
      {u"##r0000FF w20 p10:5#rFFFFFF w8", {{0xFF0000, 20, 0, {10, 5}}, {0xFFFFFF, 8}}},
      {u"#r102030 w7", {{0x302010, 7}}},
      {u"#r102030 w", {{0x302010, 0}}},
      {u"#r102030 ", {{0x302010, 0}}},
      {u"#w30 rFF0000 p10:5", {{0xFF, 30, 0, {10, 5}}}},
      {u"#w2.6", {{0, 3}}},
      {u"#w1 y-2.5", {{0, 1, -2}}},
      {u"#rFFF w1", {{0xFF0F00, 1}}},
      {u"#fArial:10 z1.5#w4", {{0, 4}}},  // a symbol is no stroke
      {u"#s65:66#w4", {{0, 4}}},
      {u"#q w5", {{0, 0}}},
      {u"#k{any thing}w5 l3 m1.5 ty4 ay5 e1 b2 o3 y1", {{0, 5, 1}}},
      {u"#kany thing", {{0, 0}}},
      {u"#w99999999999", {{0, INT32_MAX}}},
      {u"", {}},
      {u"w5", {}},
      {u"#", {{0, 0}}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(StrokesOf(c.style), c.strokes) << std::string(c.style, c.style + std::u16string_view(c.style).size());

  std::u16string many, pattern = u"#w1 p1";
  for (int i = 0; i < 17; ++i) many += u"#w5", pattern += u":2";
  EXPECT_EQ(StrokesOf(many).size(), 16u);
  EXPECT_EQ(StrokesOf(pattern)[0].pattern.size(), 16u);

  EXPECT_EQ(ParseLineStyle(u"#w5 *#w3").marked, 0);
  EXPECT_EQ(ParseLineStyle(u"#w5#w3 *").marked, 1);
  EXPECT_EQ(ParseLineStyle(u"#w5#w3").marked, -1);
}

TEST(StyleString, ReadsFills) {
  const StyleItem item = ParseStrokeItem(u"r00FF00 fS52-:6 z1.5 s65:70 dx100:200 dy5 x-3 o4 ax7 *#w4");
  EXPECT_EQ(item.color, 0xFF00u);
  EXPECT_EQ(item.font, u"S52-");
  EXPECT_EQ(item.size, 9);
  EXPECT_EQ(std::vector<uint16_t>(item.symbols.Values().begin(), item.symbols.Values().end()),
            (std::vector<uint16_t>{65, 70}));
  EXPECT_EQ(item.dx.Values()[1], 200);
  EXPECT_EQ(item.d.Values()[0], 5);
  EXPECT_EQ(item.x, -3);
  EXPECT_EQ(item.o, 4);
  EXPECT_EQ(item.ax, 7);
  EXPECT_EQ(item.width, 0);  // the next item's
  EXPECT_TRUE(item.marked);
}

}  // namespace
