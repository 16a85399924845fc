// A good chart with a few words changed and its end cut off: whatever opens can be read to its end, and soon. In one of
// its sheets each object lists the parts of all others.
#include <fstream>

#include "Sheets.h"
#include "mapdata/chart/ChartDescriptor.h"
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
  chart.AddMember("shared", SheetOfSharedParts(2000));
  chart.Set(ChartText::kRoads, "roads");
  chart.AddSubMap("a");
  return chart.Build(2);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TempDevice device;
  static const Bytes good = GoodChart();
  if (size < 2) return 0;
  const Bytes bytes = Damaged(good, data, size);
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
