#include "core/InputGuard.h"

#include <cmath>

#include "core/CoreContext.h"

using enum SystemMessageId;

namespace {

constexpr uint32_t kDoubleTapMs = 300;
constexpr uint32_t kBounceMs = 30;  // No finger leaves the glass and is back within this time.
constexpr double kSamePlaceMm = 6;  // Two taps of one finger on one button lie closer together.

}  // namespace

InputGuard& GetInputGuard() {
  static InputGuard guard;
  return guard;
}

bool InputGuard::IsRepeated(const std::optional<Touch>& before, const Touch& press, uint32_t withinMs) {
  if (!before || press.tick - before->tick >= withinMs) return false;
  const double x = press.point.x - before->point.x, y = press.point.y - before->point.y;
  return std::hypot(x, y) < kSamePlaceMm * GetCoreContext().pixelsPerMm;
}

bool InputGuard::IsStrayPress(ScreenPoint point, uint32_t tick) const {
  const Touch press{tick, point};
  return IsRepeated(lift_, press, kBounceMs) || (pressScreen_ != screens_ && IsRepeated(press_, press, kDoubleTapMs));
}

bool InputGuard::IsStray(const SystemMessage& event) {
  const Touch touch{event.tick, {event.P(1), event.P(2)}};
  switch (event.id) {
    case kMouseDown:
      isStrayTap_ = IsStrayPress(touch.point, touch.tick);
      if (isStrayTap_) return true;
      press_ = touch;
      pressScreen_ = screens_;
      return false;
    case kMouseMove:
      return isStrayTap_;
    case kMouseUp:
      if (!isStrayTap_) lift_ = touch;
      return isStrayTap_;
    case kKeyDown:
      if (event.P(1) != 0) keyScreen_ = screens_;
      return false;
    case kKeyUp:
      keyScreen_.reset();
      return false;
    case kKeyPress:
      return keyScreen_ && *keyScreen_ != screens_;
    default:
      return false;
  }
}
