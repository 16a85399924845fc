// Pictures: icons, skin images, textures, masks, screenshots.
//
// A bitmap is a value, and copying it copies its pixels. Pixels stay as a BMP file has them, of 1, 2, 4, 8, 16, 24 or
// 32 bits, so that loading is a copy; row 0 is the top one. Drawing turns them into the surface's pixels. What makes a
// bitmap transparent, a colour or a mask image, becomes one byte a pixel: 0 shows nothing of it, 255 nothing of what
// lies below.
//
// Core thread only. An empty bitmap has no pixels and draws nothing. Whatever comes from a file has been checked: every
// row is there.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/DynArray.h"
#include "TrUtils/MapTypes.h"

class jGraphics;

class jBitmap {
public:
  // ---- Where bitmaps come from. Each of these leaves the bitmap empty when it answers false.
  // BMP images without compression, or with channel masks.
  bool LoadFromMemory(std::span<const uint8_t> bmp, std::u16string_view bitmapName = {});
  bool LoadFromFile(std::u16string_view path);  // the path becomes its name
  // What a picture shows there, cut at its edges: 16 bits a pixel. False when nothing lies inside.
  bool GrabFromContext(const jGraphics& g, int x, int y, int width, int height);
  // As a BMP file, 5 bits a channel when there are 16 a pixel. False when it couldn't be written.
  [[nodiscard]] bool SaveToFile(std::u16string_view path) const;

  bool IsEmpty() const { return pixels_.Empty(); }
  int GetWidth() const { return width_; }
  int GetHeight() const { return height_; }
  std::u16string name;  // of the file or the image

  // ---- Transparency: the last call counts
  void SetColorKey(uint32_t color);  // pixels of this colour show nothing
  enum MaskFlip { kAsStored, kRowsReversed, kColumnsReversed };
  // White shows the pixel, black nothing of it. The mask has 8 bits a pixel, else false; it may be of any size.
  bool SetAlphaMask(const jBitmap& mask, MaskFlip flip = kAsStored);
  // One byte for each pixel, row by row; false for any other number of them.
  bool SetAlpha(std::span<const uint8_t> alpha);
  // Multiplies the palette of an image of 8 bits, such as a mask, which becomes weaker.
  void ScalePalette(double factor);

  // ---- Single pixels, inside the bitmap
  uint32_t ColorAt(int x, int y) const;
  uint16_t PixelAt(int x, int y) const;  // the surface's
  uint8_t AlphaAt(int x, int y) const { return alpha_.Empty() ? 255 : GetAlphaRow(y)[x]; }

  // ---- Packing into one block of memory, for caches of many
  size_t GetBlockSize() const;
  bool Serialize(std::span<uint8_t> block) const;  // false when it doesn't fit
  // Uses the block in place: it must outlive the bitmap and be aligned for 32-bit words. False for what is no such block.
  bool Deserialize(std::span<uint8_t> block);

  // ---- For those who draw
  int GetBits() const { return bits_; }
  const uint8_t* GetRow(int y) const { return pixels_.Data() + static_cast<size_t>(y) * rowBytes_; }
  const uint8_t* GetAlphaRow(int y) const { return alpha_.Data() + static_cast<size_t>(y) * width_; }
  bool HasAlpha() const { return !alpha_.Empty(); }
  const uint32_t* GetPalette() const { return palette_.data(); }  // a colour for every value of up to 8 bits
  // Which bits of a 16-bit pixel are what.
  struct Channels {
    uint16_t blue = 0;
    uint16_t green = 0;
    uint16_t red = 0;

    bool operator==(const Channels&) const = default;
  };
  const Channels& GetChannels() const { return channels_; }

private:
  // False for what no bitmap can be.
  bool SetFormat(int width, int height, int bits);
  size_t PixelBytes() const { return size_t{rowBytes_} * static_cast<size_t>(height_); }
  // All zero. False when there is no memory.
  bool CreatePixels() { return pixels_.Extend(static_cast<uint32_t>(PixelBytes())) != nullptr; }
  bool CreateAlpha();
  void DropOpaqueAlpha();

  int width_ = 0;
  int height_ = 0;
  int bits_ = 0;
  uint32_t rowBytes_ = 0;  // a multiple of 4
  Channels channels_;
  std::vector<uint32_t> palette_;
  DynArray<uint8_t> pixels_;
  DynArray<uint8_t> alpha_;  // empty when all is opaque
};

// ---- Drawing with the top left corner at (x, y). An opacity of 256 leaves the bitmap as it is. Below that it is drawn
// more faintly, and heeds the surface's edges only, not the clip.
void DrawBitmap(jGraphics& g, int x, int y, const jBitmap& bitmap, int opacity = 256);
// The part of this size from the point of the bitmap on; a negative width or height is the bitmap's.
void DrawBitmapPart(jGraphics& g, int x, int y, int width, int height, const jBitmap& bitmap, ScreenPoint from,
                    int opacity = 256);
// Stretched to the box.
void DrawBitmapInRect(jGraphics& g, const MapRect& rect, const jBitmap& bitmap, int opacity = 256);
// The quick way for pictures and textures of 16 bits, whose pixels are taken for the surface's and copied without any
// transparency. Others draw nothing.
void DrawBitmap16(jGraphics& g, int x, int y, const jBitmap& bitmap);
void DrawBitmap16Part(jGraphics& g, int x, int y, int width, int height, const jBitmap& bitmap, ScreenPoint from);
