// Another program on the device may have started this one and control it. It wants to know when the map is in front and
// when voice prompts play, in numbers of its own.
#pragma once

#include <cstdint>
#include <string>

class HostProgram {
public:
  // Looks for that program once. Without one, nobody is told anything.
  HostProgram();

  // Any thread may call these.
  void TellStarted() const;
  void TellInFront(bool inFront) const;
  void TellSpeaking(bool speaking) const;

private:
  void Tell(uint32_t message, intptr_t w, intptr_t l) const;

  std::string title_;
};
