// The graphics context through which every picture of the program is drawn: the map, the screens, text and icons.
//
// It owns a 16-bit surface and what drawing on it needs: clip, current colour and line width, the point path, a one-bit
// mask. A context belongs to one thread at a time; the program draws on the core thread only.
//
// What always holds:
// - A row is GetWidth() pixels, an even number, and rows follow each other without a gap. One spare row lies below the
//   picture: a painter may write it, nobody shows it.
// - Nothing is drawn outside the clip, and the clip lies inside the surface. (DrawHLine and DrawVLine heed the surface
//   only.)
// - Colours are 0x00BBGGRR; kCurrentColor takes the one of SetColor. Coordinates may lie anywhere: what is far outside
//   neither overflows nor takes long.
// - Once the working buffers have grown to what a frame needs, drawing allocates nothing.
//
// Text is drawn by drawText.h, bitmaps by jBitmap.h: both work through what is public here.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "VmJCore/Graphics/raster/CornerCoverage.h"
#include "VmJCore/Graphics/raster/CoverageRow.h"
#include "VmJCore/Graphics/raster/Crossings.h"
#include "VmJCore/Graphics/raster/Pixel565.h"
#include "VmJCore/jMem.h"

class jFontSet;
struct TextState;  // The text painter keeps its state for a context in this.
class jGraphics;

constexpr uint32_t kCurrentColor = 0xFFFFFFFF;
constexpr int kCurrentWidth = -1;

// Shows finished pictures: the host sets one at start. It may still draw an overlay of its own into the picture.
class FrameSink {
public:
  virtual ~FrameSink() = default;
  // Returns false when the picture doesn't have the screen's size.
  virtual bool Present(jGraphics& picture, const MapRect& clip) = 0;
};

class jGraphics {
public:
  // Null when a side is not positive or memory runs out. An odd width becomes the next even one. The picture is black,
  // the clip the whole surface, the line width two pixels, anti-aliasing on.
  static std::unique_ptr<jGraphics> Create(const jFontSet* fonts, int width, int height);

  // ---- The surface
  int GetWidth() const { return width_; }
  int GetHeight() const { return height_; }
  uint16_t* GetRow(int y) { return pixels_.get() + static_cast<ptrdiff_t>(y) * width_; }  // 0 .. height, the spare one
  const uint16_t* GetRow(int y) const { return pixels_.get() + static_cast<ptrdiff_t>(y) * width_; }

  // Right and bottom are exclusive. An empty or inverted clip lets nothing through.
  void SetClip(const MapRect& clip);
  const MapRect& GetClip() const { return clip_; }

  void Clear(uint32_t color);
  // Copies the area that both surfaces have in common.
  void CopySurface(const jGraphics& source);
  // Copies the source's rectangle to (x, y), without the pixels of the transparent colour. False when nothing is left of
  // the rectangle or its columns don't fit; rows that don't fit are left out. The clip plays no part.
  bool Blit(const jGraphics& source, const MapRect& from, int x, int y, const uint32_t* transparentColor = nullptr);
  // Moves the block by dy rows, all four bounds inclusive, and drops the rows that would pass the clip's edge ahead.
  bool ScrollRows(const MapRect& block, int dy);
  // Hands the picture to the host's sink. False when it was not shown.
  bool Present();

  // ---- The drawing state
  void SetColor(uint32_t color) { color_ = color; }
  uint32_t GetColor() const { return color_; }
  // Converts a colour argument, which may be kCurrentColor, to a pixel.
  uint16_t PixelOf(uint32_t color) const { return ColorToPixel(color == kCurrentColor ? color_ : color); }
  void SetAntiAlias(bool on) { antiAlias_ = on; }
  bool IsAntiAliased() const { return antiAlias_; }
  // Added to the coverage (of 16) of partly covered pixels: 0..255, makes thin shapes stronger.
  void SetCoverageBoost(uint8_t boost) { boost_ = boost; }
  uint8_t GetCoverageBoost() const { return boost_; }

  const jFontSet* GetFontSet() const { return fonts_; }
  void SetFontSet(const jFontSet* fonts) { fonts_ = fonts; }
  std::shared_ptr<TextState>& Text() { return text_; }  // null until the text painter sets it

  // ---- The mask: one bit a pixel; while the mode is on, path fills draw only where the bit is 1
  void ClearMask(bool on);
  void SetMaskMode(bool on) { maskMode_ = on; }
  bool IsMaskMode() const { return maskMode_; }
  // Sets or clears the bits inside the path.
  void PathToMask(bool set);
  bool MaskAt(int x, int y) const { return mask_[y * maskStride_ + (x >> 3)] & (0x80 >> (x & 7)); }

  // ---- The point path, in quarter pixels: rings that each begin with a move-to
  void BeginPath() {
    path_.clear();
    ringStart_ = -1;
  }
  void PathAddPoint(int32_t x, int32_t y, PathStep step);  // a point that repeats the last one is dropped
  void PathAddPointPx(int32_t x, int32_t y, PathStep step);
  void PathAddPointF(double x, double y, PathStep step);  // pixels
  void PathAddPoints(std::span<const ScreenPoint> ring);  // pixels; opens a new ring
  // Ends the open ring where it began; a ring of fewer than three points is removed.
  void PathClose();
  void PathCloseToStart();  // for a path of one ring
  // Makes the path n points long, for outlines that are written in place (glyphs). Old points stay, new ones are zero.
  PathPoint* ReservePath(uint32_t n);
  std::span<const PathPoint> Path() const { return path_; }

  // ---- Fills of the path: even-odd, so that a ring inside a ring is a hole. Level 0 is opaque, 1..15 ever more
  // translucent, 16 and more draw nothing.
  void FillPath(uint32_t color, int level = 0);       // anti-aliased when that is on
  void FillPathSolid(uint32_t color, int level = 0);  // always anti-aliased
  // Fills a separate ring, always anti-aliased. The path stays as it is, and the mask and the boost are ignored.
  void FillRing(std::span<const PathPoint> ring, uint32_t color);

  // ---- Lines. Widths are 1..200 pixels or kCurrentWidth; others draw nothing. One pixel is a hairline.
  void SetLineWidth(int pixels);
  void SetLineWidthF(double pixels);
  double GetLineWidth() const { return lineWidthQ_ * 0.25; }
  // Strokes each segment of the path by itself, with butt ends; the path stays as it is.
  void StrokePath(int width, uint32_t color);
  void DrawLine(int x0, int y0, int x1, int y1, int width, uint32_t color);    // always anti-aliased, butt ends
  void DrawLineEx(int x0, int y0, int x1, int y1, int width, uint32_t color);  // anti-aliased when that is on
  // Draws a line with octagonal ends, so that consecutive segments join without a gap.
  void DrawLineF(double x0, double y0, double x1, double y1, double width, uint32_t color);
  void DrawPixelLine(int x0, int y0, int x1, int y1, uint32_t color);  // never anti-aliased, both ends included
  void DrawPixelLineF(double x0, double y0, double x1, double y1, uint32_t color);
  void DrawHairlineEx(int x0, int y0, int x1, int y1, uint32_t color);  // anti-aliased when that is on
  void DrawHairlineExF(double x0, double y0, double x1, double y1, uint32_t color);
  void FillCircle(int x, int y, int radius, uint32_t color, int level = 0);  // always anti-aliased
  void FillCircleF(double x, double y, double radius, uint32_t color);

  // ---- Rectangles. Columns run from left to right inclusive, rows from top to bottom inclusive, but FillRect leaves
  // out the last row. Opacities are 0..256, 256 being opaque.
  void FillRect(const MapRect& rect, uint32_t color);                    // the corners may come in any order
  void FillRectAlpha(const MapRect& rect, uint32_t color, int opacity);  // at 256 the same as FillRect
  void DrawRect(const MapRect& rect, uint32_t color);
  void DrawRectAlpha(const MapRect& rect, uint32_t color, int opacity);
  void DrawHLine(int x0, int x1, int y, uint32_t color);
  void DrawVLine(int x, int y0, int y1, uint32_t color);
  // Gradients run from the first colour to the second: V from top to bottom, H from left to right. Equal colours make a
  // FillRect.
  void FillGradientV(const MapRect& rect, uint32_t first, uint32_t second);
  void FillGradientH(const MapRect& rect, uint32_t first, uint32_t second);
  void FillGradientVAlpha(const MapRect& rect, uint32_t first, uint32_t second, int firstOpacity, int secondOpacity);
  void FillGradientHAlpha(const MapRect& rect, uint32_t first, uint32_t second, int firstOpacity, int secondOpacity);

  // ---- Rectangles with round, anti-aliased corners; radius 0 gives the plain ones above
  void DrawRoundRect(const MapRect& rect, int radius, uint32_t color);
  void DrawRoundRectAlpha(const MapRect& rect, int radius, uint32_t color, int opacity);
  void FillRoundRect(const MapRect& rect, int radius, uint32_t color);
  void FillRoundRectAlpha(const MapRect& rect, int radius, uint32_t color, int opacity);
  void FillRoundGradientV(const MapRect& rect, int radius, uint32_t first, uint32_t second);
  void FillRoundGradientH(const MapRect& rect, int radius, uint32_t first, uint32_t second);
  void FillRoundGradientVAlpha(const MapRect& rect, int radius, uint32_t first, uint32_t second, int firstOpacity,
                               int secondOpacity);
  void FillRoundGradientHAlpha(const MapRect& rect, int radius, uint32_t first, uint32_t second, int firstOpacity,
                               int secondOpacity);

private:
  struct FreePixels {
    void operator()(uint16_t* pixels) const { jMemFree(pixels); }
  };

  using Pixels = std::unique_ptr<uint16_t[], FreePixels>;
  using Shape = std::span<const PathPoint>;

  jGraphics(const jFontSet* fonts, int width, int height, Pixels pixels);

  void FillShape(Shape shape, uint16_t pixel, int level, bool antiAlias);
  void FillAntiAliased(Shape shape, uint16_t pixel, int level);
  void FillPlain(Shape shape, uint16_t pixel, int level);
  template <class Visit>
  void ForEachPlainSpan(Shape shape, Visit visit);
  // Mixes pixels from..end - 1 of a row with 64ths of the pixel, where the mask lets it.
  void PaintRun(int y, int from, int end, uint16_t pixel, uint32_t share);

  struct Paint;
  void BlendArea(const MapRect& area, uint16_t pixel, uint32_t opacity);
  void PaintGradient(const MapRect& rect, int radius, Paint paint);
  void PaintArea(const MapRect& rect, int radius, const Paint& paint);
  void PaintCorners(const MapRect& rect, int radius, int ring, const Paint& paint);

  int LineWidthQ(int pixels) const;
  int LineWidthQ(double pixels) const;
  void DrawSegment(int x0, int y0, int x1, int y1, int widthQ, uint16_t pixel, bool antiAlias);
  void DrawHairline(int x0, int y0, int x1, int y1, uint16_t pixel);
  void DrawHairlineAA(int x0, int y0, int x1, int y1, uint16_t pixel);  // sixteenths of a pixel

  const int width_;
  const int height_;
  const Pixels pixels_;
  MapRect clip_;
  uint32_t color_ = 0;
  int lineWidthQ_ = 8;  // quarter pixels
  bool antiAlias_ = true;
  uint8_t boost_ = 0;

  const jFontSet* fonts_;
  std::shared_ptr<TextState> text_;

  const int maskStride_;
  bool maskMode_ = false;
  std::vector<uint8_t> mask_;

  std::vector<PathPoint> path_;
  int ringStart_ = -1;  // index of the open ring's first point
  Crossings crossings_;
  CoverageRow coverage_;
  CornerCoverage corner_;
  std::vector<uint16_t> columnPixels_;
};

// Restores a context's anti-aliasing setting at the end of the scope.
class AntiAliasGuard {
public:
  explicit AntiAliasGuard(jGraphics& graphics) : graphics_(graphics), antiAlias_(graphics.IsAntiAliased()) {}
  ~AntiAliasGuard() { graphics_.SetAntiAlias(antiAlias_); }
  AntiAliasGuard(const AntiAliasGuard&) = delete;
  AntiAliasGuard& operator=(const AntiAliasGuard&) = delete;

private:
  jGraphics& graphics_;
  const bool antiAlias_;
};
