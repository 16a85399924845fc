#include "core/CoreContext.h"

#include "platform/Clock.h"
#include "platform/Memory.h"

namespace {

// A listener may go, or bring others, while the list is called.
template <class Listener, class Call>
void CallEach(const std::vector<Listener*>& listeners, Call call) {
  for (size_t i = 0; i < listeners.size(); ++i) call(*listeners[i]);
}

}  // namespace

WorkSpace::WorkSpace() {
  const platform::MemoryStatus memory = platform::GetMemoryStatus();
  startPhysical_ = memory.availablePhysical;
  startVirtual_ = memory.availableVirtual;
}

void WorkSpace::TickAll() {
  rootScheduler_.Tick(platform::TickCount());
  const uint32_t tick = platform::TickCount();
  CallEach(tickListeners_, [tick](TickListener& listener) { listener.OnTick(tick); });
}

void WorkSpace::AddTickListener(TickListener* listener) { tickListeners_.push_back(listener); }
void WorkSpace::RemoveTickListener(TickListener* listener) { std::erase(tickListeners_, listener); }

void WorkSpace::RequestRepaint(jGraphics& picture) {
  CallEach(repaintListeners_, [&](RepaintListener& listener) { listener.OnRepaint(picture); });
}

void WorkSpace::AddRepaintListener(RepaintListener* listener) { repaintListeners_.push_back(listener); }
void WorkSpace::RemoveRepaintListener(RepaintListener* listener) { std::erase(repaintListeners_, listener); }

CoreContext& GetCoreContext() {
  // Never destroyed: threads that outlive main may still post.
  static CoreContext& context = *new CoreContext;
  return context;
}

void AddSystemMessage(SystemMessage&& message) { GetCoreContext().events.Post(std::move(message)); }

void AddSystemMessage(SystemMessageId id, int32_t p1, int32_t p2, int32_t p3, int32_t p4) {
  AddSystemMessage({.id = id, .p = {p1, p2, p3, p4}});
}
