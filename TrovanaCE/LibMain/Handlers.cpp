#include "LibMain/Handlers.h"

#include <algorithm>

#include "LibMain/StartPicture.h"
#include "core/CoreContext.h"
#include "platform/Clock.h"

using enum SystemMessageId;

namespace {

constexpr int kExitKey = 'E';

}  // namespace

void CoreHandlers::OnMapScreen(SystemMessage& message) {
  switch (message.id) {
    case kKeyDown:
      return OnKeyDown(message.P(1));
    case kJavaTimer:
      return GetCoreContext().workSpace->TickAll();
    case kScreenSize:
      if (OnScreenSize(message)) ShowStartPicture(window_);
      return;
    case kRedraw:
      return ShowStartPicture(window_);
    default:
      return OnAnyScreen(message);
  }
}

void CoreHandlers::OnModal(ModalClient& dialog, SystemMessage& message) {
  switch (message.id) {
    case kKeyDown:
      if (message.P(1) == 0) return dialog.Paint();
      [[fallthrough]];
    case kKeyPress:
    case kMouseDown:
    case kMouseUp:
    case kMouseMove:
      return dialog.OnModalEvent(message);
    case kJavaTimer:
      GetCoreContext().workSpace->GetRootScheduler().Tick(platform::TickCount());
      return dialog.OnModalEvent(message);
    case kScreenSize:
      if (!OnScreenSize(message)) return;
      dialog.OnModalEvent(message);
      return dialog.Paint();
    case kRedraw:
      return dialog.Paint();
    case kCloseActiveDlg:
      return dialog.CancelModal();
    default:
      return OnAnyScreen(message);
  }
}

void CoreHandlers::OnKeyDown(int key) {
  if (key == kExitKey) GetCoreContext().quit = true;
}

// False for a size that no screen has.
bool CoreHandlers::OnScreenSize(const SystemMessage& message) {
  if (message.P(1) <= 0 || message.P(2) <= 0) return false;
  GetCoreContext().screenWidth = message.P(1);
  GetCoreContext().screenHeight = message.P(2);
  return true;
}

void CoreHandlers::OnAnyScreen(const SystemMessage& message) {
  CoreContext& core = GetCoreContext();
  switch (message.id) {
    case kShutdown:
      core.quit = true;
      return;
    case kSetTimerInt:
      core.timerIntervalMs = std::max(static_cast<uint32_t>(message.P(1)), kLoopPauseMs);
      return;
    default:
      return;
  }
}
