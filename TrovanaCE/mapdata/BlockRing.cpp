#include "mapdata/BlockRing.h"

#include <algorithm>

namespace {

constexpr auto kBefore = [](const auto& block, size_t place) { return block.place < place; };

}  // namespace

size_t BlockRing::Add(const BlockKey& key, size_t size) {
  if (buffer_.size() < std::max(size, size_)) buffer_.resize(std::max(size, size_));
  if (size > buffer_.size() - next_) next_ = 0;
  const auto first = std::lower_bound(blocks_.begin(), blocks_.end(), next_, kBefore);
  const auto last = std::lower_bound(first, blocks_.end(), next_ + size, kBefore);
  blocks_.insert(blocks_.erase(first, last), {key, next_, size});
  next_ += size;
  return next_ - size;
}

std::span<uint8_t> BlockRing::Find(const BlockKey& key, size_t place) {
  const auto found = std::lower_bound(blocks_.begin(), blocks_.end(), place, kBefore);
  return found != blocks_.end() && found->place == place && found->key == key ? BytesOf(*found) : std::span<uint8_t>();
}

void BlockRing::Reset() {
  next_ = 0;
  blocks_.clear();
  buffer_ = {};
}
