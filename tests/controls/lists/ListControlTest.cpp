#include "controls/lists/ListControl.h"

#include "../SmallSkin.h"
#include "controls/lists/CellFactory.h"
#include "controls/lists/CheckListSource.h"
#include "controls/lists/ScrollListElement.h"
#include "skin/cells/EditBoxCell.h"

namespace {

class TypeToFind : public SmallSkin {
protected:
  TypeToFind() {
    AddSkin(kTypingSkin);
    Show(u"find");
    for (const auto* name : {u"Alba", u"Bar", u"Banat", u"Old Bank", u"Abbey", u"Lara", u"Rab"}) {
      source->AddItem({.caption = u"town", .name = name});
    }
    source->BuildWordIndex();
    control->SetKeyboard(keyboard);
    control->SetSource(source);
    control->SetItemFactory(std::make_shared<CellFactory>(u"Hit"));
    control->Attach(GetScreenRect(), 0);
    Paint();
  }
  Texts Rows() const {
    Texts names;
    for (const CellPtr& row : control->GetList()->GetChildren()) {
      names.push_back(row->Find<TextCell>(u"largeText")->GetText());
    }
    return names;
  }
  std::u16string EnabledKeys() const {
    std::u16string keys;
    for (const std::u16string name : {u"k1", u"k2", u"k3", u"key_backspace"}) {
      if (keyboard->Find(name)->IsEnabled()) keys += name.back();
    }
    return keys;
  }

  std::shared_ptr<CheckListSource> source = std::make_shared<CheckListSource>();
  std::optional<ListControl> control{std::in_place};
};

TEST_F(TypeToFind, TypingNarrowsTheListAndATapChoosesAHit) {
  Tap(u"k2"), Tap(u"k1");
  EXPECT_EQ(Rows(), (Texts{u"Bar", u"Banat", u"Old Bank"}));
  EXPECT_EQ(control->GetSelectedRecord()->name, u"Bar");
  const CellPtr third = control->GetList()->GetChildren()[2];
  Tap(Middle(*third)), Tap(Middle(*third)), Tap(Middle(*third->FindByName(u"action")));
  EXPECT_EQ(control->GetSelectedRecordIndex(), 3);
  EXPECT_EQ(actions, (Texts{u"StdButtonReturn", u"StdButtonAction"}));

  Tap(u"k1");
  EXPECT_TRUE(Rows().empty());
  EXPECT_FALSE(keyboard->Find(u"next")->IsEnabled());
  control->DispatchCommand(u"Backspace");
  Paint();
  EXPECT_TRUE(keyboard->Find(u"next")->IsEnabled());
}

TEST_F(TypeToFind, OnlyKeysThatLeadOnAreEnabled) {
  control->UpdateKeyboardKeys(u"b", 0);
  EXPECT_EQ(EnabledKeys(), u"2e");
  Tap(u"k1");
  EXPECT_EQ(control->GetQueryText(), u"");
  control->SetQueryText(u"aL");
  control->UpdateKeyboardKeys(u"", 0);
  EXPECT_EQ(EnabledKeys(), u"3e");
  control->UpdateKeyboardKeys(u"*", -1);
  EXPECT_EQ(EnabledKeys(), u"3e");
  control->UpdateKeyboardKeys(u"*", 0);
  EXPECT_EQ(EnabledKeys(), u"123e");
}

TEST_F(TypeToFind, TheCounterTellsWhenThereAreMoreHits) {
  const std::tuple<int, int, bool, std::u16string> cases[] = {
      {12, 500, false, u"12"},    {0, 500, false, u""},     {12, 500, true, u">12"},    {-1, -1, false, u""},
      {500, 500, false, u">500"}, {999, -1, false, u"999"}, {1000, 500, false, u">999"}};
  for (const auto& [count, limit, more, text] : cases) {
    control->SetResultCount(count, limit, more);
    Paint();
    EXPECT_EQ(keyboard->Find<TextCell>(u"SeacrhResNum")->GetText(), text);
  }
}

TEST_F(TypeToFind, PagesWrapAndOtherCommandsGoToTheScreen) {
  for (const auto& [command, position] : {std::pair{u"ScrollUp", 6}, {u"ScrollDown", 0}, {u"ScrollRight", 3}}) {
    control->DispatchCommand(command);
    EXPECT_EQ(control->GetPagePos(), position);
  }
  control->DispatchCommand(u"Button1");
  EXPECT_EQ(actions, Texts{u"Button1"});
}

TEST_F(TypeToFind, TheListTakesTheRoomOfAHiddenKeyboard) {
  EXPECT_EQ(Rows().size(), 3u);
  control->HideKeyboard();
  Paint();
  EXPECT_EQ(Rows().size(), 4u);
}

TEST_F(TypeToFind, TheLayoutKeepsNothingOfAControlThatIsGone) {
  const auto line = keyboard->GetEditBox();
  control.reset();
  line->SetEditText(u"b");
  Paint();
  EXPECT_EQ(source->GetCount(), 7);
  EXPECT_EQ(source.use_count(), 1);
}

}  // namespace
