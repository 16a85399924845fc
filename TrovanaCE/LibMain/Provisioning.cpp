#include "LibMain/Provisioning.h"

#include <charconv>
#include <vector>

#include "TrUtils/files/FieldLines.h"
#include "TrUtils/files/IniStore.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/text/Strings.h"
#include "platform/DeviceIni.h"
#include "platform/Text.h"

namespace {

std::string ReadProgramIniValue(std::string_view key) {
  const std::string prefix = "Settings\\" + std::string(key) + "=";
  std::vector<uint8_t> bytes;
  ReadWholeFile(ProgramPath(u"TrovanaCE.ini"), bytes);
  std::string_view rest(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  while (!rest.empty()) {
    const std::string_view line = platform::Trimmed(TakeLine(rest));
    if (StrICmp(line.substr(0, prefix.size()), prefix) == 0) return std::string(line.substr(prefix.size()));
  }
  return {};
}

// Stores the value unless the setting has one already, and returns true when it did.
bool SetWhenEmpty(std::u16string_view key, const std::string& value) {
  if (value.empty() || !IniGetString(key, u"").empty()) return false;
  std::u16string text;
  for (const unsigned char byte : value) text += byte;
  IniSetString(key, text);
  return true;
}

}  // namespace

std::optional<Login> DescrambleLogin(std::string_view value, std::string_view key) {
  if (value.size() % 2 != 0 || key.empty()) return {};
  std::string text;
  for (size_t i = 0; i < value.size(); i += 2) {
    uint8_t byte = 0;
    const char* end = value.data() + i + 2;
    if (std::from_chars(value.data() + i, end, byte, 16).ptr != end) return {};
    text += static_cast<char>(byte ^ key[i / 2 % key.size()]);
  }
  const size_t bar = text.find('|');
  if (bar == text.npos || bar == 0) return Login{text, {}};
  return Login{text.substr(0, bar), text.substr(bar + 1)};
}

void ProvisionSettings() {
  const std::optional<Login> login =
      DescrambleLogin(ReadProgramIniValue("UpdLogin"), platform::DeviceSetting("login_key"));
  if (!login) return;
  // On the first start there are only the defaults. They have to be in the new file too, since it hides them.
  if (!IniOpen(u"settings.ini")) {
    IniOpen(u"default.ini");
    IniOpen(u"settings.ini");
    IniSetString(u"programver", u"1");  // The first start resets settings that no version has written.
  }
  const bool name = SetWhenEmpty(u"subset_login", login->name);
  const bool password = SetWhenEmpty(u"subset_password", login->password);
  // A failure is logged, and the store stays marked as changed for the next save.
  if (name || password) (void)IniSave();
}
