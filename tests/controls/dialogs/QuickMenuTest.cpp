#include "controls/dialogs/QuickMenu.h"

#include <gtest/gtest.h>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/xml/XmlDoc.h"
#include "skin/TrResources.h"
#include "support/TempDevice.h"

namespace {

class QuickMenu : public testing::Test {
protected:
  QuickMenu() {
    MakeDirTree(GetProgramDir());
    const auto skin = std::make_shared<XmlDoc>();
    EXPECT_TRUE(
        skin->LoadText(uR"(<skin><langname id="1" name="one"/><langname id="2" name="two"/>
      <stringtable><table langid="1"><string name="2settings" value="Empty"/><string name="home" value="Домой"/></table>
      <table langid="2"><string name="home" value="Home"/></table></stringtable>
      <menu name="marker"/><itemlist name="QM"><item name="address" tip="@home"/></itemlist>
      <menu name="QuickMenu"><items><item name="quick1"/><item name="quick2"/><item name="quick3"/></items></menu></skin>)"));
    GetSkinResources().AddDocument(skin);
    GetSkinResources().SetLanguage(1);
    Forget();
  }
  ~QuickMenu() override {
    GetQuickMenuActions().clear();
    GetSkinResources().ClearStrings();
  }

  static void Forget() {
    EmptyQuickMenuSlots();
    GetQuickMenuActions().clear();
  }
  static void Fill(int slot, std::u16string_view text, std::u16string_view action) {
    SetQuickMenuSlot(slot, text, u"general:icon");
    GetQuickMenuActions()[QuickMenuKey(slot)] = action;
  }
  // "text|image|action"
  static std::u16string Slot(int slot) {
    const std::u16string key = QuickMenuKey(slot);
    const auto held = GetQuickMenuActions().find(key);
    return Localize(u"@" + key + u"_txt") + u"|" + Localize(u"@" + key + u"_img") + u"|" +
           (held == GetQuickMenuActions().end() ? u"" : held->second);
  }

  TempDevice device;
};

TEST_F(QuickMenu, ComesBackFromItsFileWhateverTheTextsHold) {
  Fill(1, u"@home", u"address");
  Fill(3, u"a\" \"b\nc" + std::u16string(300, u'я'), u"routelist");
  ASSERT_TRUE(SaveQuickMenu());
  Forget();
  LoadQuickMenu();
  EXPECT_EQ(Slot(1), u"Домой|general:icon|address");
  EXPECT_EQ(Slot(2), u"Empty|add|");
  EXPECT_TRUE(Slot(3).starts_with(u"a' \"b cяя") && Slot(3).ends_with(u"я|general:icon|routelist"));
  EXPECT_EQ(Slot(4), u"Empty|add|");
  EXPECT_EQ(FindQuickMenuSlotOfAction(u"ROUTELIST"), 3);
}

TEST_F(QuickMenu, ShowsTheTextsOfItsFileInEveryLanguage) {
  LoadQuickMenuList();
  ReadQuickMenu("1|QM|65001\n\"Home\" \"i\" \"address\"\n");
  EXPECT_EQ(Slot(1), u"Home|i|address");
}

TEST_F(QuickMenu, ReadsOldAndDamagedFiles) {
  const std::pair<std::string, std::u16string> kCases[] = {
      {"\"\xC4\xEE\xEC\" \"i\" \"go\"\r\n", u"Дом|i|go"},  // No header: code page 1251.
      {"1|QM|65001\n\"Дом\" \"i\" \"go\" more", u"Дом|i|go"},
      {"1|QM|\n\"a\" \"i\" \"go\"", u"Empty|add|"},  // This is no header, but the first slot's line.
      {"\"a\" \"i\"\n", u"Empty|add|"},
      {"\"a\" \"i\" \"go\n", u"Empty|add|"},
      {"\"a\" \" \"go\"\n", u"Empty|add|"},
      {"\"a\" \"i\" \"QUICK1\"\n", u"Empty|add|"}};
  for (const auto& [file, slot] : kCases) {
    Forget();
    SetQuickMenuSlot(1, u"old", u"old");
    ReadQuickMenu(file);
    EXPECT_EQ(Slot(1), slot) << file;
  }
}

TEST(QuickMenuKeys, AreSpeltInOneWayOnly) {
  EXPECT_EQ(QuickMenuSlotOfKey(u"quick12"), 12);
  for (const char16_t* other : {u"quick01", u"quick1a", u"Quick1", u"quick", u"quick0", u"quick-1", u"menu_back"}) {
    EXPECT_EQ(QuickMenuSlotOfKey(other), 0);
  }
}

}  // namespace
