// What differs between devices: lines "name=value" in device.ini in the device's root, such as screen=800x480, dpi=96,
// COM1=/dev/ttyUSB0, memory=512, program=\Navi, journal=journal.txt. Read once for each root; any thread may ask.
#pragma once

#include <string>

namespace platform {

// The fallback when the file or the line is missing.
std::string DeviceSetting(const char* name, const std::string& fallback = {});
int DeviceNumber(const char* name, int fallback);
// The next question reads the file again. SetDeviceRoot calls it.
void ForgetDeviceSettings();

// A line in the journal, for what leaves the program for the device: "sound <path>", "open <address>". Tests read it.
// Does nothing when device.ini names no journal.
void Journal(const std::string& line);

}  // namespace platform
