#include "netsvc/SrvProtProcessManager.h"

#include <algorithm>

#include "TrUtils/HistoryLog.h"
#include "platform/Clock.h"

namespace {

constexpr uint32_t kTickMs = 1000;
constexpr uint32_t kCheckMs = 120'000;
constexpr uint32_t kHangingMs = 180'000;

}  // namespace

SrvProtProcessManager::SrvProtProcessManager(TaskScheduler& root, HistoryLogger& logger)
    : root_(root), logger_(logger) {
  SetRouteToShared(true);
  AddTask(kRepeat, kCheckMs, &hangUpCheck_);
  root_.AddTask(kRepeat, kTickMs, &launcher_);
}

SrvProtProcessManager::~SrvProtProcessManager() { root_.RemoveTask(&launcher_); }

void SrvProtProcessManager::Launcher::Start() {
  manager.Tick(platform::TickCount());
  Owner()->OnJobFinished(this);
}

void SrvProtProcessManager::HangUpCheck::Start() {
  manager.AbortHanging();
  Owner()->OnJobFinished(this);
}

void SrvProtProcessManager::Launch(Job& job) {
  LoggedJob* logged = dynamic_cast<LoggedJob*>(&job);
  if (logged && !logged->logger) logged->logger = &logger_;
}

// Aborting one job may end others: each is asked only while it still runs.
void SrvProtProcessManager::AbortHanging() {
  for (Job* job : GetRunningJobs()) {
    if (std::ranges::count(GetRunningJobs(), job) == 0) continue;
    const uint32_t idleMs = job->IdleMs();
    if (idleMs <= kHangingMs) continue;
    const std::string name = job->GetName();
    logger_.BeginSession(u"HANGUP");
    logger_.Report(u"HANGUP", u"aborting '" + std::u16string(name.begin(), name.end()) + u"'", static_cast<int>(idleMs),
                   0);
    logger_.EndSession();
    job->Abort();
  }
}
