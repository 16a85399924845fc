#include "TrUtils/files/PackedReader.h"

#include <lzf.h>

#include <algorithm>

namespace {

constexpr char kTag[4] = {'r', 'T', 'P', 'Z'};

struct ItemHeader {
  char tag[4];
  uint32_t unpackedSize;
  uint16_t reserved;
  uint16_t flags;  // 1: packed
};
static_assert(sizeof(ItemHeader) == 12);

struct BlockHeader {
  char tag[4];
  uint32_t unpackedSize;
  uint32_t packedSize;  // 0: stored as it is
};
static_assert(sizeof(BlockHeader) == 12);

// Three packed bytes stand for at most 264, so a larger claim is false and isn't worth reserving memory for.
constexpr uint64_t kMaxRatio = 88;

template <class Header>
bool ReadHeader(jStream& source, Header& header) {
  return source.ReadExact(&header, sizeof header) && std::equal(kTag, kTag + 4, header.tag);
}

}  // namespace

std::unique_ptr<PackedReader> PackedReader::Open(std::unique_ptr<jStream> source) {
  std::unique_ptr<PackedReader> reader(new PackedReader(std::move(source)));
  return reader->Begin() ? std::move(reader) : nullptr;
}

bool PackedReader::Begin() {
  ItemHeader header;
  position_ = size_ = 0;
  used_ = block_.size();
  if (!source_->Rewind() || !ReadHeader(*source_, header) || !(header.flags & 1)) return false;
  if (header.unpackedSize > source_->Size() * kMaxRatio) return false;
  size_ = header.unpackedSize;
  return true;
}

bool PackedReader::Seek(uint32_t position) { return position == position_ || (position == 0 && Begin()); }

size_t PackedReader::Read(void* buffer, size_t size) {
  uint8_t* out = static_cast<uint8_t*>(buffer);
  size = std::min<size_t>(size, size_ - position_);
  size_t got = 0;
  while (got < size) {
    if (used_ == block_.size() && !NextBlock()) {
      size_ = position_;  // Nothing after the damage is read.
      break;
    }
    const size_t part = std::min(size - got, block_.size() - used_);
    std::copy_n(block_.data() + used_, part, out + got);
    used_ += part;
    got += part;
    position_ += static_cast<uint32_t>(part);
  }
  return got;
}

bool PackedReader::NextBlock() {
  BlockHeader header;
  block_.clear();
  used_ = 0;
  if (!ReadHeader(*source_, header) || header.unpackedSize > size_ - position_) return false;
  if (header.packedSize == 0) return source_->ReadBytes(block_, header.unpackedSize);

  const std::span<const uint8_t> packed = source_->ReadTemp(header.packedSize);
  if (packed.size() != header.packedSize || header.unpackedSize > packed.size() * kMaxRatio) return false;
  block_.resize(header.unpackedSize);
  const bool whole =
      lzf_decompress(packed.data(), header.packedSize, block_.data(), header.unpackedSize) == header.unpackedSize;
  if (!whole) block_.clear();
  return whole;
}
