// Named blocks of bytes that lie one behind the other in a single buffer: the arenas of the skin's image cache.
//
// Blocks are never freed one by one. Their data is aligned to 8 bytes and stays in place, unless the store grows or
// wraps. Names are compared without regard to case. Core thread only.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "TrUtils/DynArray.h"
#include "TrUtils/text/StringDict.h"

class BlockStore {
public:
  enum class WhenFull { kGrow, kWrap, kRefuse };

  // The buffer is made at the first Alloc, with room for a block of the chunk size or of the size asked for.
  BlockStore(uint32_t chunkSize, WhenFull whenFull) : whenFull_(whenFull), chunkSize_(chunkSize) {}

  // Returns the block's data. Its address is null when there is no such block, or when a later one has overwritten it.
  std::span<uint8_t> Find(std::string_view name);
  // Returns a block of at least this size. An existing block of that name is reused, with its contents, if it is large
  // enough. The address is null when there is no room.
  std::span<uint8_t> Alloc(std::string_view name, uint32_t size);

  uint32_t GetChunkSize() const { return chunkSize_; }

private:
  bool MakeRoom(uint64_t size);
  void ForgetOverwritten(uint32_t from, uint32_t to);

  DynArray<uint8_t> bytes_;
  WhenFull whenFull_;
  StringDict names_;  // Each name's value is the offset of its block.
  uint32_t chunkSize_;
  uint32_t used_ = 0;
};
