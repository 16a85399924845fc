#include "../SmallSkin.h"
#include "controls/keyboard/KeyboardDefinitions.h"
#include "skin/cells/EditBoxCell.h"

namespace {

class Buttons : public SmallSkin {
protected:
  Buttons() {
    AddSkin(
        uR"(<layout name='grid'><VerticalPanel>
      <HorizontalPanel height='-1'><ImageLabel name='a' width='-1' invoke='one'/>
        <ImageLabel name='b' width='-1' invoke='two'/><ImageLabel name='c' width='-1' invoke='ONE'/></HorizontalPanel>
      <HorizontalPanel height='-1'><ImageLabel name='d' width='-1' invoke='four'/>
        <ImageLabel name='e' width='-1' invoke='@five'/><ImageLabel name='f' width='-1'/></HorizontalPanel>
      </VerticalPanel></layout>)");
    Show(u"grid");
  }
  std::u16string Focused() const {
    const CellPtr cell = keyboard->FindFocusedCell();
    return cell ? cell->GetName() : u"";
  }
};

TEST_F(Buttons, OnlyAPressAndAReleaseOnOneEnabledButtonClickIt) {
  Down(Middle(u"b"));
  EXPECT_EQ(Focused(), u"b");
  Up(Middle(u"b"));
  EXPECT_FALSE(keyboard->HasFocus());
  Down(Middle(u"b")), Move(Middle(u"d")), Up(Middle(u"d"));
  Up(Middle(u"d"));
  Tap(u"f");
  keyboard->SetItemEnabled(u"One", false);
  Tap(u"a"), Tap(u"c");
  GetSkinResources().SetString(u"five", u"five_hidden");
  Tap(u"e");
  EXPECT_EQ(actions, (Texts{u"two", u"five"}));
}

TEST_F(Buttons, ArrowsWrapAndEnterClicks) {
  keyboard->FocusFirst();
  const struct {
    int key;
    std::u16string to;
  } moves[] = {{kKeyLeft, u"c"}, {kKeyDown, u"e"}, {kKeyRight, u"d"}, {kKeyDown, u"a"}, {kKeyUp, u"d"}};
  for (const auto& move : moves) {
    keyboard->MoveFocus(move.key, true);
    EXPECT_EQ(Focused(), move.to);
  }
  keyboard->ClickFocused(CellEvent::kPress), keyboard->ClickFocused(CellEvent::kClick);
  EXPECT_EQ(actions, Texts{u"four"});

  keyboard->FocusFirst();
  EXPECT_FALSE(keyboard->MoveFocus(kKeyDown, false));
  EXPECT_TRUE(keyboard->MoveFocus(kKeyDown, false));
  EXPECT_EQ(Focused(), u"");
}

TEST_F(Buttons, AClickMayReloadTheSkin) {
  Keyboard& control = *keyboard;
  const std::weak_ptr<Keyboard> watch = keyboard;
  const ScreenPoint point = Middle(u"a");
  onClick = [&] {
    keyboard.reset();
    KeyboardRegistry::Init();
    EXPECT_FALSE(watch.expired());
  };
  control.OnMouseDown(point);
  EXPECT_EQ(control.OnMouseUp(point), ControlAnswer::kUsed);
  EXPECT_TRUE(watch.expired());
  EXPECT_FALSE(KeyboardRegistry::Get(u"missing"));
}

TEST_F(Buttons, TellsARotationFromAnotherSize) {
  SetLayoutScreenRect(GetScreenRect());
  EXPECT_EQ(GetScreenChange(), ScreenChange::kNone);
  SetScreen(100, 200);
  EXPECT_EQ(GetScreenChange(), ScreenChange::kRotated);
  SetScreen(100, 202);
  EXPECT_EQ(GetScreenChange(), ScreenChange::kResized);
}

class Typing : public SmallSkin {
protected:
  Typing() {
    AddSkin(kTypingSkin);
    Open(u"find");
  }
  void Open(std::u16string_view layout) {
    Show(layout);
    keyboard->ShowKeyboard();
    keyboard->BindEditBox(nullptr);
    Paint();
  }
  std::u16string Text() const { return keyboard->GetEditBox()->GetEditText(); }
};

TEST_F(Typing, DefinitionsAreFoundWithinTheCurrentLanguage) {
  EXPECT_EQ(GetKeyboardLanguage(), u"en");
  EXPECT_EQ(GetNextKeyboardDefinition(u"Qwerty")->type, u"Extra");
  EXPECT_EQ(GetNextKeyboardDefinition(u"Digits")->type, u"Qwerty");  // The device has no input panel.
  EXPECT_EQ(GetNextKeyboardDefinition(u"Unknown"), nullptr);
  EXPECT_EQ(GetNextKeyboardType(), u"Digits");
  EXPECT_EQ(FindKeyboardDefinitionWithFlags(2, u"Digits")->type, u"Digits");
  EXPECT_EQ(FindKeyboardDefinitionWithFlags(1, u"Digits"), nullptr);
  EXPECT_EQ(GetOfferedKeyboardTypes(), Texts{u"Qwerty"});
}

TEST_F(Typing, KeysTypeInEveryTypeAndLanguage) {
  int told = 0;
  const KeyboardListener outer([] { ADD_FAILURE() << "Only the innermost listener is told"; });
  const KeyboardListener inner([&] { ++told; });
  Tap(u"k1"), Tap(u"key_showkeyboard"), Tap(u"k1");
  SetKeyboardLanguage(u"sr");  // It has no digits.
  Paint();
  Tap(u"k1");
  for (const char16_t key : std::u16string(u"\x1B\tz\r")) keyboard->TypeKey(key, false);
  EXPECT_EQ(Text(), u"a1жz");
  EXPECT_EQ(told, 1);
  EXPECT_TRUE(actions.empty());
}

TEST_F(Typing, AHeldBackspaceRepeatsUntilTheFingerLifts) {
  keyboard->GetEditBox()->SetEditText(u"abcdef");
  Down(Middle(u"key_backspace"));
  for (const auto& [waitMs, left] : {std::pair{700u, u"abcdef"}, {1, u"abcde"}, {100, u"abcde"}, {1, u"abcd"}}) {
    clock.Advance(waitMs);
    keyboard->OnTimer();
    EXPECT_EQ(Text(), left);
  }
  Up(Middle(u"editbox"));
  clock.Advance(1000);
  EXPECT_FALSE(keyboard->OnTimer());
  EXPECT_EQ(Text(), u"abcd");
}

TEST_F(Typing, ATextFollowsToTheNextScreenButAPasswordDoesNot) {
  Tap(u"k2");
  Open(u"other");
  Tap(u"k1");
  EXPECT_EQ(Text(), u"ba");
  keyboard->GetEditBox()->SetMasked(true);
  Open(u"find");
  EXPECT_EQ(Text(), u"");
}

}  // namespace
