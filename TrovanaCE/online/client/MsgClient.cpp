#include "online/client/MsgClient.h"

#include <utility>

#include "platform/Clock.h"

namespace {

constexpr uint32_t kFirstChanceMs = 5000;

// Such a change names one of the user's contacts by number. A request names its receiver by login.
bool ChangesContact(const std::vector<uint8_t>& message) {
  bool isNumbered = false;
  ParsePacket(MakePacket({}, {&message, 1}), [&](const OnlineMessage& change) {
    isNumbered = change.code == MessageCode::kContact && change.Has(FieldId::kUser);
  });
  return isNumbered;
}

}  // namespace

bool MsgClient::OnlineChannel::HandlesCode(MessageCode code) const {
  return std::ranges::count(codes, static_cast<uint32_t>(code)) > 0;
}

void MsgClient::OnlineChannel::ScheduleNext(uint32_t now) {
  if (fastSince && now - *fastSince > fastWindowMs) fastSince.reset();
  nextDue = now + (fastSince ? fastPeriodMs : periodMs);
  sendNow = false;
}

MsgClient::~MsgClient() {
  session_.Cancel();
  manager_.RemoveTask(this);
}

void MsgClient::AddChannel(ChannelInfo info) {
  OnlineChannel& channel = channels_.emplace_back(std::move(info));
  channel.nextDue = platform::TickCount() + std::min(channel.periodMs, kFirstChanceMs);
}

void MsgClient::KeepUnsent(std::u16string_view path, std::initializer_list<MessageCode> codes) {
  keptCodes_ = codes;
  unsent_.Load(path);
}

void MsgClient::Start(const ClientIdentity& identity) {
  identity_ = identity;
  TakeUnsent();
  manager_.AddTaskObject2(TaskScheduler::kRepeat, this);
}

void MsgClient::ChangeIdentity(const ClientIdentity& identity) {
  BreakOff();
  if (identity == identity_) return;  // Only the beginning of a login tells who sends.
  const ClientIdentity old = std::exchange(identity_, identity);
  const auto stays = [&](const auto& message) { return old != ClientIdentity() || ChangesContact(message); };
  for (OnlineChannel& channel : channels_) {
    std::erase_if(channel.queue, [&](const Queued& queued) { return stays(queued.bytes); });
  }
  MessageFile::Messages left = unsent_.Of(old);
  std::erase_if(left,
                [&](const auto& message) { return !stays(message) || std::ranges::count(givenUp_, message) != 0; });
  TakeUnsent();
  SaveUnsent();
  unsent_.Set(old, left);
}

void MsgClient::SetEnabled(bool on) {
  isEnabled_ = on;
  if (!on) StopConnecting();
}

void MsgClient::BreakOff() {
  if (!inFlight_) return;
  session_.Cancel();
  OnError(ErrorClass::kUnknown);
}

// Without a signal it takes half a minute to connect. What leaves after that would tell others what the user no longer wants
// to tell.
void MsgClient::StopConnecting() {
  if (const SrvProtSession* session = session_.Get(); session && !session->IsConnected()) BreakOff();
}

// ---- Queuing

bool MsgClient::Send(const OutgoingMessage& message, Mode mode) { return isEnabled_ && Queue(message, mode); }

bool MsgClient::SendSoon(const OutgoingMessage& message, Mode mode) {
  if (!Send(message, mode)) return false;
  for (OnlineChannel& channel : channels_) channel.sendNow |= channel.HandlesCode(message.Code());
  return isWoken_ = true;
}

bool MsgClient::SendLater(const OutgoingMessage& message) { return Queue(message, kAppend); }

bool MsgClient::Queue(const OutgoingMessage& message, Mode mode) {
  const Queued fresh{message.Code(), message.Encode(), mode};
  const bool isUrgent = !isInStep_ && urgentCodes_.contains(static_cast<uint32_t>(fresh.code));
  bool isCarried = false, isQueued = false;
  for (OnlineChannel& channel : channels_) {
    if (!channel.HandlesCode(fresh.code)) continue;
    isCarried = true;
    if (mode == kAppend && ServerAddresses(channel.name, channel.port).empty()) continue;
    if (isUrgent) channel.sendNow = true;
    if (isUrgent && channel.fastPeriodMs != 0) channel.fastSince = platform::TickCount();
    std::erase_if(channel.queue, [&](const Queued& old) {
      return mode == kReplaceSameCode ? old.code == fresh.code : mode == kDropIdentical && old.bytes == fresh.bytes;
    });
    if (static_cast<size_t>(std::ranges::count(channel.queue, false, &Queued::isInFlight)) >= kMaxMessages) continue;
    channel.queue.push_back(fresh);
    isQueued = true;
  }
  if (isQueued && mode == kAppend && keptCodes_.contains(fresh.code)) SaveUnsent();
  return isQueued || !isCarried;
}

MessageFile::Messages MsgClient::Waiting(MessageCode code) const {
  MessageFile::Messages waiting;
  for (const OnlineChannel& channel : channels_) {
    for (const Queued& queued : channel.queue) {
      if (queued.code == code) waiting.push_back(queued.bytes);
    }
  }
  return waiting;
}

void MsgClient::Withdraw(MessageCode code) {
  for (OnlineChannel& channel : channels_) {
    std::erase_if(channel.queue, [code](const Queued& queued) { return queued.code == code; });
  }
  if (keptCodes_.contains(code)) SaveUnsent();
}

void MsgClient::GiveUp(MessageCode code) {
  std::ranges::copy(Waiting(code), std::back_inserter(givenUp_));
  Withdraw(code);
}

void MsgClient::Forget(MessageCode code) {
  std::erase_if(givenUp_, [code](const auto& message) { return CodeOfMessage(message) == code; });
  SaveUnsent();
}

void MsgClient::WithdrawPosition() {
  constexpr MessageCode kReports[] = {MessageCode::kPosition, MessageCode::kEvents};
  constexpr MessageCode kText = MessageCode::kText;
  const auto leaves = [&](const Queued& queued) {
    return queued.isInFlight && (queued.code == kText || std::ranges::count(kReports, queued.code) != 0);
  };
  if (inFlight_ && std::ranges::any_of(inFlight_->queue, leaves)) StopConnecting();
  for (const MessageCode code : kReports) Withdraw(code);
  for (OnlineChannel& channel : channels_) {
    for (Queued& queued : channel.queue) {
      if (queued.code == kText) RemovePosition(queued.bytes);
    }
  }
}

// ---- What outlasts the program

// By the time that this is sent the car has gone on, so no position goes with it.
void MsgClient::SaveUnsent() {
  MessageFile::Messages unsent = givenUp_;
  for (const OnlineChannel& channel : channels_) {
    for (const Queued& queued : channel.queue) {
      if (queued.mode != kAppend || !keptCodes_.contains(queued.code)) continue;
      unsent.push_back(queued.bytes);
      RemovePosition(unsent.back());
    }
  }
  unsent_.Set(identity_, unsent);
}

void MsgClient::TakeUnsent() {
  for (const std::vector<uint8_t>& message : unsent_.Of(identity_)) {
    const MessageCode code = CodeOfMessage(message);
    for (OnlineChannel& channel : channels_) {
      if (channel.HandlesCode(code)) channel.queue.push_back({code, message, kAppend});
    }
  }
}

// ---- Exchanging

// The manager asks this at each of its passes, also during an exchange. One that goes on is given the time to end, or its
// messages would arrive twice. Nor does a channel break in on itself: on a slow line, somebody who calls for help again and
// again would keep the first call from arriving.
bool MsgClient::IsDueNow() {
  SrvProtSession* session = session_.Get();
  const auto breaksIn = [this](const OnlineChannel& channel) {
    return channel.isForHelp && channel.sendNow && &channel != inFlight_;
  };
  if (session && session->IdleMs() > kTickMs && std::ranges::any_of(channels_, breaksIn)) {
    BreakOff();
    isWoken_ = true;
  }
  return std::exchange(isWoken_, false);
}

// A channel that must send now comes first. Otherwise the most overdue one is chosen, and of equals the last.
MsgClient::OnlineChannel* MsgClient::ChooseChannel(uint32_t now) {
  OnlineChannel* chosen = nullptr;
  int32_t mostOverdueMs = 0;
  for (OnlineChannel& channel : channels_) {
    if (channel.sendNow) return &channel;
    const auto overdueMs = static_cast<int32_t>(now - channel.nextDue);
    if (!channel.IsPolled() || overdueMs < mostOverdueMs) continue;
    chosen = &channel;
    mostOverdueMs = overdueMs;
  }
  return chosen;
}

Job* MsgClient::CreateJob() {
  const uint32_t now = platform::TickCount();
  if (!isEnabled_) {
    // The counter wraps, so a time that is weeks old would seem to lie ahead.
    for (OnlineChannel& channel : channels_) channel.nextDue = now;
    return nullptr;
  }
  OnlineChannel* channel = inFlight_ ? nullptr : ChooseChannel(now);
  if (!channel) return nullptr;
  channel->ScheduleNext(now);
  isInStep_ = true;
  owner_.PeriodicStep();
  isInStep_ = false;
  return channel->queue.empty() ? nullptr : StartExchange(*channel);
}

Job* MsgClient::StartExchange(OnlineChannel& channel) {
  inFlight_ = &channel;
  const std::vector<AddressRecord> addresses = ServerAddresses(channel.name, channel.port);
  if (addresses.empty()) {
    OnError(ErrorClass::kNet);  // Without a server there is no reason to bring the device online.
    return nullptr;
  }
  std::vector<std::vector<uint8_t>> messages;
  for (Queued& queued : std::span(channel.queue).first(std::min(channel.queue.size(), kMaxMessages))) {
    queued.isInFlight = true;
    messages.push_back(queued.bytes);
  }
  auto session =
      std::make_unique<MsgRelaySession>(static_cast<MsgRelayClient&>(*this), MakePacket(identity_, messages));
  session->SetAddresses(addresses);
  session->SetLogName(channel.name);
  session_ = manager_.AdoptSession(std::move(session));
  return session_.Get();
}

// A handler may open a screen, in whose loop the next exchanges run. So this one is closed first.
void MsgClient::OnAnswer(std::span<const uint8_t> packet) {
  const std::vector<MessageCode> sent = SentCodes();
  std::erase_if(std::exchange(inFlight_, nullptr)->queue, [](const Queued& queued) { return queued.isInFlight; });
  if (std::ranges::any_of(sent, [this](MessageCode code) { return keptCodes_.contains(code); })) SaveUnsent();
  ParsePacket(packet, [this](const OnlineMessage& message) { owner_.Dispatch(message); });
  owner_.OnExchanged(sent, IsAcceptingPacket(packet) ? ExchangeResult::kAccepted : ExchangeResult::kRefused);
}

void MsgClient::OnError(ErrorClass) {
  const std::vector<MessageCode> sent = SentCodes();
  OnlineChannel& channel = *std::exchange(inFlight_, nullptr);
  for (Queued& queued : channel.queue) queued.isInFlight = false;
  // Without a period, nothing else would send this again. Polls can wait: a service that is down holds up all others.
  if (channel.periodMs == 0) {
    channel.fastSince = platform::TickCount();
    channel.nextDue = *channel.fastSince + (sent.empty() ? channel.fastWindowMs : channel.fastPeriodMs);
  }
  owner_.OnExchanged(sent, ExchangeResult::kFailed);
}

std::vector<MessageCode> MsgClient::SentCodes() const {
  std::vector<MessageCode> sent;
  for (const Queued& queued : inFlight_->queue) {
    if (queued.isInFlight && queued.mode == kAppend) sent.push_back(queued.code);
  }
  return sent;
}
