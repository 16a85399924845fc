#include "netsvc/SrvProtSession.h"

#include <algorithm>
#include <cassert>
#include <cstring>

#include "TrUtils/logs/HistoryLog.h"
#include "TrUtils/text/CodePage.h"
#include "platform/Clock.h"
#include "platform/Memory.h"

ErrorClass AnswerToErrorClass(uint16_t answer) {
  switch (answer) {
    case kAnswerAccepted:
      return ErrorClass::kOk;
    case 7:
      return ErrorClass::kAccessDenied;
    case 9:
      return ErrorClass::kLogic;
    case 6:
    case 10:
      return ErrorClass::kInvalidData;
    case 12:
      return ErrorClass::kDatabase;
    default:
      return ErrorClass::kUnknown;
  }
}

SrvProtSession::SrvProtSession(const ServiceInfo& service, std::optional<uint32_t> patienceMs)
    : service_(service), patienceMs_(patienceMs), logName_(service.logName), activityTick_(platform::TickCount()) {}

uint32_t SrvProtSession::IdleMs() { return platform::TickCount() - activityTick_; }

void SrvProtSession::Start() {
  assert(manager_ && !started_);
  const auto alive = shared_from_this();
  started_ = true;
  if (logger) logger->BeginSession(MbToWcs(logName_));
  if (!CanStart()) return;
  Log(u"StartProcess ");
  activityTick_ = platform::TickCount();
  link_ = manager_->CreateLink(*this);
  if (!link_) return Fail(u"socket creating", 1, ErrorClass::kNet);
  if (patienceMs_) link_->SetPatience(*patienceMs_);
  if (!addresses_) SetAddresses(ServerAddresses(service_.role, service_.usualPort));
  // Without a server there is no reason to bring the device online, which may dial and cost money.
  if (addresses_->empty()) return Fail(u"No more IP addr", 1, ErrorClass::kNet);
  if (link_->Open() != LinkError::kNone) return Fail(u"conn inet", -1);
  Log(u"conn inet");
}

void SrvProtSession::OnCompleted(LinkOperation operation, LinkError error, std::vector<uint8_t> received) {
  const auto alive = shared_from_this();
  if (operation == LinkOperation::kConnect) return OnConnected(error);
  if (operation == LinkOperation::kOpen) {
    if (error == LinkError::kNone) return ConnectNext();
    return Fail(u"Failed connected Internet", static_cast<int>(error), ErrorClass::kNet);
  }
  if (error != LinkError::kNone) return OnLinkError(action_, operation, error);
  received_ = std::move(received);
  Step(action_);
}

void SrvProtSession::ConnectNext() {
  assert(!addresses_->empty());
  const AddressRecord address = std::move(addresses_->front());
  addresses_->pop_front();
  Log(MbToWcs(address.host), address.port);
  activityTick_ = platform::TickCount();
  if (link_->Connect(address.host, address.port) != LinkError::kNone) return Fail(u"conn sock", -1);
  Log(u"conn sock");
}

void SrvProtSession::OnConnected(LinkError error) {
  if (error == LinkError::kNone) {
    Log(u"on conn sock");
    return Send(kSendTag, {reinterpret_cast<const uint8_t*>(service_.tag.data()), service_.tag.size()});
  }
  if (addresses_->empty()) return Fail(u"on conn sock", static_cast<int>(error), ErrorClass::kNet);
  Log(u"on conn sock", static_cast<int>(error), ErrorClass::kNet);
  Log(u"closing sock");
  link_->Close();
  ConnectNext();
}

void SrvProtSession::Send(int action, std::span<const uint8_t> bytes) {
  if (!over_) OnIssued(action, u"send", link_->Send(bytes));
}

void SrvProtSession::SendWord(int action, uint32_t word) {
  Send(action, {reinterpret_cast<const uint8_t*>(&word), sizeof word});
}

void SrvProtSession::Receive(int action, uint32_t count) {
  if (!over_) OnIssued(action, u"recv", link_->Receive(count));
}

void SrvProtSession::OnIssued(int action, std::u16string_view text, LinkError refusal) {
  activityTick_ = platform::TickCount();
  action_ = action;
  if (refusal != LinkError::kNone) return Fail(text, action, ErrorClass::kNet);
  Log(text, action);
}

uint32_t SrvProtSession::ReceivedNumber() const {
  uint32_t number = 0;
  assert(!received_.empty() && received_.size() <= sizeof number);
  std::memcpy(&number, received_.data(), received_.size());
  return number;
}

bool SrvProtSession::CanHold(uint32_t size) {
  constexpr uint32_t kLargestAnswer = 16 * 1024 * 1024;
  return size <= std::min(kLargestAnswer, platform::GetMemoryStatus().availablePhysical);
}

void SrvProtSession::Log(std::u16string_view text, int64_t code, ErrorClass error) {
  if (logger) logger->Report(MbToWcs(logName_), text, static_cast<int>(code), static_cast<int>(error));
}

void SrvProtSession::Fail(std::u16string_view text, int64_t code, ErrorClass error) {
  if (over_) return;
  Log(text, code == 0 ? -1 : code, error);
  End(false);
  OnFailed(error);
}

void SrvProtSession::Succeed() {
  if (over_) return;
  Log(u"Succ ended");
  End(true);
}

void SrvProtSession::Cancel() {
  if (over_) return;
  const auto alive = shared_from_this();
  if (started_) Log(u"protocol stopped", -1, ErrorClass::kUnknown);
  End(false);
}

// The caller must hold its own reference to the session, because the manager releases its one here.
void SrvProtSession::End(bool succeeded) {
  over_ = true;
  if (link_) {
    Log(u"closing sock");
    link_->Close();
    Log(u"closed sock", succeeded ? 0 : -1, succeeded ? ErrorClass::kOk : ErrorClass::kUnknown);
  }
  if (started_ && logger) logger->EndSession();
  if (!started_ || !manager_->OnJobFinished(this)) manager_->RemoveTask(static_cast<Job*>(this));
  manager_->Release(*this);
}

SessionHandle& SessionHandle::operator=(SessionHandle&& other) {
  Cancel();
  session_ = std::move(other.session_);
  return *this;
}

void SessionHandle::Cancel() {
  if (SrvProtSession* session = Get()) session->Cancel();
}

SrvProtSession* SessionHandle::Get() const {
  const auto session = session_.lock();
  return session && !session->IsOver() ? session.get() : nullptr;
}
