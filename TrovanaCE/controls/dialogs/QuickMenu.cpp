#include "controls/dialogs/QuickMenu.h"

#include <algorithm>
#include <optional>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UserFile.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "TrUtils/xml/XmlDoc.h"
#include "controls/dialogs/SkinMenus.h"
#include "skin/ScreenPalette.h"
#include "skin/TrResources.h"

namespace {

// The file has a header with its code page, and then a line for each slot: "text" "image" "action".
constexpr std::u16string_view kSeparator = u"\" \"";
constexpr size_t kMaxLineBytes = 254;  // Older readers accept no longer lines.
constexpr int kMaxSlots = 1000;        // Each slot costs two texts in every language, and no skin shows as many.

std::vector<QuickMenuEntry> catalog;
UserFile userFile;

void SetEmpty(int slot) { SetQuickMenuSlot(slot, kEmptySlotText, kEmptySlotImage); }

// The header looks like "1|QM|65001": version, tag and code page.
std::optional<uint32_t> ReadHeader(std::u16string_view line) {
  size_t digits = 0;
  if (WcsToULong(line, &digits) != 1 || digits >= line.size()) return {};
  line.remove_prefix(digits + 1);
  if (!line.starts_with(u"QM|")) return {};
  const uint32_t codePage = WcsToULong(line.substr(3), &digits);
  return digits > 0 ? std::optional(codePage) : std::nullopt;
}

// The file may have been written on a screen of another size, whose images aren't loaded now.
std::u16string ForThisScreen(std::u16string_view image) {
  const size_t colon = image.find(u':');
  if (!image.starts_with(u"day") || colon == image.npos) return std::u16string(image);
  return std::u16string(GetPaletteForScreen()).append(image.substr(colon));
}

struct SlotLine {
  std::u16string_view text;
  std::u16string_view image;
  std::u16string_view action;
};

std::optional<SlotLine> SplitSlotLine(std::u16string_view line) {
  constexpr size_t kNone = std::u16string_view::npos;
  const size_t textEnd = line.find(kSeparator, 1);
  const size_t image = textEnd + kSeparator.size();
  const size_t imageEnd = textEnd == kNone ? kNone : line.find(kSeparator, image);
  const size_t action = imageEnd + kSeparator.size();
  const size_t actionEnd = imageEnd == kNone ? kNone : line.find(u'"', action);
  if (actionEnd == kNone) return {};
  return SlotLine{line.substr(1, textEnd - 1), line.substr(image, imageEnd - image),
                  line.substr(action, actionEnd - action)};
}

// False for a damaged line.
bool ReadSlot(int slot, std::u16string_view line) {
  const std::optional<SlotLine> fields = SplitSlotLine(line);
  if (!fields || SameWord(fields->action, QuickMenuKey(slot))) {
    SetEmpty(slot);
  } else {
    SetQuickMenuSlot(slot, fields->text, ForThisScreen(fields->image));
    GetQuickMenuActions()[QuickMenuKey(slot)] = fields->action;
  }
  return fields.has_value();
}

// The format has no escapes, so a quote that the reader would take for the field's end becomes an apostrophe.
std::u16string AsField(std::u16string_view text) {
  std::u16string field = CleanField(text, {});
  WStringReplaceAll(field, u"\" ", u"' ");
  return field;
}

// True when it has slots, and none is damaged.
bool IsQuickMenuFile(std::string_view file) {
  std::vector<std::u16string> lines = WStringSplit(AsciiToWcs(file), u"\n");
  if (!lines.empty() && ReadHeader(lines.front())) lines.erase(lines.begin());
  return !lines.empty() && std::ranges::all_of(lines, [](const auto& line) { return SplitSlotLine(line).has_value(); });
}

// A line that is too long loses the end of its text, never any of its action.
std::string FormatSlot(int slot, std::u16string_view action) {
  std::u16string text = AsField(Localize(FormatWide(u"@quick%d_txt", slot))).substr(0, kMaxLineBytes);
  const std::u16string image = AsField(Localize(FormatWide(u"@quick%d_img", slot)));
  for (;; text.pop_back()) {
    const std::string line = WcsToMb(FormatWide(u"\"%s\" \"%s\" \"%s\"\n", text, image, CleanField(action, u"\"")));
    if (line.size() <= kMaxLineBytes || text.empty()) return line;
  }
}

}  // namespace

// The slots

std::u16string QuickMenuKey(int slot) { return FormatWide(u"quick%d", slot); }

int QuickMenuSlotOfKey(std::u16string_view key) {
  constexpr std::u16string_view kPrefix = u"quick";
  const int slot = key.starts_with(kPrefix) ? WcsParseInt(key.substr(kPrefix.size())) : 0;
  return slot > 0 && key == QuickMenuKey(slot) ? slot : 0;
}

void SetQuickMenuSlot(int slot, std::u16string_view text, std::u16string_view image) {
  GetSkinResources().SetString(QuickMenuKey(slot) + u"_txt", text);
  GetSkinResources().SetString(QuickMenuKey(slot) + u"_img", image);
}

void EmptyQuickMenuSlots() {
  for (int slot = 1; slot <= kQuickMenuSlots; ++slot) SetEmpty(slot);
}

std::map<std::u16string, std::u16string, std::less<>>& GetQuickMenuActions() {
  static std::map<std::u16string, std::u16string, std::less<>> actions;
  return actions;
}

int FindQuickMenuSlotOfAction(std::u16string_view action) {
  for (int slot = 1; slot <= kQuickMenuSlots; ++slot) {
    const auto held = GetQuickMenuActions().find(QuickMenuKey(slot));
    if (held != GetQuickMenuActions().end() && SameWord(held->second, action)) return slot;
  }
  return 0;
}

// QM.dat

void LoadQuickMenu() {
  const std::optional<std::string> text = userFile.LoadText(ProgramPath(kQuickMenuFile));
  if (text) userFile.Take(ReadQuickMenu(*text));
}

uint32_t ReadQuickMenu(std::string_view file) {
  const auto takeLine = [](std::string_view& rest) {
    const std::string_view line = rest.substr(0, rest.find('\n'));
    rest.remove_prefix(std::min(line.size() + 1, rest.size()));
    return line;
  };
  std::string_view body = file;
  const std::optional<uint32_t> codePage = ReadHeader(AsciiToWcs(takeLine(body)));
  if (!codePage) body = file;
  uint32_t lostLines = 0;
  for (int slot = 1; slot <= kMaxSlots && !body.empty(); ++slot) {
    lostLines += !ReadSlot(slot, MbToWcs(takeLine(body), codePage.value_or(kCpCyrillic)));
  }
  return lostLines;
}

bool SaveQuickMenu() {
  std::string file = "1|QM|" + std::to_string(kCpUtf8) + "\n";
  int slot = 0;
  const bool hasMenu = ForEachMenuItem(u"QuickMenu", [&](XmlDoc& item) {
    const std::u16string_view key = item.GetAttr(u"name");
    const auto held = GetQuickMenuActions().find(key);
    file += FormatSlot(++slot, held == GetQuickMenuActions().end() ? key : held->second);
  });
  return hasMenu && userFile.Save(ProgramPath(kQuickMenuFile), file.data(), file.size());
}

bool RestoreQuickMenu(std::string_view file) {
  if (!IsQuickMenuFile(file) || !userFile.Save(ProgramPath(kQuickMenuFile), file.data(), file.size())) return false;
  GetQuickMenuActions().clear();
  EmptyQuickMenuSlots();
  LoadQuickMenu();
  return true;
}

// What the skin offers

void LoadQuickMenuList() {
  catalog.clear();
  ForEachListItem(u"QM", [](XmlDoc& item) {
    const auto text = [&item](std::u16string_view name) { return std::u16string(item.GetAttr(name)); };
    if (!text(u"name").empty()) catalog.push_back({text(u"name"), text(u"tip"), text(u"image"), text(u"info")});
  });
}

const std::vector<QuickMenuEntry>& GetQuickMenuCatalog() { return catalog; }
