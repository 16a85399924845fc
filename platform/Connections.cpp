#include "platform/Connections.h"

#include <algorithm>
#include <fstream>
#include <sstream>

#include "platform/DeviceIni.h"
#include "platform/Text.h"
#include "platform/machine/Process.h"

namespace platform {

namespace {

constexpr uint32_t kDialLimitMs = 30'000;
constexpr uint32_t kHangUpLimitMs = 5'000;

// The sockets speak IPv4 only, so the other routes don't matter.
bool HasDefaultRoute() {
  std::ifstream routes("/proc/net/route");
  for (std::string line; std::getline(routes, line);) {
    std::string interface, destination;
    std::istringstream(line) >> interface >> destination;
    if (destination == "00000000") return true;
  }
  return false;
}

bool RunDialer(const char* verb, const std::u16string& entry, uint32_t limitMs) {
  const std::string dialer = DeviceSetting("dialer");
  return dialer.empty() || RunProgram({dialer, verb, ToUtf8(entry)}, limitMs) == 0;
}

}  // namespace

std::vector<std::u16string> DialUpEntries() {
  std::vector<std::u16string> entries;
  std::istringstream names(DeviceSetting("dialup"));
  for (std::string name; std::getline(names >> std::ws, name, ',');) {
    name.erase(name.find_last_not_of(" \t") + 1);
    if (!name.empty()) entries.push_back(FromUtf8(name));
  }
  return entries;
}

bool IsLanOnline() { return DeviceNumber("lan", 1) != 0 && HasDefaultRoute(); }

bool Dial(const std::u16string& entry) {
  if (std::ranges::count(DialUpEntries(), entry) == 0) return false;
  Journal("dial " + ToUtf8(entry));
  return RunDialer("up", entry, kDialLimitMs);
}

void HangUp(const std::u16string& entry) {
  Journal("hangup " + ToUtf8(entry));
  RunDialer("down", entry, kHangUpLimitMs);
}

bool IsDialUpLost() { return !DeviceSetting("dialer").empty() && !HasDefaultRoute(); }

}  // namespace platform
