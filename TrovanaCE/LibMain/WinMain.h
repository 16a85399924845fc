// The program from its first to its last moment, on the host thread: one instance, one window, the core on a thread
// beside it.
#pragma once

#include <string_view>
#include <vector>

// The words of the command line, without the program's name:
//   -mute                          starts silent
//   -Language=419, -Language=409   Russian, English, where the stored language is 0, the system's
// Returns the program's exit code. When the program runs already, that one comes to the front and the answer is 0.
int WinMain(const std::vector<std::string_view>& words);
