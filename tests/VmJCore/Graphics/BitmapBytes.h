// BMP images for tests.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <vector>

struct BmpImage {
  int32_t width = 1;
  int32_t height = 1;  // negative: the top row comes first
  uint16_t bits = 24;
  std::vector<uint8_t> pixels = {};     // rows as they lie in the file; short ones are filled up
  std::vector<uint32_t> palette = {};   // 0x00RRGGBB
  std::vector<uint32_t> channels = {};  // red, green, blue

  std::vector<uint8_t> Bytes() const {
    std::vector<uint8_t> bytes;
    const auto put = [&bytes](uint32_t value, int size) {
      for (int i = 0; i < size; ++i) bytes.push_back(static_cast<uint8_t>(value >> (8 * i)));
    };
    const uint32_t extra = static_cast<uint32_t>(4 * (palette.size() + channels.size()));
    const size_t rowBytes = (static_cast<size_t>(width) * bits + 31) / 32 * 4;
    const size_t size = rowBytes * static_cast<size_t>(std::abs(height));
    put(0x4D42, 2), put(54 + extra + static_cast<uint32_t>(size), 4), put(0, 4), put(54 + extra, 4);
    put(40, 4), put(static_cast<uint32_t>(width), 4), put(static_cast<uint32_t>(height), 4), put(1, 2), put(bits, 2);
    put(channels.empty() ? 0 : 3, 4), put(0, 4), put(0, 4), put(0, 4), put(static_cast<uint32_t>(palette.size()), 4);
    put(0, 4);
    for (const uint32_t mask : channels) put(mask, 4);
    for (const uint32_t color : palette) put(color, 4);
    bytes.insert(bytes.end(), pixels.begin(), pixels.end());
    bytes.resize(54 + extra + size);
    return bytes;
  }
};

// An image of 8 bits whose values are shades of grey.
inline BmpImage GreyImage(int width, int height, const std::vector<uint8_t>& shades) {
  BmpImage image{.width = width, .height = -height, .bits = 8};
  for (uint32_t i = 0; i < 256; ++i) image.palette.push_back(i * 0x010101);
  for (size_t i = 0; i < shades.size(); ++i) {
    image.pixels.push_back(shades[i]);
    if ((i + 1) % static_cast<size_t>(width) == 0) image.pixels.resize((image.pixels.size() + 3) / 4 * 4);
  }
  return image;
}
