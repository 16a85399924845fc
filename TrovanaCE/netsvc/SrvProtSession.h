// One conversation with an online service: connect, send the service's tag, go through its numbered actions, close.
//
// The process manager owns and starts a session; from then on only its link's results drive it. It ends exactly once,
// and its client hears of that after the end, so the client may then do anything, such as open a screen or start another
// session. Every step is a line in the history log. Core thread only.
#pragma once

#include <deque>

#include "netsvc/Servers.h"
#include "netsvc/SrvProtLink.h"
#include "netsvc/SrvProtProcessManager.h"

// Why a session failed. The history log and the jam screen have texts for these numbers.
enum class ErrorClass : int {
  kOk,
  kUnknown,
  kMemory,
  kNet,
  kAccessDenied,
  kDatabase,
  kFile,
  kLogic,
  kInvalidData,
};

constexpr uint16_t kAnswerAccepted = 1;
ErrorClass AnswerToErrorClass(uint16_t answer);

struct ServiceInfo {
  std::string_view role;  // its line in servers.ini
  uint32_t usualPort;
  std::string_view tag;  // four bytes
  std::string_view logName;
};

class SrvProtSession : public LoggedJob,
                       public std::enable_shared_from_this<SrvProtSession>,
                       private SrvProtSessionEvents {
public:
  // Before the session starts. Without addresses it takes those of its service's role.
  void SetLogName(std::string_view name) { logName_ = name; }
  void SetAddresses(std::span<const AddressRecord> addresses) {
    addresses_.emplace(addresses.begin(), addresses.end());
  }

  // Ends the session now, started or not, and its client hears nothing more.
  void Cancel();
  bool IsOver() const { return over_; }
  // Before that, nothing of it has left the device.
  bool IsConnected() const { return action_ >= 0; }

  void Start() final;
  uint32_t IdleMs() final;
  std::string GetName() final { return logName_; }

protected:
  static constexpr int kSendTag = 1;  // the first action of every service

  // The service may stay silent for so long; without a limit it is the link's.
  explicit SrvProtSession(const ServiceInfo& service, std::optional<uint32_t> patienceMs = {});

  // The last check before anything is opened. Whoever answers false has ended the session.
  virtual bool CanStart() { return true; }
  // The action has been carried out: issue the next one, or end the session.
  virtual void Step(int action) = 0;
  // The action failed: end the session.
  virtual void OnLinkError(int action, LinkOperation operation, LinkError error) = 0;
  // The session has ended with a failure: tell the client.
  virtual void OnFailed(ErrorClass error) = 0;

  void Send(int action, std::span<const uint8_t> bytes);
  void SendWord(int action, uint32_t word);
  void Receive(int action, uint32_t count);
  // What the last receive brought; it lasts until the next action is carried out.
  std::span<const uint8_t> Received() const { return received_; }
  uint32_t ReceivedNumber() const;  // of at most four bytes
  // False for an answer that is larger than any service's, or than the device's free memory.
  static bool CanHold(uint32_t size);

  void Log(std::u16string_view text, int64_t code = 0, ErrorClass error = ErrorClass::kOk);
  // Both end the session; after Succeed the service tells its client the result.
  void Fail(std::u16string_view text, int64_t code, ErrorClass error = ErrorClass::kUnknown);
  void Succeed();

private:
  friend class SrvProtProcessManager;

  void OnCompleted(LinkOperation operation, LinkError error, std::vector<uint8_t> received) final;
  void ConnectNext();
  void OnConnected(LinkError error);
  void OnIssued(int action, std::u16string_view text, LinkError refusal);
  void End(bool succeeded);

  const ServiceInfo service_;
  const std::optional<uint32_t> patienceMs_;
  std::string logName_;
  SrvProtProcessManager* manager_ = nullptr;
  std::optional<std::deque<AddressRecord>> addresses_;  // those not tried yet
  std::unique_ptr<SrvProtLink> link_;
  std::vector<uint8_t> received_;
  int action_ = -1;
  uint32_t activityTick_;
  bool started_ = false;
  bool over_ = false;
};

// A client's hold on its session. The session is cancelled when the handle goes or takes another, so it never calls a
// client that no longer exists.
class SessionHandle {
public:
  SessionHandle() = default;
  explicit SessionHandle(std::weak_ptr<SrvProtSession> session) : session_(std::move(session)) {}
  SessionHandle(SessionHandle&&) = default;
  SessionHandle& operator=(SessionHandle&& other);
  ~SessionHandle() { Cancel(); }

  void Cancel();
  // Null unless the session waits for its start or runs.
  SrvProtSession* Get() const;
  bool IsRunning() const { return Get() != nullptr; }

private:
  std::weak_ptr<SrvProtSession> session_;
};
