// The core's life, on a thread of its own: start-up, main loop, shutdown. The shared objects of CoreContext exist between the
// first and the last.
#pragma once

#include "LibMain/FramePresenter.h"

// Returns when the program ends. Requires a CoreScope, and the screen's measures in the context.
// False when the program couldn't start:
// Log\TrTrace.txt tells why, and nothing was saved.
[[nodiscard]] bool CoreRun(PresentPixels present);

// The core ticks so often once it has started.
constexpr int32_t kCoreTickMs = 100;
