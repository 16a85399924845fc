// Switches the map between its day and night colours by the sun at the car's position, while the user has asked for that.
// Core thread only.
#pragma once

#include "core/TaskScheduler.h"

class TrApp;

class DayNightTask final : private Job {
public:
  // The task checks the sun every ten seconds for as long as it lives.
  DayNightTask(TrApp& app, TaskScheduler& scheduler);
  ~DayNightTask() override { scheduler_.RemoveTask(this); }

private:
  void Start() override;

  TrApp& app_;
  TaskScheduler& scheduler_;
};
