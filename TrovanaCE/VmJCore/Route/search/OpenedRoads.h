// Lets a drive begin and end on roads that the route settings have closed. It opens the connected closed roads around
// both ends, and its destructor closes them again.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "VmJCore/Route/RouteTypes.h"

class jNdxCache;
class jNdxGraph;

class OpenedRoads {
public:
  OpenedRoads(jNdxCache& cache, jNdxGraph& graph) : cache_(cache), graph_(graph) {}
  ~OpenedRoads();
  OpenedRoads(const OpenedRoads&) = delete;
  OpenedRoads& operator=(const OpenedRoads&) = delete;

  // Points that lie on no road of the chart are passed over.
  void OpenAround(std::span<const jRoadPoint> points);

private:
  void Open(uint32_t element);

  jNdxCache& cache_;
  jNdxGraph& graph_;
  std::vector<int32_t> opened_;  // ways
};
