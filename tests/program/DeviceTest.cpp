// What the device around the program may do to it: cut the power, hide the window, have no connection.
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "core/Settings.h"
#include "core/TrApp.h"
#include "geo/camera/TrCamera.h"
#include "platform/DeviceIni.h"
#include "support/StoryScreens.h"
#include "support/TestServer.h"

namespace {

void ApplySetting(Story& story, std::u16string_view key, std::u16string_view value) {
  story.Do([=] {
    SettingsList list;
    GetApp().BuildSettingsTree(list, false);
    list.SetValueByKey(key, value);
    GetApp().ApplySettingsItem(list, false);
  });
}

}  // namespace

TEST(DeviceStory, TheFirstSessionDialsTheChosenConnectionAndTheEndHangsItUp) {
  Story story({.started = false});
  TestServer server;
  std::ofstream(story.Device().Root() + "/device.ini", std::ios::app) << "lan=0\ndialup=Home, Mobile\n";
  platform::ForgetDeviceSettings();
  const auto calls = [&story] {
    std::ifstream journal(story.Device().Root() + "/journal.txt");
    std::string all;
    for (std::string line; std::getline(journal, line);) {
      if (line.starts_with("dial") || line.starts_with("hangup")) all += line + ";";
    }
    return all;
  };
  story.Start();
  story.Wait(5000);
  EXPECT_EQ(calls(), "");
  ApplySetting(story, u"subset_dialup_list", u"2");

  story.Restart();
  story.Wait(5000);
  EXPECT_EQ(calls(), "dial Mobile;");
  story.Restart();
  story.Wait(5000);
  EXPECT_EQ(calls(), "dial Mobile;dial Mobile;") << "by default the connection is held";
  ApplySetting(story, u"subset_hold_inet", u"0");
  story.Stop();
  EXPECT_EQ(calls(), "dial Mobile;dial Mobile;hangup Mobile;");
}

TEST(DeviceStory, SettingsAreOnTheDiskAsSoonAsTheMenusClose) {
  Story story;
  const auto isSaved = [&story] {
    std::string text = story.Device().Read("settings.ini");
    std::erase(text, '\0');
    return text.find("subset_rotate=0") != text.npos;
  };
  OpenMenu(story, u"settings_map");
  Choose(story, u"@subset_rotate");
  EXPECT_FALSE(isSaved());
  ASSERT_TRUE(CloseScreens(story));
  EXPECT_TRUE(isSaved());
}

TEST(DeviceStory, TheMapWakesUpAlsoWhenAMessageCameWhileTheWindowWasAway) {
  Story story;
  story.Post(SystemMessageId::kSetSleepState, 1);
  story.Do([] { GetApp().ShowMessage(u"@ERR_unable2openCOM"); });
  story.Post(SystemMessageId::kSetSleepState, 0);
  ASSERT_TRUE(CloseScreens(story));
  const ScreenPicture before = story.Picture();
  story.Drag({300, 200}, {400, 260});
  EXPECT_LT(story.Picture().SharedWith(before), 0.9);
}

TEST(DeviceStory, AResetOfTheSettingsLeavesTheReceiverOn) {
  Story story;
  story.Do([] { GetApp().SetGpsOn(true); });
  story.Do([] { GetApp().RestoreDefaults(false); });
  EXPECT_TRUE(GetApp().IsGpsOn());
}

TEST(DeviceStory, ADragFlattensTheMapOnlyWhenTheUserWantsThat) {
  Story story;
  story.Do([] { GetApp().SetScale(5000); });
  story.Command(u"inclinein");
  story.Drag({300, 300}, {380, 320});
  EXPECT_GT(GetApp().GetCamera()->GetState().pitchDeg, 0);
  ApplySetting(story, u"persp_mode_overview", u"0");
  story.Drag({300, 300}, {380, 320});
  EXPECT_EQ(GetApp().GetCamera()->GetState().pitchDeg, 0);
}
