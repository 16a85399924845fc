// Skin screens and panels on a small skin, which is loaded from a pack as the program loads its own.
#include <gtest/gtest.h>

#include "VmJCore/Graphics/BitmapBytes.h"
#include "controls/dialogs/QuickMenu.h"
#include "controls/dialogs/SkinMenus.h"
#include "controls/dialogs/TrMenuDialog.h"
#include "controls/dialogs/TrPanel.h"
#include "controls/keyboard/Keyboard.h"
#include "platform/Clock.h"
#include "screens/SkinStartup.h"
#include "skin/ImageContainer.h"
#include "skin/TrResources.h"
#include "support/FakeApp.h"
#include "support/TestSkin.h"

namespace {

std::string Xml(std::u16string elements) {
  std::ranges::replace(elements, u'\'', u'"');
  const std::u16string text = u"\xFEFF<skin>" + elements + u"</skin>";
  return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)};
}

std::string Bmp(const BmpImage& image) {
  const std::vector<uint8_t> bytes = image.Bytes();
  return {bytes.begin(), bytes.end()};
}
std::string Plain(int width, int height, uint32_t rgb) {
  return Bmp({.width = width, .height = height, .bits = 1, .palette = {rgb, 0}});
}

std::string Language(std::u16string id) {
  return Xml(u"<langname id='" + id + u"' name='l" + id + u"'/><stringtable><table langid='" + id +
             u"'><string name='GO' value='go'/><string name='start' value='go'/></table></stringtable>");
}

std::string Layouts(std::u16string button) {
  return Xml(u"<layout name='marker'/><layout name='one_hor'><ImageLabel name='" + button +
             u"' width='50' height='50' invoke='@icon1_invoke'/></layout>");
}

constexpr char16_t kMenus[] =
    uR"(<menu name='marker'/>
<itemlist name='allmenu'><item name='a'/><item name='b'/><item name='c'/><item name='broken'/><item name='search_favorites'/></itemlist>
<itemlist name='dynamic'><item name='switch'/><item name='fav1'/></itemlist>
<menulist><setting name='page' menu='first'/><setting name='page'><subseting name='x'/></setting></menulist>
<menu name='a'><props layout='one' nextmenu='b'/><items><item name='zoomin'/><item name='fav1'/></items></menu>
<menu name='b'><props layout='one' prevmenu='a'/><items><item name='switch'/></items></menu>
<menu name='c'><props layout='one' autohide='3000'/><items><item name='switch'/></items></menu>
<menu name='broken'><props layout='none'/></menu>
<menu name='search_favorites'><props layout='one'/></menu>)";

struct App : FakeApp {
  bool ExecuteCommand(TrDialog*, std::u16string_view command, std::u16string* next) override {
    (calls += command) += u' ';
    if (next && command == u"ring") *next = u"ring";
    if (next && command == u"onwards") *next = u"page";
    return command != u"refused" && command != u"ring" && command != u"onwards";
  }
  void ShowScreen(TrDialog*, std::u16string_view name) override { calls += u"<" + std::u16string(name) + u"> "; }
  int GetLanguageId() const override { return language; }
  void SetLanguage(int id) override { language = id; }

  std::u16string calls;
  int language = 7;
};

class SkinScreens : public testing::Test {
protected:
  SkinScreens() {
    skin.OpenPack({{"general/menus.xml", Xml(kMenus)},
                   {"general/layouts.xml", Layouts(u"plain")},
                   {"general/layouts400x300.xml", Layouts(u"sized")},
                   {"general/first.xml", Language(u"5")},
                   {"general/second.xml", Language(u"1251")},
                   {"day/red.bmp", Plain(2, 2, 0xFF0000)},
                   {"day/blue.bmp", Plain(3, 2, 0x0000FF)},
                   {"day/top_mask.bmp", Bmp(GreyImage(3, 2, {255, 128, 128, 0, 0, 0}))},
                   {"day_1.5x/larger.bmp", Plain(4, 4, 0)}});
    EXPECT_TRUE(InitMenusAtStart());
    ReloadMenus();
  }
  ~SkinScreens() override { ReleaseSkin(); }

  // Shows the screen and gives it these actions, one each time that its loop is idle. Answers the menu after each.
  std::u16string Run(TrSkinDialog& screen, std::vector<std::u16string> actions) {
    struct : EventHandlers {
      void OnMapScreen(SystemMessage&) override {}
      void OnModal(ModalClient& dialog, SystemMessage& message) override { dialog.OnModalEvent(message); }
    } handlers;
    GetCoreContext().handlers = &handlers;
    std::u16string path;
    size_t next = 0;
    GetCoreContext().onIdle = [&] {
      if (next == actions.size()) return clock.Advance(100);
      screen.OnAction(actions[next++]);
      path += screen.IsVisible() ? screen.GetScreenName() : u".";
    };
    result = screen.DoModal();
    EXPECT_TRUE(TrSkinDialog::GetOpenScreens().empty());
    return path;
  }

  TestSkin skin;
  App app;
  platform::TestClock clock{0, 0};
  DialogResult result = kDialogNotShown;
};

TEST_F(SkinScreens, TheStartTakesWhatSuitsTheScreenAndALanguageThatThereIs) {
  EXPECT_EQ(app.language, 1251);
  EXPECT_EQ(FindOptionsMenu(u"page")->menu, u"OptionsDlg");
  EXPECT_TRUE(OpensMenus(u"SWITCH"));
  EXPECT_FALSE(OpensMenus(u"fav1"));
  TrPanel panel(u"a");
  ASSERT_TRUE(panel.Refresh());
  EXPECT_TRUE(panel.GetKeyboard()->Find(u"plain"));
  EXPECT_FALSE(GetImageContainer().GetImage(u"day_1.5x:larger"));

  GetCoreContext().screenWidth = 400, GetCoreContext().screenHeight = 300;
  FitSkinToScreen();
  ASSERT_TRUE(panel.Refresh());
  EXPECT_TRUE(panel.GetKeyboard()->Find(u"sized"));
  EXPECT_TRUE(GetImageContainer().GetImage(u"day_1.5x:larger"));
  EXPECT_FALSE(GetImageContainer().GetImage(u"day:red"));
  EXPECT_EQ(GetSkinResources().GetLanguage(), 1251u);
}

TEST_F(SkinScreens, ActionsAreTriedInTheirOrder) {
  GetQuickMenuActions()[u"quick2"] = u"c";
  const struct {
    std::vector<std::u16string> actions;
    std::u16string path;
    DialogResult result;
    std::u16string exitAction;
  } kCases[] = {
      {{u"b", u"quick2", u"menu_back", u"MENU_BACK", u"menu_back"}, u"bcba.", kDialogOk, u"menu_back"},
      {{u"PrevPage", u"NextPage", u"NextPage", u"PrevPage", u"closedlg"}, u"abba.", kDialogCancel, u""},
      {{u"", u"broken", u"zoomin_action", u"refused_action"}, u"aaa.", kDialogOk, u"refused_action"},
      {{u"_action"}, u".", kDialogOk, u"_action"},
      {{u"search_favorites"}, u".", kDialogOk, u"search_favorites"},
      {{u"handled", u"StdButtonClose"}, u"a.", kDialogCancel, u"StdButtonClose"},
      {{u"go"}, u".", kDialogOk, u""},
      {{u"@start"}, u".", kDialogGo, u"go"},
      {{u"c"}, u"c", kDialogCancel, u"c"},  // It hides by itself.
  };
  for (const auto& test : kCases) {
    TrSkinDialog screen(nullptr, u"a");
    screen.SetActionHandler(u"handled", [this] { app.calls += u"handler "; });
    EXPECT_EQ(Run(screen, test.actions), test.path);
    EXPECT_EQ(result, test.result);
    EXPECT_EQ(screen.GetAction(), test.exitAction);
  }
  EXPECT_EQ(app.calls, u"zoomin refused handler ");
}

TEST_F(SkinScreens, AScreenWithoutMenuLayoutOrListDoesNotOpen) {
  for (const char16_t* name : {u"unknown", u"broken"}) {
    TrSkinDialog screen(nullptr, name);
    EXPECT_EQ(Run(screen, {u"closedlg"}), u"");
    EXPECT_EQ(result, kDialogCancel);
  }
  SettingsList items;
  TrMenuDialog list(nullptr, u"a");
  list.SetItems(items);
  EXPECT_EQ(Run(list, {u"closedlg"}), u"");
  EXPECT_TRUE(list.WasLeft());
}

TEST_F(SkinScreens, PanelsKeepTheirOwnButtonsAndRunTheirActions) {
  TrPanel first(u"a"), second(u"b"), broken(u"broken");
  EXPECT_FALSE(broken.Refresh());
  for (TrPanel* panel : {&first, &second}) EXPECT_TRUE(panel->Refresh());
  for (TrPanel* panel : {&first, &second}) panel->DrawOn(*skin.surface);
  EXPECT_FALSE(first.PanelPointerDown({90, 90}));
  for (TrPanel* panel : {&first, &second}) {
    EXPECT_TRUE(panel->PanelPointerDown({10, 10}));
    EXPECT_TRUE(panel->PanelPointerQuery({20, 20}));
    EXPECT_TRUE(panel->PanelPointerUp({10, 10}));
  }
  EXPECT_EQ(app.calls, u"zoomin_MD zoomin switch_MD <switch> ");
  EXPECT_FALSE(second.IsLoaded());

  app.calls.clear();
  for (const char16_t* action : {u"go", u"quick3", u"quick03", u"onwards"}) first.OnAction(action);
  EXPECT_EQ(app.calls, u"quick03 onwards <page> ");
  EXPECT_TRUE(first.OnAction(u"ring"));
}

TEST_F(SkinScreens, APanelsPictureIsItsLayersOverEachOther) {
  const std::u16string layers[] = {u"missing", u"blue|top_mask_flip_hor"};
  ASSERT_TRUE(SetPanelImage(u"cell", u"red", layers, true));
  const ImageSlot picture = GetImageContainer().GetImage(u"cell");
  ASSERT_EQ(picture->GetWidth(), 3);
  EXPECT_EQ(picture->PixelAt(0, 0), ColorToPixel(0x0000FF));
  EXPECT_EQ(picture->PixelAt(0, 1), ColorToPixel(0xFF0000));
  EXPECT_NEAR(picture->ColorAt(1, 1) & 0xFF, 127, 10);
  EXPECT_EQ(picture->AlphaAt(2, 0), 0);
  EXPECT_EQ(picture->AlphaAt(2, 1), 128);  // A soft edge over nothing keeps its colour.
  EXPECT_EQ(picture->PixelAt(2, 1), ColorToPixel(0xFF0000));

  ASSERT_TRUE(SetPanelImage(u"cell", u"red"));
  EXPECT_EQ(GetImageContainer().GetImage(u"cell")->GetWidth(), 2);
  ASSERT_TRUE(SetPanelImage(u"cell", {}));
  EXPECT_FALSE(GetImageContainer().GetImage(u"cell"));
}

}  // namespace
