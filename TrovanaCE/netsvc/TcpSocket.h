// The link over TCP. Whatever can block runs on a short-lived thread of its own, which ends by posting a SOCKET event.
//
// The event names the link by a number, and the worker shares only its own operation with it. So a link can be closed
// or destroyed at any time: its worker stops, and a late event is ignored. Core thread only, except where noted.
#pragma once

#include "netsvc/SrvProtLink.h"

class ConnectionHolder;

class TcpSocket final : public SrvProtLink {
public:
  // No single wait lasts longer than this by the device's clock, unless SetPatience has set less, and a receive starts no
  // further wait after this time. An address that doesn't answer is given up much sooner.
  static constexpr uint32_t kTimeoutMs = 170'000;

  // Open asks the holder to bring the device online. Without a holder the device is taken as it is.
  explicit TcpSocket(SrvProtSessionEvents& events, std::shared_ptr<ConnectionHolder> holder = nullptr);
  ~TcpSocket() override;
  TcpSocket(const TcpSocket&) = delete;
  TcpSocket& operator=(const TcpSocket&) = delete;

  void SetPatience(uint32_t ms) override { patienceMs_ = ms; }
  LinkError Open() override;
  LinkError Connect(const std::string& host, uint32_t port) override;
  LinkError Send(std::span<const uint8_t> bytes) override;
  LinkError Receive(uint32_t count) override;
  void Close() override;

  // The handler of SOCKET events.
  static void DispatchSocketEvent(int32_t operation, int32_t number);
  // Counts the operations whose result has not been handled yet. Any thread may call it.
  static int PendingOperations();
  // Waits for the workers at shutdown, after the links have gone. False when one still runs, as a name look-up can.
  static bool WaitForWorkers(uint32_t limitMs);

private:
  class Connection;
  struct Operation;
  using Body = std::function<LinkError(std::vector<uint8_t>& received)>;

  LinkError Begin(LinkOperation kind, Body body);
  std::shared_ptr<Operation> TakePending();

  SrvProtSessionEvents& events_;
  std::shared_ptr<ConnectionHolder> holder_;
  std::shared_ptr<Connection> connection_;  // It exists from Connect, even a failed one, until Close.
  std::shared_ptr<Operation> pending_;
  uint32_t patienceMs_ = kTimeoutMs;
};
