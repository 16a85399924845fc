// Caches the routers of the charts, which report their memory use. Above a limit that depends on the device's memory,
// the routers of the least recently used chart are evicted, unless they are in use. Core thread only.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "mapdata/RouterFactory.h"

class SizeBoundedCache final : public SizeBudget {
public:
  // Pass 0 when the size of the device's memory isn't known.
  explicit SizeBoundedCache(uint32_t deviceMemory);
  ~SizeBoundedCache() { Flush(-1); }

  // Routers that another factory made are dropped.
  void SetFactory(MapRouterFactory* factory);
  // The chart's router; null when it has none, or none yet and create isn't set.
  std::shared_ptr<MapRouterBase> GetRouter(int chart, RouterKind kind, bool create);
  // Forgets the routers of a chart, or all with -1.
  void Flush(int chart);

  void Add(int chart, size_t size) override;
  void Release(size_t size) override { total_ -= std::min(size, total_); }

  size_t GetLimit() const { return limit_; }
  size_t GetTotalSize() const { return total_; }

private:
  struct Entry {
    int chart = -1;
    uint64_t lastUse = 0;
    std::array<std::shared_ptr<MapRouterBase>, 2> routers;  // by RouterKind
  };

  Entry* Find(int chart);
  bool DropOldest(int exceptChart);

  size_t limit_;
  size_t total_ = 0;
  uint64_t uses_ = 0;
  std::vector<Entry> entries_;
  MapRouterFactory* factory_ = nullptr;
};
