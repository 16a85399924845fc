#include "core/TrWnd.h"

namespace {

Listeners<TrWnd>& Windows() {
  static Listeners<TrWnd> windows;
  return windows;
}

}  // namespace

TrWnd::TrWnd() : subscription_(Windows().Add(*this)) {}

void BroadcastScreenResize() {
  Windows().CallEach([](TrWnd& window) { window.FitToScreen(); });
}
