// What the program pays for its charts at the start and for every frame, against the least that it has to do for it.
#include <filesystem>
#include <numeric>

#include "Bench.h"
#include "mapdata/MapFolder.h"

namespace {

// A square country of districts of one degree, a country's chart over each row, and a map of the world.
void WriteCharts(MapFolder& folder, uint32_t count) {
  constexpr uint32_t kColumns = 20;
  uint32_t id = 1;
  const auto place = [](uint32_t column, uint32_t row) {
    return Box{10.0 + column, 35.0 + row, 11.0 + column, 36.0 + row};
  };
  for (uint32_t row = 0; id < count; ++row) {
    std::vector<std::string> districts;
    for (uint32_t column = 0; column < kColumns && id + 1 < count; ++column, ++id) {
      districts.push_back("district" + std::to_string(id) + ".trmap");
      folder.Write(districts.back(),
                   {.box = place(column, row), .mapId = id, .title = "District " + std::to_string(id)});
    }
    ChartSketch country = {
        .box = place(0, row), .mapId = id++, .maxScale = 1'000'000, .regionMap = 1, .subMaps = districts};
    country.box.east += kColumns - 1;
    if (id < count) folder.Write("country" + std::to_string(row) + ".trmap", country);
  }
  folder.Write("world.trmap", {.box = {-170, -80, 170, 80}, .mapId = id, .maxScale = 50'000'000, .generalMap = true});
}

uint64_t Sum(std::span<const int> numbers) { return std::accumulate(numbers.begin(), numbers.end(), uint64_t{1}); }

// The choice for a view where four districts meet, against asking each of 500 rectangles whether it lies in the view.
const Bench choice([] {
  MapFolder folder;
  WriteCharts(folder, 500);
  Start start;
  std::vector<MapRect> rects;
  for (const ChartRecord& chart : start.maps.Charts()) rects.push_back(chart.rect);
  const MapRegion view = ViewOf({19.95, 44.97, 20.05, 45.03});
  constexpr int kFrames = 10'000;
  const auto ours = [&] {
    uint64_t sum = 0;
    for (int i = 0; i < kFrames; ++i) sum += Sum(start.maps.SelectChartsForView(view, 10'000 + i % 2));
    return sum;
  };
  const auto rectangles = [&] {
    uint64_t sum = 0;
    for (int i = 0; i < kFrames; ++i) {
      for (const MapRect& rect : rects) {
        sum += rect.left < view.right - i && rect.right > view.left && rect.top < view.bottom && rect.bottom > view.top;
      }
    }
    return sum;
  };
  CompareWithFloor("choice_among_500_charts", ours, rectangles);
});

// A start with 200 charts that are as the atlas says, against looking at the files and reading the atlas.
const Bench unchanged([] {
  MapFolder folder;
  WriteCharts(folder, 200);
  Start();
  const auto ours = [] { return uint64_t(Start().maps.GetChartCount()); };
  const auto filesOnly = [&folder] {
    uint64_t sum = 0;
    for (const auto& file : std::filesystem::directory_iterator(folder.Path(""))) {
      sum += static_cast<uint64_t>(file.last_write_time().time_since_epoch().count());
    }
    std::ifstream atlas(folder.Path("TrMaps.atlas"), std::ios::binary);
    const std::string bytes(std::filesystem::file_size(folder.Path("TrMaps.atlas")), '\0');
    atlas.read(const_cast<char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    return sum + bytes.size();
  };
  CompareWithFloor("start_with_200_charts", ours, filesOnly);
});

}  // namespace
