// Atlases with any bytes changed, cut anywhere. What is accepted has to answer for places.
#include <cstring>

#include "geo/lines/PackedPoints.h"
#include "mapdata/AtlasFile.h"
#include "mapdata/AtlasFormat.h"
#include "mapdata/CoverageTrace.h"

using namespace std::string_literals;

namespace {

struct Table final : ChartTable {
  using ChartTable::SetCharts;
};

volatile int answers;  // so that all that is read is needed

void Ask(const ChartTable& charts) {
  const GeoPoint points[] = {{59.5, 30.5}, {0, 0}, {-89, 179}};
  answers = charts.FindChartForPoints(points) + charts.FindNextTopChart() + charts.FindNextGeneralMap();
  for (int i = 0; i < charts.GetChartCount(); ++i) {
    CoverageTrace trace;
    if (trace.Begin(charts, i, points[0])) answers = static_cast<int>(trace.GoTo(points[1]).size());
    answers = charts.FindChartByName(charts.GetChart(i)->path) + charts.FindNextChild(charts.GetChart(i)->parent, i);
  }
}

// Two charts with everything that a chart can have.
std::vector<uint8_t> SoundAtlas() {
  const std::vector<MapPoint> ring = {{1000, 1000}, {9000000, 1000}, {9000000, 90000}, {1000, 90000}, {1000, 1000}};
  const std::vector<uint8_t> coverage = PackedPoints::Encode(ring, 3);
  const std::u16string names = u"\\Maps\\a.trmap\0\\Maps\\b.trmap\0"s;
  const std::u16string texts = u"\0Title\0Land\0"s;
  AtlasHeader header;
  AtlasChart charts[2];
  header.charts = {sizeof header, 2};
  header.coverage = {header.charts.offset + uint32_t{sizeof charts}, static_cast<uint32_t>(2 * coverage.size())};
  header.names = {header.coverage.offset + header.coverage.count, static_cast<uint32_t>(names.size())};
  header.texts = {header.names.offset + 2 * header.names.count, static_cast<uint32_t>(texts.size())};
  for (uint32_t i = 0; i < 2; ++i) {
    charts[i].rect = {0, 0, 10000000, 100000};
    charts[i].flags = ChartRecord::kEnabled;
    charts[i].name = 14 * i;
    charts[i].coverageSize = static_cast<uint32_t>(coverage.size());
    charts[i].coverage = i * charts[i].coverageSize;
    charts[i].parent = i == 0 ? 1 : ChartRecord::kTopLevel;
  }
  charts[0].title = 1;
  charts[0].country = 7;

  std::vector<uint8_t> file;
  const auto append = [&file](const void* data, size_t size) {
    file.insert(file.end(), static_cast<const uint8_t*>(data), static_cast<const uint8_t*>(data) + size);
  };
  append(&header, sizeof header);
  append(charts, sizeof charts);
  append(coverage.data(), coverage.size());
  append(coverage.data(), coverage.size());
  append(names.data(), 2 * names.size());
  append(texts.data(), 2 * texts.size());
  return file;
}

}  // namespace

// The input is changes, an offset and a value each, and may end with a length to cut to.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const std::vector<uint8_t> sound = SoundAtlas();
  std::vector<uint8_t> bytes = sound;
  for (; size >= 3; data += 3, size -= 3) bytes[(data[0] | data[1] << 8) % bytes.size()] = data[2];
  if (size == 2) bytes.resize((data[0] | data[1] << 8) % bytes.size());
  bytes.shrink_to_fit();

  jMemStream stream(bytes);
  std::vector<ChartRecord> charts;
  if (!ReadAtlas(stream, charts)) {
    if (bytes == sound || !charts.empty()) __builtin_trap();
    return 0;
  }
  Table table;
  table.SetCharts(std::move(charts));
  Ask(table);
  return 0;
}
