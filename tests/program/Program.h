// The navigation program as another process, on the device of the test.
#pragma once

#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>

#include <chrono>
#include <csignal>
#include <fstream>
#include <functional>
#include <iterator>
#include <string>
#include <thread>
#include <vector>

#include "platform/Window.h"
#include "support/Folders.h"
#include "support/TempDevice.h"

class Program {
public:
  explicit Program(const TempDevice& device, std::vector<std::string> words = {}) : device_(device) {
    words.insert(words.begin(), BuildFolder() + "/TrovanaCE");
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    setenv("NAVI_DEVICE", device.Root().c_str(), 1);
    setenv("SDL_AUDIODRIVER", "none", 1);
    unsetenv("DISPLAY");
    unsetenv("WAYLAND_DISPLAY");
    EXPECT_EQ(posix_spawn(&process_, arguments[0], nullptr, nullptr, arguments.data(), environ), 0);
  }
  ~Program() {
    if (process_ == 0) return;
    kill(process_, SIGKILL);
    waitpid(process_, nullptr, 0);
  }
  Program(const Program&) = delete;
  Program& operator=(const Program&) = delete;

  void Signal(int number) const { kill(process_, number); }
  // The exit code, or minus the signal that ended it. A program that doesn't end is killed after a minute.
  int Wait() {
    const pid_t process = std::exchange(process_, 0);
    int status = 0;
    if (!WaitUntil([&] { return waitpid(process, &status, WNOHANG) != 0; })) {
      kill(process, SIGKILL);
      waitpid(process, &status, 0);
    }
    return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
  }

  // Lines of the device's journal. Waits for them, so a test fails by its patience only when they never come.
  bool HasLogged(const std::string& line, int times = 1) const {
    return WaitUntil([&] { return CountLogged(line) >= times; });
  }
  int CountLogged(const std::string& wanted) const {
    std::ifstream file(device_.Root() + "/journal.txt");
    int count = 0;
    for (std::string line; std::getline(file, line);) count += line == wanted;
    return count;
  }

  // Waits until the map is drawn.
  bool HasStarted(int times = 1) const { return HasLogged("command InitFinished", times); }
  int Process() const { return process_; }

  static void Send(uint32_t message, intptr_t w = 0, intptr_t l = 0) {
    EXPECT_TRUE(platform::SendToWindow("NAVI", message, w, l));
  }
  static bool WaitUntil(const std::function<bool()>& condition) {
    for (int i = 0; i < 6000; ++i) {
      if (condition()) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return false;
  }

private:
  const TempDevice& device_;
  pid_t process_ = 0;
};
