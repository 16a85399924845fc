// Switches the map between its day and night colours by the sun at the car's position, while the user has asked for that.
// Core thread only.
#pragma once

#include "TrUtils/MapTypes.h"
#include "core/TaskScheduler.h"

class TrApp;

class DayNightTask final : private Job {
public:
  // Until there is a fix, the colours are those that the sun gives the map's centre now, where the map was left. The task
  // checks the sun every ten seconds for as long as it lives.
  DayNightTask(TrApp& app, TaskScheduler& scheduler);
  ~DayNightTask() override { scheduler_.RemoveTask(this); }

private:
  void Start() override;
  void FollowSun(GeoPoint place);

  TrApp& app_;
  TaskScheduler& scheduler_;
};
