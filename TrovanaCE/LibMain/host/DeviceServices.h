// What the host asks the device about itself.
#pragma once

#include "platform/Services.h"

// Returns the battery's charge. On devices that don't know the percentage it is estimated from the battery's flags.
int BatteryPercent(const platform::PowerStatus& status);
bool IsOnExternalPower(const platform::PowerStatus& status);
