// Quick fingers that roll, as those of all stories do, on coarse screens and on fine ones.
#include <gtest/gtest.h>

#include "controls/keyboard/TrInputDialog.h"
#include "core/TrApp.h"
#include "support/StoryScreens.h"

namespace {

struct Finger : testing::TestWithParam<StoryOptions> {
  Story story{GetParam()};
};

TEST_P(Finger, TypesEveryLetterHoweverQuickItIs) {
  story.Do([] { TrInputDialog(u"EditKbd_Dlg", nullptr, u"Question").DoModal(); });
  for (const char16_t* key : {u"k_w", u"k_e", u"k_e", u"k_r", u"k_t", u"k_y"}) TapOn(story, key);
  EXPECT_EQ(TypedText(), u"weerty");
}

TEST_P(Finger, SwitchesARowBackAndForth) {
  OpenMenu(story, u"settings_gps");
  const bool before = GetApp().IsTrackOn();
  for (int i = 0; i < 3; ++i) TapOn(story, u"@track");
  CloseScreens(story);
  EXPECT_NE(GetApp().IsTrackOn(), before);
}

TEST_P(Finger, ZoomsAStepWithEachTap) {
  std::vector<uint32_t> scales;
  for (int i = 0; i < 4; ++i) {
    TapOn(story, u"zoomout");
    scales.push_back(GetApp().GetScaleDenominator());
  }
  EXPECT_TRUE(std::ranges::is_sorted(scales, std::less_equal<>())) << "each is larger";
}

// The second half of the double tap would choose whatever lies there in the menu.
TEST_P(Finger, OpensOneScreenWithADoubleTap) {
  OpenMenu(story);
  const MapRect tile = FindCell(u"menu_settings")->GetMarginRect();
  const ScreenPoint point = {(tile.left + tile.right) / 2, (tile.top + tile.bottom) / 2};
  story.Tap(point);
  EXPECT_EQ(ScreenName(), u"menu_settings");
  const std::vector<std::u16string> texts = ScreenTexts();
  story.Wait(90);
  story.Post(SystemMessageId::kMouseDown, point.x, point.y);
  story.Post(SystemMessageId::kMouseUp, point.x, point.y);
  EXPECT_EQ(ScreenTexts(), texts);
}

TEST_P(Finger, FlingsAListTwiceInARow) {
  OpenMenu(story, u"settings_route");
  const auto flick = [this] {
    const int x = GetParam().screen.width / 2, y = GetParam().screen.height / 2;
    story.Fling({x, y}, {x, y - y / 4});
  };
  const std::vector<std::u16string> top = ScreenTexts();
  flick();
  const std::vector<std::u16string> once = ScreenTexts();
  flick();
  EXPECT_NE(once, top);
  EXPECT_NE(ScreenTexts(), once);
}

INSTANTIATE_TEST_SUITE_P(Screens, Finger,
                         testing::Values(StoryOptions{}, StoryOptions{.screen = {1280, 800}, .dpi = 216},
                                         StoryOptions{.screen = {1920, 1200}, .dpi = 323}));

}  // namespace
