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
  // ---- Sources of bitmaps. Each of these leaves the bitmap empty when it returns false.
  // Reads a BMP image that is uncompressed or has channel masks.
  bool LoadFromMemory(std::span<const uint8_t> bmp, std::u16string_view bitmapName = {});
  bool LoadFromFile(std::u16string_view path);  // The path becomes the bitmap's name.
  // Copies a rectangle of the surface, cut at its edges, with 16 bits a pixel. Returns false when nothing lies inside.
  bool GrabFromContext(const jGraphics& g, int x, int y, int width, int height);
  // Writes a BMP file; pixels of 16 bits are stored with 5 bits a channel. Returns false when the write fails.
  [[nodiscard]] bool SaveToFile(std::u16string_view path) const;

  bool IsEmpty() const { return pixels_.Empty(); }
  int GetWidth() const { return width_; }
  int GetHeight() const { return height_; }
  std::u16string name;  // of the file or the image

  // ---- Transparency: the last call counts
  void SetColorKey(uint32_t color);  // Pixels of this colour become transparent.
  enum MaskFlip { kAsStored, kRowsReversed, kColumnsReversed };
  // White in the mask is opaque and black transparent. The mask may have any size, but is refused unless it has 8 bits.
  bool SetAlphaMask(const jBitmap& mask, MaskFlip flip = kAsStored);
  // Takes one byte for each pixel, row by row, and returns false for any other count.
  bool SetAlpha(std::span<const uint8_t> alpha);
  // Multiplies the palette of an 8-bit image by the factor, which is how a mask is weakened.
  void ScalePalette(double factor);

  // ---- Single pixels, inside the bitmap
  uint32_t ColorAt(int x, int y) const;
  uint16_t PixelAt(int x, int y) const;  // Returns the pixel in the surface's format.
  uint8_t AlphaAt(int x, int y) const { return alpha_.Empty() ? 255 : GetAlphaRow(y)[x]; }

  // ---- Packing into one block of memory, for caches of many
  size_t GetBlockSize() const;
  bool Serialize(std::span<uint8_t> block) const;  // Returns false when the block is too small.
  // Uses the block in place, so it must outlive the bitmap and be aligned for 32-bit words. A damaged block is refused.
  bool Deserialize(std::span<uint8_t> block);

  // ---- Raw access for the drawing code
  int GetBits() const { return bits_; }
  const uint8_t* GetRow(int y) const { return pixels_.Data() + static_cast<size_t>(y) * rowBytes_; }
  const uint8_t* GetAlphaRow(int y) const { return alpha_.Data() + static_cast<size_t>(y) * width_; }
  bool HasAlpha() const { return !alpha_.Empty(); }
  const uint32_t* GetPalette() const { return palette_.data(); }  // The palette has a colour for every 8-bit value.
  // The masks of the three channels within a 16-bit pixel.
  struct Channels {
    uint16_t blue = 0;
    uint16_t green = 0;
    uint16_t red = 0;

    bool operator==(const Channels&) const = default;
  };
  const Channels& GetChannels() const { return channels_; }

private:
  // Returns false for a size or depth that no bitmap can have.
  bool SetFormat(int width, int height, int bits);
  size_t PixelBytes() const { return size_t{rowBytes_} * static_cast<size_t>(height_); }
  // Allocates zeroed pixels, and returns false when memory runs out.
  bool CreatePixels() { return pixels_.Extend(static_cast<uint32_t>(PixelBytes())) != nullptr; }
  bool CreateAlpha();
  void DropOpaqueAlpha();

  int width_ = 0;
  int height_ = 0;
  int bits_ = 0;
  uint32_t rowBytes_ = 0;  // This is a multiple of 4.
  Channels channels_;
  std::vector<uint32_t> palette_;
  DynArray<uint8_t> pixels_;
  DynArray<uint8_t> alpha_;  // The plane is empty when the whole bitmap is opaque.
};

// ---- Drawing with the top left corner at (x, y). An opacity of 256 leaves the bitmap as it is. Below that it is drawn
// more faintly, and heeds the surface's edges only, not the clip.
void DrawBitmap(jGraphics& g, int x, int y, const jBitmap& bitmap, int opacity = 256);
// Draws the part of this size that begins at the given point of the bitmap. A negative width or height means the
// bitmap's own.
void DrawBitmapPart(jGraphics& g, int x, int y, int width, int height, const jBitmap& bitmap, ScreenPoint from,
                    int opacity = 256);
// Stretches the bitmap to fill the rectangle.
void DrawBitmapInRect(jGraphics& g, const MapRect& rect, const jBitmap& bitmap, int opacity = 256);
// The fast path for pictures and textures of 16 bits: their pixels are copied as they are, without transparency.
// Bitmaps of another depth draw nothing.
void DrawBitmap16(jGraphics& g, int x, int y, const jBitmap& bitmap);
void DrawBitmap16Part(jGraphics& g, int x, int y, int width, int height, const jBitmap& bitmap, ScreenPoint from);
