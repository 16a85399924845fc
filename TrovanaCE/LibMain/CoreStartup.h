// The core's life, on a thread of its own: start-up, main loop, shutdown. The shared objects exist between the first and
// the last.
#pragma once

#include "platform/Window.h"

// Returns when the program ends. CoreContext holds the screen's measures by then.
void CoreRun(platform::Window& window);
