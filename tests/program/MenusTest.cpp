// The way of a tap through the menus, the pages of settings and the questions.
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>

#include "TrUtils/text/CodePage.h"
#include "controls/dialogs/QuickMenu.h"
#include "controls/dialogs/SkinMenus.h"
#include "controls/dialogs/TrMenuDialog.h"
#include "controls/dialogs/TrMessageBox.h"
#include "controls/settings/SettingsItemControl.h"
#include "core/TrApp.h"
#include "mapdata/MapsDocument.h"
#include "navi/NaviRoute.h"
#include "navi/TrNaviView.h"
#include "navi/screen/TrMapScreen.h"
#include "skin/TrResources.h"
#include "support/StoryScreens.h"

namespace {

constexpr int kRussian = 'r' << 8 | 'u';

void Walk(Story& story, std::initializer_list<std::u16string_view> taps) {
  for (const std::u16string_view what : taps) TapOn(story, what);
}

void ChangeLanguage(Story& story, int id) {
  SystemMessage message = {.id = SystemMessageId::kPanelState, .p = {2}};
  message.SetDouble(5, id);
  story.Post(std::move(message));
}

SettingsList PresentSettings() {
  SettingsList list;
  GetApp().BuildSettingsTree(list, false);
  return list;
}

SettingsValue ValueOf(const SettingsNode& item) {
  if (item.kind == SettingsKind::kRadioGroup) return item.GetSelectedIndex();
  return item.kind == SettingsKind::kCheckList ? SettingsValue(static_cast<int32_t>(item.GetCheckedMask()))
                                               : item.value;
}

TEST(Menus, BackRetracesTheWayThroughMenusPagesAndCommands) {
  Story story;
  OpenMenu(story);
  EXPECT_TRUE(GetApp().IsMapCovered());
  EXPECT_FALSE(GetApp().IsMapActive());
  Walk(story, {u"menu_settings", u"settings_map"});
  EXPECT_EQ(ScreenName(), u"OptionsDlg");
  EXPECT_TRUE(ScreenShows(u"@settings_map"));
  TapOn(story, u"StdButtonBack");
  EXPECT_EQ(ScreenName(), u"menu_settings");
  Walk(story, {u"menu_service", u"menu_back"});
  EXPECT_EQ(ScreenName(), u"menu_settings");
  story.Press(kKeyEscape);
  Walk(story, {u"menu_route", u"routesave"});
  EXPECT_TRUE(ScreenShows(u"@say_route_unset"));  // The menu stays.
  TapOn(story, u"MB_OK");
  EXPECT_EQ(ScreenName(), u"menu_route");
  TapOn(story, u"menu_back");
  EXPECT_EQ(ScreenName(), u"mainscreens");
  TapOn(story, u"menu_back");
  EXPECT_FALSE(GetApp().IsMapCovered());
  EXPECT_TRUE(GetApp().IsMapActive());
  EXPECT_TRUE(GetApp().GetSettingsList().IsEmpty());
}

TEST(Menus, BackFromWhatAMenuOpenedShowsThatMenuAgain) {
  Story story;
  for (const std::u16string& menu : GetScreenNames()) {
    if (menu == u"taxisearch") continue;  // It belongs to the taxi's page.
    std::vector<std::u16string> items;
    ForEachMenuItem(menu, [&items](XmlDoc& item) { items.emplace_back(item.GetAttr(u"name")); });
    for (const std::u16string& item : items) {
      if (item == u"program_exit") continue;
      SCOPED_TRACE(WcsToMb(menu + u" " + item));
      OpenMenu(story, menu);
      TapOn(story, item);
      const bool isNotice = FindCell(u"MB_OK") != nullptr;  // It tells why the command can't be done now.
      if (ScreenName() != menu && !ScreenName().empty() && !isNotice) {
        story.Press(kKeyEscape);
        EXPECT_EQ(ScreenName(), menu);
      }
      CloseScreens(story);
    }
  }
}

TEST(Menus, TheMapComesBackAsItWas) {
  Story story;
  const ScreenPicture map = story.Picture();
  story.Press('M');
  EXPECT_EQ(ScreenName(), u"mainscreens");
  EXPECT_LT(story.Picture().SharedWith(map), 0.3);
  TapOn(story, u"menu_back");
  EXPECT_GT(story.Picture().SharedWith(map), 0.99);
  story.Do([] { GetApp().AskCustom(nullptr, u"Busy", 0, u"One", u"Two"); });
  EXPECT_EQ(ScreenName(), u"MessageBoxCustom_map");
  TapOn(story, u"Two");
  EXPECT_GT(story.Picture().SharedWith(map), 0.99);
}

TEST(Menus, WorkWithKeysAlone) {
  Story story;
  const bool before = PresentSettings().FindByKey(u"subset_autostartgps")->IsChecked();
  OpenMenu(story);
  for (int step = 0; step < 20 && !FindCell(u"menu_settings")->IsPressed(); ++step) {
    story.Press(step % 5 == 4 ? kKeyDown : kKeyRight);
  }
  story.Press(kKeyEnter);
  ASSERT_EQ(ScreenName(), u"menu_settings");
  TapOn(story, u"settings_gps");
  const auto& entries = FindOptionsMenu(u"settings_gps")->entries;
  for (size_t row = 0; row == 0 || entries.at(row - 1).name != u"subset_autostartgps"; ++row) story.Press(kKeyDown);
  story.Press(kKeyEnter);
  story.Press(kKeyEscape);
  EXPECT_EQ(GetApp().IsAutoStartGps(), !before);
}

TEST(Menus, KeysReachTheButtonsBelowAList) {
  Story story;
  story.Tap({650, 60});
  for (int step = 0; step < 20 && !FindCell(u"SetFinish")->IsPressed(); ++step) story.Press(kKeyRight);
  story.Press(kKeyEnter);
  EXPECT_TRUE(GetCoreContext().view->Route().Points().GetFinish().IsSet());
}

TEST(Menus, ARowThatWasHeldWhenAMessageCameIsNotChosen) {
  Story story;
  OpenMenu(story, u"settings_map");
  const auto selected = [] { return dynamic_cast<TrMenuDialog&>(*TopScreen()).GetSelectedIndex(); };
  const int before = selected();
  const MapRect row =
      FindCell(LocalizeSettingText(FindOptionsMenu(u"settings_map")->entries.at(2).name))->GetMarginRect();
  const ScreenPoint finger = {(row.left + row.right) / 2, (row.top + row.bottom) / 2};
  story.PutFinger(finger);
  story.Do([] { GetApp().ShowMessage(u"@say_no_route"); });
  story.LiftFinger(finger);
  story.Press(kKeyEnter);
  story.Wait(1000);
  EXPECT_EQ(selected(), before);
}

TEST(Menus, AnItemShowsItsSettingAndOpensItsChoices) {
  Story story;
  OpenMenu(story, u"menu_maps");
  Walk(story, {u"palette"});
  Choose(story, u"@PaletteNight");
  const double day = story.Picture().Brightness();
  TapOn(story, u"StdButtonBack");
  EXPECT_EQ(ScreenName(), u"menu_maps");
  EXPECT_TRUE(ScreenShows(u"@PaletteNight"));
  EXPECT_LT(story.Picture().Brightness(), day / 2);
}

// Gives the item another value, as the user would on its page, and answers that value.
SettingsValue ChangeOnPage(Story& story, SettingsNode item) {
  Choose(story, LocalizeSettingText(item.key));
  if (item.kind == SettingsKind::kBoolean) return !item.IsChecked();
  if (!item.children.IsEmpty()) {
    const int last = static_cast<int>(item.children.Count()) - 1, selected = item.GetSelectedIndex();
    const bool isRadio = item.kind == SettingsKind::kRadioGroup;
    // The group's own row names the choices that are checked.
    const int choice = isRadio ? selected + (selected < last ? 1 : -1) : item.GetCheckedMask() == 1 ? last : 0;
    Choose(story, LocalizeSettingText(item.children.At(choice).key));
    isRadio ? item.SetSelection(choice) : item.SetCheckedMask(item.GetCheckedMask() ^ 1u << choice);
    return ValueOf(item);
  }
  Type(story, std::u16string(TypedText().size(), u'\b') + u"7");
  TapOn(story, u"Button_Done");
  if (item.kind == SettingsKind::kString) return std::u16string(u"7");
  return item.kind == SettingsKind::kDouble ? SettingsValue(7.0) : SettingsValue(7);
}

using SettingValues = std::map<std::u16string, SettingsValue>;

// Whoever sets the first of these sets the second with it.
constexpr std::pair<std::u16string_view, std::u16string_view> kSameThing[] = {{u"palette", u"subset_autodaynight"},
                                                                              {u"subset_volume", u"subset_mute"},
                                                                              {u"monitoring_active", u"subset_din_poi"},
                                                                              {u"taxi_sober_driver", u"taxi_advance"}};

// Nothing else may have changed.
void ExpectChanged(const SettingValues& changed, const SettingsList& before) {
  for (const SettingsNode& item : PresentSettings()) {
    const auto wanted = changed.find(item.key);
    const bool isTheirs = std::ranges::any_of(kSameThing, [&](const auto& same) {
      return same.second == item.key && changed.contains(std::u16string(same.first));
    });
    if (isTheirs) continue;
    EXPECT_EQ(ValueOf(item), wanted != changed.end() ? wanted->second : ValueOf(*before.FindByKey(item.key)))
        << WcsToMb(item.key);
  }
}

// The rows of a page that set something. The skin tells which pages there are.
std::vector<SettingsNode> RowsOf(const OptionsMenu& page) {
  const SettingsList settings = PresentSettings();
  std::vector<SettingsNode> rows;
  for (const OptionsMenu::Entry& entry : page.entries) {
    const SettingsNode* item = settings.FindByKey(entry.name);
    const bool isGroup = item && (item->kind == SettingsKind::kRadioGroup || item->kind == SettingsKind::kCheckList);
    if (item && item->key != u"subset_program_ver" && (!isGroup || item->children.Count() > 1)) rows.push_back(*item);
  }
  return rows;
}

TEST(Settings, EachOneOnAPageTakesEffectAloneAndSurvivesARestart) {
  Story story({.screen = {480, 272}});
  int changed = 0;
  for (const auto& [name, page] : std::map(GetOptionsMenus())) {
    for (const SettingsNode& row : RowsOf(page)) {
      SCOPED_TRACE(WcsToMb(name + u": " + row.key));
      const SettingsList before = PresentSettings();
      OpenMenu(story, name);
      const SettingsValue value = ChangeOnPage(story, *before.FindByKey(row.key));
      ASSERT_TRUE(CloseScreens(story));
      ExpectChanged({{row.key, value}}, before);
      ++changed;
    }
  }
  EXPECT_GT(changed, 50);

  const SettingsList before = PresentSettings();
  const int language = GetApp().GetLanguageId();
  story.Restart();
  EXPECT_EQ(GetApp().GetLanguageId(), language);
  for (const SettingsNode& item : PresentSettings()) {
    if (item.save) { EXPECT_EQ(ValueOf(item), ValueOf(*before.FindByKey(item.key))) << WcsToMb(item.key); }
  }
}

// Two rows may stand for one thing, and neither may write its old picture of it over what was set in the other.
TEST(Settings, AllOfAPageHoldWhenTheyAreChangedOnOneVisit) {
  Story story;
  for (const bool upwards : {false, true}) {
    for (const auto& [name, page] : std::map(GetOptionsMenus())) {
      SCOPED_TRACE(WcsToMb(name) + (upwards ? " upwards" : ""));
      std::vector<SettingsNode> rows = RowsOf(page);
      if (upwards) std::ranges::reverse(rows);
      const SettingsList before = PresentSettings();
      SettingValues values;
      OpenMenu(story, name);
      for (const SettingsNode& row : rows) {
        values[row.key] = ChangeOnPage(story, row);
        if (!row.children.IsEmpty() && rows.size() > 1) TapOn(story, u"StdButtonBack");
      }
      ASSERT_TRUE(CloseScreens(story));
      ExpectChanged(values, before);
    }
  }
}

// The code only publishes these, so they would do nothing in a skin that has no cell for them.
TEST(Settings, ThoseOfTheMapsPanelsShowOnTheMap) {
  Story story;
  const auto changesPicture = [&story](const std::function<void()>& change) {
    const ScreenPicture before = story.Picture();
    story.Do([&change] { change(), GetApp().RedrawMap(true); });
    return story.Picture() != before;
  };
  EXPECT_FALSE(changesPicture([] {}));
  EXPECT_TRUE(changesPicture([] { GetApp().SetScaleView(ScaleView::kNumber); }));
  EXPECT_TRUE(changesPicture([] { GetApp().SetShowDateTime(true); }));
  EXPECT_TRUE(changesPicture([] { GetApp().SetStatusBarItems(GetApp().GetStatusBarItems() | kBarIncline); }));
  EXPECT_FALSE(GetApp().CanInclineOut());
  TapOn(story, u"InclineIn");
  story.Wait(2000);
  EXPECT_TRUE(GetApp().CanInclineOut());
  for (const uint32_t button : {kBarQuickMenu, kBarRoadEvents, kBarZoom, kBarIncline}) {
    EXPECT_TRUE(changesPicture([button] { GetApp().SetStatusBarItems(GetApp().GetStatusBarItems() & ~button); }));
  }
}

TEST(Settings, ANumberMayBeTypedWithADecimalComma) {
  Story story;
  OpenMenu(story, u"settings_fuel");
  Choose(story, u"@subset_fuel_cost");
  Type(story, std::u16string(TypedText().size(), u'\b') + u"52,5");
  TapOn(story, u"Button_Done");
  ASSERT_TRUE(CloseScreens(story));
  EXPECT_EQ(PresentSettings().FindByKey(u"subset_fuel_cost")->Double(), 52.5);
}

TEST(Settings, ThePasswordIsNeverShown) {
  Story story;
  OpenMenu(story, u"settings_online");
  Choose(story, u"@subset_password");
  Type(story, u"sesame");
  EXPECT_FALSE(ScreenShows(u"sesame"));
  TapOn(story, u"Button_Done");
  EXPECT_TRUE(ScreenShows(u"******"));
  Choose(story, u"@subset_password");
  EXPECT_FALSE(ScreenShows(u"sesame"));
  CloseScreens(story);
  EXPECT_EQ(GetApp().GetPassword(), u"sesame");
}

TEST(Settings, TheEndOfALongTextStaysInSightWhileItIsTyped) {
  Story story;
  OpenMenu(story, u"settings_online");
  Choose(story, u"@subset_login");
  Type(story, std::u16string(80, u'w'));
  const ScreenPicture before = story.Picture();
  Type(story, u"123");
  EXPECT_NE(story.Picture(), before);
}

TEST(Screenshot, SaysWhenItCannotBeSaved) {
  Story story;
  story.Command(u"screenshot");
  EXPECT_FALSE(TopScreen());
  std::filesystem::remove_all(story.Device().Path("Screenshots"));
  story.Device().Write("Screenshots", "no folder can be made here");
  story.Command(u"screenshot");
  EXPECT_TRUE(ScreenShows(u"@say_screenshot_not_saved"));
}

TEST(Help, OpensThePageThatTheDeviceNames) {
  Story story({.started = false});
  std::ofstream(story.Device().Root() + "/device.ini", std::ios::app) << "help_url=https://example.org/help\n";
  story.Start();
  story.Command(u"help");
  EXPECT_EQ(std::ranges::count(story.HostCommands(), "WWW https://example.org/help"), 1);
}

TEST(QuickMenuSlot, KeepsItsNewActionOverARestartAndAChangeOfSize) {
  Story story;
  OpenMenu(story, u"settings_mymenu");
  Choose(story, u"@2settings");
  ASSERT_EQ(ScreenName(), u"QMEditDlg");
  TapOn(story, u"StdButtonBack");
  const auto filled = GetQuickMenuActions();
  Choose(story, u"@2settings");
  TapOn(story, u"@menu_settings");
  EXPECT_TRUE(ScreenShows(u"@menu_settings"));
  EXPECT_EQ(GetQuickMenuActions().size(), filled.size() + 1);
  story.Restart();
  story.Resize({480, 272});
  OpenMenu(story, u"QuickMenu");
  TapOn(story, QuickMenuKey(FindQuickMenuSlotOfAction(u"menu_settings")));
  EXPECT_EQ(ScreenName(), u"menu_settings");
}

bool IsQuickPanelShown() { return GetApp().GetMapScreen()->IsCurrentPanel(u"QuickMenu"); }

TEST(QuickMenuPanel, ClosesAtTheFirstTapAndGivesTheMapBack) {
  Story story;
  const ScreenPicture map = story.Picture();
  for (const std::u16string_view button : {u"menu_back", u"closedlg", u"quick7"}) {
    SCOPED_TRACE(WcsToMb(button));
    OpenMenu(story);
    TapOn(story, u"menu_back");  // Leaving a menu this way keeps only a panel that is open already.
    TapOn(story, u"showpanel_QuickMenu");
    ASSERT_TRUE(IsQuickPanelShown());
    EXPECT_LT(story.Picture().SharedWith(map), 0.3);
    TapOn(story, button);
    EXPECT_FALSE(IsQuickPanelShown());
    EXPECT_GT(story.Picture().SharedWith(map), 0.99);
  }
  EXPECT_FALSE(GetApp().IsSoundOn());

  // The volume may have been set to "None" meanwhile.
  story.Do([] { GetApp().SetVolume(0); });
  Walk(story, {u"showpanel_QuickMenu", u"quick7"});
  EXPECT_TRUE(GetApp().IsSoundOn());
  EXPECT_GT(GetApp().GetVolume(), 0);

  Walk(story, {u"showpanel_QuickMenu", u"quick8"});
  Choose(story, u"@PaletteNight");
  ASSERT_TRUE(CloseScreens(story));
  EXPECT_TRUE(GetApp().IsNightPalette());
}

TEST(QuickMenuPanel, WorksWithKeysAlone) {
  Story story({.started = false});
  std::ofstream(story.Device().Root() + "/device.ini", std::ios::app) << "touch=0\n";
  story.Start();
  const ScreenPicture map = story.Picture();
  const auto click = [&story](std::u16string_view action) {
    const auto hasFocus = [action](const TextCellPtr& cell) {
      return cell->IsPressed() && cell->GetAction() == action;
    };
    for (int step = 1; step < 20 && std::ranges::none_of(ScreenCells(), hasFocus); ++step) {
      story.Press(step % 5 != 0 ? kKeyRight : kKeyDown);
    }
    story.Press(kKeyEnter);
  };
  story.Press(kKeyEscape);
  story.Press(kKeyEnter);  // The first key only chooses.
  ASSERT_LT(story.Picture().SharedWith(map), 0.3);
  click(u"icon2_invoke");  // The second tile. What it does is only known while the panel paints or handles input.
  ASSERT_TRUE(IsQuickPanelShown());
  click(u"quick7");
  EXPECT_FALSE(GetApp().IsSoundOn());
  EXPECT_GT(story.Picture().SharedWith(map), 0.99);
}

TEST(HotKey, ShowsAPanelAtOnce) {
  Story story({.started = false});
  story.Device().Write("HotKeys.dat", R"(72 "icon" "text" "showpanel_QuickMenu")");
  story.Start();
  const ScreenPicture map = story.Picture();
  story.Press(0x72);
  EXPECT_LT(story.Picture().SharedWith(map), 0.3);
  story.Press(kKeyEscape);
  EXPECT_GT(story.Picture().SharedWith(map), 0.99);
}

TEST(FirstStart, LogsNoCacheAsDamaged) {
  Story story;
  story.Stop();
  const std::string log = story.Device().Read("Log/errors.txt");
  EXPECT_EQ(log.find("is not restored"), log.npos) << log;
}

TEST(HotKey, IsAssignedSurvivesARestartAndIsDeleted) {
  constexpr int kF3 = 0x72;
  Story story;
  story.Command(u"s_buttons");
  TapOn(story, u"add");
  story.Press(kF3);
  EXPECT_TRUE(ScreenShows(u"[F3]"));
  TapOn(story, u"MB_OK");
  Choose(story, u"@menu_settings");
  CloseScreens(story);
  story.Restart();
  story.Press(kF3);
  ASSERT_EQ(ScreenName(), u"menu_settings");
  Walk(story, {u"s_buttons", u"[F3]", u"delete"});
  EXPECT_FALSE(ScreenShows(u"[F3]"));
  story.Restart();
  story.Press(kF3);
  EXPECT_EQ(ScreenName(), u"");
}

TEST(HotKey, MayBeAnyKeyWithoutAFixedMeaning) {
  Story story;
  story.Command(u"s_buttons");
  TapOn(story, u"add");
  const std::u16string question = FindCell(u"@mess_set_hotkey")->GetText();
  for (const int fixed : {int{'E'}, 0x21, 0x22}) story.Press(fixed);
  EXPECT_TRUE(FindCell(question));
  story.Press(kKeyEnter);
  EXPECT_TRUE(ScreenShows(u"[Enter]"));
  story.Press('K');
  EXPECT_TRUE(ScreenShows(u"[K]"));
  story.Press(kKeyEnter);  // now it answers
  EXPECT_EQ(ScreenName(), u"QMEditDlg");
  story.Press(kKeyEscape);
  TapOn(story, u"add");
  story.Press('K');
  story.Press(kKeyEscape);
  EXPECT_FALSE(ScreenShows(u"[K]"));
}

TEST(HotKey, DoesWhatAQuickSlotDoes) {
  constexpr int kF3 = 0x72;
  Story story;
  const auto whatFollows = [&story](const std::function<void()>& act) {
    story.HostCommands().clear();
    act();
    story.Wait(2500);
    std::string followed = WcsToMb(ScreenName());
    for (const std::string& command : story.HostCommands()) {
      const bool isClick = command == "vibrate" || command.find("tick") != command.npos;
      if (!isClick) followed += " " + command;
    }
    CloseScreens(story);
    return followed;
  };
  const auto bySlot = [&story] {
    story.Command(u"showpanel_QuickMenu");
    story.Do([] { GetApp().RedrawMap(true); });
    TapOn(story, u"quick1");
  };
  const auto byKey = [&story] { story.Press(kF3); };
  for (const QuickMenuEntry& entry : std::vector(GetQuickMenuCatalog())) {
    GetQuickMenuActions()[u"quick1"] = entry.name;
    story.Device().Write("HotKeys.dat", "72 \"icon\" \"text\" \"" + WcsToMb(entry.name) + "\"");
    story.Do([] { GetApp().LoadHotKeys(); });
    // Some actions switch something on, and off the next time.
    const std::string first = whatFollows(bySlot), second = whatFollows(bySlot);
    EXPECT_EQ(whatFollows(byKey), first) << WcsToMb(entry.name);
    EXPECT_EQ(whatFollows(byKey), second) << WcsToMb(entry.name);
  }
}

TEST(HotKey, DoesNoOtherWork) {
  constexpr int kF3 = 0x72;
  Story story({.started = false});
  story.Device().Write("HotKeys.dat",
                       "27 \"icon\" \"text\" \"layers\"\n4B \"icon\" \"text\" \"bookmarks\"\n"
                       "72 \"icon\" \"text\" \"f_roadcomp\"\n");
  story.Start();
  const GeoPoint before = GetApp().GetCameraState();
  story.Press(kKeyRight);
  ASSERT_FALSE(ScreenName().empty());
  CloseScreens(story);
  story.Wait(1500);
  EXPECT_EQ(GetApp().GetCameraState(), before) << "the arrow moved the map, too";
  story.Press(kF3);
  EXPECT_EQ(ScreenName(), u"roadcomp");
  CloseScreens(story);

  story.Post(SystemMessageId::kKeyDown, 'K');
  story.Post(SystemMessageId::kKeyPress, 'k');
  story.Post(SystemMessageId::kKeyUp, 'K');
  EXPECT_EQ(TypedText(), u"");
  Type(story, u"g");
  EXPECT_EQ(TypedText(), u"g");
}

TEST(Atlas, ACountryThatIsSwitchedOffKeepsItsRow) {
  Story story;
  const auto hasCountry = [] {
    const auto* atlas = dynamic_cast<TrMenuDialog*>(TopScreen());
    return std::ranges::any_of(*atlas->GetItems(), [](const SettingsNode& group) { return group.key == u"Lirnija"; });
  };
  story.Command(u"open");
  ASSERT_TRUE(hasCountry());
  constexpr int kMarkX = 30;
  const MapRect row = FindCell(u"Lirnija")->GetMarginRect();
  story.Tap({kMarkX, (row.top + row.bottom) / 2});
  story.Press(kKeyEscape);
  EXPECT_FALSE(GetApp().GetMapsDocument()->GetChart(GetApp().FindChartByTitle(u"Lirnija"))->Has(ChartRecord::kEnabled));
  story.Command(u"open");
  EXPECT_TRUE(hasCountry());
}

TEST(Questions, ExitAsksUnlessTheButtonIsHeld) {
  Story story;
  OpenMenu(story);
  TapOn(story, u"program_exit");
  EXPECT_EQ(ScreenName(), u"MessageBoxYesNo_map");
  EXPECT_TRUE(ScreenShows(u"Close the navigation?"));
  TapOn(story, u"MB_CANCEL");
  EXPECT_TRUE(story.IsRunning());
  OpenMenu(story);
  Walk(story, {u"program_exit", u"MB_OK"});
  EXPECT_FALSE(story.IsRunning());

  story.Start();
  OpenMenu(story);
  const MapRect button = FindCell(u"program_exit")->GetContentRect();
  story.PutFinger({button.left + 5, button.top + 5});
  story.Wait(1000);
  story.LiftFinger({button.left + 5, button.top + 5});
  EXPECT_FALSE(story.IsRunning());
}

TEST(Questions, EndByAButtonByTimeOrWithTheWork) {
  Story story;
  std::optional<MessageAnswer> answer;
  const auto ask = [&](std::function<MessageAnswer()> show) {
    answer.reset();
    story.Do([&answer, show] { answer = show(); });
  };
  ask([] { return GetApp().ShowMessage(u"Hello"); });
  TapOn(story, u"MB_OK");
  EXPECT_EQ(answer, MessageAnswer::kOk);

  ask([] { return GetApp().ShowMessage(u"Really?", MessageButtons::kYesNo); });
  story.Wait(20000);
  EXPECT_FALSE(answer);
  EXPECT_GT(GetApp().GetWaitProgress(), 70);
  story.Wait(6000);
  EXPECT_EQ(answer, MessageAnswer::kCancel);

  bool isOver = false;
  ask([&isOver] { return GetApp().ShowBusy([&isOver] { return isOver; }, u"Hide", u"Stop"); });
  story.Wait(30000);
  EXPECT_FALSE(answer);
  isOver = true;
  story.Wait(600);
  EXPECT_EQ(answer, MessageAnswer::kOk);

  ask([] { return GetApp().AskCustom(nullptr, u"Busy", 0, u"Stop"); });
  TapOn(story, u"Stop");
  EXPECT_EQ(answer, MessageAnswer::kYes);
}

// A changed switch on a page, an open keyboard over it with a typed text, and a question over that.
class DeepInScreens : public testing::Test {
protected:
  DeepInScreens() {
    OpenMenu(story);
    Walk(story, {u"menu_settings", u"settings_online"});
    Choose(story, u"@subset_receive_upd");
    Choose(story, u"@subset_login");
    Type(story, u"anna");
    story.Do([this] { answer = GetApp().ShowMessage(u"@ask_send_jam", MessageButtons::kYesNo); });
  }

  void FinishAndCheck() {
    ASSERT_EQ(ScreenName(), u"EditKbd_Dlg");
    EXPECT_EQ(TypedText(), u"anna");
    EXPECT_TRUE(ScreenShows(u"@subset_login"));
    TapOn(story, u"Button_Done");
    EXPECT_TRUE(ScreenShows(u"anna"));
    EXPECT_TRUE(ScreenShows(u"@settings_online"));
    Walk(story, {u"StdButtonBack", u"menu_back"});
    EXPECT_EQ(ScreenName(), u"mainscreens");
    EXPECT_TRUE(ScreenShows(u"@menu_find"));
    EXPECT_EQ(GetApp().GetLogin(), u"anna");
    EXPECT_EQ(GetApp().IsReceiveUpdates(), !wasOnline);
  }

  std::optional<MessageAnswer> answer;
  Story story;
  const bool wasOnline = GetApp().IsReceiveUpdates();
};

TEST_F(DeepInScreens, RotationsAndOtherSizesLoseNothing) {
  for (const platform::Size size : {platform::Size{480, 800}, {320, 240}, {240, 320}, {1024, 600}}) {
    story.Resize(size);
    EXPECT_TRUE(ScreenShows(u"@ask_send_jam"));
  }
  TapOn(story, u"MB_OK");
  EXPECT_EQ(answer, MessageAnswer::kYes);
  FinishAndCheck();
}

TEST_F(DeepInScreens, AnotherLanguageClosesOnlyTheInnermost) {
  ChangeLanguage(story, kRussian);
  EXPECT_EQ(answer, MessageAnswer::kCancel);
  EXPECT_EQ(Localize(u"@subset_password"), u"Пароль");
  FinishAndCheck();
}

TEST_F(DeepInScreens, NightFallsOnAllOfThem) {
  const double day = story.Picture().Brightness();
  story.Do([] { GetApp().SetNightPalette(true); });
  TapOn(story, u"MB_CANCEL");
  EXPECT_EQ(answer, MessageAnswer::kNo);
  EXPECT_LT(story.Picture().Brightness(), day / 2);
  FinishAndCheck();
}

TEST_F(DeepInScreens, ShutdownKeepsWhatWasChangedOnThePage) {
  story.Restart();
  EXPECT_EQ(answer, MessageAnswer::kCancel);
  EXPECT_EQ(GetApp().IsReceiveUpdates(), !wasOnline);
  EXPECT_EQ(GetApp().GetLogin(), u"");
}

TEST(OpenGroup, StaysOpenThroughAResizeInTheMiddleOfAFling) {
  Story story;
  OpenMenu(story, u"settings_gps");
  Choose(story, u"@subset_COM_port");
  story.Fling({400, 420}, {400, 150});
  story.Resize({480, 800});
  Choose(story, u"COM42");
  story.Fling({240, 700}, {240, 300});
  story.Restart();
  EXPECT_EQ(GetApp().GetComPort(), 42);
}

TEST(Popup, OpensForASpokenWordOnlyWhileTheProgramIsMinimized) {
  Story story;
  const auto play = [&](const char16_t* sound) {
    story.Do([sound] { GetApp().OnSoundPlayed(sound); });
    story.Wait(300);
    return ScreenName();
  };
  GetApp().SetSoundPopup(true);
  EXPECT_EQ(play(u"turnleft"), u"");
  GetCoreContext().minimized = true;
  EXPECT_EQ(play(u"tick"), u"");
  EXPECT_EQ(play(u"turnleft"), u"PopupWindow");
  GetCoreContext().minimized = false;
  story.Wait(300);
  EXPECT_FALSE(GetApp().IsMapCovered());
  EXPECT_EQ(TrDialog::GetOpenCount(), 0);

  OpenMenu(story);
  GetCoreContext().minimized = true;
  EXPECT_EQ(play(u"turnleft"), u"PopupWindow");
  GetCoreContext().minimized = false;
  story.Wait(300);
  EXPECT_EQ(ScreenName(), u"mainscreens");
  EXPECT_TRUE(CloseScreens(story));
}

}  // namespace
