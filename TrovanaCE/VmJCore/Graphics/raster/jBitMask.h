// A one-bit picture for pixel tests of a scene's own. It only ever grows, so that a frame allocates nothing.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

class jBitMask {
public:
  // A buffer that is large enough stays as it is, its bits included; a new one is all zero.
  void Resize(int width, int height) {
    rowBytes_ = (width + 7) / 8;
    width_ = width;
    height_ = height;
    const size_t size = size_t(rowBytes_) * size_t(height);
    if (bits_.size() < size) bits_.assign(size, 0);
  }
  void Clear() {
    std::fill(bits_.begin(), bits_.end(), uint8_t{0});
    cleared_ = true;
  }

  // A painter marks the mask when it draws into it, so that clearing a clean mask can be skipped.
  bool IsCleared() const { return cleared_; }
  void MarkUsed() { cleared_ = false; }

  int Width() const { return width_; }
  int Height() const { return height_; }
  int RowBytes() const { return rowBytes_; }
  size_t Size() const { return bits_.size(); }
  uint8_t* Row(int y) { return bits_.data() + size_t(y) * size_t(rowBytes_); }

private:
  std::vector<uint8_t> bits_;
  int rowBytes_ = 0;
  int width_ = 0;
  int height_ = 0;
  bool cleared_ = true;
};
