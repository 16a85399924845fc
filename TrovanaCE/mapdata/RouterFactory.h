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

// Routers report the memory that they load to this budget. It lives as long as the document.
class SizeBudget {
public:
  // Adding may evict the routers of other charts, but never one that is in use.
  virtual void Add(int chart, size_t size) = 0;
  virtual void Release(size_t size) = 0;

protected:
  ~SizeBudget() = default;
};

// Makes the routers. OnRouterMade is called once the document can hand the router out, so that traffic can be applied
// to its roads.
class MapRouterFactory {
public:
  virtual std::shared_ptr<MapRouterBase> CreateMapRouter(SizeBudget& budget, int chart, RouterKind kind) = 0;
  virtual void OnRouterMade(int chart) = 0;

protected:
  ~MapRouterFactory() = default;
};
