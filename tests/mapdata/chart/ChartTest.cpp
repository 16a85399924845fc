#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "mapdata/ChartWriter.h"
#include "mapdata/chart/ChartDescriptor.h"
#include "mapdata/chart/ChartSheet.h"
#include "support/TempDevice.h"
#include "support/TestZip.h"

namespace {

void WriteFile(const TempDevice& device, const std::string& name, const Bytes& bytes) {
  std::filesystem::remove(device.Root() + "/" + name);
  std::ofstream(device.Root() + "/" + name, std::ios::binary)
      .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
}

Bytes SmallSheet(int32_t x) {
  SheetWriter writer;
  writer.AddPointObject(1654, {x, 0});
  return writer.Build();
}

// As far as its age is told.
Bytes ObjectSet(uint8_t version, size_t size) {
  Bytes bytes(size);
  bytes[8] = version;
  return bytes;
}

size_t SizeOf(const std::unique_ptr<jStream>& stream) { return stream ? stream->Size() : 0; }

}  // namespace

TEST(Chart, TellsWhatItsHeaderHolds) {
  const TempDevice device;
  ChartWriter writer;
  writer.AddMember("Roads", SmallSheet(1));
  writer.AddMember("areas", SmallSheet(2));
  writer.AddMember("Coverage", SmallSheet(3));
  writer.Set(ChartNumber::kWest, static_cast<uint32_t>(-500));
  writer.Set(ChartNumber::kSouth, 10);
  writer.Set(ChartNumber::kEast, 700);
  writer.Set(ChartNumber::kNorth, 90);
  writer.Set(ChartNumber::kRoadSheet, 0);
  writer.Set(ChartText::kLocalTitle, "Город Å");
  writer.Set(ChartText::kRoads, "roads");
  writer.AddSubMap("A.trmap");
  WriteFile(device, "Demo.TRMAP", writer.Build(2));

  ChartDescriptor chart;
  ASSERT_TRUE(chart.Open(u"\\Demo.trmap"));
  const ChartHeader& header = chart.Header();
  EXPECT_EQ(header.GetBounds(), (MapRect{-500, 10, 700, 90}));
  EXPECT_EQ(header.GetWideText(ChartText::kLocalTitle), u"Город Å");
  EXPECT_EQ(header.GetText(ChartText::kCopyright), "");
  EXPECT_EQ(header.GetValue(ChartNumber::kMapId), std::nullopt);
  EXPECT_EQ(header.GetRegionCount(), 1);
  EXPECT_EQ(header.GetSubMapName(0), "A.trmap");
  EXPECT_EQ(header.GetSubMapName(1), "");
  EXPECT_TRUE(chart.IsRoadSheet(0));
  EXPECT_FALSE(chart.IsRoadSheet(1));

  ASSERT_EQ(header.Layers().size(), 1u);
  const auto groups = header.GroupsOf(header.Layers()[0]);
  ASSERT_EQ(groups.size(), 1u);
  const auto sheets = header.SheetsOf(groups[0]);
  ASSERT_EQ(sheets.size(), 2u);
  EXPECT_EQ(header.NameOf(sheets[1]), "areas");
  EXPECT_EQ(header.IndexOf(sheets[1]), 1u);

  Bytes bytes;
  EXPECT_TRUE(chart.ReadSheet("COVERAGE", bytes));
  EXPECT_EQ(bytes, SmallSheet(3));
  EXPECT_FALSE(chart.ReadSheet("cover", bytes));
  EXPECT_TRUE(chart.ExtractSheetToFile("Areas", u"\\areas.out"));
  EXPECT_EQ(std::filesystem::file_size(device.Root() + "/areas.out"), SmallSheet(2).size());
}

TEST(Chart, SheetsAreSharedAndOutliveIt) {
  const TempDevice device;
  ChartWriter writer;
  writer.AddMember("roads", SmallSheet(5));
  writer.AddMember("bad", Bytes(500));
  writer.Set(ChartText::kRoads, "roads");
  writer.Set(ChartText::kCoverage, "bad");
  WriteFile(device, "a.trmap", writer.Build(2));

  ChartSheet sheet, other;
  ChartCursor object;
  {
    ChartDescriptor chart;
    ASSERT_TRUE(chart.Open(u"\\a.trmap"));
    EXPECT_FALSE(sheet.Open(chart, ChartText::kCoverage));
    EXPECT_FALSE(sheet.Open(chart, ChartText::kStreets));
    EXPECT_FALSE(sheet.SetView({}));
    EXPECT_FALSE(sheet.NextVisible(object));
    ASSERT_TRUE(sheet.Open(chart, ChartText::kRoads));
    ASSERT_TRUE(other.Open(chart, ChartText::kRoads));
    EXPECT_EQ(&sheet.Info(), &other.Info());
    EXPECT_TRUE(chart.LoadSheet(0u));
    EXPECT_FALSE(chart.LoadSheet(2u));
  }
  // Each has a place of its own.
  ASSERT_TRUE(sheet.SetView({-10, -10, 10, 10}) && other.SetView({-10, -10, 10, 10}));
  EXPECT_TRUE(sheet.NextVisible(object));
  EXPECT_TRUE(other.NextVisible(object));
  EXPECT_EQ(object->Centre(), (PlanePoint{5, 0}));
  EXPECT_FALSE(sheet.NextVisible(object));
}

TEST(Chart, TheNewerCopyOfAnObjectSetIsTaken) {
  const TempDevice device;
  ChartWriter writer;
  writer.AddMember("poi.dat", ObjectSet(5, 300));
  writer.Set(ChartText::kPoi, "poi.dat");
  writer.Set(ChartText::kTowns, "towns.dat");
  writer.Set(ChartText::kStreets, "..\\secret");
  WriteFile(device, "a.trmap", writer.Build(0));
  std::filesystem::create_directory(device.Root() + "/maps");
  WriteFile(device, "secret", ObjectSet(1, 400));
  ChartDescriptor chart;
  ASSERT_TRUE(chart.Open(u"\\a.trmap"));
  const auto open = [&](ChartText name, bool compare) {
    return SizeOf(chart.OpenObjectStream(u"\\maps", name, true, compare));
  };

  EXPECT_EQ(open(ChartText::kPoi, true), 300u) << "there is no copy";
  const struct {
    uint8_t version;
    size_t size, taken;
  } cases[] = {{4, 310, 300}, {5, 310, 300}, {6, 310, 310}, {9, 20, 300}};
  for (const auto& [version, size, taken] : cases) {
    WriteFile(device, "maps/poi.dat", ObjectSet(version, size));
    EXPECT_EQ(open(ChartText::kPoi, true), taken) << int(version) << ", " << size;
    EXPECT_EQ(open(ChartText::kPoi, false), 300u);
  }

  EXPECT_EQ(open(ChartText::kTowns, false), 0u);
  WriteFile(device, "maps/towns.dat", ObjectSet(1, 350));
  EXPECT_EQ(open(ChartText::kTowns, false), 350u) << "a member that the chart lacks";
  EXPECT_EQ(open(ChartText::kStreets, false), 0u) << "outside the folder";
  EXPECT_EQ(open(ChartText::kSpeedCameras, false), 0u);
}

TEST(Chart, DamagedHeadersAreRefused) {
  const TempDevice device;
  ChartWriter writer;
  writer.AddMember("roads", SmallSheet(5));
  const Bytes good = writer.Build(1);
  const auto opens = [&](const Bytes& bytes) {
    WriteFile(device, "a.trmap", bytes);
    ChartDescriptor chart;
    return chart.Open(u"\\a.trmap");
  };
  EXPECT_TRUE(opens(good));
  EXPECT_FALSE(opens(Bytes(good.begin(), good.end() - 1)));
  EXPECT_FALSE(opens(Bytes(good.begin(), good.begin() + 100)));
  for (size_t table = 0; table < 8; ++table) {
    Bytes damaged = good;
    damaged[24 + table * 8 + 4 + 3] = 0x80;  // the count
    EXPECT_FALSE(opens(damaged)) << "table " << table;
  }
  Bytes noValues = good;
  std::fill_n(noValues.begin() + offsetof(ChartFileHeader, values) + 4, 4, 0);
  EXPECT_FALSE(opens(noValues));
  ChartDescriptor chart;
  EXPECT_FALSE(chart.Open(u"\\missing.trmap"));
  EXPECT_FALSE(chart.Load(u"\\a.txt"));
}

TEST(Chart, TextHeadersTellTheSame) {
  const TempDevice device;
  const auto load = [&](const std::string& text, ChartDescriptor& chart) {
    std::filesystem::remove(device.Root() + "/Region1.dcm");
    WriteTestZip(device.Root() + "/Region1.dcm", {{"Catalog", text}, {"poi", "12345"}});
    return chart.Load(u"\\Region1.dcm");
  };
  const std::string keys =
      "free text\r\n"
      "#uniqueid: 77\r\n#title:One  |rest\r\n#title:Two\r\n#codepage:1251\r\n#unknown:1\r\n"
      "#generalMap:1\r\n#globalMap:0\r\n#scale:2000\r\n#$A.trmap\r\n#$B.trmap\r\n#version:3\n";
  const std::string place = "1 60.5 -30.25 59.5 180 0 0 0\n";
  const std::string sheets =
      "#areaheight:5\n"
      "#roadlines on\n"
      "s1 60 10 59 20 0 50000 7 1\n"
      "s2 61 10 59 20 0 50000 7 0\n"
      "ignored 61 0 59 20 0 50000 7 0\n"
      "@*&roads.dat 61 10 59 20 0 0 9 0\n"
      "#layer<\xD1\xE0\xE4>off, POI\n"
      "s3 61 10 59 25 100 200 7 0\n";

  ChartDescriptor chart;
  ASSERT_TRUE(load(keys + place + sheets, chart));
  const ChartHeader& header = chart.Header();
  const struct {
    ChartNumber number;
    uint32_t value;
  } numbers[] = {{ChartNumber::kMapId, 77},         {ChartNumber::kVersion, 3},         {ChartNumber::kGeneralMap, 1},
                 {ChartNumber::kRegionMap, 1},      {ChartNumber::kDisplayScale, 2000}, {ChartNumber::kRoadSheet, 2},
                 {ChartNumber::kRoadSheetOrder, 9}, {ChartNumber::kSheetFormat, 0}};
  for (const auto& [number, value] : numbers) EXPECT_EQ(header.GetValue(number), value) << int(number);
  EXPECT_EQ(header.GetText(ChartText::kTitle), "One");
  EXPECT_EQ(header.GetText(ChartText::kTowns), "Region1.tnm");
  EXPECT_EQ(header.GetText(ChartText::kRoads), "roads.dat");
  EXPECT_EQ(header.GetSubMapName(1), "B.trmap");
  constexpr double kUnits = 2147483648.0 / 180;
  EXPECT_EQ(header.GetBounds(), (MapRect{static_cast<int32_t>(-30.25 * kUnits), static_cast<int32_t>(59.5 * kUnits),
                                         INT32_MAX, static_cast<int32_t>(60.5 * kUnits)}));
  EXPECT_EQ(header.GetCenter().y, static_cast<int32_t>(60 * kUnits));

  ASSERT_EQ(header.Layers().size(), 2u);
  const auto groups = header.GroupsOf(header.Layers()[0]);
  ASSERT_EQ(groups.size(), 2u);
  EXPECT_EQ(groups[0].sheetCount, 2);
  EXPECT_EQ(groups[0].rect.bottom, static_cast<int32_t>(61 * kUnits));
  EXPECT_EQ(groups[1].scaleUpTo, kNoValue);
  const ChartSheetRecord& first = header.SheetsOf(groups[0])[0];
  EXPECT_EQ(first.areaHeight, 5u);
  EXPECT_EQ(first.flags, ChartSheetRecord::kRoadLines | ChartSheetRecord::kPacked);
  EXPECT_EQ(header.NameOf(header.Layers()[1]), u"Сад");
  EXPECT_FALSE(header.Layers()[1].visible);
  EXPECT_TRUE(header.Layers()[1].poi);
  Bytes member;
  EXPECT_TRUE(chart.ReadSheet("poi", member));
  EXPECT_EQ(member.size(), 5u);

  const struct {
    const char* what;
    std::string text;
  } refused[] = {
      {"no key", "title"},
      {"no place", keys},
      {"nothing behind the place", keys + place},
      {"a layer without its sign", keys + place + "#layer x\ns3 61 10 59 25 100 200 7 0\n"},
      {"a layer at the end", keys + place + "s1 60 10 59 20 0 5 7 1\n#layer<x>"},
      {"a named layer without a code page",
       "#title:x\n" + place + "s1 60 10 59 20 0 5 7 1\n#layer<x>\ns2 6 1 5 2 0 5 7 1\n"},
      {"two road sheets", keys + place + "@a 61 10 59 20 0 0 9 0\n@b 61 10 59 20 0 0 9 0\n"},
  };
  for (const auto& [what, text] : refused) EXPECT_FALSE(load(text, chart)) << what;
}
