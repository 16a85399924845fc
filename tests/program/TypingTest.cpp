// Typing on the skin's keyboards, and long lists under the finger.
#include <gtest/gtest.h>

#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "controls/dialogs/TrMenuDialog.h"
#include "controls/keyboard/KeyboardDefinitions.h"
#include "controls/keyboard/TrInputDialog.h"
#include "controls/lists/ScrollListElement.h"
#include "core/TrApp.h"
#include "support/StoryScreens.h"

namespace {

struct Typed {
  DialogResult result = kDialogNotShown;
  bool accepted = false;
  std::u16string text;
  bool operator==(const Typed&) const = default;
};

void Ask(Story& story, Typed& typed, std::u16string initial = {}, bool digits = false) {
  story.Do([&typed, initial, digits] {
    TrInputDialog dialog(u"EditKbd_Dlg", nullptr, u"Question", initial, digits);
    const DialogResult result = dialog.DoModal();
    typed = {result, dialog.accepted, dialog.text};
  });
}

void TapKeys(Story& story, std::initializer_list<std::u16string_view> keys) {
  for (const std::u16string_view key : keys) TapOn(story, key);
}

// Everything that may happen under an open screen, but for the program's end.
void Disturb(Story& story, const std::function<void()>& check) {
  for (const platform::Size size : {platform::Size{480, 800}, {320, 240}}) {
    story.Resize(size);
    check();
  }
  story.Do([] { GetApp().SetNightPalette(true); });
  story.Post(SystemMessageId::kRedraw);
  check();
  story.Do([] { GetApp().SetLanguage('r' << 8 | 'u'); });
  story.Post(SystemMessageId::kRedraw);
  check();
}

TEST(Typing, LatinAccentsDigitsAndCyrillicOnTheScreenAndOnARealKeyboard) {
  Typed typed;
  Story story;
  Ask(story, typed, u"x");
  EXPECT_TRUE(ScreenShows(u"Question"));
  TapKeys(story, {u"key_backspace", u"key_shift", u"O", u"k", u"Accents", u"key_shift", u"Š", u"ß", u"’", u"Digits",
                  u"4", u"k_@", u"Qwerty"});
  TapKeys(story, {u"key_space", u"kbd_ChangeLang", u"ж"});
  Type(story, u"é!\b");
  story.Press(kKeyEnter);
  EXPECT_EQ(typed, (Typed{kDialogOk, true, u"OkŠß’4@ жé"}));

  Ask(story, typed, u"12", true);
  TapKeys(story, {u".", u"5", u"StdButtonBack"});
  EXPECT_EQ(typed, (Typed{kDialogCancel, false, u"12"}));
  EXPECT_EQ(GetKeyboardType(), u"Qwerty");
  Ask(story, typed, u"same");
  TapOn(story, u"Button_Done");
  EXPECT_EQ(typed, (Typed{kDialogOk, false, u"same"}));
}

// Some devices have neither a touch screen nor letter keys.
TEST(Typing, ArrowsAndEnterReachEveryKey) {
  const auto press = [](Story& story, std::initializer_list<int> keys) {
    for (const int key : keys) story.Press(key);
  };
  Typed typed;
  Story story;
  Ask(story, typed);
  press(story, {kKeyDown, kKeyDown, kKeyRight, kKeyEnter, kKeyRight, kKeyEnter, kKeyEnter});
  EXPECT_EQ(TypedText(), u"qww");
  press(story, {kKeyUp, kKeyRight, kKeyEnter});
  EXPECT_EQ(typed, (Typed{kDialogOk, true, u"qww"}));

  Ask(story, typed);
  press(story, {kKeyDown, kKeyDown});
  Type(story, u"real");
  story.Press(kKeyEnter);
  EXPECT_EQ(typed, (Typed{kDialogOk, true, u"real"}));
}

// The finger is lifted from the message, and the screen below doesn't hear of it.
TEST(Typing, AMessageEndsTheBackspaceThatIsHeld) {
  Typed typed;
  Story story;
  Ask(story, typed, u"text");
  const MapRect key = FindCell(u"key_backspace")->GetMarginRect();
  const ScreenPoint finger = {(key.left + key.right) / 2, (key.top + key.bottom) / 2};
  story.PutFinger(finger);
  story.Do([] { GetApp().ShowMessage(u"@say_server_connection_off"); });
  story.LiftFinger(finger);
  story.Press(kKeyEnter);
  story.Wait(3000);
  EXPECT_EQ(TypedText(), u"text");
}

TEST(Typing, EveryKeyOfEveryKeyboardIsOnTheScreenBothWaysUp) {
  Typed typed;
  Story story;
  Ask(story, typed);
  for (const platform::Size size : {platform::Size{320, 240}, {480, 800}}) {
    story.Resize(size);
    for (const auto* language : {u"ru", u"en"}) {
      story.Do([&] { SetKeyboardLanguage(language); });
      const std::u16string firstType = GetKeyboardType();
      do {
        story.Post(SystemMessageId::kRedraw);
        for (const auto& [name, key] : GetCurrentKeyboardDefinition()->items.keys) {
          SCOPED_TRACE(WcsToMb(language + (u' ' + GetKeyboardType() + u' ' + name)));
          ASSERT_TRUE(FindCell(name));
          EXPECT_EQ(FindCell(name)->GetText(), key.lower);
        }
        story.Do([] { SetKeyboardTypeForAll(GetNextKeyboardDefinition(GetKeyboardType())->type); });
      } while (GetKeyboardType() != firstType);
    }
  }
}

TEST(Typing, ATextSurvivesWhateverHappensToTheScreen) {
  Typed typed;
  Story story;
  Ask(story, typed, u"a");
  std::u16string expected = u"a";
  story.PutFinger({400, 300});
  Disturb(story, [&] {
    Type(story, u"b");
    EXPECT_EQ(TypedText(), expected += u'b');
  });
  story.Resize({800, 480});
  TapOn(story, u"Button_Done");
  EXPECT_EQ(typed, (Typed{kDialogOk, true, expected}));

  Ask(story, typed, u"old");
  Type(story, u"new");
  story.Stop();
  EXPECT_EQ(typed, (Typed{kDialogCancel, false, u"old"}));
}

TEST(Typing, ThePasswordIsNeverShown) {
  SettingsList items;
  Story story;
  items.AddString(kPasswordKey, u"sesame", true);
  items.AddString(u"subset_login", u"", true);
  story.Do([&] {
    TrMenuDialog page(nullptr, u"OptionsDlg");
    page.SetItems(items);
    page.DoModal();
  });
  const auto isHidden = [] { EXPECT_TRUE(ScreenShows(u"******") && !ScreenShows(u"sesame")); };
  isHidden();
  Choose(story, u"@subset_password");
  ASSERT_EQ(ScreenName(), u"EditKbd_Dlg");
  Type(story, u"42");
  Disturb(story, isHidden);
  TapOn(story, u"Button_Done");
  isHidden();
  EXPECT_EQ(items.At(0).Text(), u"sesame42");

  Choose(story, u"@subset_login");
  Type(story, u"me");
  EXPECT_EQ(TypedText(), u"me");
  EXPECT_TRUE(ScreenShows(u"me") && !ScreenShows(u"**"));
}

// Posts an event while the list glides, as the host would.
class Interruption : public FrameSink {
public:
  Interruption(SystemMessageId id, int32_t p1, int32_t p2) : id_(id), p1_(p1), p2_(p2) {}
  bool Present(jGraphics& picture, const MapRect& clip) override {
    if (++frames_ == kAtFrame) {
      GetCoreContext().frameSink = host_;
      AddSystemMessage(id_, p1_, p2_);
    }
    return host_->Present(picture, clip);
  }

private:
  static constexpr int kAtFrame = 20;  // The finger's own moves make fewer frames.
  FrameSink* const host_ = std::exchange(GetCoreContext().frameSink, this);
  const SystemMessageId id_;
  const int32_t p1_, p2_;
  int frames_ = 0;
};

TEST(Lists, FiveHundredRowsDragFlingAndStopAtAPress) {
  SettingsList items;
  Story story;
  for (int i = 0; i < 500; ++i) items.AddBool(FormatWide(u"Row %d", i), false, false);
  story.Do([&] {
    TrMenuDialog page(nullptr, u"OptionsDlg");
    page.SetItems(items);
    page.DoModal();
  });
  const auto topRow = [] {
    return TopScreen()->GetKeyboard()->Find<ScrollListElement>(u"list")->GetFirstVisibleIndex();
  };
  const auto fling = [&] {
    const int before = topRow();
    story.Fling({200, 220}, {200, 100});
    story.Wait(100);
    return story.IsRunning() ? topRow() - before : 0;
  };
  story.Drag({400, 400}, {400, 200});
  EXPECT_GE(topRow(), 2);
  EXPECT_LE(topRow(), 4);
  const int wholeWay = fling();
  EXPECT_GT(wholeWay, 10);
  {
    Interruption press(SystemMessageId::kMouseDown, 200, 200);
    EXPECT_LT(fling(), wholeWay / 2);
    story.Wait(400);  // A second press would otherwise count as a bounce.
    story.LiftFinger({200, 200});
  }
  EXPECT_TRUE(std::ranges::none_of(items, &SettingsNode::changed));
  Disturb(story, [&] { EXPECT_GT(topRow(), wholeWay); });

  story.Resize({800, 480});
  Interruption shutdown(SystemMessageId::kShutdown, 0, 0);
  fling();
  EXPECT_FALSE(story.IsRunning());
}

}  // namespace
