#include "LibMain/host/DeviceServices.h"

int BatteryPercent(const platform::PowerStatus& status) {
  if (status.percent > 0 && status.percent <= 100) return status.percent;
  if (status.battery & platform::kBatteryHigh) return 80;
  if (status.battery & platform::kBatteryLow) return status.battery & platform::kBatteryCritical ? 10 : 20;
  return status.battery & platform::kBatteryCritical ? 5 : 0;
}

bool IsOnExternalPower(const platform::PowerStatus& status) {
  return status.external || (status.battery & platform::kBatteryCharging);
}
