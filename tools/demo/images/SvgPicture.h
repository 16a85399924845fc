// Bitmaps made from SVG documents.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

class SvgPicture {
public:
  SvgPicture(int width, int height);  // all transparent

  // Stretches the document over the whole picture, on top of what is there. currentColor is the given one, 0xRRGGBB.
  void Paint(std::string_view svg, uint32_t color = 0);

  // The picture as the program reads it: its colours, and its opacity as a mask image. The colours of pixels that show
  // nothing are black.
  std::string ColorBmp() const;
  std::string MaskBmp() const;
  // 16 bits a pixel, for what is copied to the screen as it is. Smooth runs of colours show no steps when they are
  // dithered.
  std::string SurfaceBmp(bool dither = false) const;

private:
  struct Channels {
    int red, green, blue, alpha;
  };
  Channels At(int x, int y) const;
  template <class Put>
  std::string Rows(int bits, Put put) const;

  int width_;
  int height_;
  std::shared_ptr<void> surface_;
};
