// A colour by hue, lightness and saturation: the map's night colours and shades are made from its day colours with it.
// Colours are 0x00BBGGRR.
#pragma once

#include <cstdint>

class HlsColor {
public:
  explicit HlsColor(uint32_t rgb = 0xFFFFFF) { SetRgb(rgb); }
  void SetRgb(uint32_t rgb);

  uint32_t Rgb() const { return rgb_; }
  double Hue() const { return hue_; }  // degrees
  double Lightness() const { return lightness_; }
  double Saturation() const { return saturation_; }

  // These leave the colour itself as it is.
  uint32_t ToRgbScaled(double lightFactor, double satFactor) const;
  // Turns the hue by a fraction of the circle, and moves the lightness by a fraction of its way to white, or to black
  // when that is negative.
  uint32_t ToRgbAdjusted(double hueShift, double lightAdjust, double satFactor) const;

private:
  uint32_t rgb_ = 0;
  double hue_ = 0;
  double lightness_ = 0;
  double saturation_ = 0;
};
