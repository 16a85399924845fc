#include "support/TestServer.h"

#include <fstream>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"

TestServer::TestServer() : TestServer(std::filesystem::path(platform::DeviceRoot()) / "TestServer") {}

TestServer::TestServer(const std::filesystem::path& folder) : Server(navserv::AllServices(folder)), folder_(folder) {
  std::filesystem::create_directories(folder_);
  current_ = this;
  Record();
  TellDevice();
}

void TestServer::TellDevice() const {
  const std::string text = HostsText();
  // A failure is logged, and the test notices when no client reaches the server.
  (void)WriteWholeFile(ProgramPath(u"servers.ini"), text.data(), text.size());
}

void TestServer::Put(const std::string& name, std::string_view content) const {
  std::ofstream(folder_ / name, std::ios::binary) << content;
}

void TestServer::Put(const std::string& name, const navserv::Bytes& content) const {
  Put(name, {reinterpret_cast<const char*>(content.data()), content.size()});
}

std::string TestServer::Get(const std::string& name) const {
  const navserv::Bytes bytes = navserv::ReadFile(folder_ / name).value_or(navserv::Bytes());
  return {bytes.begin(), bytes.end()};
}
