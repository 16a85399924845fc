#include "skin/cells/KeyboardCells.h"

#include <gtest/gtest.h>

#include "platform/Clock.h"
#include "skin/cells/EditBoxCell.h"
#include "support/TestSkin.h"

namespace {

struct Keys : testing::Test, TestSkin {
  Keys() : TestSkin(nullptr, 300, 200) {
    Add(u"<layout name='keys'><Keyboard name='keyboard'><VerticalPanel><EditBox name='editbox' "
        u"height='100'/></VerticalPanel>"
        u"<VerticalPanel><HorizontalPanel height='100'/><HorizontalPanel height='100'>"
        u"<ImageLabel name='abc' width='-1' invoke='k'/><ImageLabel name='x' width='-1' invoke='k'/>"
        u"<ImageLabel name='at' width='-1' invoke='k'/><ImageLabel name='key_shift' width='-1' invoke='k' toggle='1'/>"
        u"<ImageLabel name='key_backspace' width='-1' invoke='k'/></HorizontalPanel></VerticalPanel>"
        u"<VerticalPanel name='key_pressed_view_pos' width='80' height='40'><ImageLabel name='key_pressed_view'/>"
        u"</VerticalPanel></Keyboard></layout>");
    Show(u"keys");
    KeyMap keys;
    keys.SetKeyChars(u"abc", u"aBc", true);
    keys.SetKeyChars(u"x", u"ж", true);
    keys.SetKeyChars(u"at", u"@", false);
    Board().SetKeys(keys);
    Board().SetVisible(true);
    Paint();
  }
  KeyboardLayoutCell& Board() { return static_cast<KeyboardLayoutCell&>(Cell(u"keyboard")); }
  std::u16string Type(std::initializer_list<std::u16string_view> keys, uint32_t pauseMs = 100) {
    for (const std::u16string_view key : keys) {
      clock.Advance(pauseMs);
      Tap(key);
    }
    return static_cast<EditBoxCell&>(Cell(u"editbox")).GetEditText();
  }

  platform::TestClock clock{0xFFFFFF00, 0};
};

TEST_F(Keys, QuickTapsStepThroughTheCharactersOfAKey) {
  EXPECT_EQ(Type({u"abc", u"abc", u"abc"}), u"c");
  EXPECT_EQ(Type({u"abc"}, 750), u"cc");
  EXPECT_EQ(Type({u"abc"}), u"cb");
  EXPECT_EQ(Type({u"x", u"x", u"abc"}), u"cbжжb") << "A key never replaces what another has typed.";
  EXPECT_EQ(Type({u"key_backspace", u"at"}), u"cbжж@");
  EXPECT_EQ(Cell(u"at").GetText(), u"@");
  EXPECT_EQ(Board().GetKeyMap().FindKeyName(u'b'), u"abc");
  EXPECT_EQ(Board().GetKeyMap().FindKeyName(u'@'), u"");
  EXPECT_EQ(heard, u"");
}

TEST_F(Keys, ShiftHoldsForOneCharacter) {
  Type({u"key_shift"});
  EXPECT_EQ(Cell(u"abc").GetText(), u"ABC");
  EXPECT_EQ(Type({u"x", u"x", u"key_shift", u"key_shift", u"x"}), u"Жжж");
  EXPECT_FALSE(Cell(u"key_shift").IsSelected());
}

TEST_F(Keys, TheViewFollowsASlidingFingerWhichTypesWhereItLifts) {
  Press({10, 150});
  EXPECT_EQ(Cell(u"key_pressed_view").GetFullRect(), (MapRect{0, 60, 80, 100}));
  Board().TrackPointer({90, 150});
  Board().RequestLayout();
  Paint();
  EXPECT_EQ(Cell(u"key_pressed_view").GetFullRect(), (MapRect{50, 60, 130, 100}));
  EXPECT_EQ(Cell(u"key_pressed_view").GetText(), u"ж");
  EXPECT_EQ(overlay, (MapRect{0, 60, 130, 201}));
  EXPECT_TRUE(Board().HidePressedView());
  Release({90, 150});
  EXPECT_EQ(Type({}), u"ж");
  EXPECT_EQ(overlay, MapRect{});
}

TEST(ArrowKeys, StayInTheRowAndWrapLast) {
  const auto key = [](int x, int y) { return MapRect{x, y, x + 10, y + 10}; };
  EXPECT_TRUE(ArrowNeighbourLess(key(100, 0), 39, key(150, 0), key(120, 10)));
  EXPECT_TRUE(ArrowNeighbourLess(key(100, 0), 39, key(300, 0), key(90, 0)));
  EXPECT_TRUE(ArrowNeighbourLess(key(100, 0), 37, key(90, 0), key(0, 0)));
  EXPECT_TRUE(ArrowNeighbourLess(key(100, 20), 40, key(0, 30), key(100, 40)));
  EXPECT_TRUE(ArrowNeighbourLess(key(100, 20), 38, key(0, 0), key(100, 30)));
}

}  // namespace
