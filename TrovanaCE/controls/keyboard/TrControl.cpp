#include "controls/keyboard/TrControl.h"

#include <algorithm>
#include <cstdlib>

#include "core/CoreUtils.h"

namespace {

constexpr int32_t kShortestSwipe = 30;

ControlFeedback g_controlFeedback = ControlFeedback::kNone;
MapRect g_dialogClientArea;

}  // namespace

ControlFeedback GetControlFeedback() { return g_controlFeedback; }
void SetControlFeedback(ControlFeedback feedback) { g_controlFeedback = feedback; }

MapRect GetDialogClientArea() { return g_dialogClientArea; }
void SetDialogClientArea(const MapRect& area) { g_dialogClientArea = area; }

Swipe ClassifySwipe(ScreenPoint from, ScreenPoint to) {
  const GraphicsDevice screen = GetGraphicsDevice();
  for (const ScreenPoint point : {from, to}) {
    if (std::abs(int64_t{point.x}) > screen.width || std::abs(int64_t{point.y}) > screen.height) return {};
  }
  const int32_t threshold = std::max(kShortestSwipe, std::min(screen.width, screen.height) / 5);
  const int32_t dx = to.x - from.x;
  const int32_t dy = to.y - from.y;
  return {.up = -dy > threshold, .down = dy > threshold, .left = -dx > threshold, .right = dx > threshold};
}
