#include "LibMain/StartupError.h"

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/logs/DebugTrace.h"

void ReportStartupError(const char* text) {
  DebugTrace("%s", text);
  const TimeParts now = NowLocal();
  UtilFile file;
  if (!file.OpenAppend(LogPath(u"TrTrace.txt"))) return;
  file.Printf("%04d-%02d-%02d %02d:%02d %s\r\n", now.year, now.month, now.day, now.hour, now.minute, text);
  (void)file.Close();  // The text is on the terminal already, and there is nowhere else to report to.
}
