#include "skin/BlockStore.h"

#include <algorithm>
#include <cstring>

namespace {

struct BlockHeader {
  uint32_t signature1 = 0x1A26F759;
  uint32_t signature2 = 0x60F34C25;
  uint32_t nameId = 0;  // This is the name's offset in the dictionary's pool, which never moves.
  uint32_t size = 0;
};
static_assert(sizeof(BlockHeader) == 16);

constexpr uint32_t kForgotten = 0xFFFFFFFF;

constexpr uint64_t RoomFor(uint64_t size) { return sizeof(BlockHeader) + ((size + 7) & ~uint64_t{7}); }

}  // namespace

std::span<uint8_t> BlockStore::Find(std::string_view name) {
  const StringDict::Entry* entry = names_.FindA(name);
  if (!entry || entry->value == kForgotten) return {};
  BlockHeader header;
  std::memcpy(&header, bytes_.Data() + entry->value, sizeof(header));
  return {bytes_.Data() + entry->value + sizeof(header), header.size};
}

std::span<uint8_t> BlockStore::Alloc(std::string_view name, uint32_t size) {
  if (const std::span<uint8_t> block = Find(name); block.data()) {
    if (block.size() >= size) return block;
    names_.FindA(name)->value = kForgotten;
  }
  const uint64_t room = RoomFor(size);
  if (!MakeRoom(room)) return {};
  const auto end = static_cast<uint32_t>(used_ + room);
  if (whenFull_ == WhenFull::kWrap) ForgetOverwritten(used_, end);
  const BlockHeader header{.nameId = names_.AddKeyA(name, used_), .size = size};
  if (header.nameId == StringDict::kNone) return {};
  uint8_t* place = bytes_.Data() + std::exchange(used_, end);
  std::memcpy(place, &header, sizeof(header));
  return {place + sizeof(header), size};
}

bool BlockStore::MakeRoom(uint64_t room) {
  const uint64_t wanted = bytes_.Empty() ? std::max(RoomFor(chunkSize_), room) : used_ + room;
  if (wanted <= bytes_.Count()) return true;
  if (bytes_.Empty() || whenFull_ == WhenFull::kGrow) {
    if (wanted > UINT32_MAX) return false;
    if (bytes_.Extend(static_cast<uint32_t>(wanted - bytes_.Count()))) return true;
    if (bytes_.Empty()) {  // The array loses its contents when memory runs out.
      names_.Free();
      used_ = 0;
    }
    return false;
  }
  if (whenFull_ == WhenFull::kRefuse || room > bytes_.Count()) return false;
  used_ = 0;
  return true;
}

// Blocks are written in ascending order, so a block's header is always the first part to be overwritten.
void BlockStore::ForgetOverwritten(uint32_t from, uint32_t to) {
  for (StringDict::Entry& entry : names_.Entries()) {
    if (entry.value >= from && entry.value < to) entry.value = kForgotten;
  }
}
