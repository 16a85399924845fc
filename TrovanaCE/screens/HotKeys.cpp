#include "screens/HotKeys.h"

#include <algorithm>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"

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

bool HotKeys::Load() {
  keys_.clear();
  std::vector<uint8_t> bytes;
  if (!ReadWholeFile(ProgramPath(kFile), bytes)) return false;
  std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  uint32_t codePage = kCpCyrillic;
  for (bool isFirst = true; !text.empty(); isFirst = false) {
    const size_t end = std::min(text.find('\n'), text.size());
    std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (isFirst && ReadHeader(line, codePage)) continue;
    if (!line.empty()) ReadLine(MbToWcs(line, codePage));
  }
  return true;
}

// Parses a line of the form: 26 "second" "first" "command". The key code is hexadecimal.
void HotKeys::ReadLine(std::u16string_view line) {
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
    if (digits > 0) key = code;
  }
  keys_[key] = hotKey;
}

bool HotKeys::Save() const {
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
  return WriteWholeFile(ProgramPath(kFile), text.data(), text.size());
}

const HotKey* HotKeys::Find(uint32_t key) const {
  const auto found = keys_.find(key);
  return found == keys_.end() ? nullptr : &found->second;
}
