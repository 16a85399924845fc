// What the core wants of the device, as short texts in UTF-8: "Minimize", "PHONE 123", the path of a wave file. The
// host thread takes them a few times a second and carries them out; LibMain/host/HostCommands has the words.
//
// Any thread. First in, first out, and never long: a device that doesn't keep up loses commands, not memory.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

constexpr size_t kMaxHostCommands = 16;
constexpr size_t kMaxHostCommandBytes = 259;

// Returns false, and queues nothing, when the queue is full or the text too long. A truncated path or address would
// name something else.
bool PushHostCommand(std::string_view text);
std::optional<std::string> PopHostCommand();
