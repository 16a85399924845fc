// How the maps document keeps road graphs without knowing what they are: the route code makes the routers, the document
// keeps two for each chart and drops those not used for longest when they take too much memory. Core thread only.
#pragma once

#include <cstddef>
#include <memory>

class MapRouterBase {
public:
  virtual ~MapRouterBase() = default;
};

enum class RouterKind { kRoads, kYards };

// Where routers account for what they load. It lives as long as the document.
class SizeBudget {
public:
  // May drop routers of other charts, but none that somebody holds.
  virtual void Add(int chart, size_t size) = 0;
  virtual void Release(size_t size) = 0;

protected:
  ~SizeBudget() = default;
};

// Makes the routers. OnRouterMade comes when the router can be had from the document: then traffic is put on its roads.
class MapRouterFactory {
public:
  virtual std::shared_ptr<MapRouterBase> CreateMapRouter(SizeBudget& budget, int chart, RouterKind kind) = 0;
  virtual void OnRouterMade(int chart) = 0;

protected:
  ~MapRouterFactory() = default;
};
