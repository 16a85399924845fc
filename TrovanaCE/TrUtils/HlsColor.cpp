#include "TrUtils/HlsColor.h"

#include <algorithm>

#include "TrUtils/NumCast.h"

namespace {

double WrapDegrees(double degrees) { return degrees - 360 * std::floor(degrees / 360); }

// Interpolates one channel between its lowest and highest value, by its angle on the colour circle.
double Channel(double low, double high, double degrees) {
  if (degrees < 60) return low + (high - low) * degrees / 60;
  if (degrees < 180) return high;
  if (degrees < 240) return low + (high - low) * (240 - degrees) / 60;
  return low;
}

uint32_t ToByte(double channel) { return SaturateCast<uint8_t>(std::clamp(channel, 0.0, 1.0) * 255); }

uint32_t ToRgb(double hue, double lightness, double saturation) {
  const double high = lightness <= 0.5 ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
  const double low = 2 * lightness - high;
  return ToByte(Channel(low, high, WrapDegrees(hue + 120))) | ToByte(Channel(low, high, hue)) << 8 |
         ToByte(Channel(low, high, WrapDegrees(hue - 120))) << 16;
}

}  // namespace

void HlsColor::SetRgb(uint32_t rgb) {
  constexpr double kPerStep = 0.003921568627451;  // a little above 1/255, so that truncating gives the same byte back
  rgb_ = rgb;
  const double r = (rgb & 0xFF) * kPerStep;
  const double g = (rgb >> 8 & 0xFF) * kPerStep;
  const double b = (rgb >> 16 & 0xFF) * kPerStep;
  const double high = std::max({r, g, b});
  const double low = std::min({r, g, b});
  const double range = high - low;
  lightness_ = (high + low) / 2;
  hue_ = saturation_ = 0;
  if (range == 0) return;
  saturation_ = range / (lightness_ <= 0.5 ? high + low : 2 - high - low);
  const double sixths = high == r ? (g - b) / range : high == g ? 2 + (b - r) / range : 4 + (r - g) / range;
  hue_ = WrapDegrees(sixths * 60);
}

uint32_t HlsColor::ToRgbScaled(double lightFactor, double satFactor) const {
  return ToRgb(hue_, lightness_ * lightFactor, saturation_ * satFactor);
}

uint32_t HlsColor::ToRgbAdjusted(double hueShift, double lightAdjust, double satFactor) const {
  const double lightness =
      lightAdjust > 0 ? lightness_ + (1 - lightness_) * lightAdjust : lightness_ * (1 + lightAdjust);
  return ToRgb(WrapDegrees(hue_ + hueShift * 360), lightness, saturation_ * satFactor);
}
