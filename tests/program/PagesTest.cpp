// What a page, a button and a key show is what happens.
#include <gtest/gtest.h>

#include "TrUtils/text/WideString.h"
#include "controls/dialogs/TrMenuDialog.h"
#include "controls/keyboard/Keyboard.h"
#include "core/TrApp.h"
#include "program/OnlineStory.h"

namespace {

bool IsEnabled(std::u16string_view button) {
  const TextCellPtr cell = FindCell(button);
  return cell && cell->IsEnabled();
}

// What Enter would press, or the text of the row that it would choose.
std::u16string Highlighted() {
  if (const CellPtr cell = TopScreen()->GetKeyboard()->FindFocusedCell()) return cell->AsTextCell()->GetAction();
  const auto* list = dynamic_cast<TrMenuDialog*>(TopScreen());
  const SettingsNode* item = list ? list->GetSelectedItem().item : nullptr;
  return item ? item->key : std::u16string();
}

}  // namespace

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
    EXPECT_TRUE(GetApp().IsSoundOn());
    EXPECT_FALSE(dynamic_cast<TrMenuDialog*>(TopScreen())->GetItems()->FindByKey(u"subset_mute")->IsChecked());
    ASSERT_TRUE(CloseScreens(story));
  }
}

TEST(Pages, ButtonsForARowWaitUntilOneIsChosen) {
  Story story;
  story.Do([] {
    GetApp().SetRouteStart({46.503, -14.008});
    GetApp().SetRouteFinish({46.497, -13.99});
  });
  story.Command(u"routesave");
  Type(story, u"Work");
  story.Press(kKeyEnter);
  story.Device().Write("HotKeys.dat", R"(72 "icon" "text" "layers")");
  story.Do([] { GetApp().LoadHotKeys(); });

  using Buttons = std::vector<std::u16string_view>;
  const auto expect = [](const Buttons& buttons, bool enabled) {
    for (const std::u16string_view button : buttons) EXPECT_EQ(IsEnabled(button), enabled) << WcsToMb(button);
  };
  struct Case {
    std::u16string_view screen, row;
    Buttons buttons;
  };
  for (const Case& test : {Case{u"routelist", u"Work", {u"edit", u"delete"}},
                           {u"s_buttons", u"[F3]", {u"delete"}},
                           {u"tracks", {}, {u"replay", u"load"}}}) {
    SCOPED_TRACE(WcsToMb(test.screen));
    story.Command(test.screen);
    expect(test.buttons, false);
    if (!test.row.empty()) {
      TapOn(story, test.row);
      expect(test.buttons, true);
    }
    CloseScreens(story);
  }
}

TEST(Pages, ACommandThatCannotWorkNowSaysWhy) {
  Story story;
  const auto expect = [&story](std::initializer_list<std::u16string_view> commands, std::u16string_view why) {
    for (const std::u16string_view command : commands) {
      story.Command(command);
      EXPECT_TRUE(TopScreen() && ScreenShows(why)) << WcsToMb(command);
      CloseScreens(story);
    }
  };
  expect({u"route_view", u"r_listing", u"alter", u"route_replay", u"routesave", u"route_off"}, u"@say_route_unset");
  story.Do([] { GetApp().SetRouteFinish({46.497, -13.99}); });
  expect({u"route_view", u"r_listing", u"alter", u"route_replay"}, u"@say_no_gps_pos");
  story.Do([] { GetApp().SetReceiveUpdates(false); });
  expect({u"rs_refresh"}, u"@say_server_connection_off");
}

// Whoever has no touch screen begins with what the screen is for, not with the way out of it.
TEST(Pages, TheFirstKeyChoosesWhatTheScreenIsFor) {
  Story story;
  for (const int key : {kKeyRight, kKeyDown, kKeyEnter}) {
    SCOPED_TRACE(key);
    OpenMenu(story);
    story.Press(key);
    EXPECT_EQ(Highlighted(), u"menu_find");
    CloseScreens(story);

    OpenMenu(story, u"settings_map");
    story.Press(key);
    EXPECT_EQ(Highlighted(), u"palette");
    CloseScreens(story);

    if (key == kKeyDown) continue;  // It moves in the list of what lies there.
    story.Tap({650, 60});
    story.Press(key);
    EXPECT_EQ(Highlighted(), u"SetFinish");
    CloseScreens(story);
  }
}

TEST(Pages, TheFirstKeyBehindTheWayBackFindsWhatWasChosen) {
  Story story;
  OpenMenu(story, u"menu_settings");
  for (const auto* page : {u"settings_sound", u"menu_service"}) {
    TapOn(story, page);
    story.Press(kKeyEscape);
    story.Press(kKeyDown);
    EXPECT_EQ(Highlighted(), page);
  }
}

TEST_F(OnlineStory, GoingBackFromANewContactKeepsTheUsersName) {
  Start(kChannelContacts);
  story.Do([] { GetApp().SetMonitoringNickname(u"Ann"); });
  OpenMenu(story, u"menu_friends");
  TapOn(story, u"monitoring_add");
  Enter(u"@my_name", u"a");
  TapOn(story, u"StdButtonBack");
  EXPECT_EQ(GetApp().GetMonitoringNickname(), u"Anna");
}

TEST_F(OnlineStory, ADownloadBeginsOnlyWhenSomethingIsChosen) {
  server.Put("catalog.txt", "4|1|9|9|Newer|West.trmap\n");
  Start();
  story.Command(u"downloadmaps");
  ASSERT_TRUE(story.WaitUntil([] { return ScreenName() == u"dnldialog"; }, 10'000));
  EXPECT_FALSE(IsEnabled(u"StdButtonNext"));
  TapOn(story, u"Newer 9.9");
  EXPECT_TRUE(IsEnabled(u"StdButtonNext"));
}
