// A record of every call that changes the state of routing, so that a drive can be looked into afterwards. It is written
// only when rtlog.ini asks for it, and the program never reads it. Little endian, without padding:
//
//   record:  u32 sequence, u32 tick of the newest fix, u32 command, and what the command brings
//   block:   u32 packed size, u8 1, the bytes packed with LZF, u32 size;  or  u32 size, u8 0, the bytes, u8 0
//
// A write that fails ends the journal quietly. Core thread only.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "TrUtils/files/UtilFile.h"

class SavedRoutes;
struct JamData;
struct RouteEndpoint;
struct RouteSettingsRecord;

class RouteJournal {
public:
  // The tick is read whenever a record is written.
  explicit RouteJournal(const uint32_t& fixTick) : fixTick_(fixTick) {}

  // Begins the file of this run: year\month\yymmdd-hhmmss.brta below the folder.
  void Open(std::u16string_view folder);

  void WriteFix(const RouteEndpoint& fix);
  void WriteSetRouteSet(const SavedRoutes* points);
  void WriteMakeRoute(const SavedRoutes* points);
  void WriteSettings(const RouteSettingsRecord& settings);
  void WriteRoadUpdate(uint32_t mapId, std::span<const uint8_t> update);
  void WriteClearJams(uint32_t mapId);
  void WriteAllMapsProceeded();
  void WriteJams(uint32_t mapId, const JamData& jams, double now);

private:
  enum Command : uint32_t;

  template <class... Values>
  void Put(const Values&... values);
  bool Begin(Command command);
  void PutPoints(const SavedRoutes* points);
  void PutBlock(std::span<const uint8_t> bytes);

  const uint32_t& fixTick_;
  uint32_t sequence_ = 0;
  UtilFile file_;
};
