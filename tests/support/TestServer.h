// The online services for a test: navserv in threads of the test, with a folder of its own, named in the servers.ini of
// the device that is open.
#pragma once

#include "navserv/Server.h"

class TestServer : public navserv::Server {
public:
  TestServer();

  // Names this server in the servers.ini of the device that is open now.
  void TellDevice() const;
  const std::filesystem::path& Folder() const { return folder_; }
  void Put(const std::string& name, std::string_view content) const;
  void Put(const std::string& name, const navserv::Bytes& content) const;
  std::string Get(const std::string& name) const;  // empty when there is none

  // True when no socket operation of the program is waiting for anything but a stalled connection.
  bool IsQuiet() const;

private:
  explicit TestServer(const std::filesystem::path& folder);

  const std::filesystem::path folder_;
};
