// Jam packets, snapshots and forecasts: whatever a router takes of them, it can still be searched.
#include "TrUtils/files/jStream.h"
#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/RoadChart.h"
#include "VmJCore/Route/search/RouteSearch.h"

namespace {

Bytes Ring() {
  RoadChart chart;
  chart.Add({{0, 0}, {1000, 0}}, {.from = 1, .to = 2});
  chart.Add({{1000, 0}, {1000, 1000}}, {.from = 2, .to = 3});
  chart.Add({{1000, 1000}, {0, 0}}, {.from = 3, .to = 1});
  return chart.Build();
}

// The input behind a beginning that is right.
Bytes Behind(std::string_view head, std::span<const uint8_t> input) {
  Bytes bytes(head.begin(), head.end());
  bytes.insert(bytes.end(), input.begin(), input.end());
  return bytes;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static RoadDevice device(Ring());
  const std::span<const uint8_t> input(data, size);
  MapRouter& router = *device.router;
  router.Reload();
  for (const Bytes& bytes : {Behind("", input), Behind("JAM05................", input)}) {
    for (const uint32_t variant : {RouterTraffic::kSnapshot, RouterTraffic::kRecords}) {
      if (!router.Jams().RefreshJams({bytes, variant, 0, 1, size % 2 == 0}, 1)) continue;
      const jRoadPoint start = {.element = 1}, finish = {.element = 3};
      RouteSearch().FindRoute(router, device.settings, {&start, 1}, {&finish, 1});
    }
  }

  const Bytes forecast = Behind("JVS01", input);
  jMemStream file(forecast);
  const std::optional<ForecastTable> table = ForecastTable::Load(file, {});
  const std::optional<uint32_t> slot = table ? table->FindSlot(static_cast<int64_t>(size) * 9'999'991) : std::nullopt;
  std::vector<JamRecord> records;
  if (slot) (void)ForecastTable::ReadSlot(file, *slot, records);
  return 0;
}
