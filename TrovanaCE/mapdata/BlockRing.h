// Blocks of object data in one buffer that is written round and round: new ones take the place of the oldest, and nothing
// is allocated for a block. Who adds one keeps its place and finds it there as long as it lasts. Core thread only.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

struct BlockKey {
  uint32_t chart = 0;
  uint32_t layer = 0;
  uint32_t cell = 0;

  bool operator==(const BlockKey&) const = default;
};

class BlockRing {
public:
  static constexpr size_t kNone = SIZE_MAX;

  explicit BlockRing(size_t size = 4 << 20) : size_(size) {}

  // The place of the new block, of one byte at least, whose content is anything. Bytes handed out before are void. A block larger than the ring
  // makes it grow.
  size_t Add(const BlockKey& key, size_t size);
  // Empty when the block was written over.
  std::span<uint8_t> Find(const BlockKey& key, size_t place);

  // Calls visit(key, bytes) for every block there is.
  template <class Visit>
  void ForEach(Visit visit) {
    for (const Block& block : blocks_) visit(block.key, BytesOf(block));
  }
  // Frees the buffer too.
  void Reset();

private:
  struct Block {
    BlockKey key;
    size_t place = 0;
    size_t size = 0;
  };

  std::span<uint8_t> BytesOf(const Block& block) { return {buffer_.data() + block.place, block.size}; }

  size_t size_;
  size_t next_ = 0;
  std::vector<uint8_t> buffer_;
  std::vector<Block> blocks_;  // by their place
};
