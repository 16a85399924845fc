#include "platform/Services.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "platform/DeviceIni.h"
#include "platform/machine/Process.h"

namespace platform {

namespace {

constexpr char kPowerSupplies[] = "/sys/class/power_supply";

std::string FirstLine(const std::filesystem::path& path) {
  std::ifstream file(path);
  std::string line;
  std::getline(file, line);
  return line;
}

uint8_t BatteryLevel(const std::string& level) {
  if (level == "High" || level == "Full") return kBatteryHigh;
  if (level == "Low") return kBatteryLow;
  return level == "Critical" ? kBatteryCritical : 0;
}

bool IsPrintable(const std::string& text) {
  return std::none_of(text.begin(), text.end(), [](char c) { return static_cast<uint8_t>(c) < 0x20 || c == 0x7F; });
}

bool Open(const std::string& argument) {
  Journal("open " + argument);
  return StartProgram({DeviceSetting("opener", "xdg-open"), argument});
}

}  // namespace

bool GetPowerStatus(PowerStatus& status) {
  status = {};
  bool found = false;
  std::error_code missing;
  for (const auto& supply : std::filesystem::directory_iterator(kPowerSupplies, missing)) {
    const std::filesystem::path folder = supply.path();
    if (FirstLine(folder / "type") != "Battery") {
      status.external |= FirstLine(folder / "online") == "1";
    } else if (FirstLine(folder / "scope") != "Device") {  // not that of a mouse
      found = true;
      status.battery |= BatteryLevel(FirstLine(folder / "capacity_level"));
      if (FirstLine(folder / "status") == "Charging") status.battery |= kBatteryCharging;
      const std::string percent = FirstLine(folder / "capacity");
      if (!percent.empty()) status.percent = static_cast<uint8_t>(std::clamp(std::atoi(percent.c_str()), 0, 100));
    }
  }
  return found;
}

bool Vibrate(uint32_t ms) {
  const std::string name = DeviceSetting("vibrator");
  if (name.empty()) return false;
  std::ofstream file(name);
  file << ms << std::endl;
  return file.good();
}

bool OpenWebPage(const std::string& address) {
  std::string start = address.substr(0, 8);
  std::transform(start.begin(), start.end(), start.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; });
  return (start.starts_with("http://") || start == "https://") && IsPrintable(address) && Open(address);
}

bool MakeCall(const std::string& text) { return !text.empty() && Open("tel:" + text); }

}  // namespace platform
