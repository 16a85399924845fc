#include "core/CoreLoop.h"

#include <cassert>

#include "TrUtils/CoreThread.h"
#include "core/CoreContext.h"
#include "core/InputGuard.h"
#include "platform/Clock.h"

namespace {

ModalLoop* innermost = nullptr;

}  // namespace

bool ModalLoop::Over(const ModalLoop* loop) {
  if (GetCoreContext().quit) return true;
  for (; loop; loop = loop->outer_) {
    if (loop->ended_) return true;
  }
  return false;
}

// Handles what waits; false when the loop is over.
bool ModalLoop::Dispatch(ModalLoop* loop) {
  CoreContext& core = GetCoreContext();
  SystemMessage message;
  while (core.events.Take(message)) {
    if (GetInputGuard().IsStray(message)) continue;
    const SystemMessageId id = message.id;
    if (loop) {
      core.handlers->OnModal(loop->dialog_, message);
    } else {
      core.handlers->OnMapScreen(message);
    }
    const bool over = Over(loop);
    if (over || id == SystemMessageId::kScreenSize) core.events.DropStale();
    if (over) return false;
  }
  return true;
}

void ModalLoop::RunLoop(ModalLoop* loop) {
  assert(IsCoreThread());
  CoreContext& core = GetCoreContext();
  uint32_t lastTick = platform::TickCount();
  while (!Over(loop)) {
    if (platform::TickCount() - lastTick >= core.timerIntervalMs) {
      AddSystemMessage(SystemMessageId::kJavaTimer);
      lastTick = platform::TickCount();
    }
    if (!Dispatch(loop)) return;
    if (core.onIdle) {
      core.onIdle();
    } else {
      core.events.Wait(kLoopPauseMs);
    }
  }
}

void CoreMainLoop() { ModalLoop::RunLoop(nullptr); }

int32_t ModalLoop::Run(intptr_t id) {
  result_ = 0;
  ended_ = false;
  if (!dialog_.OpenModal(id)) return 0;
  GetInputGuard().OnOpened();
  dialog_.Paint();
  dialog_.BeginModal();

  outer_ = innermost;
  innermost = this;
  RunLoop(this);
  innermost = outer_;
  GetInputGuard().OnClosed();

  AddSystemMessage(SystemMessageId::kKeyDown);  // the screen underneath paints itself
  return result_;
}

void ModalLoop::End(int32_t result) {
  assert(IsCoreThread());
  result_ = result;
  ended_ = true;
}
