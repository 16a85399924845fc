// Unpacks what charts and packages store in LZF blocks, one block in memory at a time.
//
// The item begins with a header that tells its whole size; the blocks follow. A block that doesn't unpack to exactly what
// it promises ends the stream for good: reads then come short.
#pragma once

#include <memory>

#include "TrUtils/files/jStream.h"

class PackedReader final : public jStream {
public:
  // Null when the source doesn't begin with a packed item.
  static std::unique_ptr<PackedReader> Open(std::unique_ptr<jStream> source);

  bool IsSeekable() const override { return false; }
  uint32_t Size() const override { return size_; }  // This is the unpacked size that the header claims.
  bool Seek(uint32_t position) override;            // Only the start and the current position can be reached.
  uint32_t Tell() const override { return position_; }
  size_t Read(void* buffer, size_t size) override;

private:
  explicit PackedReader(std::unique_ptr<jStream> source) : source_(std::move(source)) {}
  bool Begin();
  bool NextBlock();

  std::unique_ptr<jStream> source_;
  uint32_t size_ = 0;
  uint32_t position_ = 0;
  std::vector<uint8_t> block_;
  size_t used_ = 0;  // of the block
};
