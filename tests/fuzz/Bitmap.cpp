// BMP images with any bytes changed, cut anywhere. What is accepted gets read, drawn and packed.
#include <algorithm>

#include "VmJCore/Graphics/jBitmap.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "tests/VmJCore/Graphics/BitmapBytes.h"

namespace {

volatile uint32_t sum;  // so that all that is read is needed

void Use(jBitmap& bitmap, const jBitmap& mask) {
  static const auto g = jGraphics::Create(nullptr, 64, 48);
  for (int y = 0; y < std::min(bitmap.GetHeight(), 100); ++y) {
    sum = bitmap.ColorAt(0, y) + bitmap.ColorAt(bitmap.GetWidth() - 1, y) + bitmap.PixelAt(bitmap.GetWidth() / 2, y);
  }
  for (int step = 0; step < 3; ++step) {
    DrawBitmap(*g, -5, 3, bitmap);
    DrawBitmap(*g, 64 - bitmap.GetWidth(), 48 - bitmap.GetHeight(), bitmap, 100);
    DrawBitmapInRect(*g, {-7, -5, 70, 50}, bitmap);
    DrawBitmap16(*g, 1, 1, bitmap);
    if (step == 0) bitmap.SetColorKey(bitmap.ColorAt(0, 0));
    if (step == 1) bitmap.SetAlphaMask(mask);
  }
  if (bitmap.GetBlockSize() > 1'000'000) return;
  std::vector<uint32_t> block(bitmap.GetBlockSize() / 4 + 1);
  jBitmap unpacked;
  const std::span<uint8_t> bytes(reinterpret_cast<uint8_t*>(block.data()), bitmap.GetBlockSize());
  if (!bitmap.Serialize(bytes) || !unpacked.Deserialize(bytes)) __builtin_trap();
  if (unpacked.ColorAt(0, 0) != bitmap.ColorAt(0, 0)) __builtin_trap();
}

// One of each kind.
std::vector<uint8_t> SoundImage(uint8_t kind) {
  constexpr uint16_t kBits[] = {1, 2, 4, 8, 16, 16, 24, 32};
  const uint16_t bits = kBits[kind % 8];
  BmpImage image{.width = 13, .height = kind & 8 ? 7 : -7, .bits = bits};
  for (int i = 0; i < 7 * 52; ++i) image.pixels.push_back(static_cast<uint8_t>(i * 37));
  if (bits <= 8) image.palette.resize(kind & 16 ? 2 : 1u << bits, 0x334455);
  if (kind % 8 == 5) image.channels = {0xF800, 0x07E0, 0x001F};
  return image.Bytes();
}

}  // namespace

// The input: the kind of image, a length to cut to, then changes of two bytes for the place and one for the value.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size < 3) return 0;
  std::vector<uint8_t> bytes = SoundImage(data[0]);
  for (size_t i = 3; i + 3 <= size; i += 3) bytes[(data[i] | data[i + 1] << 8) % bytes.size()] = data[i + 2];
  bytes.resize(
      std::min<size_t>(bytes.size(), (data[1] | data[2] << 8) % (bytes.size() * 4)));  // three of four stay whole
  bytes.shrink_to_fit();

  static const jBitmap mask = [] {
    jBitmap grey;
    grey.LoadFromMemory(GreyImage(3, 2, {0, 50, 100, 150, 200, 255}).Bytes());
    return grey;
  }();
  jBitmap bitmap;
  if (bitmap.LoadFromMemory(bytes)) Use(bitmap, mask);
  return 0;
}
