#include <gtest/gtest.h>

#include <cmath>

#include "TrUtils/files/Paths.h"
#include "VmJCore/Graphics/FontBuilder.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/text/drawText.h"
#include "support/Allocations.h"
#include "support/TempDevice.h"

namespace {

constexpr uint32_t kWhite = 0xFFFFFF, kRed = 0x0000FF;

// At size 16 a pixel is 16 font units. The letters fill their line down to the baseline and their whole width: 'a' is
// 10 pixels wide, a bold one 12, the sign for others 7. 'o' is a small box inside its line.
std::unique_ptr<jFontSet> TestFont() {
  using B = FontBuilder;
  const auto letters = [](int width, int halo) {
    return std::map<char16_t, B::Glyph>{{u'\0', B::Box(112, 0, 0, 112, 192)},
                                        {u' ', {160, {}}},
                                        {u'a', B::Box(width, -halo, -halo, width + halo, 192 + halo)},
                                        {u'o', B::Box(96, 16, 16, 64, 48)}};
  };
  FontBuilder fonts;
  fonts.faces.push_back({.name = u"Arial",
                         .variants = {letters(160, 0), letters(192, 0), letters(160, 32)},
                         .variantOfStyle = {0, 1, 0, 1, 2, 2, 2, 2}});
  return jFontSet::Read(fonts.Bytes());
}

class TextTest : public testing::Test {
protected:
  void SetUp() override { UseFont(16); }
  void UseFont(double size, double angleDeg = 0) {
    ASSERT_TRUE(SetFontEx(*g_, u"Arial", {}, size, 100, 0, angleDeg, kWhite));
  }

  // How much of a pixel is white: '.' nothing, '#' all, else sixteenths.
  char Coverage(int x, int y) const {
    const int green = (g_->GetRow(y)[x] >> 5) & 63;
    int sixteenths = 0;
    while (63 * sixteenths / 16 < green) ++sixteenths;
    return ".123456789ABCDEF#"[sixteenths];
  }
  std::vector<std::string> Picture(int width, int height) const {
    std::vector<std::string> rows(height);
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) rows[y] += Coverage(x, y);
    }
    return rows;
  }
  // The columns of a row that aren't black: the first and the one behind the last.
  std::pair<int, int> Lit(int y) const {
    int first = g_->GetWidth(), end = 0;
    for (int x = 0; x < g_->GetWidth(); ++x) {
      if (g_->GetRow(y)[x] != 0) first = std::min(first, x), end = x + 1;
    }
    return {first, end};
  }

  TempDevice device_;
  std::unique_ptr<jFontSet> fonts_ = TestFont();
  std::unique_ptr<jGraphics> g_ = jGraphics::Create(fonts_.get(), 160, 100);
};

TEST_F(TextTest, FillsTheQuartersThatAGlyphCovers) {
  DrawText(*g_, 2, 1, u"o");
  // The first quarter line below an edge belongs to the row above it.
  EXPECT_EQ(Picture(8, 6),
            (std::vector<std::string>{"........", "........", "...CCC..", "...###..", "...444..", "........"}));

  g_->Clear(0);
  UseFont(16, 90);
  DrawText(*g_, 2, 6, u"o");
  EXPECT_EQ(Picture(8, 7), (std::vector<std::string>{"........", "........", "...CC...", "...##...", "...##...",
                                                     "...44...", "........"}));
}

TEST_F(TextTest, UprightLettersStandOnAWholeRow) {
  for (const double size : {10.26, 13.68, 15.0, 17.1, 20.52}) {
    for (const int align : {kAlignTop, kAlignBottom, kAlignBaseline}) {
      g_->Clear(0);
      UseFont(size);
      SetTextAlign(*g_, align);
      DrawText(*g_, 10, 50, u"a");
      int y = 99;
      while (Coverage(14, y) == '.') --y;
      EXPECT_EQ(Coverage(14, y), '4') << size << " " << align;
      EXPECT_EQ(Coverage(14, y - 1), '#') << size << " " << align;
    }
  }
}

TEST_F(TextTest, DrawsWhatReachesIntoThePicture) {
  UseFont(16, 90);
  DrawText(*g_, 80, 220, std::u16string(20, u'a'));  // runs up to row 20
  EXPECT_EQ(Lit(50), std::pair(80, 92));
  g_->Clear(0);
  UseFont(16);
  DrawText(*g_, 0, -240, std::u16string(17, u'\n') + u"a");
  EXPECT_EQ(Lit(40), std::pair(0, 10));
}

TEST_F(TextTest, DrawsAsWideAsItMeasures) {
  const std::pair<const char16_t*, int> cases[] = {
      {u"aaa", 30},       {u"a<b>a</b>a", 32}, {u"a\u4E00a", 27}, {u"a<B>aa\naaaa</B>", 48},
      {u"a</i>a<I>", 20}, {u"<x><bold>", 62},  {u"<b", 14},       {u"a<SUPER>a</super>", 20},
      {u"", 0},
  };
  for (const auto& [text, width] : cases) {
    SetFontStyle(*g_, {});
    const int lines = 1 + static_cast<int>(std::u16string_view(text).find(u'\n') != std::u16string_view::npos);
    EXPECT_EQ(MeasureText(*g_, text), (TextSize{width, 16 * lines}));
    for (const int align : {kAlignLeft, kAlignCenter, kAlignRight}) {
      g_->Clear(0);
      SetFontStyle(*g_, {});
      SetTextAlign(*g_, align | kAlignBottom);
      DrawText(*g_, 80, 40, text);
      if (width == 0) continue;
      const int left = align == kAlignLeft ? 80 : align == kAlignCenter ? 80 - width / 2 : 80 - width;
      const auto [first, end] = Lit(32);
      EXPECT_NEAR(first, left, 1) << width << " " << align;
      EXPECT_NEAR(end, left + width, 1) << width << " " << align;
    }
  }
}

// Whether a glyph comes from the cache shows nowhere: with a mask that lets everything through, paths are filled.
TEST_F(TextTest, CachedGlyphsAreTheSameToThePixel) {
  const auto path = jGraphics::Create(fonts_.get(), 160, 100);
  path->ClearMask(true);
  path->SetMaskMode(true);
  for (jGraphics* g : {g_.get(), path.get()}) {
    g->Clear(0x406080);
    g->SetClip({7, 5, 151, 93});
    for (int i = 0; i < 400; ++i) {
      const double angle = i % 3 == 0 ? 0 : i * 7;
      SetFont(*g, u"Arial", {i % 2 == 0, false, i % 5 == 0, false}, 3 + i % 61 * 0.7, angle);
      SetTextAlign(*g, i % 4 * 8 + i % 3 * 2);
      DrawTextOutlined(*g, i * 37 % 200 - 20, i * 53 % 140 - 20, u"ao<sub>ao</sub>\x1234 oa", i * 0x1F351, i * 0x35F17);
    }
  }
  for (int y = 0; y < 100; ++y) ASSERT_TRUE(std::equal(g_->GetRow(y), g_->GetRow(y) + 160, path->GetRow(y))) << y;
}

TEST_F(TextTest, DrawsHalosUnderlinesAndRaisedLetters) {
  DrawTextOutlined(*g_, 20, 20, u"a", kWhite, kRed);
  EXPECT_EQ(g_->GetRow(25)[18], ColorToPixel(kRed));  // two pixels on every side
  EXPECT_EQ(g_->GetRow(25)[20], ColorToPixel(kWhite));
  EXPECT_EQ(g_->GetRow(25)[31], ColorToPixel(kRed));
  EXPECT_EQ(g_->GetRow(25)[32], 0);
  EXPECT_EQ(g_->GetRow(33)[25], ColorToPixel(kRed));

  // Each line has a band of its own length below its baseline.
  g_->Clear(0);
  UseFont(32);
  DrawText(*g_, 10, 10, u"<u>aa\na</u>o");
  EXPECT_EQ(Lit(10 + 24 + 3), std::pair(10, 50));
  EXPECT_EQ(Lit(10 + 32 + 24 + 3).second, 0) << "the last line ends without";

  g_->Clear(0);
  UseFont(16);
  DrawText(*g_, 0, 20, u"<super>a</super>a<sub>a</sub>");
  const auto topOf = [&](int x) {
    int y = 0;
    while (g_->GetRow(y)[x] == 0) ++y;
    return y;
  };
  EXPECT_EQ(topOf(5), 16);
  EXPECT_EQ(topOf(15), 20);
  EXPECT_EQ(topOf(25), 28);
}

// Texts come from messages and charts, too, so nobody can rely on closing tags.
TEST_F(TextTest, AnOpenTagEndsWithItsText) {
  const auto picture = [this] {
    g_->Clear(0);
    DrawText(*g_, 10, 10, u"ao");
    return Picture(40, 40);
  };
  const auto usual = picture();
  std::u16string text = u"<b><u><sub>a<super>a";
  MeasureText(*g_, text);
  EXPECT_EQ(picture(), usual) << "after measuring";
  WrapText(*g_, text, 15, u' ', false);
  EXPECT_EQ(picture(), usual) << "after wrapping";
  DrawText(*g_, 0, 0, text);
  EXPECT_EQ(picture(), usual) << "after drawing";
  DrawTextOutlined(*g_, 0, 0, text, kWhite, kRed);
  EXPECT_EQ(picture(), usual) << "after drawing with a halo";
}

TEST_F(TextTest, WrapsAtTheLastBreakThatFits) {
  const struct {
    const char16_t* text;
    int width;
    bool keep;
    const char16_t* wrapped;
    int lines;
  } cases[] = {
      {u"aaa aaa", 35, false, u"aaa\naaa", 2},
      {u"aaa aaa", 35, true, u"aaa \naaa", 2},
      {u"aa aa aa", 55, false, u"aa aa\naa", 2},
      {u"aa aaaaa", 35, false, u"aa\naaa\naa", 3},
      {u"a-a-aaa", 55, false, u"a-a-\naaa", 2},  // a long name breaks between its parts
      {u"aa-a", 35, false, u"aa-\na", 2},
      {u"aa a-aa", 55, false, u"aa\na-aa", 2},
      {u"aa\naaaa", 35, false, u"aa\naaa\na", 3},
      {u"<b>aa</b>aa", 35, false, u"<b>aa</b>a\na", 2},
      {u"aaa", 5, false, u"a\na\na", 3},  // a letter that is too wide stands alone
      {u"", 5, false, u"", 1},
  };
  for (const auto& c : cases) {
    std::u16string text = c.text;
    EXPECT_EQ(WrapText(*g_, text, c.width, u' ', c.keep), c.lines);
    EXPECT_TRUE(text == c.wrapped) << c.lines << " lines at " << c.width;
  }

  TextSize fitted;
  EXPECT_EQ(FitText(*g_, u"aaaa", 40, &fitted), 4u);
  EXPECT_EQ(fitted, (TextSize{40, 16}));
  EXPECT_EQ(FitText(*g_, u"aaaa", 35, &fitted), 3u);
  EXPECT_EQ(fitted, (TextSize{30, 16}));
  EXPECT_EQ(FitText(*g_, u"aaaa", 5), 0u);
}

TEST_F(TextTest, PlacesTextInABox) {
  // Capitals in the middle: the baseline lies 5/16 of the height below it.
  DrawTextAligned(*g_, {0, 0, 100, 40}, u"a", kAlignCenter | kAlignBaseline, kWhite, 0, {});
  EXPECT_EQ(Lit(20), std::pair(45, 55));
  EXPECT_EQ(Coverage(50, 24), '#');
  EXPECT_EQ(Coverage(50, 25), '4');
  EXPECT_EQ(Coverage(50, 26), '.');

  // Two lines share the box.
  g_->Clear(0);
  DrawTextWrapped(*g_, {10, 0, 55, 80}, u"aaa aa", kAlignRight | kAlignTop, kWhite, 0, {});
  EXPECT_EQ(Lit(5), std::pair(25, 55));
  EXPECT_EQ(Lit(45), std::pair(35, 55));

  // In the middle they stay together.
  g_->Clear(0);
  DrawTextWrapped(*g_, {0, 0, 45, 100}, u"aaa aa", kAlignLeft | kAlignBaseline, kWhite, 0, {});
  EXPECT_EQ(Lit(25).second, 0);
  EXPECT_GT(Lit(40).second, 0);
  EXPECT_GT(Lit(60).second, 0);
  EXPECT_EQ(Lit(75).second, 0);

  // Measured as it is drawn: what was drawn before plays no part.
  g_->Clear(0);
  SetFontStyle(*g_, {.bold = true});
  DrawTextWrapped(*g_, {0, 0, 65, 80}, u"aaa aa", kAlignLeft, kWhite, 0, {});
  EXPECT_EQ(Lit(5), std::pair(0, 60));
  EXPECT_EQ(Lit(45).second, 0);
}

TEST_F(TextTest, RefusesWhatNoFontHas) {
  const struct {
    double size, width, spacing;
    bool good;
  } cases[] = {{2.99, 100, 0, false},    {3, 30, -70, true},    {1500, 300, 300, true},
               {1500.01, 100, 0, false}, {16, 29, 0, false},    {16, 300.1, 0, false},
               {16, 100, -71, false},    {16, 100, 301, false}, {NAN, 100, 0, false}};
  for (const auto& c : cases) EXPECT_EQ(SetFontEx(*g_, u"", {}, c.size, c.width, c.spacing), c.good) << c.size;
  EXPECT_EQ(GetFontSize(*g_), 1500) << "a refused size changes nothing";

  EXPECT_TRUE(SetFont(*g_, std::u16string(300, u'x'), {}, 16)) << "unknown names take the first face";
  const FontMetrics metrics = GetFontMetrics(*g_);
  EXPECT_EQ(metrics.ascent, 12);
  EXPECT_EQ(metrics.descent, 4);

  const auto bare = jGraphics::Create(nullptr, 20, 20);
  EXPECT_FALSE(SetFont(*bare, u"Arial", {}, 16));
  EXPECT_EQ(MeasureText(*bare, u"a"), TextSize());
  DrawTextWrapped(*bare, {0, 0, 20, 20}, u"a a", 0, kWhite, 0, {});
}

TEST_F(TextTest, KeepsItsFontWhenTheFontSetIsReplaced) {
  fonts_.reset();
  fonts_ = TestFont();  // often where the old one lay
  g_->SetFontSet(fonts_.get());
  EXPECT_EQ(MeasureText(*g_, u"aa"), (TextSize{20, 16}));
}

TEST_F(TextTest, AllocatesNothingOnceWarm) {
  const auto drawFrame = [this](int frame) {
    for (int i = 0; i < 60; ++i) {
      SetFont(*g_, u"Arial", {}, 10 + i % 5, i % 2 == 0 ? 0 : i * 6 + frame);
      DrawTextOutlined(*g_, i * 37 % 160, i * 53 % 100, u"ao<b>oa</b>", kWhite, kRed);
      DrawTextWrapped(*g_, {i, i, i + 40, i + 60}, u"oo ooo oaoa", kAlignCenter, kWhite, kRed, {});
    }
  };
  drawFrame(0);
  const size_t before = AllocationCount();
  for (int frame = 1; frame < 5; ++frame) drawFrame(frame);
  EXPECT_EQ(AllocationCount(), before);
}

TEST_F(TextTest, ReportsAMissingCharacterOnce) {
  for (int i = 0; i < 3; ++i) DrawText(*g_, 0, 0, u"a\u2603");
  std::vector<uint8_t> bytes;
  ASSERT_TRUE(ReadWholeFile(LogPath(u"errors.txt"), bytes));
  const std::string log(bytes.begin(), bytes.end());
  const std::string line = "Character 0x2603 (\u2603) does not exist in the font Arial";
  EXPECT_NE(log.find(line), std::string::npos) << log;
  EXPECT_EQ(log.find(line), log.rfind(line));
}

}  // namespace
