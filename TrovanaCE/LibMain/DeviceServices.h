// What the host asks the device about itself.
#pragma once

#include "platform/Services.h"

// How full the battery is. Devices that don't know the percentage still tell roughly.
int BatteryPercent(const platform::PowerStatus& status);
bool IsOnExternalPower(const platform::PowerStatus& status);
