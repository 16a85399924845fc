// In a car the power goes with the ignition. What the files hold at that moment is what the next start knows.
#include <gtest/gtest.h>

#include "LibMain/GpsPort.h"
#include "core/TrApp.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"

namespace {

// settings.ini is UTF-16; the keys and numbers looked for here are plain.
std::string SavedSettings(Story& story) {
  std::string text = story.Device().Read("settings.ini");
  std::erase(text, '\0');
  return text;
}

}  // namespace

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
