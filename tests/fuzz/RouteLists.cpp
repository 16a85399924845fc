// Any text as the saved routes and as the recent places. What is read can be written, and comes back as many.
#include "TrUtils/files/UtilFile.h"
#include "VmJCore/Route/saved/jBookmarks.h"
#include "overlays/MarkersLayer.h"
#include "support/TempDevice.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TempDevice device;
  constexpr std::string_view kHeaders[] = {"", "1|router|65001\n", "1|router|1251\n#a|1|1\n"};
  if (size == 0) return 0;
  const std::string text = std::string(kHeaders[data[0] % 3]) + std::string(data + 1, data + size);

  std::vector<BookmarkGroup> groups, again;
  if (ReadBookmarks(text, groups)) {
    if (!ReadBookmarks(WriteBookmarks(groups), again) || again.size() != groups.size()) __builtin_trap();
    for (size_t i = 0; i < groups.size(); ++i) {
      const BookmarkGroup &a = groups[i], &b = again[groups.size() - 1 - i];
      if (a.vias.size() != b.vias.size() || !a.start != !b.start || !a.finish != !b.finish) __builtin_trap();
    }
  }

  TrMarkersLayer history(u"history");
  history.SetFolder(u"\\Navi\\");
  if (!WriteWholeFile(u"\\Navi\\history.dat", text.data(), text.size()) || !history.Load()) return 0;
  const auto titled =
      std::ranges::count_if(history.Items(), [](const MarkerItem& item) { return !item.title.empty(); });
  if (!history.Save() || !history.Load() || std::ssize(history.Items()) != titled) __builtin_trap();
  return 0;
}
