#include "core/CoreScope.h"

#include <cassert>

#include "TrUtils/CoreThread.h"
#include "TrUtils/files/IniStore.h"
#include "TrUtils/xml/XmlDoc.h"
#include "core/HostCommandQueue.h"
#include "core/InputGuard.h"

void CoreScope::Reset() {
  assert(IsCoreThread());
  CoreContext& core = GetCoreContext();
  static_cast<CoreState&>(core) = {};
  core.minimized = false;
  core.quit = false;
  for (SystemMessage message; core.events.Take(message);) {}
  while (PopHostCommand()) {}
  GetInputGuard() = {};
  IniStore::Instance() = {};
  XmlDoc::SetArchive(nullptr);
}
