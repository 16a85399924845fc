// The device's data connections. The machine looks after its own network; beside that, device.ini may offer connections
// that have to be dialled:
//
//   dialup=Mobile, Roaming     the entries of the phone book
//   dialer=/path/to/program    is run as "program up NAME" and "program down NAME", and ends with 0 when it has done that
//   lan=0                      the machine's own network doesn't lead to the Internet, whatever its routes say
//
// Without a dialer an entry only stands for the network that is there, and dialling it succeeds at once. The journal gets
// "dial NAME" and "hangup NAME". Any thread may call these.
#pragma once

#include <string>
#include <vector>

namespace platform {

std::vector<std::u16string> DialUpEntries();

// True when the machine has a default route, unless device.ini says that it doesn't count. Nothing is sent to find out.
bool IsLanOnline();

// Blocks for up to half a minute. Returns false for an unknown entry and when the dialer fails.
[[nodiscard]] bool Dial(const std::u16string& entry);
// Blocks for up to five seconds.
void HangUp(const std::u16string& entry);
// True when a connection that was dialled earlier has been lost: the dialer's connection took its route with it.
bool IsDialUpLost();

}  // namespace platform
