#include "core/EventQueue.h"

#include <gtest/gtest.h>

#include <map>
#include <thread>

#include "platform/Clock.h"

using enum SystemMessageId;

namespace {

struct QueueTest : testing::Test {
  platform::TestClock clock{100, 0};
  EventQueue queue;

  void Post(SystemMessageId id, int32_t p1 = 0) { queue.Post({.id = id, .p = {p1}}); }
  void PostLater(SystemMessageId id, int32_t p1 = 0) {
    clock.Advance(10);
    Post(id, p1);
  }
  // What the core would handle, as names with the first parameter.
  std::string TakeAll() {
    std::string all;
    for (SystemMessage message; queue.Take(message);) {
      all += (all.empty() ? "" : " ") + SystemMessageName(message.id);
      if (message.P(1)) all += "=" + std::to_string(message.P(1));
    }
    return all;
  }
};

}  // namespace

TEST_F(QueueTest, LowerClassesGoFirstAndInAClassTheOldest) {
  PostLater(kShutdown);
  PostLater(kOnGps);
  PostLater(kJavaTimer);
  PostLater(kKeyDown, 1);
  PostLater(kScreenSize, 800);
  PostLater(kKeyDown, 2);
  PostLater(kSaveSettings);
  EXPECT_EQ(TakeAll(), "SAVESETTINGS KEY_DOWN=1 SCREEN_SIZE=800 KEY_DOWN=2 JAVA_TIMER ONGPS SHUTDOWN");
}

TEST_F(QueueTest, APressStopsAnimationsUntilItIsTaken) {
  const std::atomic<bool>& stop = queue.BeginAnimation();
  Post(kMouseMove);
  Post(kKeyUp);
  EXPECT_FALSE(stop);
  Post(kMouseUp);
  Post(kKeyDown);
  EXPECT_TRUE(stop);
  SystemMessage message;
  ASSERT_TRUE(queue.Take(message));
  EXPECT_TRUE(queue.BeginAnimation());
  while (queue.Take(message)) continue;
  EXPECT_FALSE(queue.BeginAnimation());

  Post(kMouseDown);
  Post(kMouseUp);
  queue.Take(message);
  queue.DropStale();
  EXPECT_FALSE(queue.BeginAnimation());
}

// The map glides on when the finger lets go of it, however late the posting thread gets to run again.
TEST_F(QueueTest, AnEventNeverStopsTheAnimationThatItStarts) {
  constexpr int kRounds = 20'000;
  std::atomic<int> round = 0;
  std::thread poster([&] {
    for (int i = 0; i < kRounds; ++i) {
      Post(kMouseUp);
      while (round <= i) std::this_thread::yield();
    }
  });
  int stopped = 0;
  for (; round < kRounds; ++round) {
    for (SystemMessage message; !queue.Take(message);) std::this_thread::yield();
    const std::atomic<bool>& stop = queue.BeginAnimation();
    for (int i = 0; i < 20; ++i) stopped += stop;
  }
  poster.join();
  EXPECT_EQ(stopped, 0);
}

TEST_F(QueueTest, EventsOfOneTickKeepTheirOrder) {
  for (int i = 1; i <= 200; ++i) Post(i % 3 ? kKeyDown : kMouseDown, i);
  SystemMessage message;
  for (int i = 1; i <= 200; ++i) {
    ASSERT_TRUE(queue.Take(message));
    EXPECT_EQ(message.P(1), i);
  }
  EXPECT_FALSE(queue.Take(message));
}

TEST_F(QueueTest, OrderSurvivesTheClocksWrap) {
  clock.Advance(0x7FFFFFFF - platform::TickCount() - 5);
  for (int i = 1; i <= 4; ++i) PostLater(kKeyDown, i);
  clock.Advance(0xFFFFFFFF - platform::TickCount() - 5);
  for (int i = 5; i <= 8; ++i) PostLater(kKeyDown, i);
  EXPECT_EQ(TakeAll(), "KEY_DOWN=1 KEY_DOWN=2 KEY_DOWN=3 KEY_DOWN=4 KEY_DOWN=5 KEY_DOWN=6 KEY_DOWN=7 KEY_DOWN=8");
}

TEST_F(QueueTest, MovesMergeIntoTheNewest) {
  Post(kMouseMove, 1);
  Post(kMouseUp, 2);
  Post(kMouseMove, 3);
  EXPECT_EQ(TakeAll(), "MOUSE_MOVE=3 MOUSE_UP=2") << "keeps its place among events of one tick";

  PostLater(kMouseMove, 1);
  PostLater(kMouseUp, 2);
  PostLater(kMouseDown, 3);
  PostLater(kMouseMove, 4);
  EXPECT_EQ(TakeAll(), "MOUSE_UP=2 MOUSE_DOWN=3 MOUSE_MOVE=4") << "a move never comes before the press it belongs to";
}

TEST_F(QueueTest, AResizeDropsWhatWasMeantForTheOldScreen) {
  PostLater(kScreenSize, 800);
  PostLater(kMouseUp);
  PostLater(kMouseMove);
  PostLater(kJavaTimer);
  PostLater(kRedraw);
  PostLater(kSetTimerInt, 50);
  queue.Post({.id = kObtainData, .data = std::make_unique<EventData>(8)});
  Post(kShutdown);
  SystemMessage size;
  ASSERT_TRUE(queue.Take(size));
  PostLater(kMouseDown, 7);  // after the core saw the new size
  PostLater(kMouseMove, 8);  // takes the place of one that was meant for the old screen
  queue.DropStale();
  EXPECT_EQ(TakeAll(), "MOUSE_DOWN=7 SET_TIMER_INT=50 OBTAIN_DATA SHUTDOWN");
}

TEST(EventQueue, NothingIsLostOrReorderedBetweenThreads) {
  constexpr int kPosters = 4, kEach = 20000;
  EventQueue queue;
  std::vector<std::thread> posters;
  for (int poster = 0; poster < kPosters; ++poster) {
    posters.emplace_back([&queue, poster] {
      for (int i = 0; i < kEach; ++i) {
        queue.Post({.id = i % 2 ? kKeyDown : kSocket, .p = {poster, i}});
        queue.Post({.id = kMouseMove, .p = {poster, i}});
      }
    });
  }
  std::map<std::pair<SystemMessageId, int>, int> last;
  int taken = 0;
  for (SystemMessage message; taken < kPosters * kEach;) {
    if (!queue.Take(message)) {
      queue.Wait(10);
    } else if (message.id != kMouseMove) {
      ++taken;
      const auto [entry, isFirst] = last.try_emplace({message.id, message.P(1)}, -1);
      ASSERT_LT(entry->second, message.P(2));
      entry->second = message.P(2);
    }
  }
  for (std::thread& poster : posters) poster.join();
}

TEST(EventQueue, AMoveNeverComesBeforeItsPress) {
  constexpr int kPresses = 30000;
  platform::TestClock clock(0, 0);
  EventQueue queue;
  std::thread poster([&] {
    for (int i = 1; i <= kPresses; ++i) {
      for (SystemMessageId id : {kMouseDown, kMouseMove}) {
        queue.Post({.id = id, .p = {i}});
        clock.Advance(1);
      }
    }
  });
  int pressed = 0;
  for (SystemMessage message; pressed < kPresses;) {
    if (!queue.Take(message)) continue;
    if (message.id == kMouseDown) pressed = message.P(1);
    ASSERT_LE(message.P(1), pressed);
  }
  poster.join();
}

TEST(EventQueue, APressWakesTheIdleCore) {
  EventQueue queue;
  const int64_t start = platform::UtcMicros();
  std::thread poster([&queue] { queue.Post({.id = kMouseDown}); });
  queue.Wait(60000);
  poster.join();
  EXPECT_LT(platform::UtcMicros() - start, 30'000'000);
}

TEST(SystemMessage, NamesAndDoubles) {
  EXPECT_EQ(SystemMessageName(kScreenSize), "SCREEN_SIZE");
  EXPECT_EQ(SystemMessageName(kPanelState), "(1266)");
  SystemMessage message;
  message.SetDouble(5, -48.208176);
  EXPECT_EQ(message.Double(5), -48.208176);
}
