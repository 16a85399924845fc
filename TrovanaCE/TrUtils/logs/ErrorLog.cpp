#include "TrUtils/logs/ErrorLog.h"

#include <cstdarg>
#include <cstdio>
#include <mutex>
#include <string>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/text/CodePage.h"
#include "VmJCore/jMem.h"
#include "platform/Files.h"

namespace {

constexpr long kMaxLogSize = 65535;
constexpr size_t kMaxLine = 4096;

std::mutex mutex;
bool headerWritten = false;  // The header is written once a run, even when the log is started afresh.

platform::File OpenLog() {
  const std::u16string path = LogPath(u"errors.txt");
  platform::File file(platform::OpenFile(path, "a"));
  if (file && std::fseek(file.get(), 0, SEEK_END) == 0 && std::ftell(file.get()) > kMaxLogSize) {
    file.reset(platform::OpenFile(path, "w"));
  }
  return file;
}

void WriteHeader(std::FILE* file) {
  const TimeParts now = NowLocal();
  std::fprintf(file, ">\r\n%04d-%02d-%02d %02d:%02d:%02d start log\r\n", now.year, now.month, now.day, now.hour,
               now.minute, now.second);
}

// The allocator reports here from the program's first moment on.
[[maybe_unused]] const bool hooked = (jMemSetLog([](const char* text) { LogText(std::string_view(text)); }), true);

}  // namespace

std::string LogLine(std::string_view text) {
  std::string line(text);
  for (size_t i = 0; i < line.size(); ++i) {
    const auto byte = static_cast<uint8_t>(line[i]);
    const bool isSecondOfLong = byte >= 0x80 && byte < 0xA0 && i > 0 && line[i - 1] == '\xC2';
    if (byte < ' ' || byte == 0x7F) line[i] = ' ';
    if (isSecondOfLong) line[i - 1] = line[i] = ' ';
  }
  return line;
}

void LogText(std::string_view text) try {
  std::lock_guard lock(mutex);
  const platform::File file = OpenLog();
  if (!file) return;
  if (!headerWritten) WriteHeader(file.get());
  headerWritten = true;
  const std::string line = LogLine(text) + "\r\n";
  std::fwrite(line.data(), 1, line.size(), file.get());
} catch (...) {
  // Without memory for the path the line is dropped.
}

void LogText(std::u16string_view text) try { LogText(WcsToMb(text, kCpSystem)); } catch (...) {
}

void LogPrintf(const char* format, ...) {
  if (!format) return;
  char line[kMaxLine];
  va_list args;
  va_start(args, format);
  const int length = std::vsnprintf(line, sizeof line, format, args);
  va_end(args);
  if (length >= 0) LogText(std::string_view(line));
}
