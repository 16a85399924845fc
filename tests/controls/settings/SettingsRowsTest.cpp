#include <random>

#include "../SmallSkin.h"
#include "controls/lists/ScrollListElement.h"
#include "controls/settings/SettingsItemControl.h"
#include "controls/settings/SettingsListSource.h"
#include "controls/settings/SettingsRowFactory.h"

namespace {

class SettingsRows : public SmallSkin {
protected:
  SettingsRows() {
    std::u16string skin =
        uR"(<layout name='page'><ScrollList name='list'/></layout>
      <layout name='Tall_hor' height='30'><ImageLabel name='largeText' type='text'/></layout>
      <layout name='parts'><HorizontalPanel><ImageLabel name='image' width='-1'/><ImageLabel name='group' width='-1'/>
        <ImageLabel name='largeText' width='-1' type='text'/><ImageLabel name='smallText' width='-1' type='text'/>
        <ImageLabel name='progress' width='-1' type='text'/><ImageLabel name='color' width='-1'/></HorizontalPanel></layout>)";
    for (const std::u16string kind : {u"Boolean", u"String", u"Action", u"Progress", u"CheckList", u"RadioGroup",
                                      u"AdvCheckList", u"CheckBox", u"RadioButton", u"ImageList", u"ImageItem"}) {
      skin += u"<layout name='" + kind + u"_hor' ref='parts' height='9'/>";
    }
    AddSkin(skin);
    GetSkinResources().SetString(u"red", u"Red");
  }
  void Open() {
    Show(u"page");
    list = keyboard->Find<ScrollListElement>(u"list");
    list->SetItemFactory(std::make_shared<SettingsRowFactory>());
    list->SetSource(std::make_shared<SettingsListSource>(items));
    Paint();
  }
  static void AddColors(SettingsList& choices) {
    choices.AddOption(u"red", true);
    choices.AddOption(u"green", false);
  }
  TextCell& Part(size_t row, std::u16string_view name) { return *list->GetChildren().at(row)->Find<TextCell>(name); }
  void TapPart(size_t row, std::u16string_view name) { Tap(Middle(Part(row, name))); }
  Texts Shown(std::u16string_view part = u"largeText") {
    Texts texts;
    for (size_t row = 0; row < list->GetChildren().size(); ++row) {
      texts.push_back(Part(row, part).IsVisible() ? Part(row, part).GetText() : u"");
    }
    return texts;
  }

  SettingsList items;
  std::shared_ptr<ScrollListElement> list;
};

TEST_F(SettingsRows, ValuesShowAsTextAndThePasswordAsStars) {
  items.AddString(kPasswordKey, u"@red", true);
  items.AddString(u"colour", u"@red", true);
  items.AddText(u"hidden", u"x", true);
  items.AddInt(u"count", -5, true);
  items.AddDouble(u"price", 3.256, true);
  items.AddAction(u"@red", u"go", false, u"Tall");
  items.AddAction(u"plain", u"go", false, u"Missing").color = 0xFF;
  items.AddProgress(u"map", 47, false);
  Open();
  EXPECT_EQ(Shown(), (Texts{u"****", u"Red", u"-5", u"3.26", u"Red", u"plain", u""}));
  EXPECT_EQ(list->GetChildren()[4]->GetHeight(), 30);
  EXPECT_EQ(Part(5, u"color").GetContent().attributes.GetString(u"bgcolor"), u"#0000ff");
  EXPECT_EQ(Part(6, u"progress").GetText(), u"47%");
  TapPart(2, u"image");
  EXPECT_EQ(actions, Texts{u"edit"});
  EXPECT_EQ(list->GetSelectedIndex(), 2);
}

TEST_F(SettingsRows, ASwitchTogglesAtItsMarkOrAtTheSecondTapAndStaysChanged) {
  items.AddBool(u"sound", false, true);
  Open();
  TapPart(0, u"largeText");
  EXPECT_FALSE(items.At(0).changed);
  TapPart(0, u"largeText");
  EXPECT_TRUE(items.At(0).IsChecked());
  TapPart(0, u"image");
  EXPECT_FALSE(items.At(0).IsChecked());
  EXPECT_TRUE(items.At(0).changed);
  EXPECT_EQ(actions, Texts(2, u"set_changed_sound"));
}

TEST_F(SettingsRows, AGroupOpensAsALevelOfItsOwn) {
  items.AddBool(u"before", false, true);
  AddColors(items.AddList(u"paint", true));
  items.AddBool(u"after", false, true);
  Open();
  TapPart(1, u"group");
  EXPECT_EQ(Shown(), (Texts{u"paint", u"Red", u"green"}));
  TapPart(1, u"image");
  EXPECT_FALSE(items.At(1).changed);
  TapPart(2, u"image");
  EXPECT_EQ(items.At(1).GetSelectedIndex(), 1);
  EXPECT_TRUE(items.At(1).changed);
  EXPECT_EQ(Shown(u"smallText")[0], u"green");
  list->SelectNext();
  EXPECT_EQ(list->GetSelectedIndex(), 3);

  EXPECT_TRUE(list->CloseSubLevel());
  EXPECT_FALSE(list->CloseSubLevel());
  Paint();
  EXPECT_EQ(Shown(), (Texts{u"before", u"paint", u"after"}));
  EXPECT_EQ(list->GetSelectedIndex(), 1);
  list->ScrollToIndex(1);
  Paint();
  TapPart(0, u"group");
  EXPECT_FALSE(list->IsPinned());
}

TEST_F(SettingsRows, TheMarkOfACheckListStandsForAllItsChoices) {
  AddColors(items.AddAdvCheckList(u"layers", 0, true));
  Open();
  const SettingsNode& group = items.At(0);
  EXPECT_EQ(group.Int(), 2);
  TapPart(0, u"image");
  EXPECT_EQ(Shown(u"smallText"), Texts{u"Red, green"});
  TapPart(0, u"image");
  EXPECT_EQ(Shown(u"smallText"), Texts{u""});
  TapPart(0, u"largeText");
  TapPart(2, u"image");
  EXPECT_EQ(group.GetCheckedMask(), 2u);
  EXPECT_EQ(group.Int(), 2);
}

TEST_F(SettingsRows, AnyInputLeavesTheRowsInOrderAndInView) {
  for (int i = 0; i < 8; ++i) {
    AddColors(items.AddList(u"radio", true));
    AddColors(items.AddAdvCheckList(u"checks", 0, true));
    SettingsList& nested = items
                               .Append({.kind = SettingsKind::kAdvCheckList2,
                                        .key = u"nested",
                                        .value = {},
                                        .layout = {},
                                        .info = {},
                                        .children = {}})
                               .children;
    for (int child = 0; child < 3 * i; ++child) AddColors(nested.AddGroup(u"inner", true));
  }
  Open();
  std::mt19937 random(1);
  const auto below = [&](int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); };
  const auto somewhere = [&] { return ScreenPoint{below(220) - 10, below(120) - 10}; };
  const std::function<void()> inputs[] = {
      [&] { Tap(somewhere()); },
      [&] {
        Down(somewhere()), clock.Advance(20), Move(somewhere()), clock.Advance(20), Move(somewhere()), Up(somewhere());
      },
      [&] { keyboard->OnTimer(); },
      [&] { below(2) ? list->SelectNext() : list->SelectPrevious(); },
      [&] { below(2) ? list->SelectIndex(below(60)) : list->ScrollToIndex(below(60)); },
      [&] { below(20) ? void(list->CloseSubLevel()) : list->SetSource(list->GetSource()); },
  };
  for (int step = 0; step < 2000; ++step) {
    inputs[below(std::size(inputs))]();
    Paint();
    const std::vector<CellPtr>& rows = list->GetChildren();
    ASSERT_FALSE(rows.empty()) << step;
    ASSERT_LE(rows.front()->GetFullRect().top, 0) << step;
    ASSERT_TRUE(rows.back()->GetFullRect().bottom >= 99 || list->IsPinned()) << step;
    ASSERT_EQ(list->IndexOfCell(rows.back().get()), list->GetFirstVisibleIndex() + list->VisibleCount() - 1) << step;
    ASSERT_EQ(list->GetSelected() != nullptr, list->GetSelectedIndex() >= 0) << step;
  }
}

}  // namespace
