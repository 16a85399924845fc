// A good chart with a few words changed and its end cut off: whatever opens can be read to its end.
#include <fstream>

#include "mapdata/ChartWriter.h"
#include "mapdata/chart/ChartDescriptor.h"
#include "mapdata/chart/ChartSheet.h"
#include "support/TempDevice.h"

namespace {

Bytes GoodChart() {
  ChartWriter chart;
  for (const bool other : {false, true}) {
    SheetWriter sheet({.shortPoints = other, .geometryRects = other, .objectRects = !other, .shortRects = other});
    sheet.AddNothing();
    sheet.AddAttribute(kShownUpTo, SheetValueType::kUint32, 50000);
    sheet.AddText(1668, u"Road");
    const uint32_t road = sheet.AddGeometry({{0, 0}, {10, 10}, {2000, 10}, {2000, 30000}, {50, 60}});
    sheet.AddLineOrArea(SheetObjectRecord::kLine, 1652, {{road, 0}});
    const uint32_t ring = sheet.AddGeometry({{0, 0}, {100, 0}, {100, 100}, {0, 0}}, {10, 20, 30, 10});
    sheet.AddLineOrArea(SheetObjectRecord::kArea, 1653, {{ring, SheetPart::kBeginsRing}, {road, 0}});
    sheet.AddTriangles({0xFF, 1, 0, 0, 0, 3, 3});
    sheet.AddPointObject(1654, {5, 5});
    if (other) sheet.SetOrder({Uint24(3), Uint24(1), Uint24(2)});
    sheet.SetCoarse(40000, {Uint24(2)});
    chart.AddMember(other ? "other" : "roads", sheet.Build());
  }
  chart.Set(ChartText::kRoads, "roads");
  chart.AddSubMap("a");
  return chart.Build(2);
}

void ReadSheet(std::shared_ptr<const SheetDecoder> decoder) {
  ChartSheet sheet;
  if (!sheet.Open(decoder)) return;
  ChartCursor object;
  SheetElement element;
  std::vector<uint16_t> corners;
  uint64_t sum = 0;
  for (const uint32_t level : {SheetScan::kAllLevels, 10000u, 60000u}) {
    sheet.SetView({-100, -100, 3000, 3000}, level);
    while (sheet.NextVisible(object)) {
      if (object.ReadAttributes()) {
        for (const SheetAttribute& attribute : object.Attributes()) {
          for (const char16_t c : attribute.Text()) sum += c;
          if (attribute.kind == SheetAttribute::kText && attribute.text[attribute.length] != 0) __builtin_trap();
        }
      }
      while (object.NextElement(element)) {
        for (const PlanePoint& point : element.points) sum += point.x ^ point.y;
        for (const int16_t height : element.heights) sum += height;
      }
      if (decoder->ReadTriangles(object->index, corners) && corners.size() % 3) __builtin_trap();
    }
  }
  for (uint32_t i = 0; i < 10; ++i) sum += sheet.ReadGeometry(i, element);
  static volatile uint64_t result;
  result = sum;
}

}  // namespace

// The input: how much is cut, then the place and the new value of each changed word.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TempDevice device;
  static const Bytes good = GoodChart();
  if (size < 2) return 0;
  Bytes bytes(good.begin(), good.end() - (data[0] << 8 | data[1]) % good.size());
  for (size_t i = 2; i + 6 <= size && bytes.size() > 4; i += 6) {
    std::copy_n(data + i + 2, 4, bytes.begin() + (data[i] << 8 | data[i + 1]) % (bytes.size() - 4));
  }
  const std::string path = device.Root() + "/chart.trmap";
  std::filesystem::remove(path);
  std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), bytes.size());

  ChartDescriptor chart;
  if (!chart.Open(u"\\chart.trmap")) return 0;
  const ChartHeader& header = chart.Header();
  size_t names = 0;
  for (const ChartLayer& layer : header.Layers()) {
    names += header.NameOf(layer).size();
    for (const ChartGroup& group : header.GroupsOf(layer)) {
      for (const ChartSheetRecord& sheet : header.SheetsOf(group)) names += header.NameOf(sheet).size();
    }
  }
  for (uint32_t i = 0; i < header.Sheets().size() && i < 10; ++i) ReadSheet(chart.LoadSheet(i));
  ReadSheet(chart.OpenSheetDecoder(ChartText::kRoads));
  header.GetWideText(ChartText::kTitle);
  header.GetSubMapName(0);
  return names > 100'000'000;
}
