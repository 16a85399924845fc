// The core's life, on a thread of its own: start-up, main loop, shutdown. The shared objects of CoreContext exist
// between the first and the last.
#pragma once

#include "LibMain/FramePresenter.h"

// Runs the core on the calling thread, which becomes the core thread, and returns when the program ends. Requires a
// CoreScope, and the screen's size in the context. Returns false when the program couldn't start: Log\TrTrace.txt then
// tells why, and nothing was saved.
[[nodiscard]] bool CoreRun(PresentPixels present);

// The interval between the core's ticks once it has started.
constexpr int32_t kCoreTickMs = 100;
