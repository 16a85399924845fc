#include "gpsrx/TrackLog.h"

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"

namespace {

constexpr int kLinesPerFlush = 50;
constexpr double kFeetPerMeter = 3.2808399;
constexpr int32_t kNoAltitudeFeet = -777;

// A full disk or a kill may have cut the last line, which must not run into the next one.
bool EndLastLine(UtilFile& file) {
  char last = 0;
  if (!file.Seek(file.Size() - 1) || !file.ReadExact(&last, 1) || !file.Seek(file.Size())) return false;
  return last == '\n' || file.Write("\n", 1);
}

bool WriteHeader(UtilFile& file, std::u16string_view trackName) {
  return file.Printf(
      "OziExplorer Track Point File Version 2.1\nWGS 84\nAltitude is in Feet\nReserved 3\n0,2,255,%s,0,0,0,255\n0\n",
      WcsToMb(trackName, kCpSystem).c_str());
}

}  // namespace

TrackLog::TrackLog() : folder_(WithSeparator(TracksPath())) {}

std::u16string TrackLog::TodayFileName() const {
  const TimeParts now = NowLocal();
  return namePrefix_ + FormatWide(u"%04d_%02d_%02d_gps.plt", now.year, now.month, now.day);
}

bool TrackLog::OpenTrackFile() {
  const std::u16string today = TodayFileName();
  if (file_.IsOpen() && today == fileName_) return true;
  CloseTrackFile();
  fileName_ = today;
  linesSinceFlush_ = 0;
  MakeDirTree(folder_);
  if (!Checked(file_.OpenAppend(FilePath(), UtilFile::kOwnerOnly))) return false;
  const bool isNew = file_.Size() == 0;
  if (isNew) platform::SyncFolder(folder_);
  return Checked((isNew ? WriteHeader(file_, fileName_) : EndLastLine(file_)) && file_.Flush());
}

bool TrackLog::CloseTrackFile() { return !file_.IsOpen() || (Sync() && Checked(file_.Close())); }

bool TrackLog::Checked(bool written) {
  if (written) return true;
  if (!failureLogged_) LogPrintf("Writing the track '%s' failed", WcsToMb(FilePath()).c_str());
  failureLogged_ = true;
  file_.Discard();
  return false;
}

bool TrackLog::UserStarted() {
  if (!OpenTrackFile()) return false;
  recording_ = true;
  return true;
}

bool TrackLog::UserStopped() {
  if (!recording_) return false;
  recording_ = false;
  return CloseTrackFile();
}

bool TrackLog::GpsStarted() { return recording_ && OpenTrackFile(); }

bool TrackLog::GpsStopped() { return recording_ && OpenTrackFile() && WriteLastPoint(true) && Sync(); }

bool TrackLog::WriteTrackPoint(double latitude, double longitude, float quality, int32_t altitudeM) {
  if (!recording_ || quality < static_cast<float>(kGpsNoFix) || (latitude == 0 && longitude == 0)) return false;
  if (latitude == lastPoint_.latitude && longitude == lastPoint_.longitude) return false;
  if (!OpenTrackFile()) return false;
  lastPoint_ = {latitude, longitude, altitudeM};
  if (keepInMemory_) currentTrack_.points.push_back(lastPoint_);
  if (!WriteLastPoint(false)) return false;
  if (++linesSinceFlush_ < kLinesPerFlush) return true;
  linesSinceFlush_ = 0;
  if (!Checked(file_.Flush())) return false;
  failureLogged_ = false;
  return true;
}

void TrackLog::OnStop() {
  // A receiver's position wanders a little while the car stands, which isn't worth a wait for the disk each time.
  constexpr double kWorthWaitingM = 50;
  const auto place = [](const TrackPoint& point) { return GeoPoint{point.latitude, point.longitude}; };
  if (!file_.IsOpen() || GeoDistanceM(place(lastPoint_), place(lastStop_)) < kWorthWaitingM) return;
  lastStop_ = lastPoint_;
  Sync();
}

// The day count is in UTC, while date and time behind it are local.
bool TrackLog::WriteLastPoint(bool isBreak) {
  const int32_t feet = lastPoint_.altitudeM == kNoAltitude
                           ? kNoAltitudeFeet
                           : SaturateCast<int32_t>(lastPoint_.altitudeM * kFeetPerMeter);
  const TimeParts now = NowLocal();
  return Checked(file_.Printf("%.6f,%.6f,%d,%d,%.7f,%04d-%02d-%02d,%02d-%02d-%02d\n", lastPoint_.latitude,
                              lastPoint_.longitude, isBreak, feet, OleNow(), now.year, now.month, now.day, now.hour,
                              now.minute, now.second));
}

bool TrackLog::ReadTrackFile(std::u16string_view path) {
  keepInMemory_ = false;
  if (file_.IsOpen()) Checked(file_.Flush());
  std::vector<uint8_t> bytes;
  if (path.empty() || !ReadWholeFile(path, bytes)) return false;
  tracks_ = ParseTrack({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, WStringAfterLast(path, u'.'));
  return true;
}

bool TrackLog::LoadCurrentTrack() {
  if (fileName_.empty() || !ReadTrackFile(FilePath())) return false;
  keepInMemory_ = true;
  if (!tracks_.empty()) currentTrack_ = tracks_.back();
  return true;
}
