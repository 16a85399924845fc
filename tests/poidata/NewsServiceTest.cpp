#include "poidata/NewsService.h"

#include <gtest/gtest.h>

#include "platform/Clock.h"
#include "support/FakeApp.h"
#include "support/TempDevice.h"

namespace {

struct NewsTiming : testing::Test, TempDevice, FakeApp {
  CarPosition GetCarPosition() const override { return car; }
  bool IsReadyAfter(int seconds, double speedKmh) {
    car.speedKmh = speedKmh;
    for (int i = 0; i < seconds; ++i) {
      clock.Advance(1000);
      news.Start();
    }
    return news.isReady;
  }

  platform::TestClock clock{0xFFFF0000, 0};
  CarPosition car;
  NewsService news{*this};
};

TEST_F(NewsTiming, NewsWaitUntilTheCarStandsAndGoWhenItMovesOff) {
  news.items.emplace_back().text = u"News";
  EXPECT_FALSE(IsReadyAfter(20, 0));  // There is no position yet.
  car.point = {50, 10};
  EXPECT_FALSE(IsReadyAfter(11, 1.4));
  EXPECT_TRUE(IsReadyAfter(1, 1.4));
  EXPECT_FALSE(IsReadyAfter(12, 1.5));

  int closed = 0;
  news.closePopup = [&] { ++closed; };
  EXPECT_FALSE(IsReadyAfter(1, 50));
  EXPECT_EQ(closed, 1);
  news.closePopup = {};
  EXPECT_FALSE(IsReadyAfter(120, 0));
  EXPECT_TRUE(IsReadyAfter(1, 0));
  news.current = 1;
  EXPECT_FALSE(IsReadyAfter(1, 0));
}

}  // namespace
