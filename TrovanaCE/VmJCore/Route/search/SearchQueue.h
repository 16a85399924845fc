// The priority queue of a path search: the states that are reached but not yet expanded, cheapest first.
//
// States wait in buckets, each for a small range of costs. Within a bucket they come out in any order: a search that finds
// a cheaper way to one of them pushes it again, and passes over entries whose cost is no longer that of the state. So
// nothing is ever sorted or moved. The buckets cover the next few minutes of driving. What lies beyond, behind a ferry or
// a closed road, waits in a bucket of its own until the others are empty, and is then spread over them.
//
// A bucket is a chain of blocks in one array, which is kept for the next search.
#pragma once

#include <algorithm>
#include <array>
#include <cassert>
#include <cstdint>
#include <span>
#include <vector>

class SearchQueue {
public:
  struct Entry {
    uint32_t state;
    uint32_t cost;
  };

  void Clear() {
    last_.fill(kEmpty);
    entries_.resize(std::max<size_t>(entries_.size(), kBlock));  // the first block is none
    free_ = 0;
    used_ = kBlock;
    base_ = 0;
    bucket_ = 0;
  }

  // A cost below Floor() counts as that.
  void Push(uint32_t state, uint32_t cost) {
    const uint32_t bucket = std::min((std::max(cost, Floor()) - base_) / kWidth, kFar);
    uint32_t last = last_[bucket];
    if (last % kBlock == kEmpty) last = AddBlock(last);
    entries_[++last] = {state, cost};
    last_[bucket] = last;
  }

  // Removes a batch of the cheapest entries, which stays valid until the next call. It is empty when the queue is.
  std::span<Entry> Pop() {
    while (bucket_ == kFar || last_[bucket_] == kEmpty) {
      if (bucket_ < kFar) {
        ++bucket_;
      } else if (!SpreadFar()) {
        return {};
      }
    }
    const uint32_t last = last_[bucket_];
    const uint32_t first = last - last % kBlock;
    std::copy_n(entries_.begin() + first + 1, taken_.size(), taken_.begin());
    last_[bucket_] = entries_[first].state;
    FreeBlock(first);
    return {taken_.data(), last - first};
  }
  // Returns a lower bound on the cost of every entry still to come.
  uint32_t Floor() const { return base_ + bucket_ * kWidth; }

  size_t GetDataSize() const { return entries_.size() * sizeof(Entry); }

private:
  static constexpr uint32_t kWidth = 256;  // a fraction of a usual element's cost; from 64 to 1024 it hardly matters
  static constexpr uint32_t kFar = 1024;
  // The first entry of a block links to the previous block: it holds the index of that block's last entry. An empty
  // chain therefore looks like a full block, and the next push begins a new one.
  static constexpr uint32_t kBlock = 32;
  static constexpr uint32_t kEmpty = kBlock - 1;

  uint32_t AddBlock(uint32_t before) {
    uint32_t first = free_;
    if (first != 0) {
      free_ = entries_[first].state;
    } else {
      first = used_;
      used_ += kBlock;
      if (used_ > entries_.size()) entries_.resize(2 * used_);
    }
    entries_[first].state = before;
    return first;
  }
  void FreeBlock(uint32_t first) {
    entries_[first].state = free_;
    free_ = first;
  }

  // Spreads the far bucket over the others, which must be empty.
  bool SpreadFar() {
    uint32_t last = last_[kFar];
    if (last == kEmpty) return false;
    uint32_t cheapest = UINT32_MAX;
    ForEachFar(last, [&](const Entry& entry) { cheapest = std::min(cheapest, entry.cost); });
    base_ = cheapest;
    bucket_ = 0;
    last_[kFar] = kEmpty;
    ForEachFar(last, [this](const Entry entry) { Push(entry.state, entry.cost); });
    while (last != kEmpty) {
      const uint32_t first = last - last % kBlock;
      last = entries_[first].state;
      FreeBlock(first);
    }
    return true;
  }
  template <class Visit>
  void ForEachFar(uint32_t last, Visit visit) {
    while (last != kEmpty) {
      const uint32_t first = last - last % kBlock;
      for (; last != first; --last) visit(entries_[last]);
      last = entries_[first].state;
    }
  }

  std::array<uint32_t, kFar + 1> last_;  // of each bucket: the place of its last entry
  std::vector<Entry> entries_;
  std::array<Entry, kBlock - 1> taken_;
  uint32_t free_ = 0;  // blocks without a bucket
  uint32_t used_ = 0;
  uint32_t base_ = 0;  // the least cost of the first bucket
  uint32_t bucket_ = 0;
};
