#include "netsvc/ConnectionHolder.h"

#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"
#include "platform/Connections.h"

ConnectionHolder::~ConnectionHolder() {
  if (!dialled_.empty() && !holds_) platform::HangUp(dialled_);
}

std::u16string ConnectionHolder::GetDialEntryName() const {
  std::lock_guard lock(entryMutex_);
  return entry_;
}

void ConnectionHolder::SetDialEntry(std::u16string_view name) {
  std::lock_guard lock(entryMutex_);
  if (WcsICmp(name, entry_) != 0) entry_ = name;
}

// A line that is up stays in use when the user chooses another entry; the new one is dialled when that line is lost.
void ConnectionHolder::ConnectInternet() {
  const std::u16string entry = GetDialEntryName();
  if (entry.empty()) return;
  std::lock_guard lock(dialMutex_);
  if (!dialled_.empty() && platform::IsDialUpLost()) dialled_.clear();
  if (!dialled_.empty() || platform::IsLanOnline()) return;
  if (platform::Dial(entry)) {
    dialled_ = entry;
  } else {
    LogPrintf("The connection '%s' could not be dialled.", WcsToMb(entry).c_str());
  }
}
