#include "LibMain/CoreStartup.h"

#include "LibMain/Handlers.h"
#include "LibMain/StartPicture.h"
#include "core/CoreContext.h"
#include "core/HostCommandQueue.h"

void CoreRun(platform::Window& window) {
  CoreContext& core = GetCoreContext();
  WorkSpace workSpace;
  CoreHandlers handlers(window);
  TapRepeatFilter tapFilter;
  core.workSpace = &workSpace;
  core.handlers = &handlers;
  core.events.AddFilter(&tapFilter);
  ShowStartPicture(window);
  PushHostCommand("InitFinished");

  CoreMainLoop();

  core.events.RemoveFilter(&tapFilter);
  core.handlers = nullptr;
  core.workSpace = nullptr;
}
