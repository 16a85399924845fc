// In a car the power goes with the ignition. What the files hold at that moment is what the next start knows.
#include <gtest/gtest.h>

#include "LibMain/host/GpsPort.h"
#include "TrUtils/Geo.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "core/TrApp.h"
#include "online/taxi/TaxiService.h"
#include "support/PowerCut.h"
#include "support/StoryDrive.h"
#include "support/StorySearch.h"

namespace {

// settings.ini is UTF-16; the keys and numbers looked for here are plain.
std::string SavedSettings(Story& story) {
  std::string text = story.Device().Read("settings.ini");
  std::erase(text, '\0');
  return text;
}

// The next start finds only what the disk has. What an orderly end would save is lost.
void CutPower(Story& story, PowerCut& power) {
  power.Cut();
  story.Stop();
  power.Restore();
  ASSERT_TRUE(story.Start());
}

}  // namespace

TEST(PowerCut, LeavesASettingWhileTheMenuIsStillOpen) {
  Story story;
  PowerCut power;
  const bool before = GetApp().IsRotateMap();
  OpenMenu(story);
  TapAll(story, {u"menu_settings", u"settings_map"});
  Choose(story, u"@subset_rotate");
  TapOn(story, u"StdButtonBack");
  ASSERT_TRUE(TopScreen());
  CutPower(story, power);
  EXPECT_NE(GetApp().IsRotateMap(), before);
}

TEST(PowerCut, LeavesThePlacesThatWereHidden) {
  Story story;
  PowerCut power;
  const auto openPlaces = [&story] {
    OpenMenu(story, u"menu_maps");
    TapOn(story, u"layers");
    return ScreenTexts();  // A category names those of its kinds that are shown.
  };
  const std::vector<std::u16string> shown = openPlaces();
  TapOn(story, u"All places");
  const std::vector<std::u16string> hidden = ScreenTexts();
  ASSERT_NE(hidden, shown);
  TapOn(story, u"StdButtonBack");
  ASSERT_TRUE(TopScreen());
  CutPower(story, power);
  EXPECT_EQ(openPlaces(), hidden);
}

TEST(PowerCut, LeavesTheNameInACallForHelp) {
  Story story;
  PowerCut power;
  OpenMenu(story);
  CloseScreens(story);  // That saves what the start has changed.
  OpenMenu(story, u"menu_friends");
  TapOn(story, u"sos_cartug");
  Choose(story, u"@taxi_user_name_def");
  Type(story, u"Anna");
  story.Press(kKeyEnter);
  TapOn(story, u"StdButtonBack");
  ASSERT_TRUE(TopScreen());
  CutPower(story, power);
  EXPECT_EQ(GetApp().GetPersonalName(), u"Anna");
}

TEST(PowerCut, LeavesTheNameInATaxiOrder) {
  Story story;
  PowerCut power;
  Fix(story, {46.5, -14});
  story.Wait(1000);
  OpenMenu(story);
  CloseScreens(story);
  OpenMenu(story, u"taxi_user");
  TapOn(story, u"Next");
  Choose(story, u"@taxi_user_name_def");
  Type(story, u"Anna");
  story.Press(kKeyEnter);
  TapOn(story, u"Later");
  CutPower(story, power);
  EXPECT_EQ(TaxiService::Get()->Order().userName, u"Anna");
}

TEST(PowerCut, LeavesTheDrivenDistance) {
  Story story;
  Drive(story, {{46.5, -14}, {46.52, -14}});
  story.Wait(60'000);
  const std::string file = story.Device().Read("roadcomp.dat");
  double price = 0, highway = 0, city = 0, totalM = 0;
  std::sscanf(file.c_str(), "%lf %lf %lf %lf", &price, &highway, &city, &totalM);
  EXPECT_GT(totalM, 2000) << file;
}

TEST(PowerCut, LeavesThePortThatTheSearchHasFound) {
  Story story;
  story.Command(u"gps_cmd");
  story.Wait(20'500);  // The search is at the third port.
  story.Do([] { PostGpsFix({.status = kGpsNoFix}); });
  story.Wait(11'000);
  ASSERT_FALSE(GetApp().IsGpsScanning());
  const std::string port = "subset_COM_port=" + std::to_string(GetApp().GetComPort());
  EXPECT_NE(SavedSettings(story).find(port), std::string::npos) << SavedSettings(story);
}

TEST(PowerCut, LeavesNoPortThatTheSearchHasOnlyTried) {
  Story story;
  story.Command(u"gps_cmd");
  story.Wait(20'500);
  story.Do([] { GetApp().SaveSettings(true); });
  ASSERT_TRUE(GetApp().IsGpsScanning());
  EXPECT_NE(SavedSettings(story).find("subset_COM_port=0"), std::string::npos) << SavedSettings(story);
}

TEST(PowerCut, RightBehindTheLastTapLosesNothing) {
  Story story;
  PowerCut power;
  for (const bool isFirst : {true, false}) {
    const bool turnsBefore = GetApp().IsRotateMap();
    OpenMenu(story, u"settings_map");
    Choose(story, u"@subset_rotate");
    const int waits = power.CountWaits();
    ASSERT_TRUE(CloseScreens(story));
    // The map stands still for the file that has changed, and for its name. The first time all files are new.
    if (!isFirst) { EXPECT_LE(power.CountWaits() - waits, 2); }
    CutPower(story, power);
    EXPECT_NE(GetApp().IsRotateMap(), turnsBefore);
  }

  for (int i = 0; i < 4; ++i, story.Wait(1000)) Fix(story, GetApp().GetCameraState());
  story.Tap({650, 60});
  TapOn(story, u"SetFinish");
  ASSERT_TRUE(GetApp().IsRoute());
  const GeoPoint finish = GetApp().GetRoutePoints()->GetFinish();
  CutPower(story, power);
  EXPECT_LT(GeoDistanceM(GetApp().GetRoutePoints()->GetFinish(), finish), 1);
}
