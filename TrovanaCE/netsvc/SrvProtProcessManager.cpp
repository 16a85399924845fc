#include "netsvc/SrvProtProcessManager.h"

#include <algorithm>

#include "TrUtils/logs/HistoryLog.h"
#include "netsvc/ConnectionHolder.h"
#include "netsvc/SrvProtSession.h"
#include "netsvc/TcpSocket.h"
#include "platform/Clock.h"

namespace {

constexpr uint32_t kTickMs = 1000;
constexpr uint32_t kCheckMs = 120'000;
constexpr uint32_t kHangingMs = 180'000;
constexpr uint32_t kWorkersWaitMs = 1000;

}  // namespace

SrvProtProcessManager::SrvProtProcessManager(TaskScheduler& root, HistoryLogger& logger)
    : root_(root), logger_(logger), holder_(std::make_shared<ConnectionHolder>()) {
  SetRouteToShared(true);
  AddTask(kRepeat, kCheckMs, &hangUpCheck_);
  root_.AddTask(kRepeat, kTickMs, &launcher_);
}

SrvProtProcessManager::~SrvProtProcessManager() {
  EndSessions();
  root_.RemoveTask(&launcher_);
}

SessionHandle SrvProtProcessManager::AddSession(std::unique_ptr<SrvProtSession> session, uint32_t delayMs) {
  AddTask(kOnce, 0, session.get(), delayMs);
  return AdoptSession(std::move(session));
}

SessionHandle SrvProtProcessManager::AdoptSession(std::unique_ptr<SrvProtSession> session) {
  session->manager_ = this;
  return SessionHandle(sessions_.emplace_back(std::move(session)));
}

void SrvProtProcessManager::EndSessions() {
  while (!sessions_.empty()) sessions_.back()->Cancel();
  TcpSocket::WaitForWorkers(kWorkersWaitMs);
}

std::unique_ptr<SrvProtLink> SrvProtProcessManager::CreateLink(SrvProtSessionEvents& events) const {
  if (linkFactory_) return linkFactory_(events);
  return std::make_unique<TcpSocket>(events, holder_);
}

void SrvProtProcessManager::Release(const SrvProtSession& session) {
  std::erase_if(sessions_, [&](const auto& held) { return held.get() == &session; });
}

// It reports its end first: a job may open a screen, and the manager has to go on ticking inside that screen's loop.
void SrvProtProcessManager::Launcher::Start() {
  Owner()->OnJobFinished(this);
  manager.Tick(platform::TickCount());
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
