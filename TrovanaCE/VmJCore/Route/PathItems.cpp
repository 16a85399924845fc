#include "VmJCore/Route/PathItems.h"

void SetTime(jPathItem& item, uint32_t timeUnits) {
  constexpr double kMaxSpeedKmh = 120;
  item.timeUnits = timeUnits;
  item.time = timeUnits / 64.0;
  item.speed = std::clamp(item.length / std::max(item.time, 1e-12), 0.01, kMaxSpeedKmh) / 3.6;
}
