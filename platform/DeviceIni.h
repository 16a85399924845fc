// What differs between devices: lines "name=value" in device.ini in the device's root, such as screen=800x480, dpi=96,
// COM1=/dev/ttyUSB0, memory=512, program=\Navi, journal=journal.txt. Read once for each root; any thread may ask.
#pragma once

#include <string>

namespace platform {

// Returns the fallback when the file or the line is missing.
std::string DeviceSetting(const char* name, const std::string& fallback = {});
int DeviceNumber(const char* name, int fallback);
// Drops the cached settings, so that the file is read again. SetDeviceRoot calls it.
void ForgetDeviceSettings();

// Adds a line to the journal, which records what the program asks of the device, such as "sound <path>" or "open
// <address>". Tests read it. Nothing happens when device.ini names no journal.
void Journal(const std::string& line);

}  // namespace platform
