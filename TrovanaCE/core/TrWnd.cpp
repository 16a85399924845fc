#include "core/TrWnd.h"

#include <algorithm>
#include <vector>

namespace {

std::vector<TrWnd*>& Windows() {
  // Never destroyed: windows of static life may outlive it otherwise.
  static auto& windows = *new std::vector<TrWnd*>;
  return windows;
}

}  // namespace

TrWnd::TrWnd() { Windows().push_back(this); }
TrWnd::~TrWnd() { std::erase(Windows(), this); }

void BroadcastScreenResize() {
  for (TrWnd* window : std::vector<TrWnd*>(Windows())) {
    if (std::ranges::find(Windows(), window) != Windows().end()) window->FitToScreen();
  }
}
