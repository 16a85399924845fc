// The roads of a large town, decoded as a frame needs them, against merely copying their bytes.
#include <cstring>
#include <random>

#include "Bench.h"
#include "mapdata/ChartWriter.h"
#include "mapdata/chart/ChartSheet.h"

namespace {

constexpr int32_t kSide = 448;    // crossings in a row
constexpr int32_t kBlock = 1000;  // plane units between them: 100 m

// Numbered so that neighbours have neighbouring numbers.
PlanePoint CrossingAt(uint32_t number) {
  PlanePoint place;
  for (int bit = 0; bit < 9; ++bit) {
    place.x |= static_cast<int32_t>(number >> (2 * bit) & 1) << bit;
    place.y |= static_cast<int32_t>(number >> (2 * bit + 1) & 1) << bit;
  }
  return place;
}

// From every crossing a road east and a road south, each bending at up to ten places.
Bytes Town() {
  SheetWriter writer({.originX = 0, .originY = 0});
  std::minstd_rand random(1);
  writer.AddNothing();
  writer.AddGeometry({{0, 0}, {0, 0}});
  for (uint32_t number = 0; number < 512 * 512; ++number) {
    const PlanePoint from = CrossingAt(number);
    if (from.x >= kSide || from.y >= kSide) continue;
    for (const bool south : {false, true}) {
      const int32_t bends = static_cast<int32_t>(random() % 11);
      SheetWriter::Points road;
      for (int32_t i = 0; i <= bends + 1; ++i) {
        const int32_t along = kBlock * i / (bends + 1);
        const int32_t aside = i == 0 || i > bends ? 0 : static_cast<int32_t>(random() % 100);
        road.push_back({from.x * kBlock + (south ? aside : along), from.y * kBlock + (south ? along : aside)});
      }
      writer.AddAttribute(kShownUpTo, SheetValueType::kUint32, 100000);
      writer.AddAttribute(17508, SheetValueType::kUint32, static_cast<uint32_t>(random() % 7));
      writer.AddAttribute(1651, SheetValueType::kUint32, 1);
      writer.AddLineOrArea(SheetObjectRecord::kLine, 1652, {{writer.AddGeometry(road), 0}});
    }
  }
  return writer.Build();
}

struct Found {
  uint64_t objects = 0;
  uint64_t sum = 0;
};

Found Read(ChartSheet& sheet, const MapRect& view) {
  Found found;
  ChartCursor object;
  SheetElement element;
  sheet.SetView(view, 10000);
  while (sheet.NextVisible(object)) {
    ++found.objects;
    if (!object.ReadAttributes()) continue;
    found.sum += object.Attributes()[1].Number();
    while (object.NextElement(element)) found.sum += element.points.size() + element.points.back().x;
  }
  return found;
}

const Bench decode([] {
  const Bytes town = Town();
  ChartSheet sheet;
  sheet.Open(DecodeSheet(town));
  const uint32_t roads = sheet.Info().objectCount;
  Bytes copy(town.size());

  const MapRect all = {-1, -1, kSide * kBlock, kSide * kBlock};
  std::fprintf(stderr, "%u roads, %zu bytes each\n", roads, town.size() / roads);
  const auto copying = [&] {
    std::memcpy(copy.data(), town.data(), town.size());
    return uint64_t{copy[town.size() / 2]};
  };
  CompareWithFloor(
      "sheet_opened", [&] { return uint64_t{DecodeSheet(town)->Info().objectCount}; }, copying);
  CompareWithFloor(
      "sheet_full_view", [&] { return Read(sheet, all).sum; }, copying);

  // What a screen shows at 1:5,000, at a thousand places.
  std::vector<MapRect> views;
  std::minstd_rand random(2);
  for (int i = 0; i < 1000; ++i) {
    const int32_t x = static_cast<int32_t>(random() % (kSide - 10)) * kBlock,
                  y = static_cast<int32_t>(random() % (kSide - 10)) * kBlock;
    views.push_back({x, y, x + 10 * kBlock, y + 6 * kBlock});
  }
  uint64_t found = 0;
  for (const MapRect& view : views) found += Read(sheet, view).objects;
  const size_t bytes = town.size() / roads * found / views.size();
  std::fprintf(stderr, "%llu roads in a small view\n", static_cast<unsigned long long>(found / views.size()));
  CompareWithFloor(
      "sheet_small_views",
      [&] {
        uint64_t sum = 0;
        for (const MapRect& view : views) sum += Read(sheet, view).sum;
        return sum;
      },
      [&] {
        uint64_t sum = 0;
        for (size_t i = 0; i < views.size(); ++i) {
          const size_t place = i * 7919 * 64 % (town.size() - bytes);
          std::memcpy(copy.data(), town.data() + place, bytes);
          sum += copy[bytes / 2];
        }
        return sum;
      });
});

}  // namespace
