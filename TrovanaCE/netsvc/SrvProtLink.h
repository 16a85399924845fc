// What a session talks to its server through. An operation returns at once, and its result comes later, on the core
// thread; only one may be under way at a time. Core thread only.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

// The history log shows these numbers.
enum class LinkError : int {
  kNone = 0,
  kNoSocket = 2,
  kBadArgument = 4,
  kNotConnected = 5,
  kAlreadyConnected = 6,
  kSendFailed = 7,
  kReceiveFailed = 8,
};

enum class LinkOperation : int32_t { kNone, kOpen, kConnect, kSend, kReceive };

class SrvProtSessionEvents {
public:
  // An operation has ended. The handler may destroy the link.
  virtual void OnCompleted(LinkOperation operation, LinkError error, std::vector<uint8_t> received) = 0;

protected:
  ~SrvProtSessionEvents() = default;
};

class SrvProtLink {
public:
  // Closes the link.
  virtual ~SrvProtLink() = default;

  // How long the other side may stay silent. It counts from the next Connect.
  virtual void SetPatience(uint32_t) {}

  // Each answers kNone when it has begun. After any other answer no result follows.
  virtual LinkError Open() = 0;  // makes sure that the device is online
  virtual LinkError Connect(const std::string& host, uint32_t port) = 0;
  virtual LinkError Send(std::span<const uint8_t> bytes) = 0;  // takes a copy
  // Exactly so many bytes. Memory is taken as they arrive, so the count may come from the server.
  virtual LinkError Receive(uint32_t count) = 0;

  // Takes effect at once, and an operation under way gives no result. The link can be connected again.
  virtual void Close() = 0;
};

using LinkFactory = std::function<std::unique_ptr<SrvProtLink>(SrvProtSessionEvents&)>;
