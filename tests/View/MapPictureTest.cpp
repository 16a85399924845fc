// What charts become on the screen: areas, lines and roads.
#include <gtest/gtest.h>

#include "TestMap.h"
#include "support/Allocations.h"

namespace {

TEST(MapPicture, FillsAreas) {
  TestSheet sheet;
  // A lake around the whole view, with an island.
  sheet.Area(
      {{{-5000, -5000}, {5000, -5000}, {5000, 5000}, {-5000, 5000}}, {{80, 60}, {120, 60}, {120, 100}, {80, 100}}},
      {{kColor, int(kBlue)}});
  sheet.Area({{{10, 10}, {40, 10}, {40, 40}, {10, 40}}}, {{kStyle, 0, u"##rF80000#r00FC00"}});  // the last one stays
  sheet.Area({{{150, 10}, {180, 10}, {180, 40}, {150, 40}}}, {});
  sheet.Area({{{10, 100}, {14, 100}, {14, 104}, {10, 104}}}, {{kColor, int(kRed)}});  // too small
  TestMap map(sheet);
  map.Draw();
  for (const ScreenPoint p : {ScreenPoint{0, 0}, {199, 159}, {100, 50}}) EXPECT_EQ(map.At(p.x, p.y), kBlue);
  EXPECT_EQ(map.At(100, 80), kGround);
  EXPECT_EQ(map.At(25, 25), kGreen);
  EXPECT_EQ(map.At(165, 25), 0u);  // black unless it says otherwise
  EXPECT_EQ(map.Count(kRed), 0);
  EXPECT_NEAR(map.Count(kGround), 40 * 40, 80);
  EXPECT_EQ(map.sceneCalls, 1);

  // Tilted, the lake reaches the far line wherever that is, and the rest of the picture is left to the sky.
  for (const double pitchDeg : {20.0, 60.0, 80.0}) {
    map.camera.SetState({.pitchDeg = pitchDeg});
    map.Draw();
    const int top = std::max(map.camera.Perspective().HorizonY() + 1, 0);
    EXPECT_EQ(map.Count(kGround, {0, top, 50, kMapHeight}), 0) << pitchDeg;
    EXPECT_EQ(map.Count(kBlue, {0, 0, kMapWidth, top}), 0) << pitchDeg;
  }

  map.camera.SetState({.pitchDeg = 0});
  map.params.night = true;
  map.Draw();
  EXPECT_EQ(map.Count(kBlue) + map.Count(kGreen), 0);
  EXPECT_NE(map.At(0, 0), kGround);
}

// A pattern has its own colour, unless it is the area's only fill or marked.
TEST(MapPicture, PatternsTakeTheColourOfTheArea) {
  const struct {
    std::u16string_view style;
    uint32_t color;
  } kCases[] = {{u"#rF80000 fTahoma:60 s65", kBlue},
                {u"#rF80000 fTahoma:60 s65 *#rF8FCF8", kBlue},
                {u"#rF8FCF8#rF80000 fTahoma:60 s65", kRed}};
  for (const auto& [style, color] : kCases) {
    TestSheet sheet;
    sheet.Area({{{10, 10}, {190, 10}, {190, 150}, {10, 150}}}, {{kColor, int(kBlue)}, {kStyle, 0, style}});
    TestMap map(sheet);
    map.Draw();
    EXPECT_EQ(map.Count(kRed) > 0, color == kRed) << color;
    EXPECT_GT(map.Count(color), 100);
  }
}

// Neighbours that share a border leave no gap between them, however the map is turned and tilted.
TEST(MapPicture, NeighboursTouch) {
  TestSheet sheet;
  const TestSheet::Places border = {{-700, 60}, {20, 75},  {60, 62},  {63, 90},
                                    {64, 91},   {110, 70}, {190, 95}, {900, 85}};
  TestSheet::Places north = border, south = border;
  north.insert(north.end(), {{900, -900}, {-700, -900}});
  south.insert(south.end(), {{900, 900}, {-700, 900}});
  sheet.Area({north}, {{kColor, int(kBlue)}});
  sheet.Area({south}, {{kColor, int(kGreen)}});
  TestMap map(sheet);
  for (const double rotationDeg : {0.0, 33.0, 90.0, 211.0}) {
    for (const double pitchDeg : {0.0, 50.0}) {
      for (const uint32_t scale : {3000u, 10000u, 14000u}) {
        map.camera.SetState({.scale = scale, .rotationDeg = rotationDeg, .pitchDeg = pitchDeg});
        map.Draw();
        const int top = pitchDeg > 0 ? map.camera.Perspective().HorizonY() + 2 : 0;
        EXPECT_EQ(map.Count(kGround, {0, std::max(top, 0), kMapWidth, kMapHeight}), 0)
            << rotationDeg << " " << pitchDeg << " " << scale;
      }
    }
  }
}

TEST(MapPicture, DrawsRoadsByTheirClass) {
  const auto draw = [](std::vector<Value> values, bool classified) {
    TestSheet sheet;
    sheet.Line(kAcross, values);
    auto map = std::make_unique<TestMap>(sheet, classified);
    map->Draw();
    return map;
  };
  // 8 wide, and broader so close up.
  const double width = 8 * (1 + 20000 * 0.5 / 27000);
  const auto road = draw({{kRoadClass, 0}}, true);
  EXPECT_EQ(road->At(50, 80), kGreen);
  EXPECT_NEAR(road->Count(kGreen, {50, 0, 51, kMapHeight}), width, 2);
  EXPECT_GT(road->Count(kRed, {50, 0, 51, kMapHeight}) + road->Count(kGround, {50, 0, 51, kMapHeight}), 140);
  // Its own look counts only where roads aren't classified; a class without a style isn't drawn.
  EXPECT_EQ(draw({{kRoadClass, 0}, {kColor, int(kBlue)}}, false)->Count(kBlue), kMapWidth);
  EXPECT_EQ(draw({{kRoadClass, 0}, {kColor, int(kBlue)}}, true)->Count(kBlue), 0);
  for (const int missing : {1, 31, 32, -1}) {
    EXPECT_EQ(draw({{kRoadClass, missing}}, true)->Count(kGround), kMapWidth * kMapHeight);
  }
  // Scale limits count wherever they stand.
  for (const auto& [code, limit, isShown] : {std::tuple{kShownAbove, 10000, false},
                                             {kShownAbove, 9999, true},
                                             {kShownUpTo, 9999, false},
                                             {kShownUpTo, 10000, true}}) {
    const auto map = draw({{kRoadClass, 0}, {kColor, 1}, {kLineWidth, 1}, {code, limit}}, true);
    EXPECT_EQ(map->At(50, 80) == kGreen, isShown) << code << " " << limit;
  }
}

// A road of many short pieces is as whole as a straight one: no casing lies across it, and none is missing beside it.
TEST(MapPicture, BendsLeaveNoSeams) {
  for (const double pitchDeg : {0.0, 55.0}) {
    TestSheet sheet;
    TestSheet::Places bend;
    for (int i = 0; i <= 40; ++i) {
      bend.push_back({static_cast<int>(std::lround(100 + 50 * std::cos(i * 0.15))),
                      static_cast<int>(std::lround(80 + 50 * std::sin(i * 0.15)))});
    }
    sheet.Line(bend, {{kRoadClass, 0}});
    TestMap map(sheet);
    map.camera.SetState({.pitchDeg = pitchDeg});
    map.Draw();
    const double radius = 50 * (1 + pitchDeg / 60 * 0.4);  // tilted maps are drawn larger
    for (int i = 1; i < 399; ++i) {
      PointD p;
      map.camera.Perspective().ProjectPoint({100 + radius * std::cos(i * 0.015), 80 + radius * std::sin(i * 0.015)}, p);
      EXPECT_EQ(map.At(int(p.x), int(p.y)), kGreen) << pitchDeg << " " << i;
    }
  }
}

// Where charts that name their road sheet overlap, each place has the roads of the most detailed one.
TEST(MapPicture, RoadsEndWhereAMoreDetailedChartBegins) {
  const auto roads = [](uint32_t color, int from, int to) {
    TestSheet sheet;
    for (const int y : {20, 140}) sheet.Line({{from, 80}, {to, y}}, {{kColor, int(color)}, {kLineWidth, 6}});
    return std::vector<SheetSketch>{{.name = "roads", .content = sheet.writer.Build()}};
  };
  constexpr MapRect kWest = {0, 0, 97, kMapHeight}, kEast = {103, 0, kMapWidth, kMapHeight};
  for (const double pitchDeg : {0, 40}) {
    TestMap map(TestSheet{});
    map.camera.SetState({.pitchDeg = pitchDeg});
    // This edition takes the place of the map's own chart.
    map.AddChart("west.trmap",
                 {.box = {29, 59.5, 30, 60.5}, .version = 2, .sheets = roads(kRed, 102, -500), .roadSheet = 0});
    map.AddChart("land.trmap", {.box = {28, 59, 32, 61},
                                .mapId = 3,
                                .maxScale = 1'000'000,
                                .sheets = roads(kGreen, -500, 700),
                                .roadSheet = 0});
    map.Draw();
    EXPECT_EQ(map.Count(kGreen, kWest), 0) << pitchDeg;
    EXPECT_GT(map.Count(kGreen, kEast), 400) << pitchDeg;
    EXPECT_GT(map.Count(kRed, kWest), 400) << pitchDeg;

    // Neighbours don't cover each other.
    map.AddChart("east.trmap",
                 {.box = {30, 59.5, 31, 60.5}, .mapId = 4, .sheets = roads(kBlue, 98, 700), .roadSheet = 0});
    map.Draw();
    EXPECT_LT(map.Count(kGreen), 20) << pitchDeg;
    EXPECT_GT(map.Count(kRed, kWest), 400) << pitchDeg;
    EXPECT_GT(map.Count(kBlue, kEast), 400) << pitchDeg;
  }
}

// Zoomed out, the detailed chart may no longer draw its roads.
TEST(MapPicture, OnlyRoadsThatAreDrawnTakeThePlaceOfOthers) {
  TestSheet roads;
  roads.Line(kAcross, {{kColor, int(kGreen)}, {kLineWidth, 6}});
  TestMap map(TestSheet{});
  map.AddChart("land.trmap", {.box = {28, 59, 32, 61},
                              .maxScale = 1'000'000,
                              .version = 2,
                              .sheets = {{.name = "roads", .content = roads.writer.Build()}},
                              .roadSheet = 0});
  for (const uint32_t largestScale : {0, 9'999, 10'000}) {
    map.AddChart("town.trmap", {.box = {29, 59.5, 30, 60.5},
                                .mapId = 3,
                                .version = largestScale + 1,
                                .sheets = {{.name = "roads", .largestScale = largestScale}},
                                .roadSheet = 0});
    map.Draw();
    EXPECT_EQ(map.Count(kGreen, {0, 0, 97, kMapHeight}) > 0, largestScale == 9'999) << largestScale;
  }
}

TEST(MapPicture, DrawsLinesByTheirStyle) {
  // Pixels of each colour in a column and in the row of the line.
  const struct {
    std::vector<Value> values;
    std::array<int, 3> column;  // red, green, blue
    int redInRow = -1;
  } kCases[] = {
      {{{kColor, int(kRed)}}, {1, 0, 0}},
      {{{kColor, int(kRed)}, {kLineWidth, 9}}, {9, 0, 0}},
      {{{kLineWidth, 9}}, {0, 0, 0}},  // without a colour
      {{{kStyle, 0, u"##r0000F8 w12#r00FC00 w4"}}, {0, 4, 8}},
      {{{kStyle, 0, u"##rF80000 w4 p10:10"}}, {-1, 0, 0}, 100},
      {{{kStyle, 0, u"##r00FC00 w0 y20#rF80000 w0 y-20"}}, {1, 1, 0}},
      {{{kStyle, 0, u"##r00FC00 w4 *"}, {kColor, int(kRed)}, {kLineWidth, 6}}, {6, 0, 0}},
      // Borders in the colour of the dashes: they become a wider line below.
      {{{kStyle, 0, u"##rF80000 w12#r00FC00 w12 p900:10#r00FC00 w0 y8#r00FC00 w0 y-8"}}, {12, 20, 0}},
      {{{kStyle, 0, u"r00FC00 w4"}, {kColor, int(kRed)}}, {0, 0, 0}},         // no style string
      {{{kColor, int(kRed)}, {kLineWidth, 60}, {kLineLevel, 1}}, {2, 0, 0}},  // hollow, and narrower
      {{{kColor, int(kRed)}, {kLineWidth, 40}, {kLineLevel, 1}}, {0, 0, 0}},
  };
  for (const auto& c : kCases) {
    TestSheet sheet;
    sheet.Line(kAcross, c.values);
    TestMap map(sheet, false);
    map.Draw();
    const auto message = testing::Message() << (&c - kCases);
    const std::array<uint32_t, 3> colors = {kRed, kGreen, kBlue};
    for (size_t i = 0; i < colors.size(); ++i) {
      if (c.column[i] >= 0) {
        EXPECT_NEAR(map.Count(colors[i], {50, 0, 51, kMapHeight}), c.column[i], c.column[i] > 1) << message;
      }
    }
    if (c.redInRow >= 0) { EXPECT_NEAR(map.Count(kRed, {0, 79, kMapWidth, 80}), c.redInRow, 25) << message; }
    // A tilted view shows the same lines, if not the same widths.
    map.camera.SetState({.pitchDeg = 45});
    map.Draw();
    for (size_t i = 0; i < colors.size(); ++i) EXPECT_EQ(map.Count(colors[i]) > 0, c.column[i] != 0) << message;
  }
}

// Dashes belong to the ground: when the map moves, they move with it, wherever their line enters the picture.
TEST(MapPicture, DashesStayOnTheMap) {
  TestSheet sheet;
  sheet.Line({{-900, 400}, {-300, 80}, {-77, 80}, {900, 80}}, {{kStyle, 0, u"##rF80000 w6 p13:11"}});
  TestMap map(sheet, false);
  const auto dashes = [&map](int from, int end) {
    std::string row;
    for (int x = from; x < end; ++x) row += map.At(x, 80) == kRed ? '#' : '.';
    return row;
  };
  map.Draw();
  const std::string before = dashes(0, 150);
  EXPECT_NE(before.find("##########"), before.npos);
  for (const int moved : {5, 17, 40}) {
    map.camera.SetScreenAnchor({kMapWidth / 2 + moved, kMapHeight / 2});
    map.camera.SetState({.centre = kMapCentre});
    map.Draw();
    EXPECT_EQ(dashes(moved, 150 + moved), before) << moved;
  }
}

TEST(MapPicture, DashesStayOnTheMapBesideAMoreDetailedChart) {
  TestSheet sheet;
  sheet.Line({{-900, 80}, {160, 80}, {900, 80}}, {{kStyle, 0, u"##rF80000 w6 p13:11"}});
  TestMap map(TestSheet{});
  map.AddChart("land.trmap", {.box = {28, 59, 32, 61},
                              .maxScale = 1'000'000,
                              .version = 2,
                              .sheets = {{.name = "roads", .content = sheet.writer.Build()}},
                              .roadSheet = 0});
  const auto dashes = [&map](int moved) {
    map.camera.SetScreenAnchor({kMapWidth / 2 + moved, kMapHeight / 2});
    map.camera.SetState({.centre = kMapCentre});
    map.Draw();
    std::string row;
    for (int x = 110; x < 180; ++x) row += map.At(x + moved, 80) == kRed ? '#' : '.';
    return row;
  };
  const std::string alone = dashes(0);
  EXPECT_NE(alone.find("##########"), alone.npos);
  map.AddChart("town.trmap", {.box = {29, 59.5, 30, 60.5}, .mapId = 3, .roadSheet = 0});
  for (const int moved : {0, 5, 17, -40}) EXPECT_EQ(dashes(moved), alone) << moved;
}

TEST(MapPicture, AReversedLineHasTheDashesOfOneThatIsStoredThatWay) {
  const std::vector<Value> dashed = {{kStyle, 0, u"##rF80000 w6 p20:20"}};
  TestSheet sheet;
  sheet.Elements({{{-335, 40}, {-100, 40}, {100, 40}}}, SheetPart::kReversed, dashed);
  sheet.Line({{100, 60}, {-100, 60}, {-335, 60}}, dashed);
  sheet.Elements({{{20, 100}, {150, 100}, {511, 100}}}, SheetPart::kReversed, dashed);
  sheet.Line({{511, 120}, {150, 120}, {20, 120}}, dashed);
  TestMap map(sheet, false);
  map.Draw();
  EXPECT_GT(map.Count(kRed), 1000);
  for (int x = 0; x < kMapWidth; ++x) {
    EXPECT_EQ(map.At(x, 40), map.At(x, 60)) << x;
    EXPECT_EQ(map.At(x, 100), map.At(x, 120)) << x;
  }
}

TEST(MapPicture, CasingsHaveNoGapsAtInnerPoints) {
  for (const int down : {2, -2}) {
    TestSheet::Places line;
    for (int i = -22; i <= 22; i += 2) line.push_back({100 + 5 * i, 80 + down * i});
    TestSheet sheet;
    sheet.Line(line, {{kRoadClass, 0}});
    TestMap map(sheet);
    map.params.roadUnit = 1.4;
    map.Draw();
    // Only the casing, which is blue, takes much of the green out of a pixel.
    for (int x = 10; x < 190; ++x) {
      const int middle = 80 + (x - 100) * down / 5;
      for (const int side : {-1, 1}) {
        uint32_t green = 0xFF;
        for (int i = 0; i < 15; ++i) green = std::min(green, map.At(x, middle + side * i) >> 8 & 0xFF);
        EXPECT_LT(green, 0xC0u) << x << " " << down << " " << side;
      }
    }
  }
}

TEST(MapPicture, SmallThingsStayWhileTheMapTurns) {
  TestSheet sheet;
  sheet.Area({{{97, 77}, {104, 77}, {104, 84}, {97, 84}}}, {{kColor, int(kRed)}});
  TestMap map(sheet);
  for (const double rotationDeg : {0, 20, 45}) {
    map.camera.SetState({.rotationDeg = rotationDeg});
    map.Draw();
    EXPECT_GT(map.Count(kRed), 10) << rotationDeg;
  }
}

// Quick frames leave out what is small; so do full ones, but less.
TEST(MapPicture, LeavesOutWhatIsSmall) {
  TestSheet sheet;
  sheet.Area({{{20, 20}, {35, 20}, {35, 35}, {20, 35}}}, {{kColor, int(kRed)}});
  sheet.Line({{100, 20}, {107, 22}}, {{kColor, int(kBlue)}});
  sheet.Line({{100, 60}, {160, 60}}, {{kColor, int(kGreen)}});  // no height at all
  TestMap map(sheet, false);
  for (const double pitchDeg : {0.0, 30.0}) {
    map.camera.SetState({.pitchDeg = pitchDeg});
    map.Draw(kQuickFrame);
    EXPECT_EQ(map.Count(kRed) + map.Count(kBlue), 0) << pitchDeg;
    EXPECT_GT(map.Count(kGreen), 40) << pitchDeg;
    map.Draw(kFullFrame);
    EXPECT_GT(map.Count(kRed), 100) << pitchDeg;
    EXPECT_GT(map.Count(kBlue), 3) << pitchDeg;
  }
}

TEST(MapPicture, RoadsAreWiderCloseBy) {
  TestMap map{TestSheet()};
  for (const auto& [scale, factor] :
       {std::pair{2000u, 1.5}, {10000u, 1 + 20000 * 0.5 / 27000}, {100000u, 1.0}, {400000u, 0.75}, {600000u, 0.5}}) {
    map.camera.SetState({.scale = scale});
    map.Draw();
    EXPECT_NEAR(map.params.roadFactor, factor, 1e-9) << scale;
  }
}

TEST(MapPicture, AFrameAllocatesNothing) {
  TestSheet sheet;
  for (int i = 0; i < 20; ++i) {
    sheet.Area({{{i * 9, 10}, {i * 9 + 40, 10}, {i * 9 + 20, 60}}}, {{kColor, i * 1000}});
    sheet.Line({{i * 9, 0}, {i * 9 + 10, 80}, {i * 9, 160}}, {{kRoadClass, 0}});
    sheet.Line({{i * 9, 0}, {i * 9 + 10, 80}, {i * 9, 160}}, {{kStyle, 0, u"##r0000F8 w12#r00FC00 w4 p9:9"}});
    sheet.Point({i * 9, 20 + i * 6}, {{kText, 0, u"ab"}, {kTextSize, 2}});
  }
  TestMap map(sheet);
  for (const double pitchDeg : {0.0, 50.0}) {
    for (const UpdateLevel level : {kQuickFrame, kFullFrame}) {
      const auto turn = [&] {
        for (int i = 0; i < 10; ++i) {
          map.camera.SetState({.rotationDeg = 2.0 * i, .pitchDeg = pitchDeg});
          map.Draw(level);
        }
      };
      turn();
      const size_t before = AllocationCount();
      turn();
      EXPECT_EQ(AllocationCount() - before, 0u) << pitchDeg << " " << level;
    }
  }
}

}  // namespace
