// A chart's road graph, its cache and an update file with a few words changed and their ends cut off: whatever is
// accepted can be walked from every state, and changed by the update.
#include "TrUtils/files/jStream.h"
#include "VmJCore/Route/graph/jJam.h"
#include "VmJCore/Route/graph/jNdxCache.h"
#include "VmJCore/Route/graph/jNdxGraph.h"
#include "VmJCore/Route/graph/jRouUpdate.h"
#include "fuzz/Damage.h"
#include "support/TempDevice.h"
#include "tools/demo/charts/writers/GraphWriter.h"

namespace {

using Bytes = std::vector<uint8_t>;

constexpr jMapIdentity kMap = {.mapId = 7, .version = 3};

demo::GraphWriter Town() {
  demo::GraphWriter town;
  for (int32_t x = 0; x < 4; ++x) {
    for (int32_t y = 0; y < 4; ++y) {
      const uint32_t junction = static_cast<uint32_t>(4 * x + y);
      const PlanePoint from = {1000 * x, 1000 * y};
      town.AddRoad({.from = junction, .to = junction + 4}, std::vector<PlanePoint>{from, {from.x + 1000, from.y}});
      town.AddRoad({.from = junction, .to = junction + 1}, std::vector<PlanePoint>{from, {from.x, from.y + 1000}});
    }
  }
  return town;
}

Bytes UpdateFile() {
  const uint32_t words[] = {0x44505543, 4, 1,     0, 0, 2,     0x500 | 30, 0x40000600, 2, 1,    1,
                            3,          1, 0x701, 0, 1, 0x802, 1,          0x803,      1, 0x901};
  Bytes file(sizeof words);
  std::memcpy(file.data(), words, sizeof words);
  file.insert(file.begin() + 20, 2, 0);  // the map's number
  return file;
}

uint64_t Walk(const jNdxGraph& graph, const jNdxCache& cache) {
  uint64_t sum = 0;
  std::vector<int32_t> ways;
  std::vector<JamSpeed> speeds;
  jJamDense traffic(graph, cache);
  for (uint32_t state = 1; state < graph.StateCount(); ++state) {
    for (const RoadLink link : graph.LinksOf(state)) {
      sum += graph.States()[link.Target()].driveTime + graph.Length(graph.ElementOf(link.Target()));
      traffic.SetSpeed(state, {30, link.Target()});
    }
    traffic.AddSpeeds(state, speeds);
    graph.AddSuccessors(graph.WayOf(state), ways);
    sum += graph.UturnOf(state).word + cache.SpeedKmh(graph.WayOf(state));
    RoadElementInfo info;
    if (cache.GetInfo(graph.WayOf(state), info)) sum += info.street;
  }
  return sum + ways.size() + speeds.size();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TempDevice device;
  static const Bytes goodCache = Town().BuildCache(kMap, 0.1), goodGraph = Town().BuildGraph(kMap),
                     goodUpdate = UpdateFile();
  Damage damage(data, size);
  jNdxCache cache;
  jNdxGraph graph;
  jMemStream cacheStream(damage.Apply(goodCache)), graphStream(damage.Apply(goodGraph));
  if (!cache.Load(cacheStream, kMap) || !graph.Load(graphStream, kMap, cache)) return 0;
  uint64_t sum = Walk(graph, cache);
  jRouUpdate update;
  const bool isUpdate = update.Read(damage.Apply(goodUpdate), kMap);
  if (size == 0 && !isUpdate) __builtin_trap();  // what isn't damaged is good
  if (isUpdate) {
    update.Apply(cache, graph);
    cache.DropClosed();
    graph.Refresh(cache);
    sum += Walk(graph, cache);
  }
  static volatile uint64_t result;
  result = sum;
  return 0;
}
