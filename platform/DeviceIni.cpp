#include "platform/DeviceIni.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <mutex>

#include "platform/Files.h"
#include "platform/Text.h"

namespace platform {

namespace {

std::mutex settingsMutex;
bool settingsRead = false;
// The map is never destroyed, since settings are read until the program ends.
std::map<std::string, std::string>& settings = *new std::map<std::string, std::string>;

std::map<std::string, std::string> ReadSettings() {
  std::map<std::string, std::string> found;
  const File file(OpenFile(u"\\device.ini", "rb"));
  if (!file) return found;
  std::string line;
  for (int c = 0; c != EOF;) {
    c = std::fgetc(file.get());
    if (c != '\n' && c != EOF) {
      line += static_cast<char>(c);
      continue;
    }
    const std::string_view read = line;
    const size_t equals = read.find('=');
    if (equals != read.npos) found[std::string(Trimmed(read.substr(0, equals)))] = Trimmed(read.substr(equals + 1));
    line.clear();
  }
  return found;
}

}  // namespace

std::string DeviceSetting(const char* name, const std::string& fallback) {
  std::lock_guard lock(settingsMutex);
  if (!settingsRead) settings = ReadSettings();
  settingsRead = true;
  const auto found = settings.find(name);
  return found == settings.end() ? fallback : found->second;
}

int DeviceNumber(const char* name, int fallback) {
  const std::string text = DeviceSetting(name);
  int number = fallback;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

void ForgetDeviceSettings() {
  std::lock_guard lock(settingsMutex);
  settingsRead = false;
}

void Journal(const std::string& line) {
  const std::string name = DeviceSetting("journal");
  if (name.empty()) return;
  std::string text = line;
  std::replace_if(
      text.begin(), text.end(), [](char c) { return c == '\n' || c == '\r'; }, ' ');
  text += '\n';
  const File file(OpenFile(FromUtf8(name), "a"));
  if (!file) return;
  // Each line is a single write, because other threads and the launcher append to the journal too.
  std::setvbuf(file.get(), nullptr, _IONBF, 0);
  std::fwrite(text.data(), 1, text.size(), file.get());
}

}  // namespace platform
