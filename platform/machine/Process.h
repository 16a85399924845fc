// Other programs of this machine, started directly and never through a shell. For the platform's own use, from any thread.
//
// The first word names the program, which is looked for along PATH. It inherits none of our files, and a Ctrl-C that ends
// us leaves it running.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace platform {

// Returns false when the program can't be started.
bool StartProgram(const std::vector<std::string>& words);

// Waits for the program and returns its exit code. The result is empty when it can't be started, dies of a signal, or
// still runs after the limit; in the last case it is asked to end.
std::optional<int> RunProgram(const std::vector<std::string>& words, uint32_t limitMs);

}  // namespace platform
