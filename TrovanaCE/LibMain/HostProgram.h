// Another program on the device may have started this one and control it. It wants to know when the map is in front and
// when voice prompts play, in numbers of its own.
#pragma once

#include <cstdint>
#include <string>

class HostProgram {
public:
  // Looks for it once. Without one, Tell does nothing.
  HostProgram();
  // Any thread.
  void Tell(uint32_t message, intptr_t w, intptr_t l) const;

  // What it goes by.
  static constexpr uint32_t kState = 3033;
  static constexpr uint32_t kDisplay = 2026;

private:
  std::string title_;
};
