#include "TrUtils/CoreThread.h"

#include <atomic>
#include <cassert>

namespace {

// Accesses are relaxed, so that the checks add no ordering that could hide a race from the thread sanitizer.
std::atomic<bool> isClaimed = false;
thread_local bool holdsClaim = false;

void SetClaim(bool claim) {
  [[maybe_unused]] const bool wasClaimed = isClaimed.exchange(claim, std::memory_order_relaxed);
  assert(wasClaimed != claim && holdsClaim != claim);
  holdsClaim = claim;
}

}  // namespace

bool IsCoreThread() { return holdsClaim || !isClaimed.load(std::memory_order_relaxed); }

CoreThreadClaim::CoreThreadClaim() { SetClaim(true); }
CoreThreadClaim::~CoreThreadClaim() { SetClaim(false); }

CoreThreadParked::CoreThreadParked() { SetClaim(false); }
CoreThreadParked::~CoreThreadParked() { SetClaim(true); }
