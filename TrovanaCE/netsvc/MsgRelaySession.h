// Carries one packet of the community client to a channel of the message service and brings the answer back. It knows
// nothing of what packets hold, but that an answer begins with its whole size. Core thread only.
#pragma once

#include "netsvc/SrvProtSession.h"

// Exactly one of the two is called, after the session has ended.
class MsgRelayClient {
public:
  virtual void OnAnswer(std::span<const uint8_t> packet) = 0;  // with its size word; lasts as long as the call
  virtual void OnError(ErrorClass error) = 0;

protected:
  ~MsgRelayClient() = default;
};

class MsgRelaySession final : public SrvProtSession {
public:
  MsgRelaySession(MsgRelayClient& client, std::vector<uint8_t> packet);

private:
  void Step(int action) override;
  void OnLinkError(int action, LinkOperation operation, LinkError error) override;
  void OnFailed(ErrorClass error) override { client_.OnError(error); }
  void ReceiveAnswer(uint32_t size);

  MsgRelayClient& client_;
  std::vector<uint8_t> packet_;  // the one to send, then the answer
};
