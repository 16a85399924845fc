#include "VmJCore/Route/settings/SettingsFile.h"

#include <algorithm>
#include <charconv>
#include <vector>

#include "TrUtils/files/UtilFile.h"
#include "TrUtils/text/CodePage.h"

namespace {

template <class Number>
bool ReadNumber(std::u16string_view text, Number& value) {
  const std::string digits = WcsToMb(text);
  return std::from_chars(digits.data(), digits.data() + digits.size(), value).ec == std::errc();
}

std::u16string Decode(std::span<const uint8_t> bytes) {
  const bool isWide = bytes.size() >= 2 && bytes[0] == 0xFF && bytes[1] == 0xFE;
  return isWide ? Utf16Text(bytes) : MbToWcs({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, kCpSystem);
}

}  // namespace

bool ReadSetting(std::u16string_view text, bool& value) {
  if (!text.starts_with(u'0') && !text.starts_with(u'1')) return false;
  value = text[0] == '1';
  return true;
}

bool ReadSetting(std::u16string_view text, uint8_t& value) { return ReadNumber(text, value); }
bool ReadSetting(std::u16string_view text, uint32_t& value) { return ReadNumber(text, value); }
bool ReadSetting(std::u16string_view text, double& value) { return ReadNumber(text, value); }

bool ReadSetting(std::u16string_view text, std::u16string& value) {
  value = text;
  return true;
}

bool ReadSettingLines(std::u16string_view path,
                      const std::function<void(std::u16string_view key, std::u16string_view value)>& take) {
  std::vector<uint8_t> bytes;
  if (!ReadWholeFile(path, bytes)) return false;
  const std::u16string text = Decode(bytes);
  for (std::u16string_view rest = text; !rest.empty();) {
    std::u16string_view line = rest.substr(0, rest.find(u'\n'));
    rest.remove_prefix(std::min(line.size() + 1, rest.size()));
    if (line.ends_with(u'\r')) line.remove_suffix(1);
    if (line.starts_with(u'\xFEFF')) line.remove_prefix(1);
    const size_t equals = line.find(u'=');
    if (!line.starts_with(u'#') && equals != line.npos) take(line.substr(0, equals), line.substr(equals + 1));
  }
  return true;
}
