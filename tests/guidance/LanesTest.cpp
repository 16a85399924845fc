// Which lanes are shown before a junction, and which of them are marked.
#include <gtest/gtest.h>

#include "VmJCore/Route/result/RouteResult.h"
#include "guidance/lanes/LaneAggregator.h"
#include "guidance/lanes/RouteLaneSource.h"
#include "guidance/panels/LanePictograms.h"

using namespace lane;

namespace {

using Accept = LaneAggregator::Accept;
using Marks = std::vector<uint32_t>;

struct Junction {
  ManeuverType type = ManeuverType::kNone;
  bool left = false;
  std::vector<double> branchesDeg = {90};
  uint32_t branchKind = 0;
  double turnDeg = 0;
  uint32_t count = 0;
};

// The junctions lie 400 m apart on a road of three lanes, and the first 100 m ahead.
struct LaneRoute : LaneSource {
  explicit LaneRoute(const std::vector<Junction>& junctions, bool leftTraffic = false) {
    const auto list = std::make_shared<ManeuverList>();
    list->route.leftTraffic = leftTraffic;
    list->nodes.resize(junctions.size() + 1);
    for (size_t i = 0; i < list->nodes.size(); ++i) {
      ManeuverNode& node = list->nodes[i];
      node.length = 400;
      node.distToEnd = 400.0 * static_cast<double>(list->nodes.size() - i);
      node.edge.category = 1;
      if (i == junctions.size()) break;
      node.type = junctions[i].type;
      node.left = junctions[i].left;
      node.turnAngle = junctions[i].turnDeg;
      node.count = junctions[i].count;
      for (const double degrees : junctions[i].branchesDeg) {
        node.branches.emplace_back().relAngle = degrees;
        node.branches.back().kind = junctions[i].branchKind;
      }
    }
    guidance.state.currentNode = 0;
    guidance.state.totals.distToEndM = list->nodes[0].distToEnd - 300;
    guidance.maneuvers = list;
  }

  void AddLanes(std::vector<LaneRecord>& records) override {
    records.insert(records.end(), signs.begin(), signs.end());
  }
  LaneRoute& Sign(double distanceM, const Marks& lanes) {
    signs.push_back({LaneRecord::kFromSign, distanceM});
    for (const uint32_t allowed : lanes) signs.back().Add({allowed});
    return *this;
  }
  Marks Shown(uint32_t LaneEntry::*what = &LaneEntry::recommended, Accept accept = Accept::kEverything) {
    const jRouteResult route(guidance);
    RouteLaneSource guesses;
    guesses.Build(&route);
    LaneAggregator lanes;
    lanes.AddSource(guesses);
    lanes.AddSource(*this);
    const LaneRecord record = lanes.Analyse(&route, accept).value_or(LaneRecord());
    Marks marks;
    for (const LaneEntry& entry : record.Lanes()) marks.push_back(entry.*what);
    return marks;
  }

  RouteGuidance guidance;
  std::vector<LaneRecord> signs;
};

const Junction kOn, kTurnRight = {ManeuverType::kTurn, false, {0}}, kTurnLeft = {ManeuverType::kTurn, true, {0}};

}  // namespace

TEST(Lanes, ASignsLanesAreMarkedWhereTheRouteGoes) {
  const struct {
    Junction junction;
    Marks lanes, marked;
  } cases[] = {{kTurnRight, {kLeft, kStraight, kStraight | kRight}, {0, 0, kRight}},
               {kTurnLeft, {kLeft, kStraight, kStraight | kRight}, {kLeft, 0, 0}},
               {kOn, {kLeft, kStraight, kStraight | kRight}, {0, kStraight, kStraight}},
               {kTurnRight, {kStraight, kSlightRight}, {0, kSlightRight}},
               {kTurnRight, {kSlightRight, kSharpRight}, {0, 0}},
               {{ManeuverType::kSharpTurn, true}, {kSlightLeft, kStraight}, {kSlightLeft, 0}},
               {{ManeuverType::kSharpTurn, true}, {kSlightLeft, kLeft}, {0, kLeft}},
               {{ManeuverType::kKeepSide, true}, {kStraight, kRight}, {kStraight, 0}},
               {kOn, {kLeft}, {kLeft}}};
  for (const auto& [junction, lanes, marked] : cases) EXPECT_EQ(LaneRoute({junction}).Sign(85, lanes).Shown(), marked);
}

// The left one of two roads to the right is the way on, and isn't reached from the lane to the left.
TEST(Lanes, AForkMayLieToOneSide) {
  const std::pair<Marks, Marks> cases[] = {{{kLeft, kSlightRight, kRight}, {0, kSlightRight, 0}},
                                           {{kLeft, kStraight, kSlightRight}, {0, kStraight, 0}},
                                           {{kStraight, kSlightRight}, {kStraight, 0}},
                                           {{kStraight, kRight}, {kStraight, 0}}};
  for (const auto& [lanes, marked] : cases)
    EXPECT_EQ(LaneRoute({{.type = ManeuverType::kKeepOtherSide, .turnDeg = 39}}).Sign(85, lanes).Shown(), marked);
}

TEST(Lanes, TheSecondRoadToTheRightHasItsOwnLane) {
  const std::pair<Marks, Marks> cases[] = {{{kStraight, kSlightRight, kRight}, {0, kSlightRight, 0}},
                                           {{kStraight, kRight, kSharpRight}, {0, kRight, 0}},
                                           {{kStraight, kRight}, {0, kRight}}};
  for (const auto& [lanes, marked] : cases)
    EXPECT_EQ(LaneRoute({{.type = ManeuverType::kTurn, .turnDeg = 60, .count = 2}}).Sign(85, lanes).Shown(), marked);
}

// The road that joins the route at the junction has its own sign, a few metres beside the route.
TEST(Lanes, TheSignThatFacesTheCarCounts) {
  for (const double firstDeg : {0, 40}) {
    LaneRoute route({kOn});
    route.Sign(85, {kLeft, firstDeg == 0 ? kStraight : kSlightRight}).signs[0].turnedDeg = firstDeg;
    route.Sign(90, {kLeft, firstDeg == 0 ? kSlightRight : kStraight}).signs[1].turnedDeg = 40 - firstDeg;
    EXPECT_EQ(route.Shown(), (Marks{0, kStraight})) << firstDeg;
  }
}

TEST(Lanes, ARoundaboutIsEnteredOnTheSideOfTheTraffic) {
  const Junction roundabout = {ManeuverType::kRoundabout};
  EXPECT_EQ(LaneRoute({roundabout}).Sign(100, {kLeft, kRight}).Shown(), (Marks{0, kRight}));
  EXPECT_EQ(LaneRoute({roundabout}, true).Sign(100, {kLeft, kRight}).Shown(), (Marks{kLeft, 0}));
}

TEST(Lanes, AreGuessedFromTheBranchesOfRealJunctions) {
  const auto allowed = [](const Junction& junction) { return LaneRoute({junction}).Shown(&LaneEntry::allowed); };
  EXPECT_EQ(allowed({.branchesDeg = {-130, -170, 40}}), (Marks{kLeft | kStraight, kStraight, kStraight | kRight}));
  EXPECT_EQ(allowed({ManeuverType::kTurn, true, {90}}), (Marks{kLeft, kRight, kRight}));
  EXPECT_EQ(allowed({.branchesDeg = {kUnset}}), Marks());
  EXPECT_EQ(allowed({.branchKind = 16}), Marks());
}

TEST(Lanes, TheNextTurnNarrowsTheChoice) {
  EXPECT_EQ(LaneRoute({kOn, kTurnRight}).Shown(), (Marks{0, 0, kStraight}));
  EXPECT_EQ(LaneRoute({kOn, kOn, kTurnLeft}).Shown(), (Marks{kStraight, kStraight, 0}));
  EXPECT_EQ(LaneRoute({kOn, kTurnRight}).Sign(100, {kStraight, kStraight, kRight}).Shown(), (Marks{0, kStraight, 0}));
}

TEST(Lanes, WithSignsOnlyANearerJunctionHidesThem) {
  EXPECT_EQ(LaneRoute({kOn, kTurnRight}).Sign(500, {kRight}).Shown(&LaneEntry::allowed, Accept::kSignsOnly), Marks());
  EXPECT_EQ(LaneRoute({kOn}).Sign(129, {kRight}).Shown(&LaneEntry::allowed, Accept::kSignsOnly), Marks{kRight});
}

TEST(Lanes, TheMarkedArrowLiesOnTop) {
  EXPECT_EQ(LaneLayers({kLeft | kStraight, kLeft}), (ImageLayers{u"navPanel_trlane_dir|navPanel_trlane_c_mask",
                                                                 u"navPanel_trlane_pref|navPanel_trlane_l_2_mask"}));
}
