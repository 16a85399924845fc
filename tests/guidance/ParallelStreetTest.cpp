// A driver who takes the wrong one of two streets that run side by side.
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "guidance/Guidance.h"
#include "platform/Clock.h"
#include "support/RouteLand.h"

// Corners are so close that the car is always at the next one before it is sure where it is. A winding street points
// elsewhere than the route.
TEST(ParallelStreet, AMissedTurnMakesANewRouteWithinSeconds) {
  const struct {
    double cornerM, besideM, windingM, speedKmh;
  } streets[] = {{15, 45, 0, 25}, {15, 45, 0, 50}, {300, 45, 0, 25}, {40, 63, 9, 20}, {25, 40, 6, 15}};
  for (const auto& street : streets) {
    SCOPED_TRACE(testing::Message() << street.besideM << " m beside, with corners each " << street.cornerM << " m, at "
                                    << street.speedKmh << " km/h");
    const auto corner = [&](int number) {
      const double along = number * street.cornerM, winding = number % 2 ? street.windingM : -street.windingM;
      return Spot{100 + along, number == 0 ? 0 : std::min(along / 2, street.besideM) + winding};
    };
    platform::TestClock clock(1000, 0);
    LandChart town({-1000, -1000}, {4000, 1000});
    town.Road({{0, 0}, {100, 0}});
    town.Road({{100, 0}, {1500, 0}});
    const int corners = static_cast<int>(900 / street.cornerM);
    for (int i = 0; i < corners; ++i) {
      town.Road({corner(i), corner(i + 1)});
      if (i > 0) town.Road({corner(i), Spot{corner(i).x, corner(i).y + 100}});
    }
    RouteLand land({town});
    Guidance guidance;
    land.manager->SetGuidance(&guidance);
    ASSERT_TRUE(land.Route({{15, 0}, {1400, 0}}));

    const uint32_t before = land.manager->GetMakeCounter() + 1;  // The first fix makes one, too.
    int secondsBeside = 0;
    const auto drive = [&](Spot from, Spot to) {
      const double east = to.x - from.x, north = to.y - from.y, lengthM = std::hypot(east, north);
      for (double along = 0; along < lengthM; along += street.speedKmh / 3.6) {
        RouteEndpoint fix;
        const Spot at = {from.x + east * along / lengthM, from.y + north * along / lengthM};
        fix.position = PlaceAt(at);
        fix.courseDeg = std::atan2(east, north) * 180 / std::numbers::pi;
        fix.speedKmh = street.speedKmh;
        fix.hdop = 1;
        clock.Advance(1000);
        land.manager->CalcStateOnRoute(fix, platform::TickCount());
        secondsBeside += at.y > 25 && land.manager->GetMakeCounter() == before;
      }
    };
    drive({15, 0}, {100, 0});
    ASSERT_EQ(land.manager->GetMakeCounter(), before);
    for (int i = 0; i < corners && land.manager->GetMakeCounter() == before; ++i) drive(corner(i), corner(i + 1));
    EXPECT_GT(land.manager->GetMakeCounter(), before);
    EXPECT_LE(secondsBeside, 15);
  }
}
