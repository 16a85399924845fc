// The list's pointer input: taps, holds, drags and flings.
#include <cstdlib>
#include <utility>

#include "TrUtils/NumCast.h"
#include "controls/lists/ScrollListElement.h"
#include "core/CoreContext.h"
#include "core/CoreUtils.h"
#include "core/TrApp.h"
#include "platform/Clock.h"
#include "skin/cells/ListItemBase.h"

namespace {

// A finger that taps rolls a little. On a coarse screen its jitter takes some pixels, whatever their size.
constexpr double kTapRollMm = 1.1;
constexpr int32_t kTapJitterPixels = 6;
constexpr uint32_t kShortestTapMs = 5;
constexpr uint32_t kHoldMs = 200;
constexpr uint32_t kFlingDelayMs = 20;  // A finger that bounces is back within this time.
constexpr uint32_t kFlingStepMs = 8;
constexpr uint32_t kShortestPauseMs = 2;
// A press that arrives this soon after a fling was interrupted is taken for the cause of the interruption.
constexpr uint32_t kInterruptionMs = 250;
constexpr double kDefaultPixelsPerMm = 3.5;

double PixelsPerMm() {
  const double pixelsPerMm = GetGraphicsDevice().pixelsPerMm;
  return pixelsPerMm > 0 ? pixelsPerMm : kDefaultPixelsPerMm;
}

double ScreenWidthMm() { return GetGraphicsDevice().width / PixelsPerMm(); }

// How far the finger may move up and down, all in all, in a tap.
int32_t LongestTapPath() { return std::max(RoundCast<int32_t>(kTapRollMm * PixelsPerMm()), kTapJitterPixels); }

void ListenToTicks(ScrollListElement& list) {
  if (Keyboard* keyboard = Keyboard::Of(list)) {
    keyboard->AddTimerClient(std::static_pointer_cast<ScrollListElement>(list.shared_from_this()));
  }
}

}  // namespace

// ---- Taps

bool ScrollListElement::HandleAction(CellEvent event, LayoutCell& sender) {
  LayoutCell* cell = &sender;
  while (cell && cell->GetParent() != this) cell = cell->GetParent();
  if (!cell) return false;
  const CellPtr row = cell->shared_from_this();
  if (event == CellEvent::kPress) {
    OnPress(row);
  } else if (OnLift(row.get())) {
    OnTap(row);
  }
  return true;
}

void ScrollListElement::OnPress(const CellPtr& row) {
  const uint32_t now = platform::TickCount();
  const std::optional<uint32_t> interrupted = std::exchange(interruptedTick_, std::nullopt);
  const bool stopsFling = IsFlinging() || (interrupted && now - *interrupted < kInterruptionMs);
  StopFling();
  press_ = Press{stopsFling ? nullptr : row, now};
  ListenToTicks(*this);
}

bool ScrollListElement::IsStillPress() const { return press_ && (!drag_ || drag_->pathLength <= LongestTapPath()); }

// Ends the press. True when it was a tap on this row.
bool ScrollListElement::OnLift(const LayoutCell* row) {
  const bool isTap =
      IsStillPress() && press_->row.lock().get() == row && platform::TickCount() - press_->tick >= kShortestTapMs;
  press_.reset();
  EndDrag();
  return isTap;
}

bool ScrollListElement::EndPressOnPart(RowCell& row) { return OnLift(&row); }

void ScrollListElement::OnTap(const CellPtr& row) {
  const std::shared_ptr<ListItemBase> item = row->GetHandler();
  if (row == selected_ && !item) return;
  GetApp().PlayTick();
  if (row == selected_) {
    item->OnReturn(*row);
  } else {
    Select(row);
  }
}

bool ScrollListElement::SelectHeldRow() {
  if (!IsStillPress() || platform::TickCount() - press_->tick <= kHoldMs) return false;
  const CellPtr row = press_->row.lock();
  if (!row || row == selected_) return false;
  Select(row);
  return true;
}

// ---- Drags

bool ScrollListElement::OnPointerMove(ScreenPoint point) {
  StopFling();
  const bool scrolls = first_ > LevelBegin() || offset_ < 0 || HasCellsBelow();
  drag_ = Drag{.lastY = point.y, .scrolls = scrolls};
  dragRecord_.Start(point.y, platform::TickCount());
  ListenToTicks(*this);
  return true;
}

void ScrollListElement::TrackPointer(ScreenPoint point) {
  if (!drag_) return;
  const int32_t move = point.y - std::exchange(drag_->lastY, point.y);
  dragRecord_.RecordMove(point.y, platform::TickCount());
  drag_->pathLength += std::abs(move);
  if (drag_->scrolls) ScrollBy(move);
}

void ScrollListElement::Drop(ScreenPoint) {
  press_.reset();
  EndDrag();
}

void ScrollListElement::EndDrag() {
  if (!drag_) return;
  const bool isRoll = drag_->pathLength <= LongestTapPath();
  drag_.reset();
  Arrange();  // What was pulled past an end snaps back.
  Changed();
  if (isRoll) return;
  const double speed = dragRecord_.EstimateFling(ScreenWidthMm());
  const bool hasRoom = speed > 0 ? first_ > LevelBegin() || offset_ < 0 : speed < 0 && HasCellsBelow();
  if (!hasRoom) return;
  flick_ = Flick{speed, platform::TickCount()};
  // The core's next tick may be a tenth of a second away, and the list would be seen to halt.
  AddSystemMessage(SystemMessageId::kJavaTimer);
}

// ---- Flings

void ScrollListElement::StopFling() {
  if (std::exchange(flick_, std::nullopt)) Changed();
}

bool ScrollListElement::OnTimer() {
  if (!IsFlinging()) return SelectHeldRow();
  RunFling();
  return true;
}

void ScrollListElement::RunFling() {
  CoreContext& core = GetCoreContext();
  const std::atomic<bool>& interrupted = core.events.BeginAnimation();
  const Flick flick = *flick_;
  if (const uint32_t waited = platform::TickCount() - flick.releaseTick; waited <= kFlingDelayMs) {
    platform::Sleep(kFlingDelayMs + 1 - waited);
  }
  Fling fling(flick.speed, flick.releaseTick, platform::TickCount());
  while (IsFlinging() && !interrupted && !core.quit) {
    const uint32_t stepTick = platform::TickCount();
    const std::optional<int32_t> pixels = fling.Step(stepTick);
    if (!pixels || !ScrollBy(*pixels)) break;
    if (*pixels != 0) PresentStep();
    const uint32_t spent = platform::TickCount() - stepTick;
    platform::Sleep(spent + kShortestPauseMs < kFlingStepMs ? kFlingStepMs - spent : kShortestPauseMs);
  }
  if (interrupted) interruptedTick_ = platform::TickCount();
  StopFling();
}
