// Packed bitmaps: a header, then the palette, the pixels, the transparency and the name, each in whole words.
#include <cstring>

#include "VmJCore/Graphics/jBitmap.h"

namespace {

struct BlockHeader {
  int32_t width;
  int32_t height;
  int32_t bits;
  jBitmap::Channels channels;
  uint16_t hasAlpha;
  uint32_t nameLength;
};
static_assert(sizeof(BlockHeader) == 24);

constexpr uint64_t WholeWords(uint64_t size) { return (size + 3) & ~uint64_t{3}; }

}  // namespace

size_t jBitmap::GetBlockSize() const {
  return sizeof(BlockHeader) + palette_.size() * sizeof(uint32_t) + PixelBytes() + WholeWords(alpha_.Count()) +
         WholeWords(name.size() * sizeof(char16_t));
}

bool jBitmap::Serialize(std::span<uint8_t> block) const {
  if (IsEmpty() || block.size() < GetBlockSize()) return false;
  const BlockHeader header{width_, height_, bits_, channels_, HasAlpha(), static_cast<uint32_t>(name.size())};
  uint8_t* to = block.data();
  const auto put = [&to](const void* data, size_t size) {
    if (size != 0) std::memcpy(to, data, size);
    to += WholeWords(size);
  };
  put(&header, sizeof(header));
  put(palette_.data(), palette_.size() * sizeof(uint32_t));
  put(pixels_.Data(), PixelBytes());
  put(alpha_.Data(), alpha_.Count());
  put(name.data(), name.size() * sizeof(char16_t));
  return true;
}

bool jBitmap::Deserialize(std::span<uint8_t> block) {
  *this = {};
  BlockHeader header;
  if (block.size() < sizeof(header)) return false;
  std::memcpy(&header, block.data(), sizeof(header));
  jBitmap bitmap;
  if (!bitmap.SetFormat(header.width, header.height, header.bits)) return false;
  bitmap.channels_ = header.channels;

  const uint64_t paletteBytes = bitmap.palette_.size() * sizeof(uint32_t), pixelBytes = bitmap.PixelBytes();
  const uint64_t alphaBytes =
      header.hasAlpha ? static_cast<uint64_t>(header.width) * static_cast<uint64_t>(header.height) : 0;
  const uint64_t nameBytes = uint64_t{header.nameLength} * sizeof(char16_t);
  if (sizeof(header) + paletteBytes + pixelBytes + WholeWords(alphaBytes) + nameBytes > block.size()) return false;

  uint8_t* from = block.data() + sizeof(header);
  if (paletteBytes != 0) std::memcpy(bitmap.palette_.data(), from, paletteBytes);
  from += paletteBytes;
  bitmap.pixels_.AttachExternal(from, static_cast<uint32_t>(pixelBytes));
  from += pixelBytes;
  if (alphaBytes != 0) bitmap.alpha_.AttachExternal(from, static_cast<uint32_t>(alphaBytes));
  from += WholeWords(alphaBytes);
  bitmap.name.resize(header.nameLength);
  std::memcpy(bitmap.name.data(), from, nameBytes);
  *this = std::move(bitmap);
  return true;
}
