// The online services for a test: navserv in threads of the test, with a folder of its own, named in the servers.ini of
// the device that is open. There is one at a time. A story lets no time pass until the network is quiet.
//
//   Story story({.started = false});
//   TestServer server;
//   server.Put("1.jams", "17 0 60 5\n");
//   story.Start();
#pragma once

#include "navserv/Server.h"
#include "netsvc/TcpSocket.h"

class TestServer : public navserv::Server {
public:
  TestServer();
  ~TestServer() { current_ = nullptr; }

  // Names this server in the servers.ini of the device that is open now.
  void TellDevice() const;
  const std::filesystem::path& Folder() const { return folder_; }
  void Put(const std::string& name, std::string_view content) const;
  void Put(const std::string& name, const navserv::Bytes& content) const;
  std::string Get(const std::string& name) const;  // The result is empty when the file is missing.

  // True when no socket operation of the program is waiting for anything but a stalled connection.
  static bool IsQuiet() { return TcpSocket::PendingOperations() <= (current_ ? current_->StalledConnections() : 0); }

private:
  explicit TestServer(const std::filesystem::path& folder);

  static inline const TestServer* current_ = nullptr;
  const std::filesystem::path folder_;
};
