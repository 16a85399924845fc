// Reads and writes uncompressed BMP images with the 40-byte header or one of its longer successors.
#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

#include "TrUtils/files/UtilFile.h"
#include "VmJCore/Graphics/BitmapPixels.h"

namespace {

struct __attribute__((packed)) BmpHeader {
  uint16_t signature;
  uint32_t fileSize;  // Writers often get this wrong, so it is ignored.
  uint32_t reserved;
  uint32_t pixelOffset;

  uint32_t infoSize;  // The size counts from this field on.
  int32_t width;
  int32_t height;  // The height is negative when the top row comes first.
  uint16_t planes;
  uint16_t bits;
  uint32_t compression;
  uint32_t imageSize;
  int32_t pixelsPerMetreX;
  int32_t pixelsPerMetreY;
  uint32_t colorsUsed;
  uint32_t colorsImportant;
};
static_assert(sizeof(BmpHeader) == 54);

constexpr uint16_t kSignature = 0x4D42;  // "BM"
constexpr size_t kInfoStart = 14;
constexpr uint32_t kPlain = 0;
constexpr uint32_t kWithChannelMasks = 3;

uint32_t PaletteSize(int bits, uint32_t colorsUsed) {
  if (bits > 8) return 0;
  const uint32_t full = 1u << bits;
  return colorsUsed >= 1 && colorsUsed < full ? colorsUsed : full;
}

// Files have red in the third byte.
uint32_t SwapRedBlue(uint32_t color) { return (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF); }

// Returns false when the words reach past the end of the bytes.
bool ReadWords(std::span<const uint8_t> bytes, uint64_t offset, std::span<uint32_t> words) {
  if (words.empty()) return true;
  if (offset + words.size_bytes() > bytes.size()) return false;
  std::memcpy(words.data(), bytes.data() + offset, words.size_bytes());
  return true;
}

}  // namespace

bool jBitmap::LoadFromMemory(std::span<const uint8_t> bmp, std::u16string_view bitmapName) {
  *this = {};
  BmpHeader header;
  if (bmp.size() < sizeof(header)) return false;
  std::memcpy(&header, bmp.data(), sizeof(header));
  if (header.signature != kSignature || header.height == INT32_MIN || header.pixelOffset > bmp.size()) return false;
  if (header.compression != kPlain && header.compression != kWithChannelMasks) return false;

  jBitmap bitmap;
  if (!bitmap.SetFormat(header.width, std::abs(header.height), header.bits)) return false;
  // Some writers leave out the last row's padding. Nothing else may be missing, so that a small file never takes much
  // memory.
  const size_t held = std::min(bmp.size() - header.pixelOffset, bitmap.PixelBytes());
  const uint64_t padding = bitmap.rowBytes_ - (static_cast<uint64_t>(header.width) * header.bits + 7) / 8;
  if (held + padding < bitmap.PixelBytes() || !bitmap.CreatePixels()) return false;

  std::array<uint32_t, 3> masks;
  if (bitmap.bits_ == 16 && header.compression == kWithChannelMasks) {
    if (!ReadWords(bmp, sizeof(header), masks)) return false;
    bitmap.channels_ = {static_cast<uint16_t>(masks[2]), static_cast<uint16_t>(masks[1]),
                        static_cast<uint16_t>(masks[0])};
    // A file may leave the masks zero to mean the screen's format.
    if (bitmap.channels_.blue == 0) bitmap.channels_ = kSurfaceChannels;
  }
  const std::span<uint32_t> colors(bitmap.palette_.data(), PaletteSize(bitmap.bits_, header.colorsUsed));
  if (!ReadWords(bmp, kInfoStart + uint64_t{header.infoSize}, colors)) return false;
  std::transform(colors.begin(), colors.end(), colors.begin(), SwapRedBlue);

  const uint8_t* pixels = bmp.data() + header.pixelOffset;
  for (size_t offset = 0; offset < held; offset += bitmap.rowBytes_) {
    const size_t place = header.height < 0 ? offset : bitmap.PixelBytes() - bitmap.rowBytes_ - offset;
    std::memcpy(bitmap.pixels_.Data() + place, pixels + offset, std::min<size_t>(bitmap.rowBytes_, held - offset));
  }
  bitmap.name = bitmapName;
  *this = std::move(bitmap);
  return true;
}

bool jBitmap::LoadFromFile(std::u16string_view path) {
  std::vector<uint8_t> bytes;
  if (ReadWholeFile(path, bytes)) return LoadFromMemory(bytes, path);
  *this = {};
  return false;
}

bool jBitmap::SaveToFile(std::u16string_view path) const {
  constexpr int32_t k96Dpi = 3780;
  const uint32_t offset = static_cast<uint32_t>(sizeof(BmpHeader) + palette_.size() * 4);
  const BmpHeader header{.signature = kSignature,
                         .fileSize = offset + pixels_.Count(),
                         .reserved = 0,
                         .pixelOffset = offset,
                         .infoSize = sizeof(BmpHeader) - kInfoStart,
                         .width = width_,
                         .height = -height_,
                         .planes = 1,
                         .bits = static_cast<uint16_t>(bits_),
                         .compression = kPlain,
                         .imageSize = pixels_.Count(),
                         .pixelsPerMetreX = k96Dpi,
                         .pixelsPerMetreY = k96Dpi,
                         .colorsUsed = 0,
                         .colorsImportant = 0};
  UtilFile file;
  if (IsEmpty() || !file.OpenWrite(path) || !file.Write(&header, sizeof(header))) return false;
  for (const uint32_t color : palette_) {
    const uint32_t swapped = SwapRedBlue(color);
    file.Write(&swapped, sizeof(swapped));
  }
  if (bits_ != 16 || channels_ == kChannels555) {
    file.Write(pixels_.Data(), pixels_.Count());
    return file.Close();
  }
  std::vector<uint16_t> row(rowBytes_ / 2);
  for (int y = 0; y < height_; ++y) {
    ReadColors(*this, y, width_, FromColumn(0), [&row](int x, uint32_t color) {
      row[x] = static_cast<uint16_t>((color & 0xF8) << 7 | (color >> 6 & 0x3E0) | color >> 19);
    });
    file.Write(row.data(), rowBytes_);
  }
  return file.Close();
}
