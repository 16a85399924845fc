#include "support/NetworkInTurns.h"

#include "netsvc/TcpSocket.h"

class NetworkInTurns::Link final : public SrvProtLink {
public:
  Link(NetworkInTurns& network, SrvProtSessionEvents& events)
      : network_(network), events_(events), number_(++network.linkCount_), socket_(events) {}
  ~Link() override { Close(); }

  LinkError Open() override {
    return Queue(LinkOperation::kOpen, [this] { return socket_.Open(); });
  }
  LinkError Connect(const std::string& host, uint32_t port) override {
    return Queue(LinkOperation::kConnect, [this, host, port] { return socket_.Connect(host, port); });
  }
  LinkError Send(std::span<const uint8_t> bytes) override {
    return Queue(LinkOperation::kSend,
                 [this, copy = std::vector(bytes.begin(), bytes.end())] { return socket_.Send(copy); });
  }
  LinkError Receive(uint32_t count) override {
    return Queue(LinkOperation::kReceive, [this, count] { return socket_.Receive(count); });
  }
  void Close() override {
    network_.waiting_.erase(number_);
    socket_.Close();
  }

private:
  LinkError Queue(LinkOperation operation, std::function<LinkError()> begin) {
    network_.waiting_[number_] = [this, operation, begin = std::move(begin)] {
      if (const LinkError error = begin(); error != LinkError::kNone) events_.OnCompleted(operation, error, {});
    };
    return LinkError::kNone;
  }

  NetworkInTurns& network_;
  SrvProtSessionEvents& events_;
  const int number_;
  TcpSocket socket_;
};

LinkFactory NetworkInTurns::Factory() {
  return [this](SrvProtSessionEvents& events) { return std::make_unique<Link>(*this, events); };
}

void NetworkInTurns::BeginNext() {
  while (!waiting_.empty() && TcpSocket::PendingOperations() == 0) waiting_.extract(waiting_.begin()).mapped()();
}
