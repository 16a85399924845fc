#include "geo/SpeedColours.h"

#include <algorithm>
#include <array>

#include "TrUtils/HlsColor.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/logs/ErrorLog.h"

namespace {

constexpr uint32_t kStanding = 0x606080;
constexpr int kSpeeds = 128;

uint32_t RedGreen(int red, int green) {
  return static_cast<uint32_t>(red & 0xFF) | static_cast<uint32_t>(green & 0xFF) << 8;
}

uint32_t AtNight(uint32_t color) { return HlsColor(color).ToRgbScaled(0.5, 1.0); }

struct NightColours {
  NightColours() {
    for (int speed = 0; speed < kSpeeds; ++speed) bySpeed[speed] = AtNight(AbsoluteSpeedColour(speed));
  }
  std::array<uint32_t, kSpeeds> bySpeed;
};

}  // namespace

uint32_t AbsoluteSpeedColour(int speedKmh) {
  if (speedKmh == 0) return kStanding;
  if (speedKmh < 40) return RedGreen(255, static_cast<int>(int64_t{speedKmh} * 255 / 50));
  if (speedKmh < 50) return RedGreen(255, (speedKmh - 50) * 29 / 10 + 204);
  return RedGreen((70 - std::min(speedKmh, 70)) * 255 / 20, 175);
}

uint32_t RelativeSpeedColour(int percent) {
  if (percent == 0) return kStanding;
  if (percent <= 50) return RedGreen(255, RoundCast<int32_t>(percent * 5.1));
  return RedGreen(RoundCast<int32_t>((100 - std::min(percent, 100)) * 5.1), 255);
}

uint32_t SpeedColour(int speedKmh, bool day) {
  if (speedKmh < 0 || speedKmh >= kSpeeds) {
    LogText("VIn");
    speedKmh = kSpeeds - 1;
  }
  if (day) return AbsoluteSpeedColour(speedKmh);
  static const NightColours night;
  return night.bySpeed[speedKmh];
}

uint32_t LabelHaloColour(bool day) {
  static const uint32_t night = AtNight(0xFFFFFF);
  return day ? 0xFFFFFF : night;
}
