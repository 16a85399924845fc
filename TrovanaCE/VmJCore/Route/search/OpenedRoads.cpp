#include "VmJCore/Route/search/OpenedRoads.h"

#include <cstdlib>

#include "VmJCore/Route/graph/jNdxCache.h"
#include "VmJCore/Route/graph/jNdxGraph.h"

OpenedRoads::~OpenedRoads() {
  for (const int32_t way : opened_) {
    cache_.SetOpen(way, false);
    graph_.RefreshElement(cache_, static_cast<uint32_t>(std::abs(way)));
  }
}

void OpenedRoads::Open(uint32_t element) {
  for (const int32_t way : {static_cast<int32_t>(element), -static_cast<int32_t>(element)}) {
    if (!cache_.IsClosed(way)) continue;
    cache_.SetOpen(way, true);
    opened_.push_back(way);
  }
  graph_.RefreshElement(cache_, element);
}

// What is opened is looked at next, so the list of it is the queue.
void OpenedRoads::OpenAround(std::span<const jRoadPoint> points) {
  size_t next = opened_.size();
  for (const jRoadPoint& point : points) {
    const uint32_t element = static_cast<uint32_t>(std::abs(point.element));
    if (element < graph_.ElementCount()) Open(element);
  }
  for (; next < opened_.size(); ++next) {
    // Both ways: what leads here is left against its direction.
    for (const int32_t way : {opened_[next], -opened_[next]}) {
      for (const RoadLink link : graph_.LinksOf(graph_.StateOf(way))) {
        if (graph_.IsClosed(link.Target())) Open(graph_.ElementOf(link.Target()));
      }
    }
  }
}
