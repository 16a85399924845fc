#include "VmJCore/Route/manager/RouteJournal.h"

#include <lzf.h>

#include <cstdio>
#include <vector>

#include "TrUtils/Geo.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "VmJCore/Route/JamStore.h"
#include "VmJCore/Route/RouteTypes.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "VmJCore/Route/settings/RouteSettings.h"
#include "platform/Files.h"

enum RouteJournal::Command : uint32_t {
  kFix = 0,
  kSetRouteSet = 2,
  kMakeRoute = 3,
  kSettings = 4,
  kRoadUpdate = 5,
  kClearJams = 7,
  kAllMapsProceeded = 8,
  kJams = 9,
};

void RouteJournal::Open(std::u16string_view folder) {
  const TimeParts now = NowLocal();
  char month[32], name[96];
  std::snprintf(month, sizeof month, "%d\\%02d\\", now.year, now.month);
  std::snprintf(name, sizeof name, "%02d%02d%02d-%02d%02d%02d.brta", now.year % 100, now.month, now.day, now.hour,
                now.minute, now.second);
  const std::u16string place = WithSeparator(folder) + MbToWcs(month);
  const std::u16string path = place + MbToWcs(name);
  MakeDirTree(place);
  platform::DeleteFile(path);
  LogPrintf("brta : %d", file_.OpenAppend(path, UtilFile::kOwnerOnly));
  LogText(path);
}

// The journal ends at the first failed write, since a reader couldn't find the records behind a gap.
static void Abandon(UtilFile& file) {
  if (file.IsOpen() && !file.Close()) LogText("Writing the route journal failed");
}

template <class... Values>
void RouteJournal::Put(const Values&... values) {
  if (file_.IsOpen() && !(file_.Write(&values, sizeof values) && ...)) Abandon(file_);
}

// The sequence counts also without a file. False when there is none.
bool RouteJournal::Begin(Command command) {
  Put(sequence_, fixTick_, command);
  ++sequence_;
  return file_.IsOpen();
}

// The journal has its route points in radians.
void RouteJournal::PutPoints(const SavedRoutes* points) {
  const auto put = [this](GeoPoint point) { Put(point.lat * kRadPerDeg, point.lon * kRadPerDeg); };
  for (const GeoPoint end : {points ? points->GetStart() : GeoPoint(), points ? points->GetFinish() : GeoPoint()}) {
    Put(end.IsSet());
    if (end.IsSet()) put(end);
  }
  const auto count = static_cast<uint32_t>(points ? points->CountVias() : 0);
  Put(count);
  for (uint32_t i = 0; i < count; ++i) put(points->GetVia(i));
}

void RouteJournal::PutBlock(std::span<const uint8_t> bytes) {
  if (bytes.empty()) return;
  const auto size = static_cast<uint32_t>(bytes.size());
  std::vector<uint8_t> packed(size);
  packed.resize(lzf_compress(bytes.data(), size, packed.data(), size));
  const bool isPacked = !packed.empty();
  if (isPacked) bytes = packed;
  Put(static_cast<uint32_t>(bytes.size()), isPacked);
  if (!file_.IsOpen() || !file_.Write(bytes.data(), bytes.size())) Abandon(file_);
  isPacked ? Put(size) : Put(uint8_t{0});
  if (file_.IsOpen() && !file_.Flush()) Abandon(file_);
}

void RouteJournal::WriteFix(const RouteEndpoint& fix) {
  if (!Begin(kFix)) return;
  Put(fix.position, fix.secondPosition, fix.hdop, fix.courseDeg, fix.speedKmh, fix.noPosition, fix.isSimulated,
      fix.height, fix.ageMs);
}

void RouteJournal::WriteSetRouteSet(const SavedRoutes* points) {
  if (Begin(kSetRouteSet)) PutPoints(points);
}

void RouteJournal::WriteMakeRoute(const SavedRoutes* points) {
  if (Begin(kMakeRoute)) PutPoints(points);
}

void RouteJournal::WriteSettings(const RouteSettingsRecord& settings) {
  if (Begin(kSettings)) Put(settings);
}

void RouteJournal::WriteRoadUpdate(uint32_t mapId, std::span<const uint8_t> update) {
  if (!Begin(kRoadUpdate)) return;
  Put(mapId);
  PutBlock(update);
}

void RouteJournal::WriteClearJams(uint32_t mapId) {
  if (Begin(kClearJams)) Put(mapId);
}

void RouteJournal::WriteAllMapsProceeded() {
  if (Begin(kAllMapsProceeded)) Put(uint8_t{0});
}

void RouteJournal::WriteJams(uint32_t mapId, const JamData& jams, double now) {
  if (!Begin(kJams)) return;
  Put(mapId, jams.variant, jams.time, jams.isStale, now);
  PutBlock(jams.bytes);
}
