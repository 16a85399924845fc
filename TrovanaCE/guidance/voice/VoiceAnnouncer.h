// Decides when the next maneuver is spoken of: up to three times with its distance, once just before it, and at fixed
// kilometre marks while it is far away. Each stage passes once, whether or not anything could be said. Core thread only.
#pragma once

#include <optional>

#include "TrUtils/Timers.h"
#include "guidance/voice/PhraseWords.h"

class VoiceAnnouncer {
public:
  // A maneuver is known by the ways into and out of it. All exits of a roundabout share these, so their number counts too.
  // No way leads out of the end of a record, which is a place within its last way.
  struct Key {
    int32_t from = 0;
    int32_t to = 0;
    uint32_t exit = 0;
    GeoPoint end;
    bool operator==(const Key&) const = default;
  };

  struct Warnings {
    uint32_t finalLeadSec = 3;  // The last announcement leads the maneuver by this plus one second.
    bool shortDistance = true;  // It enables the announcement at 150 m.
    bool longDistance = true;   // It enables one announcement when the maneuver is 5 km away or more.
    bool longDistancePeriodic = true;
  };

  // Without a player the stages pass in silence.
  void SetPlayer(VoicePlayer* player) { player_ = player; }
  void SetWarnings(const Warnings& warnings) { warnings_ = warnings; }

  // Lets go of the nodes of the old route; the record is null when there is no new one. A maneuver that the new route has
  // too keeps its progress.
  void SetRoute(const jRouteRecord* record);
  // The second maneuver, which may be null, follows the first closely. Both must live until the next SetRoute.
  void SetManeuvers(const ManeuverNode& current, const ManeuverNode* second, double distanceM, uint32_t tick);
  // False for a maneuver that was refused because a later one has begun.
  bool IsAbout(const ManeuverNode& maneuver) const { return current_ == &maneuver; }
  // Announces the maneuver when a stage is due. It is called for every fix while the car moves.
  void Update(double distanceM, double speedKmh, uint32_t tick);

private:
  enum Stage { kDone, kFinal, kNear, kFar, kKilometre, kAtOnce, kFresh };

  void AnnouncementStage(double distanceM);
  void WaitFor(Stage stage, double distanceM = 0, std::u16string_view word = {});
  void SayManeuver();
  void CheckLongDistance(double distanceM, uint32_t tick);

  VoicePlayer* player_ = nullptr;
  Warnings warnings_;
  PhraseSetting setting_;

  const ManeuverNode* current_ = nullptr;
  const ManeuverNode* second_ = nullptr;
  Key key_;
  bool isNamed_ = false;  // The driver has heard of the current maneuver.
  Key namedSecond_;       // The last phrase told of this maneuver too.
  Stage stage_ = kDone;
  double minDistM_ = 0;
  uint32_t setTick_ = 0;
  std::optional<uint32_t> nextMarkKm_;  // It is unset before the first check, and 0 when no mark is left.
  TickThrottle phraseThrottle_{4000, 0, true};
};
