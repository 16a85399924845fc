// Charts that hold anything: what makes sense is drawn, the rest does no harm.
#include <gtest/gtest.h>

#include <random>

#include "TestMap.h"

namespace {

constexpr MapRect kClip = {40, 30, 160, 130};
constexpr uint32_t kUntouched = 0x4C4C48;

// Draws the map flat and tilted into a part of the device. Nothing may appear outside of it.
void DrawEveryWay(TestMap& map) {
  for (const double pitchDeg : {0.0, 40.0, 75.0}) {
    for (const uint32_t scale : {800u, 10000u, 300000u}) {
      for (const UpdateLevel level : {kQuickFrame, kFullFrame}) {
        map.camera.SetState({.scale = scale, .rotationDeg = scale / 1000.0, .pitchDeg = pitchDeg});
        map.params.night = level == kFullFrame;
        map.Draw(level, kClip, kUntouched);
        const int outside = kMapWidth * kMapHeight - 120 * 100;
        ASSERT_EQ(map.Count(kUntouched) - map.Count(kUntouched, kClip), outside) << pitchDeg << " " << scale;
      }
    }
  }
}

std::vector<SheetSketch> Sheets(std::vector<Bytes> contents) {
  std::vector<SheetSketch> sheets;
  for (Bytes& content : contents) {
    const auto number = static_cast<uint32_t>(sheets.size());
    sheets.push_back({.name = "s" + std::to_string(number),
                      .drawOrder = number % 3 * 15000,
                      .areaHeight = number % 2,
                      .content = std::move(content)});
  }
  return sheets;
}

TEST(HostileMap, DrawsAbsurdObjects) {
  constexpr int kFar = 800'000;  // a coordinate has 24 bits
  const std::u16string letters(5000, u'a');
  const std::u16string_view longText = letters;
  TestSheet sheet;
  std::vector<TestSheet::Places> rings;
  for (int i = 0; i < 3000; ++i) rings.push_back({{i % 200, i / 20}, {i % 200 + 30, i / 20}, {i % 200, i / 20 + 30}});
  sheet.Area(rings, {{kColor, int(kBlue)}});
  TestSheet::Places spiral;
  for (int i = 0; i < 30000; ++i) spiral.push_back({100 + i % 7 * (i % 2 ? i : -i), 80 + i % 5 * (i % 3 ? i : -i)});
  for (const std::u16string_view style :
       {u"##r1F0000 w2000000000", u"##r001F00 w-5 y2000000000", u"##r00001F w20 p1", u"##r00001F w20 p0:0:0",
        u"##r1 w3 p-5:7", u"##w30#w0 p99999999:1#w0 y5#w0 y-5", u"#fTahoma:2000000000 s65", u"##fTahoma:3 s97 dx1 d1",
        u"##fTahoma:3 s97 dx-1 d0", u"#", u"##", u"#*k}"}) {
    for (const int level : {0, 1}) {
      const std::vector<Value> values = {{kStyle, 0, style}, {kLineLevel, level}};
      sheet.Line({{-kFar, -kFar}, {kFar, kFar}, {-kFar, kFar / 2}}, values);
      sheet.Line(spiral, values);
      sheet.Line({{90, 70}, {90, 70}, {90, 70}}, values);
      sheet.Area({spiral, {{-kFar, 0}, {kFar, 1}, {0, kFar}}}, values);
      sheet.Point({100, 80}, values, kSymbolClass);
    }
  }
  for (const int number : {0, 1, -1, INT32_MAX, INT32_MIN}) {
    const std::vector<Value> values = {{kText, 0, longText.substr(0, 20 + number % 10)},
                                       {kTextSize, number},
                                       {kOffset, number},
                                       {kAngle, number},
                                       {kAlignAcross, number},
                                       {kShieldBox, number},
                                       {kColor, number},
                                       {kFont, 0, longText}};
    sheet.Point({100, 80}, values);
    sheet.Line({{-kFar, 80}, {kFar, 81}}, values, kLabelClass);
    sheet.Line(kAcross, {{kColor, number}, {kLineWidth, number}, {kOffset, number}, {kRoadClass, number}});
  }
  sheet.Point({100, 80}, {{kText, 0, longText}, {kTextSize, 1}});
  sheet.Point({100, 80}, {{kText, 0, u"~r"}, {kTextSize, 3}});
  for (const bool classified : {true, false}) {
    TestMap map(Sheets({sheet.writer.Build()}), classified);
    DrawEveryWay(map);
  }
}

// Bytes of good sheets, changed at random.
TEST(HostileMap, DrawsDamagedSheets) {
  TestSheet good;
  for (int i = 0; i < 12; ++i) {
    good.Area({{{i * 9, 10}, {i * 9 + 40, 10}, {i * 9 + 20, 60}, {i * 9 + 15, 90}}}, {{kColor, i * 1000}});
    good.Line({{i * 9, 0}, {i * 9 + 10, 80}, {i * 9, 160}}, {{kRoadClass, 0}});
    good.Line({{i * 9, 0}, {i * 9 + 10, 80}, {i * 9, 160}}, {{kStyle, 0, u"##r0000F8 w12#r00FC00 w4 p9:9"}});
    good.Line({{i * 9, 0}, {i * 9 + 10, 160}}, {{kText, 0, u"abcde"}, {kTextSize, 2}}, kLabelClass);
    good.Point({i * 9, 20 + i * 6}, {{kText, 0, u"~r12~ab"}, {kTextSize, 2}});
  }
  const Bytes whole = good.writer.Build();
  std::mt19937 random(11);
  std::vector<Bytes> damaged(150, whole);
  for (Bytes& bytes : damaged) {
    const size_t from = random() % 2 ? 0 : sizeof(SheetBlockHeader) + sizeof(SheetTables);
    for (uint32_t i = random() % 20 + 1; i > 0; --i) {
      bytes[from + random() % (bytes.size() - from)] = random() % 3 ? static_cast<uint8_t>(random()) : 0xFF;
    }
    std::memcpy(bytes.data(), SheetBlockHeader::kMagic, 4);
  }
  TestMap map(Sheets(std::move(damaged)));
  DrawEveryWay(map);
}

}  // namespace
