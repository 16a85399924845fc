#include "platform/machine/Mailbox.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <climits>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <sstream>

#include "platform/Files.h"

namespace platform {

namespace {

constexpr int kWaitingLetters = 128;
constexpr size_t kMaxCallers = 64;  // At most this many peers may be connected without having sent anything.
constexpr uint32_t kLastMessage = 0xFFFF;

// Socket names are short and the root's path may be long, so the name holds a hash of it.
uint64_t Hash(const std::string& text) {
  uint64_t hash = 0xCBF29CE484222325;
  for (const char c : text) hash = (hash ^ static_cast<uint8_t>(c)) * 0x100000001B3;
  return hash;
}

// Returns the prefix that the socket names of this user's windows on this device share.
std::string NamePrefix() {
  const std::string root = DeviceRoot();
  char resolved[PATH_MAX];
  char text[64];
  std::snprintf(text, sizeof text, "device-window/%u/%016llx/", geteuid(),
                static_cast<unsigned long long>(Hash(realpath(root.c_str(), resolved) ? resolved : root)));
  return text;
}

struct Address {
  sockaddr_un name = {};
  socklen_t length = 0;  // 0: the title is too long for a name

  explicit Address(const std::string& title) {
    const std::string text = NamePrefix() + title;
    if (title.empty() || text.size() >= sizeof name.sun_path) return;
    name.sun_family = AF_UNIX;
    std::memcpy(name.sun_path + 1, text.data(), text.size());  // the leading NUL makes it abstract
    length = static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + 1 + text.size());
  }
  const sockaddr* Get() const { return reinterpret_cast<const sockaddr*>(&name); }
};

bool IsSameUser(int socket) {
  ucred peer = {};
  socklen_t size = sizeof peer;
  return getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
}

Descriptor Connect(const std::string& title) {
  const Address address(title);
  Descriptor socket(::socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0));
  if (address.length == 0 || !socket) return {};
  // The timeout protects us from a program that has stopped reading its mail.
  const timeval limit = {.tv_sec = 1, .tv_usec = 0};
  setsockopt(socket.Get(), SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
  if (connect(socket.Get(), address.Get(), address.length) != 0 || !IsSameUser(socket.Get())) return {};
  return socket;
}

}  // namespace

bool Mailbox::Open(const std::string& title) {
  const Address address(title);
  Descriptor socket(::socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
  if (address.length == 0 || !socket || bind(socket.Get(), address.Get(), address.length) != 0 ||
      listen(socket.Get(), kWaitingLetters) != 0) {
    return false;
  }
  socket_ = std::move(socket);
  return true;
}

void Mailbox::Close() {
  callers_.clear();
  socket_ = Descriptor();
}

std::vector<Letter> Mailbox::Collect() {
  // All connections are accepted before any letter is read. A sender that connects a second time has sent its first
  // letter by then, so its letters stay in order.
  for (;;) {
    Descriptor caller(accept4(socket_.Get(), nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
    if (!caller) break;
    if (IsSameUser(caller.Get())) callers_.push_back(std::move(caller));
  }
  std::vector<Letter> letters;
  std::vector<Descriptor> waiting;
  for (Descriptor& caller : callers_) {
    Letter letter;
    const ssize_t size = recv(caller.Get(), &letter, sizeof letter, MSG_TRUNC);
    if (size < 0 && (errno == EAGAIN || errno == EINTR)) {
      waiting.push_back(std::move(caller));
    } else if (size == sizeof letter && letter.number <= kLastMessage) {
      letters.push_back(letter);
    }
  }
  if (waiting.size() > kMaxCallers) waiting.erase(waiting.begin(), waiting.end() - kMaxCallers);
  callers_ = std::move(waiting);
  return letters;
}

bool SendLetter(const std::string& title, const Letter& letter) {
  const Descriptor socket = Connect(title);
  return socket && send(socket.Get(), &letter, sizeof letter, MSG_NOSIGNAL) == sizeof letter;
}

bool HasMailbox(const std::string& title) { return static_cast<bool>(Connect(title)); }

std::vector<std::string> AllMailboxes() {
  const std::string prefix = "@" + NamePrefix();
  std::vector<std::string> titles;
  std::ifstream sockets("/proc/net/unix");
  for (std::string line; std::getline(sockets, line);) {
    const size_t at = line.find(prefix);
    if (at == std::string::npos) continue;
    // Columns: number, references, protocol, flags... Connections carry the name too, without the listening flag.
    std::istringstream columns(line);
    std::string skipped, flags;
    columns >> skipped >> skipped >> skipped >> flags;
    if (flags == "00010000") titles.push_back(line.substr(at + prefix.size()));
  }
  return titles;
}

}  // namespace platform
