#include "core/InputGuard.h"

#include <gtest/gtest.h>

#include "core/CoreContext.h"
#include "platform/Clock.h"

using enum SystemMessageId;

namespace {

constexpr ScreenPoint kHere{100, 100}, kFarther{100, 130};

struct InputGuardTest : testing::Test {
  InputGuard guard;
  uint32_t now = 0xFFFFFF00;  // The count of milliseconds wraps during the test.

  bool Reaches(SystemMessageId id, ScreenPoint point) {
    return !guard.IsStray({.id = id, .tick = now, .p = {point.x, point.y}});
  }
  // A tap so long after the beginning of the one before. Its two halves have one fate.
  bool Tap(uint32_t afterMs, ScreenPoint point = kHere) {
    constexpr uint32_t kDownMs = 60;
    now += afterMs;
    const bool pressed = Reaches(kMouseDown, point);
    now += kDownMs;
    EXPECT_EQ(Reaches(kMouseMove, point), pressed);
    EXPECT_EQ(Reaches(kMouseUp, point), pressed);
    now -= kDownMs;
    return pressed;
  }
};

}  // namespace

TEST_F(InputGuardTest, TheSecondHalfOfADoubleTapDoesNotHitTheScreenThatTheFirstOpened) {
  EXPECT_TRUE(Tap(0));
  guard.OnNewScreen();
  EXPECT_FALSE(Tap(150));
  EXPECT_FALSE(Tap(149));
  EXPECT_TRUE(Tap(1)) << "stray taps don't prolong the time";

  guard.OnNewScreen();
  EXPECT_TRUE(Tap(150, kFarther)) << "another button is meant";
}

TEST_F(InputGuardTest, APressThatWasOnItsWayDoesNotHitWhatComesUpByItself) {
  Reaches(kMouseUp, kHere);
  guard.OnOpened();
  EXPECT_TRUE(Tap(150, kFarther)) << "the user has opened it";

  now += 1000;
  Reaches(kJavaTimer, {});
  platform::TestClock clock(now, 0);
  guard.OnOpened();
  now -= 50;
  EXPECT_FALSE(Tap(0)) << "from before, while the program was busy";
  EXPECT_FALSE(Tap(300, kFarther));
  EXPECT_TRUE(Tap(300));

  guard.OnClosed();
  EXPECT_TRUE(Tap(300, kFarther)) << "the user has closed it";
  Reaches(kJavaTimer, {});
  clock.Advance(1000);
  guard.OnClosed();
  EXPECT_FALSE(Tap(300));

  const MapRect part = {0, 0, 200, 120};
  clock.Advance(1000);
  now = platform::TickCount();
  guard.OnSurprise(part);
  EXPECT_FALSE(Tap(100));
  EXPECT_TRUE(Tap(100, kFarther));
  clock.Advance(1000);
  now = platform::TickCount();
  Reaches(kJavaTimer, {});
  guard.OnClosed();
  guard.OnSurprise(part);
  EXPECT_FALSE(Tap(100, kFarther)) << "it was on its way to what has closed";
}

TEST_F(InputGuardTest, OnOneScreenOnlyABounceIsStray) {
  for (int i = 0; i < 5; ++i) EXPECT_TRUE(Tap(100));
  EXPECT_FALSE(Tap(89));
  EXPECT_TRUE(Tap(60));
}

TEST_F(InputGuardTest, TheKeyThatOpensAScreenTypesNothingThere) {
  const auto key = [this](SystemMessageId id) { return Reaches(id, {'K', 0}); };
  EXPECT_TRUE(key(kKeyDown));
  EXPECT_TRUE(key(kKeyPress));
  guard.OnNewScreen();
  EXPECT_FALSE(key(kKeyPress)) << "it is still held";
  EXPECT_TRUE(key(kKeyRepeat));
  EXPECT_FALSE(key(kKeyPress));
  EXPECT_TRUE(key(kKeyUp));
  EXPECT_TRUE(key(kKeyPress)) << "from an input method, without a key";

  EXPECT_TRUE(key(kKeyDown));
  guard.OnOpened();
  EXPECT_FALSE(key(kKeyRepeat)) << "it would answer the question that it has asked for";
  EXPECT_TRUE(key(kKeyDown));
  EXPECT_TRUE(key(kKeyRepeat));
}

TEST_F(InputGuardTest, AKeyThatWasOnItsWayDoesNotAnswerWhatComesUpByItself) {
  platform::TestClock clock(now, 0);
  const auto key = [this](SystemMessageId id) { return Reaches(id, {'K', 0}); };
  Reaches(kJavaTimer, {});
  guard.OnOpened();
  now += 300;
  EXPECT_FALSE(key(kKeyDown));
  now += 300;
  EXPECT_FALSE(key(kKeyRepeat));
  EXPECT_TRUE(key(kKeyUp));
  EXPECT_TRUE(key(kKeyDown));

  clock.Advance(600);
  guard.OnSurprise({0, 0, 200, 200});
  EXPECT_TRUE(key(kKeyDown)) << "only a part of the screen has changed";
}
