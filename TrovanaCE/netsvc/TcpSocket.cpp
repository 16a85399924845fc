#include "netsvc/TcpSocket.h"

#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <cassert>
#include <cerrno>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>

#include "core/CoreContext.h"
#include "netsvc/ConnectionHolder.h"
#include "platform/Clock.h"

namespace {

constexpr uint32_t kMaxPort = 65535;
constexpr size_t kReceiveStep = 256 * 1024;
// A waiting worker looks this often at the device's clock and at whether it is still wanted.
constexpr int kWaitSliceMs = 50;
// A server that is there takes a connection within seconds, also over a slow line. There may be a spare address to try.
constexpr uint32_t kConnectMs = 20'000;

struct Workers {
  std::mutex mutex;
  std::condition_variable ended;
  int running = 0;

  void Add(int change) {
    std::lock_guard lock(mutex);
    running += change;
    ended.notify_all();
  }
};

// Never destroyed: a worker may outlive main.
Workers& workers = *new Workers;

std::map<int32_t, TcpSocket*> linkOfOperation;
int32_t lastNumber = 0;
std::atomic<int> pendingOperations = 0;

bool WouldBlock() { return errno == EAGAIN || errno == EINTR; }

}  // namespace

// The socket, which one worker at a time uses. It is closed when the last worker has let go of it.
class TcpSocket::Connection {
public:
  explicit Connection(uint32_t patienceMs) : patienceMs_(patienceMs) {}
  ~Connection() { Replace(-1); }

  bool Connect(const std::string& host, uint32_t port);
  bool Send(std::span<const uint8_t> bytes);
  bool Receive(size_t count, std::vector<uint8_t>& received);

  // The core thread calls this to end the worker's wait.
  void Stop() {
    stopped_ = true;
    std::lock_guard lock(mutex_);
    if (socket_ >= 0) shutdown(socket_, SHUT_RDWR);
  }

private:
  bool ConnectOne(const addrinfo& address);
  bool WaitReady(short events, uint32_t limitMs);
  void Replace(int socket) {
    std::lock_guard lock(mutex_);
    if (socket_ >= 0) close(socket_);
    socket_ = socket;
  }

  const uint32_t patienceMs_;
  std::mutex mutex_;  // It is held while the socket is replaced, and by Stop.
  int socket_ = -1;
  std::atomic<bool> stopped_ = false;
};

bool TcpSocket::Connection::Connect(const std::string& host, uint32_t port) {
  addrinfo hints{};
  hints.ai_family = AF_INET;
  hints.ai_socktype = SOCK_STREAM;
  addrinfo* found = nullptr;
  if (getaddrinfo(host.c_str(), std::to_string(port).c_str(), &hints, &found) != 0) return false;
  const addrinfo* address = found;
  while (address && !ConnectOne(*address)) address = address->ai_next;
  const bool connected = address != nullptr;
  freeaddrinfo(found);
  return connected;
}

bool TcpSocket::Connection::ConnectOne(const addrinfo& address) {
  Replace(socket(address.ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, IPPROTO_TCP));
  if (socket_ < 0 || stopped_) return false;
  // Requests go out in several small pieces, which must not wait for each other's acknowledgement.
  const int on = 1;
  setsockopt(socket_, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  if (connect(socket_, address.ai_addr, address.ai_addrlen) == 0) return true;
  if (errno != EINPROGRESS || !WaitReady(POLLOUT, std::min(patienceMs_, kConnectMs))) return false;
  int error = 0;
  socklen_t size = sizeof error;
  return getsockopt(socket_, SOL_SOCKET, SO_ERROR, &error, &size) == 0 && error == 0;
}

bool TcpSocket::Connection::WaitReady(short events, uint32_t limitMs) {
  const uint32_t start = platform::TickCount();
  while (!stopped_) {
    pollfd wanted{.fd = socket_, .events = events, .revents = 0};
    const int ready = poll(&wanted, 1, kWaitSliceMs);
    if (ready > 0) return true;
    if ((ready < 0 && errno != EINTR) || platform::TickCount() - start > limitMs) break;
  }
  return false;
}

bool TcpSocket::Connection::Send(std::span<const uint8_t> bytes) {
  while (!bytes.empty()) {
    if (!WaitReady(POLLOUT, patienceMs_)) return false;
    const ssize_t sent = send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (sent < 0 && !WouldBlock()) return false;
    if (sent > 0) bytes = bytes.subspan(static_cast<size_t>(sent));
  }
  return true;
}

bool TcpSocket::Connection::Receive(size_t count, std::vector<uint8_t>& received) {
  const uint32_t start = platform::TickCount();
  for (size_t filled = 0; filled < count;) {
    if (platform::TickCount() - start > kTimeoutMs || !WaitReady(POLLIN, patienceMs_)) return false;
    if (filled == received.size()) received.resize(std::min(count, filled + kReceiveStep));
    const ssize_t got = recv(socket_, received.data() + filled, received.size() - filled, 0);
    if (got == 0 || (got < 0 && !WouldBlock())) return false;
    if (got > 0) filled += static_cast<size_t>(got);
  }
  return true;
}

// The worker fills the result before it posts the event; the core thread reads it after it has taken that event.
struct TcpSocket::Operation {
  LinkOperation kind = LinkOperation::kNone;
  int32_t number = 0;
  LinkError error = LinkError::kNone;
  std::vector<uint8_t> received;
};

TcpSocket::TcpSocket(SrvProtSessionEvents& events, std::shared_ptr<ConnectionHolder> holder)
    : events_(events), holder_(std::move(holder)) {}

TcpSocket::~TcpSocket() { Close(); }

LinkError TcpSocket::Open() {
  // When the device can't go online, the connect that follows tells so.
  return Begin(LinkOperation::kOpen, [holder = holder_](auto&) {
    if (holder) holder->ConnectInternet();
    return LinkError::kNone;
  });
}

LinkError TcpSocket::Connect(const std::string& host, uint32_t port) {
  if (connection_) return LinkError::kAlreadyConnected;
  if (port > kMaxPort) return LinkError::kBadArgument;
  connection_ = std::make_shared<Connection>(patienceMs_);
  return Begin(LinkOperation::kConnect, [connection = connection_, host, port](auto&) {
    return connection->Connect(host, port) ? LinkError::kNone : LinkError::kNotConnected;
  });
}

LinkError TcpSocket::Send(std::span<const uint8_t> bytes) {
  if (!connection_) return LinkError::kNotConnected;
  if (bytes.empty()) return LinkError::kBadArgument;
  return Begin(LinkOperation::kSend, [connection = connection_, copy = std::vector(bytes.begin(), bytes.end())](auto&) {
    return connection->Send(copy) ? LinkError::kNone : LinkError::kSendFailed;
  });
}

LinkError TcpSocket::Receive(uint32_t count) {
  if (!connection_) return LinkError::kNotConnected;
  return Begin(LinkOperation::kReceive, [connection = connection_, count](std::vector<uint8_t>& received) {
    try {
      return connection->Receive(count, received) ? LinkError::kNone : LinkError::kReceiveFailed;
    } catch (const std::bad_alloc&) { return LinkError::kReceiveFailed; }
  });
}

void TcpSocket::Close() {
  if (TakePending()) --pendingOperations;
  if (connection_) std::exchange(connection_, nullptr)->Stop();
}

LinkError TcpSocket::Begin(LinkOperation kind, Body body) {
  assert(!pending_);
  const auto operation = std::make_shared<Operation>();
  operation->kind = kind;
  operation->number = lastNumber = lastNumber % INT32_MAX + 1;
  workers.Add(1);
  try {
    std::thread([operation, body = std::move(body)]() mutable {
      operation->error = body(operation->received);
      body = nullptr;  // This releases the socket.
      AddSystemMessage(SystemMessageId::kSocket, static_cast<int32_t>(operation->kind), operation->number);
      workers.Add(-1);
    }).detach();
  } catch (const std::system_error&) {
    workers.Add(-1);
    return LinkError::kNoSocket;
  }
  pending_ = operation;
  linkOfOperation[operation->number] = this;
  ++pendingOperations;
  return LinkError::kNone;
}

std::shared_ptr<TcpSocket::Operation> TcpSocket::TakePending() {
  if (pending_) linkOfOperation.erase(pending_->number);
  return std::exchange(pending_, nullptr);
}

void TcpSocket::DispatchSocketEvent(int32_t operation, int32_t number) {
  const auto found = linkOfOperation.find(number);
  if (found == linkOfOperation.end()) return;
  TcpSocket& link = *found->second;
  if (link.pending_->kind != static_cast<LinkOperation>(operation)) return;
  const std::shared_ptr<Operation> done = link.TakePending();
  --pendingOperations;
  link.events_.OnCompleted(done->kind, done->error, std::move(done->received));
}

int TcpSocket::PendingOperations() { return pendingOperations; }

bool TcpSocket::WaitForWorkers(uint32_t limitMs) {
  std::unique_lock lock(workers.mutex);
  return workers.ended.wait_for(lock, std::chrono::milliseconds(limitMs), [] { return workers.running == 0; });
}
