#include "navserv/Server.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdio>
#include <ranges>
#include <system_error>

namespace navserv {
namespace {

constexpr int kOn = 1;

void Require(bool succeeded, const char* what) {
  if (!succeeded) throw std::system_error(errno, std::generic_category(), what);
}

// Returns a socket bound to the loopback interface. Port 0 is replaced by a free port.
int BindLoopback(uint16_t& port) {
  const int bound = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  Require(bound >= 0, "socket");
  setsockopt(bound, SOL_SOCKET, SO_REUSEADDR, &kOn, sizeof kOn);
  sockaddr_in address{
      .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
  socklen_t size = sizeof address;
  Require(bind(bound, reinterpret_cast<sockaddr*>(&address), size) == 0, "bind");
  Require(getsockname(bound, reinterpret_cast<sockaddr*>(&address), &size) == 0, "getsockname");
  port = ntohs(address.sin_port);
  return bound;
}

bool HasWaitingClient(int listener, int timeoutMs) {
  pollfd waiting{.fd = listener, .events = POLLIN, .revents = 0};
  int ready = 0;
  do ready = poll(&waiting, 1, timeoutMs);
  while (ready < 0 && errno == EINTR);
  return ready > 0 && waiting.revents == POLLIN;
}

}  // namespace

Server::Server(Services services) {
  for (Service& service : services) {
    Endpoint& endpoint = endpoints_.emplace_back();
    endpoint.service = std::move(service);
    endpoint.holder = BindLoopback(endpoint.port);
  }
  for (Endpoint& endpoint : endpoints_) Listen(endpoint);
}

Server::~Server() {
  for (Endpoint& endpoint : endpoints_) {
    StopListening(endpoint);
    close(endpoint.holder);
  }
  {
    std::lock_guard lock(mutex_);
    for (Client& client : clients_) {
      if (client.socket >= 0) shutdown(client.socket, SHUT_RDWR);
    }
  }
  for (Client& client : clients_) client.thread.join();
}

Server::Endpoint& Server::Find(std::string_view role) {
  for (Endpoint& endpoint : endpoints_) {
    if (endpoint.service.role == role) return endpoint;
  }
  throw std::invalid_argument("no service " + std::string(role));
}

uint16_t Server::Port(std::string_view role) { return Find(role).port; }

std::string Server::HostsText() const {
  std::string text;
  for (const Endpoint& endpoint : endpoints_) {
    text += endpoint.service.role + "=127.0.0.1:" + std::to_string(endpoint.port) + "\n";
  }
  return text;
}

void Server::SetFault(std::string_view role, Fault fault, int connections) {
  Endpoint& endpoint = Find(role);
  {
    std::lock_guard lock(mutex_);
    endpoint.fault = fault;
    endpoint.faultsLeft = connections;
  }
  if (fault.kind == Fault::kRefuse) return StopListening(endpoint);
  if (endpoint.listener < 0) Listen(endpoint);
}

std::vector<Exchange> Server::Exchanges(std::string_view role) {
  Endpoint& endpoint = Find(role);
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(2);
  for (;; std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
    std::lock_guard lock(mutex_);
    const bool busy = endpoint.open > stalled_ || (endpoint.listener >= 0 && HasWaitingClient(endpoint.listener, 0));
    if (busy && std::chrono::steady_clock::now() < deadline) continue;
    const auto ended = std::views::values(endpoint.exchanges);
    return {ended.begin(), ended.end()};
  }
}

void Server::Listen(Endpoint& endpoint) {
  uint16_t port = endpoint.port;
  endpoint.listener = BindLoopback(port);
  Require(listen(endpoint.listener, SOMAXCONN) == 0, "listen");
  endpoint.acceptor = std::thread([this, &endpoint] { AcceptClients(endpoint); });
}

void Server::StopListening(Endpoint& endpoint) {
  if (endpoint.listener < 0) return;
  shutdown(endpoint.listener, SHUT_RDWR);
  endpoint.acceptor.join();
  close(endpoint.listener);
  endpoint.listener = -1;
}

void Server::AcceptClients(Endpoint& endpoint) {
  while (HasWaitingClient(endpoint.listener, -1)) {
    std::lock_guard lock(mutex_);
    const int socket = accept4(endpoint.listener, nullptr, nullptr, SOCK_CLOEXEC);
    if (socket < 0 && (errno == ECONNABORTED || errno == EINTR)) continue;  // The listener itself is still good.
    if (socket < 0) return;
    setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &kOn, sizeof kOn);
    clients_.remove_if([](Client& client) { return client.socket < 0 && (client.thread.join(), true); });

    const Fault fault = endpoint.faultsLeft != 0 ? endpoint.fault : Fault{};
    if (endpoint.faultsLeft > 0) --endpoint.faultsLeft;
    ++endpoint.open;
    Client& client = clients_.emplace_back();
    client.socket = socket;
    client.thread = std::thread(
        [this, &endpoint, &client, fault, place = endpoint.accepted++] { Serve(endpoint, client, fault, place); });
  }
}

void Server::Serve(Endpoint& endpoint, Client& client, Fault fault, int place) {
  Connection connection(client.socket, fault, stalled_);
  try {
    const Bytes tag = connection.Read(endpoint.service.tag.size());
    if (std::string(tag.begin(), tag.end()) == endpoint.service.tag) endpoint.service.serve(connection);
  } catch (const Hangup&) {
    // The exchange ends here, as it does when the service has said everything.
  } catch (const std::exception& error) {
    // A failure in one exchange, such as a file that can't be removed, must not end the whole server.
    std::fprintf(stderr, "navserv: %s: %s\n", endpoint.service.role.c_str(), error.what());
  }
  std::lock_guard lock(mutex_);
  if (recording_) endpoint.exchanges[place] = std::move(connection.GetExchange());
  --endpoint.open;
  close(client.socket);
  client.socket = -1;
}

}  // namespace navserv
