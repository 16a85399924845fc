// Where the splash screen finds its pictures.
#include <gtest/gtest.h>

#include "TrFind/Dlg/SplashScreen.h"
#include "VmJCore/Graphics/BitmapBytes.h"
#include "support/Story.h"
#include "support/TestZip.h"

namespace {

ScreenPicture SplashAfter(Story& story, int steps) {
  story.Do([steps] {
    cSplashScreen splash;
    for (int step = 0; step < steps; ++step) splash.ShowProgress(u"Loading");
  });
  return story.Picture();
}

TEST(Splash, TakesThePackageThenTheFoldersThenNoPictures) {
  Story story({.screen = {640, 360}});
  const auto cornerBlue = [&story] { return SplashAfter(story, 2).At(639, 359)[0]; };
  EXPECT_NEAR(cornerBlue(), 0x20, 8);  // There is no folder of this size, so "uni" serves.
  const ScreenPicture early = SplashAfter(story, 1), late = SplashAfter(story, 12);
  EXPECT_GT(late.SharedWith(early), 0.9);
  EXPECT_GT(late.Brightness(), early.Brightness());

  const std::vector<uint8_t> blue = BmpImage{.bits = 1, .palette = {0x0000FF, 0}}.Bytes();
  const auto pack = [&](const char* entry) {
    return WriteTestZip(story.Device().Path("Splash.rsr"), {{entry, {blue.begin(), blue.end()}}});
  };
  ASSERT_TRUE(pack("640x360\\BG.bmp"));
  EXPECT_EQ(cornerBlue(), 0xFF);
  ASSERT_TRUE(pack("800x480\\bg.bmp"));
  EXPECT_EQ(cornerBlue(), 0);
  EXPECT_GT(story.Picture().Brightness(), 0.005);  // The plain picture shows the name.
  EXPECT_EQ(TrDialog::GetOpenCount(), 0);
}

}  // namespace
