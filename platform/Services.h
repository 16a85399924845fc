// Services that a device may have or lack. Whoever asks gets "missing" (false, 0) where there is none, and goes on.
//
// Any thread may call these.
#pragma once

#include <cstdint>
#include <string>

namespace platform {

enum : uint8_t { kBatteryHigh = 1, kBatteryLow = 2, kBatteryCritical = 4, kBatteryCharging = 8 };

struct PowerStatus {
  bool external = false;  // runs on a charger
  uint8_t battery = 0;    // the bits above
  uint8_t percent = 255;  // 255: not known
};
// False when the device has no battery.
bool GetPowerStatus(PowerStatus& status);

// "vibrator=" in device.ini names the machine's file that takes the milliseconds.
bool Vibrate(uint32_t ms);

// Opens a web page: http and https only. It goes to the opener program ("opener=" in device.ini, else xdg-open) as one
// argument, never through a shell.
bool OpenWebPage(const std::string& address);
// Hands a call to the same program as "tel:" and the text, unchanged.
bool MakeCall(const std::string& text);

}  // namespace platform
