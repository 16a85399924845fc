// What a page, a button and a key show is what happens.
#include <gtest/gtest.h>

#include "TrUtils/text/WideString.h"
#include "controls/dialogs/TrMenuDialog.h"
#include "controls/keyboard/Keyboard.h"
#include "core/TrApp.h"
#include "program/OnlineStory.h"

TEST(Pages, ANumberIsWhatWasTyped) {
  Story story;
  OpenMenu(story, u"settings_fuel");
  const auto type = [&story](std::u16string_view keys) {
    Choose(story, u"@subset_fuel_city");
    Type(story, keys);
    story.Press(kKeyEnter);
  };
  for (const auto& [keys, value] :
       {std::pair{u"8.5", u"8.50"}, {u"", u"8.50"}, {u"9,25", u"9.25"}, {u"\b0", u"9.20"}}) {
    type(keys);
    EXPECT_TRUE(ScreenShows(value)) << WcsToMb(keys);
  }
}

TEST(Pages, AMutedVoiceComesBackWhereTheVolumeIsSet) {
  Story story;
  for (const std::initializer_list<std::u16string_view> taps :
       {std::initializer_list<std::u16string_view>{u"@subset_mute"}, {u"@subset_volume", u"@volume_weak"}}) {
    story.Do([] { GetApp().SetSoundOn(false); });
    OpenMenu(story, u"settings_sound");
    for (const std::u16string_view row : taps) Choose(story, row);
    ASSERT_TRUE(CloseScreens(story));
    EXPECT_TRUE(GetApp().IsSoundOn());
  }
}
