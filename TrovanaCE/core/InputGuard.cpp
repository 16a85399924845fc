#include "core/InputGuard.h"

#include <cmath>

#include "core/CoreContext.h"
#include "platform/Clock.h"

using enum SystemMessageId;

namespace {

constexpr uint32_t kDoubleTapMs = 300;
constexpr int32_t kReactionMs = 500;  // In less time nobody sees a change and holds the finger back.
constexpr uint32_t kBounceMs = 30;    // No finger leaves the glass and is back within this time.
constexpr double kSamePlaceMm = 4.2;  // Two taps of one finger on one button lie closer together.

bool IsSeen(uint32_t surpriseTick, uint32_t now) { return static_cast<int32_t>(now - surpriseTick) >= kReactionMs; }

bool IsInput(const SystemMessage& event) {
  const bool isPointer = event.id == kMouseDown || event.id == kMouseMove || event.id == kMouseUp;
  const bool isKey = event.id == kKeyDown || event.id == kKeyRepeat || event.id == kKeyPress || event.id == kKeyUp;
  return isPointer || (isKey && event.P(1) != 0);
}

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
  const bool isSurprised = surpriseBox_.IsEmpty() || surpriseBox_.HasInside(point);
  if (surpriseTick_ && isSurprised && !IsSeen(*surpriseTick_, tick)) return true;
  return IsRepeated(lift_, press, kBounceMs) || (pressScreen_ != screens_ && IsRepeated(press_, press, kDoubleTapMs));
}

// A surprise in a part of the screen has taken the keys from nobody.
bool InputGuard::IsStrayKey(uint32_t tick) const {
  return surpriseTick_ && surpriseBox_.IsEmpty() && !IsSeen(*surpriseTick_, tick);
}

void InputGuard::OnOpened() {
  OnNewScreen();
  isKeySpent_ = true;
  if (!isUserActing_) OnSurprise();
}

void InputGuard::OnClosed() {
  OnNewScreen();
  if (!isUserActing_) OnSurprise();  // A message's time is over, and the press was meant for its button.
}

void InputGuard::OnSurprise(const MapRect& where) {
  const uint32_t now = platform::TickCount();
  // The one just before may have been everywhere: a message has closed, and its finger is still on the way.
  const bool isEverywhere = surpriseTick_ && surpriseBox_.IsEmpty() && !IsSeen(*surpriseTick_, now);
  surpriseTick_ = now;
  surpriseBox_ = isEverywhere ? MapRect{} : where;
}

bool InputGuard::IsStray(const SystemMessage& event) {
  isUserActing_ = IsInput(event);
  if (surpriseTick_ && IsSeen(*surpriseTick_, event.tick)) surpriseTick_.reset();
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
      if (event.P(1) == 0) return false;
      keyScreen_ = screens_;
      isKeySpent_ = IsStrayKey(event.tick);
      return isKeySpent_;
    case kKeyRepeat:
      return isKeySpent_;
    case kKeyUp:
      isKeySpent_ = false;
      keyScreen_.reset();
      return false;
    case kKeyPress:
      return keyScreen_ && *keyScreen_ != screens_;
    default:
      return false;
  }
}
