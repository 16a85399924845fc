#include "LibMain/HostProgram.h"

#include "platform/Window.h"

HostProgram::HostProgram() {
  for (const char* title : {"Launcher application", "ZurozErozir"}) {
    if (!platform::FindWindow(title)) continue;
    title_ = title;
    return;
  }
}

void HostProgram::Tell(uint32_t message, intptr_t w, intptr_t l) const {
  if (!title_.empty()) platform::SendToWindow(title_, message, w, l);
}
