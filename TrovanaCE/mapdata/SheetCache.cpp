#include "mapdata/SheetCache.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <vector>

#include "mapdata/chart/ChartDescriptor.h"
#include "platform/Memory.h"

namespace {

uint64_t KeyOf(int chart, uint32_t sheet) { return uint64_t{static_cast<uint32_t>(chart)} << 32 | sheet; }
int ChartOf(uint64_t key) { return static_cast<int>(key >> 32); }

MapPoint CentreOf(const MapRect& rect) {
  return {std::midpoint(rect.left, rect.right), std::midpoint(rect.top, rect.bottom)};
}

int64_t Distance(MapPoint a, MapPoint b) { return std::abs(int64_t{a.x} - b.x) + std::abs(int64_t{a.y} - b.y); }

}  // namespace

void SheetCache::BeginView(MapPoint centre) {
  ++view_;
  centre_ = centre;
}

std::shared_ptr<const SheetDecoder> SheetCache::Get(const ChartDescriptor& descriptor, int chart, uint32_t sheet) {
  const uint64_t key = KeyOf(chart, sheet);
  if (const auto known = entries_.find(key); known != entries_.end()) {
    known->second.lastView = view_;
    return known->second.decoder;
  }
  if (total_ >= limit_) MakeRoom();
  Entry& entry = entries_[key];
  entry.lastView = view_;
  entry.decoder = descriptor.LoadSheet(sheet);
  if (!entry.decoder) return nullptr;
  entry.size = entry.decoder->GetDataSize();
  entry.centre = CentreOf(descriptor.Header().Sheets()[sheet].rect);
  total_ += entry.size;
  opened_ += entry.size;
  return entry.decoder;
}

void SheetCache::MakeRoom() {
  if (opened_ <= 2 * limit_) return Trim();
  Flush(-1);
  opened_ = 0;
  platform::CompactHeap();
  droppedAll_();
}

void SheetCache::Trim() {
  std::vector<Entries::iterator> order;
  for (auto entry = entries_.begin(); entry != entries_.end(); ++entry) {
    if (entry->second.decoder.use_count() <= 1) order.push_back(entry);
  }
  std::sort(order.begin(), order.end(), [this](const auto& a, const auto& b) {
    const bool shownA = a->second.lastView == view_, shownB = b->second.lastView == view_;
    if (shownA != shownB) return shownB;
    return Distance(a->second.centre, centre_) > Distance(b->second.centre, centre_);
  });
  for (size_t i = 0; i < order.size() && total_ > limit_ / 2; ++i) {
    total_ -= order[i]->second.size;
    entries_.erase(order[i]);
  }
}

void SheetCache::Flush(int chart) {
  std::erase_if(entries_, [this, chart](const auto& entry) {
    if (chart != -1 && ChartOf(entry.first) != chart) return false;
    total_ -= entry.second.size;
    return true;
  });
}
