#include "mapdata/SizeBoundedCache.h"

#include <functional>
#include <iterator>

namespace {

size_t LimitFor(uint32_t deviceMemory) {
  if (deviceMemory == 0 || deviceMemory >= 150'000'000) return 100'000'000;
  return deviceMemory < 90'000'000 ? 10'000'000 : 40'000'000;
}

}  // namespace

SizeBoundedCache::SizeBoundedCache(uint32_t deviceMemory) : limit_(LimitFor(deviceMemory)) {}

void SizeBoundedCache::SetFactory(MapRouterFactory* factory) {
  if (factory != factory_) Flush(-1);
  factory_ = factory;
}

SizeBoundedCache::Entry* SizeBoundedCache::Find(int chart) {
  const auto found =
      std::find_if(entries_.begin(), entries_.end(), [chart](const Entry& e) { return e.chart == chart; });
  return found != entries_.end() ? &*found : nullptr;
}

std::shared_ptr<MapRouterBase> SizeBoundedCache::GetRouter(int chart, RouterKind kind, bool create) {
  const auto slot = static_cast<size_t>(kind);
  if (Entry* entry = Find(chart)) {
    entry->lastUse = ++uses_;
    if (entry->routers[slot]) return entry->routers[slot];
  }
  if (!create || !factory_) return nullptr;
  // The new router may need room already, so entries come and go meanwhile.
  std::shared_ptr<MapRouterBase> router = factory_->CreateMapRouter(*this, chart, kind);
  if (!router) return nullptr;
  Entry* entry = Find(chart);
  if (!entry) entry = &entries_.emplace_back();
  entry->chart = chart;
  entry->lastUse = ++uses_;
  entry->routers[slot] = router;
  factory_->OnRouterMade(chart);
  return router;
}

void SizeBoundedCache::Flush(int chart) {
  // Routers call Release as they go, so they leave the list first.
  const auto goes = [chart](const Entry& entry) { return chart == -1 || entry.chart == chart; };
  const auto first = std::stable_partition(entries_.begin(), entries_.end(), std::not_fn(goes));
  const std::vector<Entry> gone(std::make_move_iterator(first), std::make_move_iterator(entries_.end()));
  entries_.erase(first, entries_.end());
}

void SizeBoundedCache::Add(int chart, size_t size) {
  total_ += size;
  while (total_ > limit_ && DropOldest(chart)) continue;
}

bool SizeBoundedCache::DropOldest(int exceptChart) {
  const auto isFree = [](const std::shared_ptr<MapRouterBase>& router) { return router.use_count() <= 1; };
  const Entry* oldest = nullptr;
  for (const Entry& entry : entries_) {
    if (entry.chart == exceptChart || !std::all_of(entry.routers.begin(), entry.routers.end(), isFree)) continue;
    if (!oldest || entry.lastUse < oldest->lastUse) oldest = &entry;
  }
  if (!oldest) return false;
  Flush(oldest->chart);
  return true;
}
