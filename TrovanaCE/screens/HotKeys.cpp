#include "screens/HotKeys.h"

#include <algorithm>

#include "TrUtils/files/FieldLines.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "platform/Messages.h"

namespace {

constexpr std::u16string_view kFile = u"HotKeys.dat";
constexpr std::string_view kHeader = "1|HotKeys|";  // The code page of the lines follows it.
constexpr size_t kMaxLine = 254;                    // bytes
constexpr uint32_t kNoKey = 0xFFFFFFFF;

bool ReadHeader(std::string_view line, uint32_t& codePage) {
  if (!line.starts_with(kHeader)) return false;
  size_t digits = 0;
  const uint32_t page = WcsToULong(AsciiToWcs(line.substr(kHeader.size())), &digits);
  if (digits > 0) codePage = page;
  return digits > 0;
}

}  // namespace

bool CanBeHotKey(int key) {
  constexpr int kFixed[] = {0, kExitKey, platform::kKeyEscape, platform::kKeyPageUp, platform::kKeyPageDown};
  return std::ranges::count(kFixed, key) == 0;
}

bool HotKeys::Load() {
  keys_.clear();
  const std::optional<std::string> file = file_.LoadText(ProgramPath(kFile));
  if (!file) return false;
  uint32_t codePage = kCpCyrillic, lostLines = 0;
  std::string_view text = *file;
  for (bool isFirst = true; !text.empty(); isFirst = false) {
    const std::string_view line = TakeLine(text);
    if (line.empty() || (isFirst && ReadHeader(line, codePage))) continue;
    lostLines += !ReadLine(MbToWcs(line, codePage));
  }
  return file_.Take(lostLines);
}

// Parses a line of the form: 26 "second" "first" "command". The key code is hexadecimal.
bool HotKeys::ReadLine(std::u16string_view line) {
  uint32_t key = kNoKey;
  HotKey hotKey;
  std::u16string* const texts[] = {&hotKey.second, &hotKey.first, &hotKey.command};
  size_t next = 0;
  while (!line.empty() && next < std::size(texts)) {
    const size_t quote = std::min(line.find(u'"'), line.size());
    const std::u16string_view piece = line.substr(0, quote);
    line.remove_prefix(std::min(quote + 1, line.size()));
    if (piece.size() < 2) continue;  // This is the blank between two quoted texts.
    if (key != kNoKey) {
      *texts[next++] = piece;
      continue;
    }
    size_t digits = 0;
    const uint32_t code = WcsToULong(piece, &digits, 16);
    if (digits > 0 && Trimmed(piece.substr(digits)).empty()) key = code;
  }
  keys_[key] = hotKey;
  return next == std::size(texts);
}

bool HotKeys::Save() {
  std::string text(kHeader);
  text.append(std::to_string(kCpUtf8)).push_back('\n');
  for (const auto& [key, hotKey] : keys_) {
    const std::string line = WcsToMb(FormatWide(u"%X \"%s\" \"%s\" \"%s\"\n", key, CleanField(hotKey.second, u"\""),
                                                CleanField(hotKey.first, u"\""), CleanField(hotKey.command, u"\"")));
    if (line.size() <= kMaxLine) {
      text += line;
    } else {
      LogPrintf("HotKeys.dat: key %X has too long texts", key);
    }
  }
  return file_.Save(ProgramPath(kFile), text.data(), text.size());
}

const HotKey* HotKeys::Find(uint32_t key) const {
  const auto found = keys_.find(key);
  return found == keys_.end() ? nullptr : &found->second;
}
