#include "app/DayNightTask.h"

#include "core/TrApp.h"
#include "mapview/SunDaylight.h"

DayNightTask::DayNightTask(TrApp& app, TaskScheduler& scheduler) : app_(app), scheduler_(scheduler) {
  constexpr uint32_t kPeriodMs = 10000;
  scheduler.AddTask(TaskScheduler::kRepeat, kPeriodMs, this);
  FollowSun(app_.GetCameraState());
}

void DayNightTask::Start() {
  FollowSun(app_.GetCarPosition().point);
  Owner()->OnJobFinished(this);
}

void DayNightTask::FollowSun(GeoPoint place) {
  if (!app_.IsAutoDayNight() || !place.IsSet()) return;
  const bool isNight = !IsDaylight(NowLocal(), TimeZoneBiasMin() / 60.0, place);
  if (isNight != app_.IsNightPalette()) app_.SetNightPalette(isNight);
}
