// Any bytes as QM.dat. Every slot that gets an action has a key of its own, and its action fits into a line again.
#include "controls/dialogs/QuickMenu.h"

#include <cstdint>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr std::string_view kHeaders[] = {"", "1|QM|65001\n\"", "1|QM|", "\"a\" \""};
  if (size == 0) return 0;
  GetQuickMenuActions().clear();
  ReadQuickMenu(std::string(kHeaders[data[0] % 4]).append(reinterpret_cast<const char*>(data) + 1, size - 1));
  for (const auto& [key, action] : GetQuickMenuActions()) {
    if (QuickMenuSlotOfKey(key) == 0 || action == key || action.find(u'"') != action.npos) __builtin_trap();
  }
  return 0;
}
