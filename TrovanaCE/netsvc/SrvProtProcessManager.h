// Everything that the program does online runs here: network sessions, all side by side, and the periodic work of the
// services.
//
// It is itself work of the root scheduler, which ticks it once a second; so what is added starts a second or two later.
// Every two minutes it ends what has made no progress for three. Core thread only.
#pragma once

#include "core/TaskScheduler.h"

class HistoryLogger;

// A job that reports its steps to the history log, which the manager gives it unless it has one.
class LoggedJob : public Job {
public:
  HistoryLogger* logger = nullptr;
};

class SrvProtProcessManager final : public TaskScheduler {
public:
  // Both must outlive it.
  SrvProtProcessManager(TaskScheduler& root, HistoryLogger& logger);
  ~SrvProtProcessManager() override;

  HistoryLogger& GetLogger() { return logger_; }

private:
  struct Launcher final : Job {
    explicit Launcher(SrvProtProcessManager& manager) : manager(manager) {}
    void Start() override;
    std::string GetName() override { return "Laun"; }
    SrvProtProcessManager& manager;
  };
  struct HangUpCheck final : Job {
    explicit HangUpCheck(SrvProtProcessManager& manager) : manager(manager) {}
    void Start() override;
    std::string GetName() override { return "HupC"; }
    SrvProtProcessManager& manager;
  };

  void Launch(Job& job) override;
  void AbortHanging();

  TaskScheduler& root_;
  HistoryLogger& logger_;
  Launcher launcher_{*this};
  HangUpCheck hangUpCheck_{*this};
};
