// How windows of different programs reach each other: every window has an abstract Unix socket, named after the user,
// the device's root and the window's title. Such a name vanishes with its program, however that ends.
//
// One connection brings one letter. Both sides check that the other belongs to the same user. A letter that is too long,
// cut or malformed is dropped. For the platform's own use.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "platform/machine/DeviceRoot.h"

namespace platform {

struct Letter {
  enum Kind : uint32_t { kMessage = 1, kActivate = 2 };

  uint32_t kind = kMessage;
  uint32_t number = 0;
  int64_t w = 0;
  int64_t l = 0;
};
static_assert(sizeof(Letter) == 24);

class Mailbox {
public:
  // False when another window has this title.
  bool Open(const std::string& title);
  void Close();
  // Returns a descriptor that becomes readable when a letter waits.
  int Handle() const { return socket_.Get(); }
  // Returns the letters that have arrived, in the order in which they were sent.
  std::vector<Letter> Collect();

private:
  Descriptor socket_;
  std::vector<Descriptor> callers_;  // connected, letter still to come
};

// False when there is no such window.
bool SendLetter(const std::string& title, const Letter& letter);
bool HasMailbox(const std::string& title);
std::vector<std::string> AllMailboxes();

}  // namespace platform
