#include "LibMain/host/HostProgram.h"

#include "platform/Window.h"

namespace {

// The host program's two messages, and the subjects that their first parameter names.
constexpr uint32_t kState = 3033;
constexpr intptr_t kStateSpeech = 3, kStateBackground = 40, kStateRunning = 80;
constexpr uint32_t kDisplay = 2026;
constexpr intptr_t kDisplayReset = 0, kDisplaySpeechBegins = 3, kDisplaySpeechEnds = 4, kDisplayNavigation = 15;

}  // namespace

HostProgram::HostProgram() {
  for (const char* title : {"Launcher application", "ZurozErozir"}) {
    if (!platform::FindWindow(title)) continue;
    title_ = title;
    return;
  }
}

void HostProgram::TellStarted() const {
  Tell(kState, kStateRunning, 0);
  TellInFront(true);
  Tell(kDisplay, kDisplayReset, 0);
  Tell(kDisplay, kDisplayNavigation, 1);
}

void HostProgram::TellInFront(bool inFront) const { Tell(kState, kStateBackground, !inFront); }

void HostProgram::TellSpeaking(bool speaking) const {
  Tell(kState, kStateSpeech, speaking);
  Tell(kDisplay, speaking ? kDisplaySpeechBegins : kDisplaySpeechEnds, 0);
}

void HostProgram::Tell(uint32_t message, intptr_t w, intptr_t l) const {
  if (!title_.empty()) platform::SendToWindow(title_, message, w, l);
}
