#include "netsvc/MsgRelaySession.h"

namespace {

constexpr ServiceInfo kRelay{.role = "relay", .usualPort = 1984, .tag = "BB01", .logName = "TrMS"};
// One exchange holds up all channels of the community.
constexpr uint32_t kPatienceMs = 30'000;
enum Action { kSendPacket = 2, kReceiveSize, kReceiveRest };

}  // namespace

MsgRelaySession::MsgRelaySession(MsgRelayClient& client, std::vector<uint8_t> packet)
    : SrvProtSession(kRelay, kPatienceMs), client_(client), packet_(std::move(packet)) {}

void MsgRelaySession::Step(int action) {
  switch (action) {
    case kSendTag:
      Log(u"size", std::ssize(packet_));
      return Send(kSendPacket, packet_);
    case kSendPacket:
      return Receive(kReceiveSize, sizeof(uint32_t));
    case kReceiveSize:
      return ReceiveAnswer(ReceivedNumber());
    case kReceiveRest:
      packet_.insert(packet_.end(), Received().begin(), Received().end());
      Succeed();
      return client_.OnAnswer(packet_);
  }
}

void MsgRelaySession::ReceiveAnswer(uint32_t size) {
  if (size < sizeof size) return Fail(u"ORS - BuffSize > 0", size);
  if (!CanHold(size)) return Fail(u"ORS - AllocBuffer", size);
  Log(u"size", size);
  packet_.assign(Received().begin(), Received().end());
  Receive(kReceiveRest, size - sizeof size);
}

// This service reports the link's error number as its class.
void MsgRelaySession::OnLinkError(int action, LinkOperation operation, LinkError error) {
  Fail(operation == LinkOperation::kSend ? u"on send" : u"on recv", action, static_cast<ErrorClass>(error));
}
