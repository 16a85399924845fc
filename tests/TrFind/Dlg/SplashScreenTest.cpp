#include "TrFind/Dlg/SplashScreen.h"

#include <gtest/gtest.h>

#include "TrUtils/text/Format.h"

namespace {

constexpr SplashSizes kSizes = {.screen = {480, 272}, .background = {480, 272}, .button = {50, 41}};

// Line n holds the number 100 + n.
SplashLayout WithLines(int count) {
  std::u16string config;
  for (int line = 0; line < count; ++line) config += FormatWide(u"%d\r\n", 100 + line);
  return ReadSplashLayout(config, kSizes);
}

TEST(SplashLayout, EachPairOfLinesPlacesOneMorePart) {
  const SplashLayout least = WithLines(5);
  EXPECT_EQ(least.buttonCenter, (ScreenPoint{125, 121}));
  EXPECT_EQ(least.percentX, 125);
  EXPECT_EQ(least.logX, 102);
  EXPECT_EQ(WithLines(6).percentX, 104);
  EXPECT_EQ(WithLines(8).logX, 106);
  EXPECT_EQ(WithLines(10).clock, (ScreenPoint{108, 109}));
  EXPECT_EQ(WithLines(11).date, SplashLayout::kOffScreen);
  EXPECT_EQ(WithLines(13).bar, (ScreenPoint{0, 121}));
  EXPECT_EQ(WithLines(14).bar, (ScreenPoint{112, 113}));
  EXPECT_EQ(WithLines(14).barLength, 480);
  EXPECT_EQ(WithLines(15).barLength, 114);
}

TEST(SplashLayout, AShortFileGivesThePlacesOfTheStandardPictures) {
  const SplashLayout layout = ReadSplashLayout(u"1\r\n2\r\n3", {{240, 320}, {240, 320}, {}});
  EXPECT_EQ(layout.buttonCenter, (ScreenPoint{45 + 24, 254 + 19}));
  EXPECT_EQ(layout.bar, (ScreenPoint{0, 254 + 19 + 2}));
  EXPECT_EQ(layout.logX, 12);
  EXPECT_EQ(layout.barLength, 240);
}

}  // namespace
