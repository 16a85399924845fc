// The link over TCP. Whatever can block runs on a short-lived thread of its own, which ends by posting a SOCKET event.
//
// The event names the link by a number and the worker shares only its own operation with it, so a link can be closed or
// destroyed at any time: its worker stops, and a late event finds nobody. Core thread only, but for what says otherwise.
#pragma once

#include "netsvc/SrvProtLink.h"

class ConnectionHolder;

class TcpSocket final : public SrvProtLink {
public:
  // No single wait lasts longer, by the device's clock; nor does a receive go on to another wait after this time.
  static constexpr uint32_t kTimeoutMs = 170'000;

  // Open asks the holder to bring the device online. Without a holder the device is taken as it is.
  explicit TcpSocket(SrvProtSessionEvents& events, std::shared_ptr<ConnectionHolder> holder = nullptr);
  ~TcpSocket() override;
  TcpSocket(const TcpSocket&) = delete;
  TcpSocket& operator=(const TcpSocket&) = delete;

  LinkError Open() override;
  LinkError Connect(const std::string& host, uint32_t port) override;
  LinkError Send(std::span<const uint8_t> bytes) override;
  LinkError Receive(uint32_t count) override;
  void Close() override;

  // The handler of SOCKET events.
  static void DispatchSocketEvent(int32_t operation, int32_t number);
  // The operations whose result has not been handled yet. Any thread may ask; the network is quiet at 0.
  static int PendingOperations();
  // For the end of the program, after the links have gone. False when a worker still runs, as a name look-up can.
  static bool WaitForWorkers(uint32_t limitMs);

private:
  class Connection;
  struct Operation;
  using Body = std::function<LinkError(std::vector<uint8_t>& received)>;

  LinkError Begin(LinkOperation kind, Body body);
  std::shared_ptr<Operation> TakePending();

  SrvProtSessionEvents& events_;
  std::shared_ptr<ConnectionHolder> holder_;
  std::shared_ptr<Connection> connection_;  // from Connect, whatever its result, until Close
  std::shared_ptr<Operation> pending_;
};
