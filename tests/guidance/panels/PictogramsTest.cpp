#include <gtest/gtest.h>

#include "guidance/panels/ManeuverPictograms.h"
#include "guidance/panels/PanelStatus.h"

namespace {

RouteItem Junction(int16_t turnDeg, std::vector<int16_t> branches = {}) {
  RouteItem item;
  item.turnAngle = turnDeg;
  for (const int16_t angle : branches) item.enterableAngles[item.enterableCount++] = angle;
  return item;
}

std::string Joined(const ImageLayers& layers) {
  std::string text;
  for (const std::u16string& layer : layers) text += std::string(layer.begin(), layer.end()) + " ";
  for (size_t at; (at = text.find("navPanel_")) != text.npos;) text.erase(at, 9);
  return text;
}

// Entered heading north, and left in this direction at the last of so many exits.
std::vector<RouteItem> Roundabout(int exits, MapPoint out) {
  std::vector<RouteItem> items = {Junction(40)};
  items[0].approachPoint = {0, -1000};
  for (int i = 0; i < exits; ++i) {
    items.push_back(Junction(-30, {50}));
    items.back().roadKind = 1;
    items.back().length = 20;
  }
  items.back().departurePoint = out;
  items.push_back(Junction(0, {90}));
  return items;
}

}  // namespace

TEST(Pictograms, TheArrowLiesOverTheOtherRoads) {
  const struct {
    PanelKind kind;
    RouteItem item;
    const char* layers;
  } cases[] = {
      {PanelKind::kRight, Junction(90, {0, -170}),
       "man1_line|man1_l_line_0_mask man1_line|man1_l_line_-7_mask man1_l_4 "},
      {PanelKind::kRight, Junction(170), "man1_l_6 "},
      {PanelKind::kLeft, Junction(45), "man1_r_-2 "},  // The arrow shows what the voice says.
      {PanelKind::kKeepLeft, Junction(0, {0}), "man1_line|man1_c_line_1_mask man1_c_0 "},
      {PanelKind::kKeepLeft, Junction(10, {20}), "man1_line|man1_c_line_1_mask man1_c_0 "},
      {PanelKind::kKeepRight, Junction(20, {10}), "man1_line|man1_c_line_0_mask man1_c_1 "},
      {PanelKind::kUturn, Junction(175), "man1_uturn2 "},
      {kPanelNoRoute, {}, "man1_NoRoute "},
  };
  for (const auto& test : cases) EXPECT_EQ(Joined(FirstManeuverLayers({test.kind, {&test.item, 1}})), test.layers);
  EXPECT_EQ(Joined(FirstManeuverLayers({PanelKind::kLeft, {}})), "");
  EXPECT_EQ(Joined(SecondManeuverLayers({PanelKind::kLeft, {&cases[0].item, 1}})), "man2_r_-4 ");
}

TEST(Pictograms, ARoundaboutShowsItsExitAndWhereItLeads) {
  const struct {
    int exits;
    MapPoint out;
    bool driveOnLeft;
    const char* layers;
  } cases[] = {
      {1, {1000, 0}, false, "man1_k_exit_01|man1_k_exit_mask man1_k_10 "},
      {2, {0, 1000}, false, "man1_k_exit_02|man1_k_exit_mask man1_k_07 "},
      {3, {-1000, 0}, false, "man1_k_exit_03|man1_k_exit_mask man1_k_03 "},
      {4, {0, -1000}, false, "man1_k_exit_04|man1_k_exit_mask man1_k_13 "},
      {3, {0, -1000}, false, "man1_k_exit_03|man1_k_exit_mask man1_k_13 "},
      {4, {-1000, -500}, false, "man1_k_exit_04|man1_k_exit_mask man1_k_02 "},
      {1, {-1000, 0}, true, "man1_k_exit_01|man1_k_exit_mask man1_k_10_flip_ver "},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(Joined(FirstManeuverLayers({PanelKind::kRoundabout, Roundabout(test.exits, test.out), test.driveOnLeft})),
              test.layers);
  }
  // Pieces of the ring without an exit change nothing, however many there are.
  std::vector<RouteItem> pieces = Roundabout(3, {-1000, 0});
  RouteItem plain;
  plain.roadKind = pieces[1].roadKind;
  pieces.insert(pieces.begin() + 2, 12, plain);
  EXPECT_EQ(Joined(FirstManeuverLayers({PanelKind::kRoundabout, pieces})), cases[2].layers);
  // The route begins inside, before the first exit.
  pieces.erase(pieces.begin());
  EXPECT_TRUE(Joined(FirstManeuverLayers({PanelKind::kRoundabout, pieces})).starts_with("man1_k_exit_03"));
}

// At the way out, though, the other road is the roundabout.
TEST(Pictograms, ARoadThatCrossesARoundaboutIsOneExit) {
  for (const int exits : {3, 2}) {
    for (const int16_t side : {1, -1}) {
      std::vector<RouteItem> items = Roundabout(exits, {1000, 0});
      for (RouteItem& item : items) item.turnAngle *= side, item.enterableAngles[0] *= side;
      items[2].enterableAngles[0] = static_cast<int16_t>(-125 * side);
      const std::string layers = Joined(FirstManeuverLayers({PanelKind::kRoundabout, items, side < 0}));
      EXPECT_TRUE(layers.starts_with("man1_k_exit_02")) << layers;
    }
  }
}

TEST(PanelStatus, DistancesAreCutNotRounded) {
  for (const auto& [metres, text] : std::initializer_list<std::pair<int, std::u16string_view>>{
           {-1, u""}, {999, u"999"}, {1000, u"1.0"}, {9999, u"9.9"}, {10000, u"10"}, {123456, u"123"}}) {
    EXPECT_EQ(FormatDistance(metres).number, text);
  }
}
