// Everything that the program does online runs here: network sessions, all side by side, and the periodic work of the
// services.
//
// It is itself work of the root scheduler, which ticks it once a second; so what is added starts a second or two later.
// Every two minutes it aborts jobs that have made no progress for three; sessions are ended by their links' own time
// limits. Core thread only.
#pragma once

#include "core/TaskScheduler.h"
#include "netsvc/SrvProtLink.h"

class ConnectionHolder;
class HistoryLogger;
class SessionHandle;
class SrvProtSession;

// A job that reports its steps to the history log, which the manager gives it unless it has one.
class LoggedJob : public Job {
public:
  HistoryLogger* logger = nullptr;
};

class SrvProtProcessManager final : public TaskScheduler {
public:
  // The scheduler and the logger must outlive the manager.
  SrvProtProcessManager(TaskScheduler& root, HistoryLogger& logger);
  ~SrvProtProcessManager() override;

  HistoryLogger& GetLogger() { return logger_; }
  ConnectionHolder& GetConnectionHolder() { return *holder_; }

  // Takes a session and starts it once, after the delay. Keep the handle: the session is cancelled when that goes.
  [[nodiscard]] SessionHandle AddSession(std::unique_ptr<SrvProtSession> session, uint32_t delayMs = 0);
  // Takes a session that a task is about to return from CreateJob.
  [[nodiscard]] SessionHandle AdoptSession(std::unique_ptr<SrvProtSession> session);
  // Cancels all sessions and waits a moment for their threads.
  void EndSessions();
  // Sessions use TCP unless they are given another kind of link.
  void SetLinkFactory(LinkFactory factory) { linkFactory_ = std::move(factory); }

private:
  friend class SrvProtSession;
  std::unique_ptr<SrvProtLink> CreateLink(SrvProtSessionEvents& events) const;
  void Release(const SrvProtSession& session);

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
  LinkFactory linkFactory_;
  std::shared_ptr<ConnectionHolder> holder_;               // A worker that still dials may outlive the manager.
  std::vector<std::shared_ptr<SrvProtSession>> sessions_;  // until they end
  Launcher launcher_{*this};
  HangUpCheck hangUpCheck_{*this};
};
