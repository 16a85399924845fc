// Sends one packet of the community client to a channel of the message service and receives the answer. All that it
// knows of the packets is that an answer begins with its total size. Core thread only.
#pragma once

#include "netsvc/SrvProtSession.h"

// Exactly one of the two is called, after the session has ended.
class MsgRelayClient {
public:
  // It includes its size word, and is valid only during the call.
  virtual void OnAnswer(std::span<const uint8_t> packet) = 0;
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
  std::vector<uint8_t> packet_;  // It holds the packet to send, and later the answer.
};
