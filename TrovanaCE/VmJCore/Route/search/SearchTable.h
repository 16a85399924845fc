// What a path search knows of each state: the cheapest way found to its beginning. Kept from one search to the next, which
// clears only what the last one wrote.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

class SearchTable {
public:
  // This cost and all above it mean unreached. It leaves room to add a few more costs without overflow.
  static constexpr uint32_t kUnreached = UINT32_MAX - (1 << 27);

  struct Label {
    uint32_t cost = kUnreached;
    uint32_t from = 0;  // the state before
  };

  void Clear(uint32_t stateCount) {
    if (labels_.size() != stateCount) {
      labels_.assign(stateCount, {});
      written_.assign(stateCount / kBlock + 1, 0);
      return;
    }
    for (size_t block = 0; block < written_.size(); ++block) {
      if (!written_[block]) continue;
      written_[block] = 0;
      const size_t first = block * kBlock;
      std::fill_n(labels_.begin() + first, std::min<size_t>(kBlock, labels_.size() - first), Label());
    }
  }

  const Label& operator[](uint32_t state) const { return labels_[state]; }
  void Set(uint32_t state, Label label) {
    labels_[state] = label;
    written_[state / kBlock] = 1;
  }

  size_t GetDataSize() const { return labels_.size() * sizeof(Label) + written_.size() * sizeof written_[0]; }

private:
  static constexpr uint32_t kBlock = 1024;

  std::vector<Label> labels_;
  std::vector<uint32_t> written_;  // for each block of states
};
