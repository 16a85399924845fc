#include <gtest/gtest.h>

#include "controls/keyboard/KeyboardDefinitions.h"
#include "controls/keyboard/TrControl.h"
#include "core/TrApp.h"
#include "navi/TrNaviView.h"
#include "online/taxi/TaxiService.h"
#include "support/StoryScreens.h"

// A device maker may well write 0, which stands for the automatic choice.
TEST(Settings, AnyLanguageNumberGivesAProgramWithMenus) {
  for (const char* language : {"0", "-1", "rubbish"}) {
    Story story({.started = false});
    story.Device().SetSetting("language_id", language);
    story.Start();
    CloseScreens(story);
    EXPECT_FALSE(ScreenTexts().empty()) << "the map has no panels with " << language;
  }
}

TEST(Settings, SilenceAndTheLoginAreTheSameAfterARestart) {
  Story story;
  OpenMenu(story, u"settings_sound");
  Choose(story, u"@subset_volume");
  Choose(story, u"@volume_none");
  CloseScreens(story);
  OpenMenu(story, u"settings_online");
  Choose(story, u"@subset_login");
  Type(story, u" me ");
  story.Press(kKeyEnter);
  CloseScreens(story);
  for (int start = 0; start < 2; ++start) {
    EXPECT_FALSE(GetApp().IsSoundOn());
    EXPECT_EQ(GetApp().GetLogin(), u"me");
    story.Restart();
  }
}

TEST(Settings, ALookAtTheLoginLeavesTheKeyboardAsItWas) {
  Story story;
  story.Do([] { SetKeyboardLanguage(u"ru"); });
  OpenMenu(story, u"settings_online");
  Choose(story, u"@subset_login");
  EXPECT_EQ(GetKeyboardLanguage(), u"en");
  CloseScreens(story);
  EXPECT_EQ(GetKeyboardLanguage(), u"ru");
}

TEST(Settings, AResetKeepsWhoTheUserIs) {
  Story story;
  story.Do([] {
    GetApp().SetPersonalName(u"Anna");
    GetApp().SetPersonalTel(u"112");
    GetApp().SetMonitoringNickname(u"ann");
    TaxiService::Get()->Order().phone = u"113";
    GetApp().RestoreDefaults(false);
  });
  EXPECT_EQ(GetApp().GetPersonalName(), u"Anna");
  EXPECT_EQ(GetApp().GetPersonalTel(), u"112");
  EXPECT_EQ(GetApp().GetMonitoringNickname(), u"ann");
  EXPECT_EQ(TaxiService::Get()->Order().phone, u"113");
}

TEST(Settings, TheMapIsTiltedAfterAStartAsItWasLeft) {
  Story story;
  const auto pitchDeg = [] { return GetCoreContext().view->GetCameraState().pitchDeg; };
  story.Do([] { GetApp().InclineIn(); });
  const double leftDeg = pitchDeg();
  EXPECT_GT(leftDeg, 0);
  for (int start = 0; start < 2; ++start) {
    story.Restart();
    EXPECT_EQ(pitchDeg(), leftDeg);
  }
}
