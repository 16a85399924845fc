#include "gpsrx/GpsLog.h"

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/text/Format.h"
#include "style/TrResCatalog.h"

namespace {

// A log is named after the moment of its first record.
bool KeepOpen(UtilFile& file, std::u16string_view extension) {
  if (file.IsOpen()) return true;
  const std::u16string folder = ProgramPath(u"GpsLog");
  MakeDirTree(folder);
  const TimeParts now = NowLocal();
  const std::u16string path = FormatWide(u"%s\\%02d%02d%02d-%02d%02d%02d.%s", folder, now.year % 100, now.month,
                                         now.day, now.hour, now.minute, now.second, extension);
  platform::DeleteFile(path);
  return file.OpenAppend(path, UtilFile::kOwnerOnly);
}

}  // namespace

void GpsLog::LoadConfig() {
  ParamXml trace;
  allowLog_ =
      catalog_ && catalog_->LoadParamXml(u"trace.xml", trace) && trace.ReadParamUInt(u"location", u"AllowLog", 0, 0, 1);
}

void GpsLog::WriteBinary(const GpsFixRecord& record) {
  if (!allowLog_ || !KeepOpen(binary_, u"blog")) return;
  binary_.Write(&record, sizeof record);
  (void)binary_.Flush();  // A diagnostic log may lose records; reporting each would flood the error log.
}

void GpsLog::WriteText(uint32_t fixCount, const GpsFixRecord& position, double ageMs, double stepMs, double latStep,
                       double lonStep) {
  if (!allowLog_ || !KeepOpen(text_, u"log")) return;
  text_.Printf(
      "N=%u, iP=%u, iC=%u lat=%f lon=%f speed=%f course=%f hdop=%d time=%u timeGps=%u dTimeExtrapol=%f dTimeBase=%f "
      "dLatPrev=%f dLonPrev=%f\r\n",
      fixCount, (fixCount + 1) % 3, (fixCount + 2) % 3, position.latitude, position.longitude, position.speedKmh,
      position.courseDeg, position.status, position.timeMs, position.gpsTimeMs, ageMs, stepMs, latStep, lonStep);
  (void)text_.Flush();  // Like the binary log, this one may lose lines.
}
