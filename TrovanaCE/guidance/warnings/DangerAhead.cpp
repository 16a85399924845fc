#include "guidance/warnings/DangerAhead.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "TrUtils/NumCast.h"
#include "guidance/warnings/RouteAhead.h"
#include "guidance/warnings/Sight.h"
#include "style/TrDictionary.h"

namespace {

constexpr double kStepM = 5, kStepDeg = 3;  // Smaller changes than these need no new evaluation.
constexpr double kOnRouteM = 5;

// Half the angles of the cones in front of an object, and in front of the car.
constexpr double kObjectViewDeg = 15, kCarViewOfCamerasDeg = 15, kCarViewOfSignsDeg = 45;
constexpr double kCameraConeTipM = 20, kCarConeTipM = 10, kCameraStripM = 40;
// Cameras of these classes watch a stretch of road, unless their type says otherwise.
constexpr uint16_t kSectionCameras[] = {18059, 18950, 18952};

constexpr double kSignWithDistanceM = 201, kSignWithoutDirectionM = 50;
constexpr double kJustPassedM = 60, kRoadsideM = 20;

double Course360(double degrees) { return degrees < 0 ? degrees + 360 : degrees; }

// A warning comes at least seven seconds ahead.
double MinWarnDistance(double speedKmh, double floorM) { return std::max(speedKmh * 7 / 3.6, floorM); }

// Faster roads are straighter.
double StripWidthM(double speedKmh) { return speedKmh > 90 ? 50 : speedKmh > 60 ? 100 : 200; }

bool Has(std::span<const uint16_t> codes, uint16_t code) { return std::ranges::find(codes, code) != codes.end(); }

double TurnedDeg(double headingDeg, const DangerTraits& traits) {
  const std::optional<int32_t> direction = traits.sides[0].directionDeg;
  return direction ? std::abs(std::remainder(headingDeg - *direction - 180, 360)) : 0;
}

bool WatchesStrip(const DangerTraits& camera) {
  if (camera.cameraType == DangerTraits::kCone) return false;
  return camera.cameraType == DangerTraits::kCorridor || Has(kSectionCameras, camera.code);
}

}  // namespace

void jDangerAhead::SetRange(double minDistanceM, double radiusM) {
  minDistanceM_ = std::min(minDistanceM, 50.0);
  radiusM_ = std::min(radiusM, 1000.0);
  needsUpdate_ = true;
}

void jDangerAhead::SetAngleTolerance(double degrees) {
  if (degrees != 0) angleToleranceDeg_ = degrees;
}

void jDangerAhead::Reset() {
  candidates_.clear();
  zones_.clear();
  needsUpdate_ = true;
}

bool jDangerAhead::NeedsUpdate(MapPoint position, double courseDeg) const {
  return needsUpdate_ || MapDistanceSqM(position_, position, cosLat_) > kStepM * kStepM ||
         std::abs(courseDeg_ - Course360(courseDeg)) > kStepDeg;
}

void jDangerAhead::SetRoad(uint32_t roadId) {
  roadId_ = roadId;
  std::erase_if(zones_, [roadId](const DangerZone& zone) { return zone.id.IsSign() && zone.roadId != roadId; });
}

// The evaluation

std::span<const DangerHit> jDangerAhead::Evaluate(MapPoint position, double courseDeg, double speedKmh,
                                                  jRouteAhead* route) {
  position_ = position;
  cosLat_ = std::cos(position.y * kRadPerMapUnit);
  courseDeg_ = Course360(courseDeg);
  speedKmh_ = speedKmh;
  isAlongRoute_ = route != nullptr;
  needsUpdate_ = false;
  hits_.clear();

  Gather(route);
  AccumulateZones();
  for (Candidate& candidate : candidates_) {
    if (Measure(candidate, route)) ApplyRule(candidate);
  }
  RankHits();
  std::erase_if(candidates_, [this](const Candidate& c) { return c.hasLeft || (!c.isListed && !FindZone(c.id)); });
  return hits_;
}

// Most objects lie far from the route. They are not even read until it comes near them.
void jDangerAhead::Gather(const jRouteAhead* route) {
  for (Candidate& candidate : candidates_) candidate.isListed = false;
  const size_t known = candidates_.size();
  const jDangerSource::Query query = {position_, cosLat_, speedKmh_, MapBoxAround(position_, radiusM_, cosLat_),
                                      MapBoxAround(position_, 2 * radiusM_, cosLat_)};
  for (jDangerSource* source : sources_) {
    if (!source->Begin(query)) continue;
    DangerId id;
    MapPoint point;
    while (source->Next(id, point)) {
      const std::span<Candidate> sorted(candidates_.data(), known);
      const auto found = std::ranges::lower_bound(sorted, id, {}, &Candidate::id);
      if (found != sorted.end() && found->id == id) {
        found->isListed = true;
      } else if (!route || route->IsNear(point)) {
        candidates_.push_back({id, point, source->Record()});
      }
    }
  }
  if (candidates_.size() == known) return;
  std::ranges::sort(candidates_, {}, &Candidate::id);
  candidates_.erase(std::ranges::unique(candidates_, {}, &Candidate::id).begin(), candidates_.end());
}

void jDangerAhead::AccumulateZones() {
  for (DangerZone& zone : zones_) {
    const double distanceM = std::sqrt(MapDistanceSqM(position_, zone.lastPoint, cosLat_));
    if (!zone.hasStarted) {
      zone.distanceM = distanceM;
    } else if (distanceM > kStepM) {
      zone.distanceM += distanceM;
      zone.lastPoint = position_;
    }
  }
}

// False for an object that has nothing to do with the route.
bool jDangerAhead::Measure(Candidate& candidate, jRouteAhead* route) {
  if (const auto location = route ? route->Locate(candidate.id, candidate.point) : std::nullopt) {
    if (std::abs(location->lateralM) > kOnRouteM && Has(corridorCodes_, candidate.traits.code)) return false;
    candidate.distanceM = std::abs(location->alongM);
    candidate.isOnRouteAhead = location->alongM > 0;
    candidate.routeOffsetM = SaturateCast<int32_t>(location->lateralM);
    candidate.headingDeg = location->directionDeg;
    DangerZone* zone = candidate.isOnRouteAhead ? FindZone(candidate.id) : nullptr;
    if (zone && !zone->hasStarted) {
      zone->distanceM = candidate.distanceM;
      // The zone may be older than the route.
      zone->routeOffsetM = candidate.routeOffsetM;
      zone->turnedDeg = TurnedDeg(candidate.headingDeg, candidate.traits);
    }
    return true;
  }
  if (route && !FindZone(candidate.id)) return false;
  candidate.distanceM = std::sqrt(MapDistanceSqM(position_, candidate.point, cosLat_));
  candidate.isOnRouteAhead = false;
  candidate.headingDeg = courseDeg_;
  return true;
}

void jDangerAhead::ApplyRule(Candidate& candidate) {
  if (candidate.id.IsReport()) {
    // The service may have dropped it.
    if (!candidate.isListed) return Leave(candidate);
    const bool reachesFar = speedKmh_ > kFastKmh || candidate.isInside[0];
    GenericZone(candidate, reachesFar && Has(wideCodes_, candidate.traits.code) ? 2 * radiusM_ : radiusM_);
  } else if (candidate.id.IsSign()) {
    TrafficSignZone(candidate);
  } else if (candidate.id.IsCamera()) {
    SpeedCameraZone(candidate, CameraRule::kCamera);
  } else {
    GenericZone(candidate,
                candidate.traits.flags & kFlagWithDistance ? MinWarnDistance(speedKmh_, radiusM_) : radiusM_);
  }
}

// Of the objects whose zones are entered at the same moment only the first is announced, so a camera goes before a sign.
void jDangerAhead::RankHits() {
  if (hits_.empty()) return;
  const auto candidateOf = [this](const DangerHit& hit) -> Candidate& {
    return *std::ranges::lower_bound(candidates_, hit.id, {}, &Candidate::id);
  };
  std::ranges::sort(hits_, {}, [&](const DangerHit& hit) {
    const Candidate& candidate = candidateOf(hit);
    const bool isSilent = !(candidate.traits.flags & TrDictionary::kWarned.on);
    return std::tuple(hit.distanceM, isSilent, !hit.id.IsCamera(), candidate.distanceM);
  });
  Candidate& first = candidateOf(hits_.front());
  first.isAnnounced = true;
  if (hits_.front().distanceM == DangerHit::kEntered) hits_.front().distanceM = first.distanceM;
}

// Places and reports

void jDangerAhead::GenericZone(Candidate& candidate, double rangeM) {
  const auto isAhead = [&] {
    if (isAlongRoute_) return candidate.isOnRouteAhead && candidate.distanceM >= minDistanceM_;
    return Sight(position_, candidate.headingDeg, candidate.point, cosLat_)
        .IsInCorridor(rangeM, StripWidthM(speedKmh_));
  };
  const bool isInside = candidate.distanceM <= rangeM && isAhead();
  const bool wasInside = std::exchange(candidate.isInside[0], isInside);
  if (wasInside && !isInside) Leave(candidate);
  if (!isInside) return;
  if (!wasInside) FindOrAddZone(candidate);
  if (!candidate.isAnnounced && (candidate.id.IsReport() || candidate.distanceM >= minDistanceM_)) {
    AddHit(candidate, candidate.distanceM);
  }
}

// Cameras

void jDangerAhead::SpeedCameraZone(Candidate& camera, CameraRule rule) {
  if (rule == CameraRule::kTwoSidedSign && speedKmh_ < camera.traits.speedKmh && !camera.isInside[0] &&
      !camera.isInside[1]) {
    return;
  }
  for (int side = 0; side < 2; ++side) {
    const std::optional<int32_t> own = camera.traits.sides[side].distanceM;
    // A driver who slows down for a camera keeps its warning.
    const bool reachesFar = speedKmh_ > kFastKmh || camera.isInside[side];
    const double reachM = (own ? *own : std::trunc(radiusM_)) * (reachesFar ? 2 : 1);
    const bool isInRange = camera.distanceM <= (reachM != 0 ? reachM : radiusM_);
    if (!isInRange && !camera.isInside[side]) continue;
    const bool isWatched = IsWatched(camera, side, reachM, rule);
    const bool wasInside = std::exchange(camera.isInside[side], isWatched && isInRange);
    if (wasInside == camera.isInside[side]) continue;
    if (wasInside) {
      AddHit(camera, isWatched ? DangerHit::kTooFar : DangerHit::kLeft);
      Leave(camera);
    } else {
      AddHit(camera, DangerHit::kEntered);
      FindOrAddZone(camera);
      camera.hasLeft = false;
    }
  }
}

bool jDangerAhead::IsWatched(const Candidate& camera, int side, double reachM, CameraRule rule) const {
  const DangerTraits& traits = camera.traits;
  const bool isOnRoute = camera.isOnRouteAhead && camera.distanceM >= minDistanceM_;
  if (!traits.sides[0].directionDeg && !traits.sides[1].directionDeg) {
    if (isAlongRoute_) return isOnRoute;
    return camera.distanceM >= minDistanceM_ &&
           Sight(position_, camera.headingDeg, camera.point, cosLat_).IsInCone(kCarViewOfCamerasDeg, kCarConeTipM);
  }
  const std::optional<int32_t> direction = traits.sides[side].directionDeg;
  if (!direction) return false;
  const bool countsFromBehind = side == 1 && rule == CameraRule::kTwoSidedSign;
  if (!IsOppositeDirection(camera.headingDeg, *direction) &&
      !(countsFromBehind && IsSameDirection(camera.headingDeg, *direction))) {
    return false;
  }
  if (isAlongRoute_) return isOnRoute;
  const Sight car(camera.point, *direction, position_, cosLat_);
  return WatchesStrip(traits) ? car.IsInCorridor(reachM, kCameraStripM) : car.IsInCone(kObjectViewDeg, kCameraConeTipM);
}

// Signs

void jDangerAhead::TrafficSignZone(Candidate& sign) {
  if (sign.traits.sides[1].directionDeg) return SpeedCameraZone(sign, CameraRule::kTwoSidedSign);
  const std::optional<int32_t> direction = sign.traits.sides[0].directionDeg;
  const bool isInRange = sign.distanceM <= TriggerDistance(sign);
  if (!isInRange && !sign.isInside[0]) return;
  const bool facesCar = !direction || IsOppositeDirection(sign.headingDeg, *direction);

  if (DangerZone* zone = FindZone(sign.id)) {
    if (!IsSignAhead(sign)) return FollowPassedSign(sign, *zone);
    if (direction && !(facesCar && isInRange)) Leave(sign);
    return;
  }
  if (!facesCar) return;
  const bool isAhead = IsSignAhead(sign);
  if (!isAhead && !HasJustPassed(sign)) return;
  if (isInRange) {
    // A sign that was announced has lost its zone when the car came into another street. It gets it back in silence.
    if (!std::exchange(sign.isInside[0], true) && isAhead) AddHit(sign, DangerHit::kEntered);
    DangerZone& zone = FindOrAddZone(sign);
    zone.lengthM = sign.traits.sides[1].distanceM.value_or(0);
    if (!isAhead) FollowPassedSign(sign, zone);
  } else if (direction) {
    AddHit(sign, DangerHit::kTooFar);
    Leave(sign);
  }
}

double jDangerAhead::TriggerDistance(const Candidate& sign) const {
  const DangerSide& front = sign.traits.sides[0];
  const double ownM = front.distanceM.value_or(0);
  if (sign.traits.flags & kFlagWithDistance)
    return std::max(ownM, std::trunc(MinWarnDistance(speedKmh_, kSignWithDistanceM)));
  if (ownM != 0) return ownM;
  return front.directionDeg ? radiusM_ : kSignWithoutDirectionM;
}

bool jDangerAhead::IsSignAhead(const Candidate& sign) const {
  if (isAlongRoute_) return sign.isOnRouteAhead;
  const std::optional<int32_t> direction = sign.traits.sides[0].directionDeg;
  return direction ? Sight(sign.point, *direction, position_, cosLat_).IsInCone(kObjectViewDeg)
                   : Sight(position_, sign.headingDeg, sign.point, cosLat_).IsInCone(kCarViewOfSignsDeg);
}

// Limits stand where a street begins. A car that comes from another one may have passed them before it is known to be in
// this one.
bool jDangerAhead::HasJustPassed(const Candidate& sign) const {
  const double lengthM = sign.traits.sides[1].distanceM.value_or(0);
  return sign.traits.sides[0].directionDeg && sign.distanceM < lengthM &&
         Sight(position_, courseDeg_ + 180, sign.point, cosLat_).IsInCorridor(kJustPassedM, kRoadsideM);
}

// The zone starts when the car is seen driving away behind the sign.
void jDangerAhead::FollowPassedSign(Candidate& sign, DangerZone& zone) {
  zone.isPassed = true;
  const std::optional<int32_t> direction = sign.traits.sides[0].directionDeg;
  if (!direction || (zone.hasStarted ? zone.distanceM : sign.distanceM) > zone.lengthM) return Leave(sign);
  const double backDeg = std::fmod(*direction + 180.0, 360);
  if (zone.hasStarted || IsOppositeDirection(sign.headingDeg, backDeg) ||
      !Sight(sign.point, backDeg, position_, cosLat_).IsInCone(kObjectViewDeg)) {
    return;
  }
  zone.hasStarted = true;
  zone.lastPoint = position_;
}

// Directions and zones

bool jDangerAhead::IsSameDirection(double a, double b) const {
  return std::abs(a - b) <= angleToleranceDeg_ || std::abs(a - b) > 360 - angleToleranceDeg_;
}

bool jDangerAhead::IsOppositeDirection(double a, double b) const {
  return std::abs(std::abs(a - b) - 180) < angleToleranceDeg_;
}

DangerZone* jDangerAhead::FindZone(DangerId id) {
  const auto found = std::ranges::find(zones_, id, &DangerZone::id);
  return found == zones_.end() ? nullptr : &*found;
}

DangerZone& jDangerAhead::FindOrAddZone(const Candidate& candidate) {
  if (DangerZone* zone = FindZone(candidate.id)) return *zone;
  return zones_.emplace_back(DangerZone{.id = candidate.id,
                                        .code = candidate.traits.code,
                                        .acronym = candidate.traits.acronym,
                                        .distanceM = candidate.distanceM,
                                        .speedKmh = candidate.traits.speedKmh,
                                        .routeOffsetM = candidate.routeOffsetM,
                                        .turnedDeg = TurnedDeg(candidate.headingDeg, candidate.traits),
                                        .reportMinute = candidate.traits.reportMinute,
                                        .lastPoint = candidate.point,
                                        .roadId = roadId_});
}

void jDangerAhead::Leave(Candidate& candidate) {
  std::erase_if(zones_, [&](const DangerZone& zone) { return zone.id == candidate.id; });
  candidate.hasLeft = true;
}

void jDangerAhead::AddHit(const Candidate& candidate, double distanceM) {
  hits_.push_back({candidate.id, distanceM, candidate.traits.code});
}
