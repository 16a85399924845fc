// Runs the services over TCP, each on a free port of the loopback interface, from its construction to its destruction.
// It has threads of its own, and any thread may call it.
#pragma once

#include <list>
#include <map>
#include <mutex>
#include <thread>

#include "navserv/Service.h"

namespace navserv {

class Server {
public:
  // Throws std::system_error when it can't listen.
  explicit Server(Services services);
  ~Server();

  uint16_t Port(std::string_view role);
  // Returns the text of a servers.ini that points a program at this server.
  std::string HostsText() const;

  // Applies the fault to this many of the next connections, or to all of them when the number is -1.
  void SetFault(std::string_view role, Fault fault, int connections = -1);
  // The connections whose clients wait for a reply that will never come.
  int StalledConnections() const { return stalled_; }

  // Starts or stops keeping the exchanges.
  void Record(bool on = true) { recording_ = on; }
  // Returns the exchanges that have ended, in the order in which they began. Waits up to two seconds for those that go on.
  std::vector<Exchange> Exchanges(std::string_view role);

private:
  struct Endpoint {
    Service service;
    uint16_t port = 0;
    int holder = -1;  // This socket keeps the port reserved while nobody listens.
    int listener = -1;
    std::thread acceptor;
    Fault fault;
    int faultsLeft = 0;
    int open = 0;
    int accepted = 0;
    std::map<int, Exchange> exchanges;  // By their place in the order in which the clients came.
  };
  struct Client {
    int socket = -1;  // It is -1 once the client has been served.
    std::thread thread;
  };

  Endpoint& Find(std::string_view role);
  void Listen(Endpoint& endpoint);
  void StopListening(Endpoint& endpoint);
  void AcceptClients(Endpoint& endpoint);
  void Serve(Endpoint& endpoint, Client& client, Fault fault, int place);

  std::list<Endpoint> endpoints_;
  std::mutex mutex_;  // It guards the clients, and the endpoints' faults, counts and exchanges.
  std::list<Client> clients_;
  std::atomic<int> stalled_ = 0;
  std::atomic<bool> recording_ = false;
};

}  // namespace navserv
