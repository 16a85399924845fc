// Names and symbols: who gets a place, and where.
#include <gtest/gtest.h>

#include <random>

#include "View/TestMap.h"

using namespace std::string_literals;

namespace {

constexpr uint32_t kYellow = 0x00FCF8;
constexpr int kLetter = 105;  // whole pixels of one letter of size 2

Value Text(std::u16string_view text) { return {kText, 0, text}; }

int InkOf(TestMap& map) { return kMapWidth * kMapHeight - map.Count(kGround); }

TEST(Labels, StandAtTheirPoint) {
  const struct {
    std::vector<Value> values;
    MapRect box;  // of the letters, from the point
  } kCases[] = {
      {{}, {0, -16, 16, 0}},
      {{{kAlignAcross, 1}, {kAlignDown, 3}}, {0, -16, 16, 0}},
      {{{kAlignAcross, 2}}, {-16, 0, 0, 16}},
      {{{kAlignAcross, 0}}, {-8, 0, 8, 16}},
      {{{kAlignAcross, 0}, {kAlignDown, 4}}, {-8, -12, 8, 4}},  // on its baseline
      {{{kAlignAcross, 0}, {kOffset, 10}}, {-8, 10, 8, 26}},
  };
  for (const auto& c : kCases) {
    TestSheet sheet;
    std::vector<Value> values = {Text(u"ab"), {kTextSize, 2}, {kColor, int(kRed)}};
    values.insert(values.end(), c.values.begin(), c.values.end());
    sheet.Point({100, 80}, values);
    TestMap map(sheet);
    map.Draw();
    const MapRect box = {100 + c.box.left - 2, 80 + c.box.top - 2, 100 + c.box.right + 2, 80 + c.box.bottom + 2};
    EXPECT_NEAR(map.Count(kRed, box), 2 * kLetter, 40) << (&c - kCases);
    EXPECT_EQ(map.Count(kRed), map.Count(kRed, box)) << (&c - kCases);
  }
}

TEST(Labels, AreDrawnOnlyWhereTheyBelong) {
  TestSheet sheet;
  const Value red = {kColor, int(kRed)}, size = {kTextSize, 2};
  sheet.Point({20, 30}, {Text(u"Near"), size, red, {kShownUpTo, 9999}});
  sheet.Point({20, 60}, {Text(u"Far"), size, red, {kShownAbove, 10000}});
  sheet.Point({20, 90}, {Text(u"MAIN Street"), size, red});
  sheet.Point({190, 120}, {Text(u"Beyond"), size, red});  // would reach out of the view
  sheet.Point({20, 120}, {Text(u"Old Main"), size, {kColor, int(kBlue)}});
  TestMap map(sheet);
  map.renderer->SuppressNames(u"main", u"");
  map.Draw();
  EXPECT_EQ(map.Count(kRed), 0);
  EXPECT_GT(map.Count(kBlue), 7 * kLetter);
  map.Draw();  // only once
  EXPECT_GT(map.Count(kRed), 10 * kLetter);
  map.Draw(kQuickFrame);
  EXPECT_EQ(InkOf(map), 0);
}

TEST(Labels, NumbersStandOnShields) {
  TestSheet sheet;
  sheet.Point({100, 80}, {Text(u"~rF80000~77"), {kTextSize, 2}, {kColor, int(kBlue)}, {kAlignAcross, 0}});
  TestMap map(sheet);
  map.Draw();
  EXPECT_NEAR(map.Count(kBlue, {92, 80, 108, 96}), 2 * kLetter, 60);
  EXPECT_EQ(map.At(88, 88), kRed);  // half the height on both sides
  EXPECT_EQ(map.At(112, 88), kRed);
  EXPECT_EQ(map.At(100 - 20, 88), kGround);
  EXPECT_GT(map.Count(kBlue), 2 * kLetter + 60);  // its frame
}

TEST(Labels, FollowTheirLine) {
  TestSheet sheet;
  const std::vector<Value> values = {Text(u"Street"), {kTextSize, 2}, {kColor, int(kRed)}, {kAlignAcross, 0}};
  sheet.Line({{50, 140}, {50, 20}}, values, kLabelClass);
  sheet.Line({{120, 40}, {150, 40}}, values, kLabelClass);  // too short
  TestMap map(sheet);
  map.Draw();
  EXPECT_NEAR(map.Count(kRed, {50 - 12, 80 - 28, 50 + 12, 80 + 28}), 6 * kLetter, 150);
  EXPECT_EQ(map.Count(kRed), map.Count(kRed, {50 - 12, 80 - 28, 50 + 12, 80 + 28}));
}

// Each name that is drawn is as whole as it would be alone.
TEST(Labels, MayStretchOverSeveralElements) {
  TestSheet sheet;
  sheet.Elements({{{20, 80}, {60, 80}}, {{60, 80}, {100, 80}}, {{100, 80}, {140, 80}}, {{140, 80}, {180, 80}}}, 0,
                 {Text(u"Broadway"), {kTextSize, 2}, {kColor, int(kRed)}, {kAlignAcross, 0}}, kLabelClass);
  TestMap map(sheet);
  map.Draw();
  EXPECT_GT(map.Count(kRed, {65, 0, 135, 160}), 7 * kLetter);
}

TEST(Labels, LeaveWithTheirPoint) {
  TestSheet sheet;
  sheet.Point({100, 80}, {Text(u"Broadway"), {kTextSize, 2}, {kAlignAcross, 0}});
  TestMap map(sheet);
  map.Draw();
  ASSERT_GT(InkOf(map), 0);
  map.camera.SetState({.centre = map.camera.ScreenToGeoPoint({210, 80})});
  map.Draw();
  EXPECT_EQ(InkOf(map), 0);
}

TEST(Labels, NeverOverlap) {
  std::mt19937 random(5);
  const auto below = [&random](int end) { return static_cast<int>(random() % end); };
  struct Name {
    ScreenPoint from, to;
    std::u16string text;
  };
  std::vector<Name> names(24);
  TestSheet all;
  const auto add = [](TestSheet& sheet, const Name& name, uint32_t color) {
    const std::vector<Value> values = {Text(name.text), {kTextSize, 2}, {kAlignAcross, 0}, {kColor, int(color)}};
    if (name.from == name.to) {
      sheet.Point(name.from, values);
    } else {
      sheet.Line({name.from, name.to}, values, kLabelClass);
    }
  };
  const auto colorOf = [&names](const Name& name) { return static_cast<uint32_t>(&name - names.data() + 1) * 8; };
  for (Name& name : names) {
    name.from = {below(kMapWidth), below(kMapHeight)};
    name.to = below(3) ? ScreenPoint{below(kMapWidth), below(kMapHeight)} : name.from;
    name.text.assign(2 + below(4), u'a');
    add(all, name, colorOf(name));
  }
  TestMap map(all);
  map.Draw();
  int drawn = 0;
  for (const Name& name : names) {
    const int count = map.Count(colorOf(name));
    if (count == 0) continue;
    TestSheet alone;
    add(alone, name, colorOf(name));
    TestMap own(alone);
    own.Draw();
    EXPECT_EQ(count, own.Count(colorOf(name))) << drawn;
    ++drawn;
  }
  EXPECT_GT(drawn, 5);
}

TEST(Labels, OfStreetsKeepOffTheNamesOfPlaces) {
  TestSheet sheet;
  const auto look = [](uint32_t color) {
    return std::vector<Value>{Text(u"Street"), {kTextSize, 2}, {kColor, int(color)}, {kAlignAcross, 0}};
  };
  sheet.Line({{20, 80}, {180, 80}}, look(kRed), kLabelClass);
  sheet.Point({100, 120}, look(kBlue));  // a town
  TestMap map(sheet);
  const auto drawWith = [&map](const MapRect& placeName) {
    map.placeRoom.SetRect({0, 0, kMapWidth, kMapHeight});
    map.placeRoom.MarkRect(placeName);
    map.Draw();
    EXPECT_EQ(map.Count(kRed, placeName), 0);
    return map.Count(kRed, {70, 0, 130, kMapHeight}) > 3 * kLetter ? u"middle" : map.Count(kRed) > 0 ? u"half" : u"";
  };
  EXPECT_EQ(drawWith({80, 124, 120, 140}), u"middle"s);
  EXPECT_GT(map.Count(kBlue, {80, 124, 120, 140}), 0) << "a house's number stays in its house";
  EXPECT_EQ(drawWith({90, 60, 110, 80}), u"half"s) << "a name of the last frame gives way, too";
  EXPECT_EQ(drawWith({0, 60, kMapWidth, 80}), u""s);
  EXPECT_EQ(drawWith({0, 0, 10, 10}), u"middle"s);
  EXPECT_GT(map.Count(kBlue), 0);
}

// The number stands elsewhere along the road, too.
TEST(Labels, RoadNumbersGiveWayToPlaces) {
  TestSheet sheet;
  sheet.Point({100, 80}, {Text(u"~r0000FF~12"), {kTextSize, 2}, {kColor, int(kRed)}, {kAlignAcross, 0}});
  TestMap map(sheet);
  map.placeRoom.SetRect({0, 0, kMapWidth, kMapHeight});
  map.Draw();
  EXPECT_GT(map.Count(kRed), 0);
  map.placeRoom.MarkRect({100, 80, 110, 90});
  map.Draw();
  EXPECT_EQ(map.Count(kRed), 0);
}

// Names are drawn last, and those of the roads below another chart would stand beside its own.
TEST(Labels, OfRoadsStandOnlyWhereNoOtherChartLiesAboveTheirs) {
  const auto look = [](uint32_t color, std::u16string_view text) {
    return std::vector<Value>{Text(text), {kTextSize, 2}, {kColor, int(color)}, {kAlignAcross, 0}};
  };
  TestSheet sheet;
  sheet.Point({50, 30}, look(kRed, u"~r0000FF~12"));
  sheet.Point({150, 30}, look(kBlue, u"~r0000FF~12"));
  sheet.Line({{10, 100}, {90, 100}}, look(kRed, u"Name"), kLabelClass);
  sheet.Line({{10, 150}, {190, 150}}, look(kGreen, u"Name"), kLabelClass);
  TestMap map(sheet);
  map.Draw();
  EXPECT_GT(map.Count(kRed), 5 * kLetter);
  map.AddChart("town.trmap", {.box = {29, 59.5, 30, 60.5}, .mapId = 3, .maxScale = 40000});
  map.Draw();
  EXPECT_EQ(map.Count(kRed), 0);
  EXPECT_GT(map.Count(kBlue), kLetter);
  EXPECT_GT(map.Count(kGreen, {100, 0, kMapWidth, kMapHeight}), 3 * kLetter);
  // Zoomed out, that chart leaves the roads of this one.
  map.AddChart("town.trmap", {.box = {29, 59.5, 30, 60.5},
                              .mapId = 3,
                              .maxScale = 40000,
                              .version = 2,
                              .sheets = {{.name = "roads", .largestScale = 9'999}},
                              .roadSheet = 0});
  map.Draw();
  EXPECT_GT(map.Count(kRed), 5 * kLetter);
}

TEST(Labels, StandOnOneCarriagewayOfAStreetOnly) {
  const auto look = [](uint32_t color, std::u16string_view text) {
    return std::vector<Value>{Text(text), {kTextSize, 2}, {kColor, int(color)}, {kAlignAcross, 0}};
  };
  TestSheet sheet;
  sheet.Line({{20, 40}, {180, 40}}, look(kRed, u"Street"), kLabelClass);
  sheet.Line({{20, 65}, {180, 65}}, look(kBlue, u"Street"), kLabelClass);
  sheet.Line({{20, 90}, {180, 90}}, look(kGreen, u"Avenue"), kLabelClass);
  sheet.Line({{20, 150}, {180, 150}}, look(kYellow, u"Street"), kLabelClass);  // It has gone around the block.
  TestMap map(sheet);
  for (int frame = 0; frame < 2; ++frame) {
    map.Draw();
    EXPECT_GT(map.Count(kRed), 5 * kLetter) << frame;
    EXPECT_EQ(map.Count(kBlue), 0) << frame;
    EXPECT_GT(map.Count(kGreen), 5 * kLetter) << frame;
    EXPECT_GT(map.Count(kYellow), 5 * kLetter) << frame;
  }
}

TEST(Labels, OfStreetsTryBothHalves) {
  const auto look = [](uint32_t color) {
    return std::vector<Value>{Text(u"Way"), {kTextSize, 2}, {kColor, int(color)}, {kAlignAcross, 0}};
  };
  for (const int x : {60, 140}) {
    TestSheet sheet;
    sheet.Point({x, 60}, look(kBlue));
    sheet.Line({{20, 80}, {180, 80}}, look(kRed), kLabelClass);
    TestMap map(sheet);
    map.placeRoom.SetRect({0, 0, kMapWidth, kMapHeight});
    map.placeRoom.MarkRect({90, 60, 110, 80});
    map.Draw();
    EXPECT_GT(map.Count(kBlue), 2 * kLetter) << x;
    EXPECT_GT(map.Count(kRed), 2 * kLetter) << x;
  }
}

// While the map turns and moves a little, no name jumps or gives way to another.
TEST(Labels, StayWhileTheMapMoves) {
  TestSheet sheet;
  const auto add = [&sheet](ScreenPoint place, uint32_t color) {
    sheet.Point(place, {Text(u"abcd"), {kTextSize, 2}, {kAlignAcross, 0}, {kColor, int(color)}});
  };
  add({190, 80}, kBlue);  // reaches out of the view at first
  add({175, 85}, kRed);
  TestMap map(sheet);
  map.Draw();
  const int whole = 4 * kLetter;
  const auto expect = [&](int red, int blue, const char* when) {
    map.Draw();
    EXPECT_EQ(map.Count(kRed), red) << when;
    EXPECT_EQ(map.Count(kBlue), blue) << when;
  };
  expect(whole, 0, "at rest");
  map.camera.SetState({.centre = map.camera.ScreenToGeoPoint({120, 80})});
  expect(whole, 0, "moved");
  map.camera.SetState({.rotationDeg = 357});
  expect(whole, 0, "turned");
  map.camera.SetState({.rotationDeg = 355});
  expect(whole, 0, "turned on");
  map.camera.SetState({.rotationDeg = 354});
  expect(0, whole, "turned too far");
  map.camera.SetState({.rotationDeg = 358});
  expect(0, whole, "turned back");
  map.Draw(kQuickFrame);
  map.camera.SetState({.centre = kMapCentre});
  expect(whole, 0, "after a quick frame");
  map.params.night = true;
  expect(0, 0, "by night");
}

// A street has one name. Where it could stand now, but doesn't, there is room for others.
TEST(Labels, TakeRoomOnlyWhereTheyStand) {
  TestSheet sheet;
  const auto look = [](uint32_t color) {
    return std::vector<Value>{Text(u"Street"), {kTextSize, 2}, {kColor, int(color)}, {kAlignAcross, 0}};
  };
  sheet.Line(kAcross, look(kRed), kLabelClass);
  sheet.Point({190, 60}, look(kBlue));  // reaches out of the view at first
  TestMap map(sheet);
  map.Draw();
  ASSERT_EQ(map.Count(kBlue), 0);
  map.camera.SetState({.centre = map.camera.ScreenToGeoPoint({190, 80})});
  map.Draw();
  EXPECT_GT(map.Count(kRed), 0);
  EXPECT_GT(map.Count(kBlue), 5 * kLetter);
}

TEST(Labels, SymbolsFollowTheirDirections) {
  const struct {
    std::u16string_view directions;
    int red, blue;
  } kCases[] = {
      {u"#fTahoma:4 r0x0000F8 s65", 1, 0},
      {u"##fTahoma:4 r0x0000F8 s65#fTahoma:4 r0xF80000 s66 x40", 1, 1},
      {u"#fTahoma:4 r0x0000F8 s65 #r0xF80000 s66", 0, 1},  // still the same symbol
      {u"#fTahoma:4 s65 shiftx=-40 z9 orient=0 unknown r0x0000F8", 1, 0},
      {u"#fTahoma r0x0000F8 s65", 0, 0},  // no size
      {u"fTahoma:4 r0x0000F8 s65", 0, 0},
      {u"#", 0, 0},
  };
  for (const auto& c : kCases) {
    TestSheet sheet;
    sheet.Point({100, 80}, {{kStyle, 0, c.directions}}, kSymbolClass);
    TestMap map(sheet);
    map.Draw();
    EXPECT_NEAR(map.Count(kRed), c.red * kLetter, c.red * 40) << (&c - kCases);
    EXPECT_NEAR(map.Count(kBlue), c.blue * kLetter, c.blue * 40) << (&c - kCases);
  }
}

}  // namespace
