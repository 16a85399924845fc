#include "VmJCore/Route/manager/CatchAll.h"

#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"

void CatchAll::LogException(const char* name) {
  LogText("exception occured");
  LogText(name);
  last_ = name;
  ++count_;
}

std::u16string CatchAll::GetBanner() const {
  if (!last_) return {};
  std::string count = std::to_string(count_);
  for (size_t group = count.size(); group > 3; group -= 3) count.insert(group - 3, 1, ' ');
  return MbToWcs(std::string("Exception occured: ") + last_ + "  " + count);
}
