// Queues messages on the channels of the message service, and exchanges one channel's packet at a time.
//
// A message is queued on every channel that carries its code, and stays there until an exchange has brought an answer. So
// after a failure it goes out again, once, ahead of newer ones. A channel with nothing queued isn't contacted. What has to
// go out after the next start, too, is kept in a file, and nothing goes out in the name of anybody but its writer.
// Whoever is the first to log in has written all that was there before, but their contacts are others. Core thread only.
#pragma once

#include <algorithm>
#include <set>

#include "TrUtils/wire/OnlinePacket.h"
#include "netsvc/MsgRelaySession.h"
#include "online/client/MessageFile.h"

struct ChannelInfo {
  uint32_t port = 0;
  std::string name;  // In lower case it is the channel's role in servers.ini.
  std::vector<uint32_t> codes;
  uint32_t periodMs = 0;      // 0: the channel waits for an urgent message, and needs a fast period.
  uint32_t fastPeriodMs = 0;  // It holds for the fast window after an urgent message.
  uint32_t fastWindowMs = 0;
  bool isForHelp = false;  // What is sent here ends a stalled exchange of another channel.
};

enum class ExchangeResult {
  kAccepted,
  kRefused,  // The messages aren't sent again.
  kFailed,   // They stay queued.
};

class MsgClientOwner {
public:
  // A channel has been chosen: what is queued now travels with its packet, and never counts as urgent.
  virtual void PeriodicStep() = 0;
  virtual void Dispatch(const OnlineMessage& message) = 0;
  // Tells the codes of what was sent, but for the polls.
  virtual void OnExchanged(std::span<const MessageCode> sent, ExchangeResult result) = 0;

protected:
  ~MsgClientOwner() = default;
};

class MsgClient final : public Task, private MsgRelayClient {
public:
  static constexpr size_t kMaxMessages = 101;  // This limits both a packet and a channel's queue.
  // The last two are for polls: a later one takes the place of an earlier one, and nobody waits for them.
  enum Mode { kAppend, kReplaceSameCode, kDropIdentical };

  // Both must outlive it. It exchanges nothing before it is started.
  MsgClient(MsgClientOwner& owner, SrvProtProcessManager& manager) : owner_(owner), manager_(manager) {}
  ~MsgClient() override;

  void AddChannel(ChannelInfo info);
  void AddUrgentCodes(std::initializer_list<uint32_t> codes) { urgentCodes_.insert(codes); }
  // Before the start. The file keeps what waits of these codes, but for polls. One channel carries each of them.
  void KeepUnsent(std::u16string_view path, std::initializer_list<MessageCode> codes);
  void Start(const ClientIdentity& identity);
  [[nodiscard]] bool Save() { return unsent_.Save(); }
  // An exchange that is under way is broken off, so that no answer for the old identity arrives. What the file keeps
  // waits until the old identity comes back, but what was given up goes over to the new one. Everything else is dropped.
  void ChangeIdentity(const ClientIdentity& identity);

  // While it is disabled nothing is queued or exchanged, and what is queued stays. An exchange that has no connection yet
  // is broken off.
  void SetEnabled(bool on);
  bool IsEnabled() const { return isEnabled_; }

  // False when it is disabled, or every channel that carries the code is full. What isn't a poll also needs a server, since
  // somebody waits for it.
  bool Send(const OutgoingMessage& message, Mode mode = kAppend);
  // Like Send, but the message's channels are exchanged at the manager's next pass.
  bool SendSoon(const OutgoingMessage& message, Mode mode = kAppend);
  // Like Send, but the message is also queued while the client is disabled, and leaves when that ends.
  bool SendLater(const OutgoingMessage& message);
  // True until the service has answered all messages of this code.
  bool IsWaiting(MessageCode code) const { return !Waiting(code).empty(); }
  // What the file keeps for all users of the device, and whether the present one has a message of this code there.
  MessageFile::Messages Unsent() const { return unsent_.OfAll(); }
  bool HasUnsent(MessageCode code) const { return std::ranges::count(unsent_.Of(identity_), code, CodeOfMessage) != 0; }
  // Takes the waiting messages of this code back.
  void Withdraw(MessageCode code);
  // The same, but the file keeps them until they are forgotten, so that they wait again after a start.
  void GiveUp(MessageCode code);
  void Forget(MessageCode code);
  // Nothing that waits, or that still has no connection, tells other users any more where this one is or goes.
  void WithdrawPosition();

private:
  static constexpr uint32_t kTickMs = 3000;

  struct Queued {
    MessageCode code;
    std::vector<uint8_t> bytes;
    Mode mode;
    bool isInFlight = false;
  };
  struct OnlineChannel : ChannelInfo {
    bool HandlesCode(MessageCode code) const;
    bool IsPolled() const { return periodMs != 0 || fastSince; }
    void ScheduleNext(uint32_t now);

    std::vector<Queued> queue = {};
    uint32_t nextDue = 0;
    std::optional<uint32_t> fastSince = {};
    bool sendNow = false;
  };

  Job* CreateJob() override;
  uint32_t GetPeriod() override { return kTickMs; }
  bool IsDueNow() override;
  void OnAnswer(std::span<const uint8_t> packet) override;
  void OnError(ErrorClass error) override;

  // ---- What outlasts the program
  void SaveUnsent();
  void TakeUnsent();

  void BreakOff();
  void StopConnecting();
  bool Queue(const OutgoingMessage& message, Mode mode);
  MessageFile::Messages Waiting(MessageCode code) const;
  std::vector<MessageCode> SentCodes() const;
  OnlineChannel* ChooseChannel(uint32_t now);
  Job* StartExchange(OnlineChannel& channel);

  MsgClientOwner& owner_;
  SrvProtProcessManager& manager_;
  ClientIdentity identity_ = {};
  std::deque<OnlineChannel> channels_;
  std::set<uint32_t> urgentCodes_;
  std::set<MessageCode> keptCodes_;
  MessageFile unsent_;
  MessageFile::Messages givenUp_;
  OnlineChannel* inFlight_ = nullptr;
  SessionHandle session_;
  bool isEnabled_ = true;
  bool isInStep_ = false;
  bool isWoken_ = false;
};
