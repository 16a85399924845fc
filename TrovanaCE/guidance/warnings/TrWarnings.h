// Turns the car's fixes into spoken warnings: of cameras, signs and places ahead, of reported road events, and of driving
// too fast. It says a word at most every few seconds, and tells of one object at most once a minute.
//
// It keeps its settings from the start, but warns only after Init. Core thread only.
#pragma once

#include <map>
#include <string>

#include "guidance/warnings/DangerAhead.h"
#include "guidance/warnings/MapObjectDangerSource.h"
#include "guidance/warnings/RouteAhead.h"

class VoicePlayer;
class jRouteManager;

class WarningRepeatGuard {
public:
  // True when the word may be said about the object now, which is then remembered.
  bool Allow(std::u16string_view word, DangerId object, uint32_t intervalMs);
  // True when something was said about the object during the last minute.
  bool Remembers(DangerId object) const;

private:
  std::map<std::u16string, uint32_t, std::less<>> words_;  // This is the tick at which each was said.
  std::map<DangerId, uint32_t> objects_;
};

// Returns a word such as "in0300" for about 300 m, and none for a short distance.
std::u16string_view WarningDistanceWord(double distanceM);

class TrWarnings {
public:
  // The voice may be null. Everything that the warnings are given outlives them.
  explicit TrWarnings(VoicePlayer* voice) : voice_(voice) {}
  // The source of road events may be null.
  void Init(ObjectLayers& objects, TrResCatalog& catalog, jDangerSource* reports);

  // Looks for dangers and announces them. Call it for each position of the car. The course is -7200 when it isn't
  // known; the manager and the store may be null. True when the map should be drawn again.
  bool CheckWarnings(GeoPoint position, double courseDeg, double speedKmh, jRouteManager* routes, WarnStore* store);
  // The object that the map should frame: the last one that was warned of, while it lies ahead.
  std::optional<ObjectRef> GetWarnedObject() const { return warned_ ? std::optional(warned_->Ref()) : std::nullopt; }
  void ResetDangerList();

  // ---- Settings
  // The distance is clamped to 50 to 1000 m, but 0 switches the search for dangers off.
  void SetApproachDistance(uint32_t metres);
  uint32_t GetApproachDistance() const { return static_cast<uint32_t>(dangers_.GetRadius()); }
  // Both setters ignore 0.
  void SetCodirAngle(double degrees) { dangers_.SetAngleTolerance(degrees); }
  double GetCodirAngle() const { return dangers_.GetAngleTolerance(); }
  void SetRouteDetectionDist(uint32_t metres);
  uint32_t GetRouteDetectionDist() const { return corridorWidthM_; }

private:
  std::span<const DangerHit> Search(MapPoint position, double courseDeg, double speedKmh, jRouteManager* routes,
                                    uint32_t roadId);
  void Feed(WarnStore& store, double speedKmh, double limitKmh);
  void ChooseWarnedObject(std::span<const DangerHit> hits);
  void NameCameras();
  void AnnounceMapObject(const DangerHit& hit);
  void Say(std::u16string_view word, DangerId object, double distanceM);

  VoicePlayer* const voice_;
  std::optional<jMapObjectDangerSource> mapObjects_;
  jDangerAhead dangers_;
  jRouteAhead routeAhead_;
  uint32_t corridorWidthM_ = 50;
  WarningRepeatGuard guard_;
  std::optional<DangerId> warned_;
  std::vector<DangerId> namedCameras_;  // These are still in reach.
};
