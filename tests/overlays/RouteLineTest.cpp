#include <gtest/gtest.h>

#include "overlays/LayerPicture.h"
#include "overlays/RouteLineLayer.h"
#include "support/Allocations.h"
#include "support/FakeApp.h"
#include "support/RouteLand.h"

namespace {

constexpr RouteColors kColors = {.inner = 0x00FFFF, .edge = 0xFF0000, .routeDirArrow = 0x0000FF};

struct RoutePicture : LayerPicture, FakeApp {
  explicit RoutePicture(const std::vector<LandChart>& charts) : land(charts) {
    line.SetRouteManager(land.manager.get());
  }
  RouteColors GetRouteColors() const override { return kColors; }

  void Show(Spot centre, uint32_t scale = 4000, double pitchDeg = 0) {
    Look(PlaceAt(centre), scale, pitchDeg);
    Draw(line);
  }
  bool IsOnLine(Spot spot) { return !Has(PlaceAt(spot), kGround) && !Has(PlaceAt(spot), kColors.edge); }
  // The columns in which an arrow begins on the middle row.
  std::vector<int> ArrowStarts() {
    std::vector<int> columns;
    for (int x = 1; x < 400; ++x) {
      const auto isArrow = [this](int column) { return Has(ScreenPoint{column, 150}, kColors.routeDirArrow); };
      if (isArrow(x) && !isArrow(x - 1)) columns.push_back(x);
    }
    return columns;
  }

  RouteLand land;
  TrRouteLineLayer line;
};

}  // namespace

TEST(RouteLine, CrossesTheBordersOfChartsUnbroken) {
  RoutePicture picture(TownsInACountry(2));
  ASSERT_TRUE(picture.land.Route({{1500, 400}, {5500, 300}}));
  for (const double border : {3000, 4000}) {
    for (const double pitchDeg : {0, 50}) {
      picture.Show({border, 0}, 4000, pitchDeg);
      for (double x = border - 100; x < border + 100; ++x)
        EXPECT_TRUE(picture.IsOnLine({x, 0})) << x << " " << pitchDeg;
    }
  }
  // The line is two base widths wide, and its casing one more.
  picture.Show({3500, 0}, 800);
  const MapRect column = {100, 0, 101, 300};
  EXPECT_NEAR(picture.Count(kColors.inner, column), 9.6, 1.7);
  EXPECT_NEAR(300 - picture.Count(picture.kGround, column), 14.4, 1.7);

  const size_t allocations = AllocationCount();
  picture.Show({3500, 0}, 800);
  EXPECT_EQ(AllocationCount(), allocations);

  picture.land.points.ClearCurrent();
  picture.land.manager->MakeRoute();
  picture.Show({3500, 0});
  EXPECT_TRUE(picture.IsBlank());
}

TEST(RouteLine, ArrowsKeepTheirPlacesWhileTheMapMoves) {
  RoutePicture picture(TownsInACountry(2));
  ASSERT_TRUE(picture.land.Route({{1500, 400}, {5500, 300}}));
  picture.Show({3020, 0}, 2000);
  const std::vector<int> before = picture.ArrowStarts();
  picture.Show({3031, 0}, 2000);
  const std::vector<int> after = picture.ArrowStarts();
  ASSERT_EQ(before.size(), 4u);  // one every 50 m
  ASSERT_EQ(after.size(), 4u);
  for (size_t i = 0; i < 4; ++i) EXPECT_NEAR(before[i] - after[i], 22, 1);
}

TEST(RouteLine, ComesBackIntoViewWithoutAShortCut) {
  LandChart town({-1000, -1000}, {9000, 1000});
  std::vector<Spot> hairpin;
  for (double x = 0; x <= 5000; x += 10) hairpin.push_back({x, 0});
  for (double x = 5000; x >= 0; x -= 10) hairpin.push_back({x, 100});
  town.Road(hairpin);
  RoutePicture picture({town});
  ASSERT_TRUE(picture.land.Route({{100, -80}, {100, 100}}));
  for (double x = 300; x < 4500; x += 333) {
    picture.Show({x, 50});
    EXPECT_EQ(picture.Count(picture.kGround, {0, 120, 400, 180}), 400 * 60) << x;
    for (double dx = -195; dx < 195; dx += 5) {
      EXPECT_TRUE(picture.IsOnLine({x + dx, 0}) && picture.IsOnLine({x + dx, 100})) << x << " " << dx;
    }
  }
  // Small black arrows lead from the start to the road.
  picture.Show({100, 0});
  EXPECT_GT(picture.Count(0, {195, 160, 205, 235}), 15);
  EXPECT_EQ(picture.Count(0, {0, 0, 400, 140}), 0);
}

// Small black arrows lead on from the road.
TEST(RouteLine, ShowsTheWayFromTheRoadToAFinishBesideIt) {
  LandChart town({-1000, -1000}, {2000, 1000});
  town.Road({{0, 0}, {1000, 0}});
  RoutePicture picture({town});
  ASSERT_TRUE(picture.land.Route({{100, 0}, {800, 90}}));
  picture.Show({800, 0});
  EXPECT_GT(picture.Count(0, {195, 60, 205, 140}), 15);
}
