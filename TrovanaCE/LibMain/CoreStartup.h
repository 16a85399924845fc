// The core's life, on a thread of its own: start-up, main loop, shutdown. The shared objects of CoreContext exist between the
// first and the last.
#pragma once

#include "platform/Window.h"

// Returns when the program ends. CoreContext holds the screen's measures by then. False when the program couldn't start:
// Log\TrTrace.txt tells why, and nothing was saved.
bool CoreRun(platform::Window& window);
