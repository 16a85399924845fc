#include "TrUtils/logs/HistoryLog.h"

#include <mutex>
#include <vector>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"

namespace {

constexpr uint32_t kKeptSize = 65535;
constexpr uint32_t kMaxSize = kKeptSize + 4095;  // The slack spares most sessions the copying of the file.
constexpr size_t kMaxLine = 1024;

std::mutex mutex;  // All loggers share the file, and so this mutex.

std::u16string HistoryPath() { return ProgramPath(u"History.txt"); }

void TrimHistory() {
  UtilFile file;
  if (!file.OpenRead(HistoryPath()) || file.Size() <= kMaxSize) return;
  std::vector<char> kept(kKeptSize);
  if (!file.Seek(file.Size() - kKeptSize) || !file.ReadExact(kept.data(), kept.size())) return;
  (void)WriteWholeFile(HistoryPath(), kept.data(), kept.size());  // After a failure the next session trims the file.
}

}  // namespace

HistoryLogger::HistoryLogger(bool withNames) : withNames_(withNames) {
  std::lock_guard lock(mutex);
  TrimHistory();
  Write({}, u"START HISTORY");
}

bool HistoryLogger::BeginSession(std::u16string_view session) {
  std::lock_guard lock(mutex);
  if (sessions_++ == 0) TrimHistory();
  const TimeParts now = NowLocal();
  return Write({}, FormatWide(u"START SESSION: %s %04d-%02d-%02d", session, now.year, now.month, now.day));
}

void HistoryLogger::EndSession() {
  std::lock_guard lock(mutex);
  if (sessions_ > 0) --sessions_;
}

bool HistoryLogger::Report(std::u16string_view name, std::u16string_view text, int number, int errorClass) {
  std::lock_guard lock(mutex);
  if (sessions_ > 0) {
    Write(name, errorClass == 0
                    ? FormatWide(u"%s %d ok", text, number)
                    : FormatWide(u"%s %d - failed (%s)", text, number, std::string_view(ErrorClassText(errorClass))));
  }
  return errorClass == 0;
}

bool HistoryLogger::Write(std::u16string_view name, std::u16string_view text) {
  const TimeParts now = NowLocal();
  std::u16string line = FormatWide(u"%02d:%02d:%02d ", now.hour, now.minute, now.second);
  if (withNames_ && !name.empty()) line.append(name).append(u" ");
  const std::string bytes = LogLine(WcsToMb(line.append(text).substr(0, kMaxLine), kCpSystem)) + "\r\n";
  UtilFile file;
  return file.OpenAppend(HistoryPath()) && file.Write(bytes.data(), bytes.size()) && file.Close();
}

std::string ErrorClassText(int errorClass) {
  switch (errorClass) {
    case 0:
      return "OK";
    case 3:
      return "net error";
    case 4:
      return "access denied";
    case 6:
      return "file error";
    case 7:
      return "logic error";
    case 8:
      return "invalid data";
    default:
      return "unknown error (" + std::to_string(errorClass) + ")";
  }
}
