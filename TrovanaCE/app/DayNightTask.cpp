#include "app/DayNightTask.h"

#include "core/TrApp.h"
#include "mapview/SunDaylight.h"

DayNightTask::DayNightTask(TrApp& app, TaskScheduler& scheduler) : app_(app), scheduler_(scheduler) {
  constexpr uint32_t kPeriodMs = 10000;
  scheduler.AddTask(TaskScheduler::kRepeat, kPeriodMs, this);
}

void DayNightTask::Start() {
  const GeoPoint car = app_.GetCarPosition().point;
  if (app_.IsAutoDayNight() && car.IsSet()) {
    const bool isNight = !IsDaylight(NowLocal(), TimeZoneBiasMin() / 60.0, car);
    if (isNight != app_.IsNightPalette()) app_.SetNightPalette(isNight);
  }
  Owner()->OnJobFinished(this);
}
