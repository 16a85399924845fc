#include "guidance/voice/VoiceAnnouncer.h"

#include <algorithm>

#include "guidance/maneuvers/RoadObjects.h"

namespace {

constexpr uint32_t kMaxFinalLeadSec = 10;
constexpr double kLeadSec = 3;
constexpr double kMinLeadM = 50;
// The driver needs this much to hear a word and to act on it.
constexpr double kActSec = 2;
constexpr double kActM = 25;
constexpr double kJunctionM = 10;
constexpr double kKilometreStageKmh = 100;  // Slower cars hear nothing at 1000 m.
// Behind a tunnel the car may be far past a stage. Its distance would mislead, and the phrase would crowd out the next one.
constexpr double kOverduePart = 0.75;

constexpr uint32_t kKmMarks[] = {0, 2, 5, 10, 15, 20, 30, 50, 70, 100, 150, 200, 250, 300, 400, 500};
constexpr uint32_t kFarKm = 5, kNearestMarkKm = kKmMarks[1];
// The distance in kilometres is announced after this delay, so that it doesn't run into the maneuver just made.
constexpr uint32_t kKmDelayMs = 4000;

VoiceAnnouncer::Key KeyOf(const ManeuverNode& maneuver) {
  return {.from = maneuver.edge.element,
          .to = maneuver.next ? maneuver.next->edge.element : 0,
          .exit = maneuver.type == ManeuverType::kRoundabout ? maneuver.count : 0,
          .end = maneuver.type == ManeuverType::kEnd ? maneuver.endOf->finish.point : GeoPoint()};
}

// Returns the largest mark below the distance, or the one before it when that would come too soon.
uint32_t NextKmMark(uint32_t km) {
  const size_t above = static_cast<size_t>(std::ranges::lower_bound(kKmMarks, km) - kKmMarks);
  if (above < 2) return 0;
  const uint32_t mark = kKmMarks[above - 1], before = kKmMarks[above - 2];
  return km - mark < (mark - before) * 0.6 ? before : mark;
}

}  // namespace

void VoiceAnnouncer::SetRoute(const jRouteRecord* record) {
  current_ = second_ = nullptr;
  if (!record) key_ = {};
  setting_.leftTraffic = record && record->leftTraffic;
}

void VoiceAnnouncer::SetManeuvers(const ManeuverNode& current, const ManeuverNode* second, double distanceM,
                                  uint32_t tick) {
  // Noise may put the car back before a junction that it has passed, which must not be announced again.
  // A car that is still far from it has only been taken to be further on, as when it came to the route across a yard.
  if (current_ && current.index < current_->index && distanceM < kMinLeadM) return;
  current_ = &current;
  second_ = second;
  if (KeyOf(current) == key_) return;
  if (player_) player_->Withdraw();
  key_ = KeyOf(current);
  isNamed_ = key_ == namedSecond_;
  minDistM_ = distanceM;
  setTick_ = tick;
  nextMarkKm_.reset();
  stage_ = kFresh;
  AnnouncementStage(distanceM);
}

void VoiceAnnouncer::WaitFor(Stage stage, double distanceM, std::u16string_view word) {
  stage_ = stage;
  setting_.stageDistM = distanceM;
  setting_.stageWord = word;
}

// Chooses the announcement that comes after the one just made.
void VoiceAnnouncer::AnnouncementStage(double distanceM) {
  constexpr double kAtOnceM = 1e9;
  constexpr struct {
    double fromM;
    Stage stage;
    double distanceM;
    std::u16string_view word;
  } kFirstStages[] = {
      {570, kFar, 500, u"in0500"}, {470, kFar, 400, u"in0400"},  {390, kFar, 350, u"in0350"},
      {340, kFar, 300, u"in0300"}, {290, kNear, 250, u"in0250"}, {220, kNear, 200, u"in0200"},
  };

  // The sooner the driver turns round, the better. Who can't is told again, as of any maneuver.
  if (stage_ == kFresh && current_->type == ManeuverType::kTurnBack) {
    return WaitFor(distanceM < kFirstStages[std::size(kFirstStages) - 1].fromM ? kFinal : kAtOnce, kAtOnceM);
  }
  if (stage_ > kKilometre && distanceM > 1000) return WaitFor(kKilometre, 1000, u"in1000");
  if (stage_ >= kKilometre) {
    if (current_->markDistance != 0) distanceM = std::min<double>(distanceM, current_->markDistance);
    for (const auto& row : kFirstStages) {
      const bool fits = row.stage == kFar ? distanceM > row.fromM : distanceM >= row.fromM;
      if (fits) return WaitFor(row.stage, row.distanceM, row.word);
    }
  }
  if (stage_ == kFar && warnings_.shortDistance && distanceM > 150) return WaitFor(kNear, 150, u"in0150");
  WaitFor(stage_ == kFinal ? kDone : kFinal);
}

void VoiceAnnouncer::Update(double distanceM, double speedKmh, uint32_t tick) {
  if (!current_) return;
  phraseThrottle_.SetNow(tick);
  CheckLongDistance(distanceM, tick);
  if (stage_ == kDone) return;
  minDistM_ = std::min(minDistM_, distanceM);
  const double speedMs = speedKmh / 3.6;
  const double leadSec = stage_ == kFinal ? std::min(warnings_.finalLeadSec, kMaxFinalLeadSec) + 1 : kLeadSec;
  double leadM = std::max(speedMs * leadSec, kMinLeadM);
  if (stage_ == kFinal) {
    // It names no distance, so it waits until the car has left other roads that it could mean well behind. It also waits for
    // the pause between two phrases, as it would be lost otherwise.
    const double behindSimilarM = maneuvers::FindSimilarJunction(*current_).metres - kJunctionM;
    leadM = std::min(leadM, std::max({behindSimilarM, speedMs * kActSec, kActM}));
    if (!phraseThrottle_.Due()) return;
  }
  if (minDistM_ > setting_.stageDistM + leadM) return;
  const bool isOverdue = !setting_.stageWord.empty() && minDistM_ < kOverduePart * setting_.stageDistM;
  // In the junction itself, a word that the driver has heard before would sound like another turn.
  const double lateM = isNamed_ ? std::max(speedMs, kJunctionM) : 1;
  if (minDistM_ > lateM && !isOverdue && (stage_ != kKilometre || speedKmh >= kKilometreStageKmh)) SayManeuver();
  AnnouncementStage(minDistM_);
}

void VoiceAnnouncer::SayManeuver() {
  if (!player_) return;
  if (phraseThrottle_.Due() && ComposePhrase(*player_, setting_, *current_, second_)) {
    phraseThrottle_.Mark();
    isNamed_ = true;
    namedSecond_ = NamesSecond(*current_, second_) ? KeyOf(*second_) : Key();
  }
  player_->Say({}, false);
}

void VoiceAnnouncer::CheckLongDistance(double distanceM, uint32_t tick) {
  const bool isFirst = !nextMarkKm_;
  if (nextMarkKm_ == 0u) return;
  if (isFirst ? TicksBetween(setTick_, tick) < kKmDelayMs : RoundToUint(distanceM) > *nextMarkKm_ * 1000) return;
  const uint32_t km = RoundToUint(distanceM / 1000);
  // Behind a tunnel the last mark may be far behind the car, and the maneuver has its own announcements by then.
  if (km < (isFirst ? kFarKm : kNearestMarkKm)) {
    nextMarkKm_ = 0;
    return;
  }
  if (player_ && (isFirst ? warnings_.longDistance : warnings_.longDistancePeriodic)) SayDistanceKm(*player_, km);
  nextMarkKm_ = NextKmMark(km);
}
