#include "platform/machine/Process.h"

#include <spawn.h>
#include <sys/wait.h>

#include <chrono>
#include <csignal>
#include <mutex>
#include <thread>

extern char** environ;

namespace platform {

namespace {

constexpr auto kLookInterval = std::chrono::milliseconds(10);

std::optional<pid_t> Spawn(const std::vector<std::string>& words) {
  std::vector<char*> arguments;
  for (const std::string& word : words) arguments.push_back(const_cast<char*>(word.c_str()));
  arguments.push_back(nullptr);

  posix_spawn_file_actions_t files;
  posix_spawnattr_t attributes;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_addclosefrom_np(&files, 3);
  posix_spawnattr_init(&attributes);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);

  pid_t child;
  const bool running = posix_spawnp(&child, arguments[0], &files, &attributes, arguments.data(), environ) == 0;
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&files);
  return running ? std::optional(child) : std::nullopt;
}

// Nobody waits for this child. It is reaped when a later one is left alone, so that dead ones don't pile up.
void LeaveAlone(pid_t child) {
  static std::mutex mutex;
  static auto& children = *new std::vector<pid_t>;  // A thread may still dial while the program ends.
  std::lock_guard lock(mutex);
  std::erase_if(children, [](pid_t older) { return waitpid(older, nullptr, WNOHANG) != 0; });
  children.push_back(child);
}

}  // namespace

bool StartProgram(const std::vector<std::string>& words) {
  const std::optional<pid_t> child = Spawn(words);
  if (child) LeaveAlone(*child);
  return child.has_value();
}

std::optional<int> RunProgram(const std::vector<std::string>& words, uint32_t limitMs) {
  const std::optional<pid_t> child = Spawn(words);
  if (!child) return {};
  const auto latest = std::chrono::steady_clock::now() + std::chrono::milliseconds(limitMs);
  do {
    int status = 0;
    const pid_t ended = waitpid(*child, &status, WNOHANG);
    if (ended != 0) return ended > 0 && WIFEXITED(status) ? std::optional(WEXITSTATUS(status)) : std::nullopt;
    std::this_thread::sleep_for(kLookInterval);
  } while (std::chrono::steady_clock::now() < latest);
  kill(*child, SIGTERM);
  LeaveAlone(*child);
  return {};
}

}  // namespace platform
