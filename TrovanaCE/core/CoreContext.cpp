#include "core/CoreContext.h"

#include "platform/Clock.h"
#include "platform/Memory.h"

WorkSpace::WorkSpace() {
  const platform::MemoryStatus memory = platform::GetMemoryStatus();
  startPhysical_ = memory.availablePhysical;
  startVirtual_ = memory.availableVirtual;
}

void WorkSpace::TickAll() {
  rootScheduler_.Tick(platform::TickCount());
  const uint32_t tick = platform::TickCount();
  tickListeners_.CallEach([tick](TickListener& listener) { listener.OnTick(tick); });
}

void WorkSpace::RequestRepaint(jGraphics& picture) {
  repaintListeners_.CallEach([&](RepaintListener& listener) { listener.OnRepaint(picture); });
}

CoreContext& GetCoreContext() {
  // Never destroyed: threads that outlive main may still post.
  static CoreContext& context = *new CoreContext;
  return context;
}

void AddSystemMessage(SystemMessage&& message) { GetCoreContext().events.Post(std::move(message)); }

void AddSystemMessage(SystemMessageId id, int32_t p1, int32_t p2, int32_t p3, int32_t p4) {
  AddSystemMessage({.id = id, .p = {p1, p2, p3, p4}});
}
