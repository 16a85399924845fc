#include "gpsrx/GpsState.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "platform/Clock.h"

namespace {

constexpr double kMaxAcceleration = 0.02;  // km/h per millisecond
constexpr double kMaxSpeedKmh = 250;
constexpr double kStandingKmh = 3;
constexpr double kCreepingKmh = 1.5;
constexpr double kSpeedNoiseKmh = 0.5;
constexpr double kAccelerationCountsKmh = 20;
constexpr double kLateMs = 5000;
constexpr double kLostMs = 120000;

}  // namespace

void GpsState::OnFix(const GpsFix& fix) {
  std::lock_guard lock(mutex_);
  if (simulation_) return;
  const uint32_t now = platform::TickCount();
  const uint32_t gps = fix.counterMs != 0 ? static_cast<uint32_t>(fix.counterMs) : now;
  if (count_ == 0) {
    log_.LoadConfig();
    baseTick_ = now;
    baseGps_ = gps;
  }
  GpsFixRecord record = {fix.latitude,    fix.longitude, fix.speedMs * 3.6,
                         fix.courseDeg,   fix.status,    fix.flags & GpsFix::kHold,
                         now - baseTick_, gps - baseGps_};
  if (fix.status < 0) return TakeStatus(record);

  if (record.speedKmh < 0) record.speedKmh = lastSpeedKmh_;
  if (!(fix.flags & GpsFix::kCourseValid) || !(std::fabs(fix.courseDeg) <= 360)) record.courseDeg = lastCourseDeg_;
  lastSpeedKmh_ = record.speedKmh;
  lastCourseDeg_ = record.courseDeg;
  status_ = record.status;
  if (count_ > 0 && !FollowsNewest(record)) return;
  Slot(count_++) = current_ = record;
  log_.WriteBinary(record);
}

void GpsState::TakeStatus(const GpsFixRecord& record) {
  status_ = record.status;
  lastSpeedKmh_ = lastCourseDeg_ = 0;
  if (count_ >= 2) log_.WriteBinary(record);
  if (status_ < kGpsNoFix) EndRun();
}

void GpsState::EndRun() {
  count_ = 0;
  stopped_ = false;
}

uint32_t GpsState::AgeMs() const { return platform::TickCount() - baseTick_ - Newest().timeMs; }

int32_t GpsState::StatusNow() const {
  const bool isMomentary = status_ == kGpsNoFix && count_ > 0 && AgeMs() <= kLateMs;
  return isMomentary ? Newest().status : status_;
}

// True when a car can have got from the newest fix to this one. A jump takes the newest fix's place.
bool GpsState::FollowsNewest(const GpsFixRecord& record) {
  GpsFixRecord& newest = Slot(count_ - 1);
  const double stepMs = record.gpsTimeMs - newest.gpsTimeMs;
  acceleration_ = 0;
  if (stepMs == 0) return false;
  const double acceleration = (record.speedKmh - newest.speedKmh) / stepMs;
  const double damped = acceleration >= 0 ? acceleration / 2 : acceleration;
  if (!(std::fabs(damped) < kMaxAcceleration)) return false;

  acceleration_ = damped;
  cosLat_ = std::cos(record.latitude * kRadPerDeg);
  latStep_ = record.latitude - newest.latitude;
  lonStep_ = record.longitude - newest.longitude;
  const double distanceM = std::hypot(cosLat_ * lonStep_, latStep_) * kMetersPerDeg;
  jumped_ = !(distanceM / stepMs * 3600 < kMaxSpeedKmh);
  if (jumped_) newest = record;
  return !jumped_;
}

bool GpsState::GetPosition(GpsFixRecord& position, GpsFixRecord* newest) {
  std::lock_guard lock(mutex_);
  if (count_ > 1 && AgeMs() > kLostMs) {
    if (status_ >= 0) status_ = kGpsStopped;
    EndRun();
  }
  position = {};
  if (count_ == 0) return false;
  const GpsFixRecord& last = Newest();
  if (newest) *newest = last;
  position.status = StatusNow();
  if (position.status < 0) return true;

  const uint32_t age = AgeMs();
  const double ageMs = age;
  position = current_;
  if (count_ == 1) return true;
  position.ageMs = age;
  if (stopped_ && last.speedKmh < kStandingKmh) {
    position.speedKmh = 0;
    return true;
  }
  stopped_ = false;

  const GpsFixRecord& previous = Slot(count_ - 2);
  const double stepMs = static_cast<int32_t>(last.gpsTimeMs - previous.gpsTimeMs);
  const bool holds = ageMs > kLateMs || previous.flag || last.flag;
  const bool extrapolates = !holds && stepMs >= 1 && !jumped_;
  if (!holds) position = extrapolates ? Extrapolate(previous, last, ageMs, stepMs) : last;
  position.ageMs = age;
  if (extrapolates) current_ = position;
  log_.WriteText(count_, position, ageMs, stepMs, extrapolates ? latStep_ : 0, extrapolates ? lonStep_ : 0);
  return true;
}

GpsFixRecord GpsState::Extrapolate(const GpsFixRecord& previous, const GpsFixRecord& last, double ageMs,
                                   double stepMs) {
  const double steps = ageMs / stepMs;
  GpsFixRecord position = last;
  position.latitude += steps * latStep_;
  position.longitude += steps * lonStep_;

  // The worse the fixes, the less their change of speed is trusted.
  const double hdop = std::max({previous.status, last.status, 1});
  position.speedKmh += std::min(steps / hdop, 1.0) * (last.speedKmh - previous.speedKmh);
  if (position.speedKmh < kCreepingKmh) position.speedKmh = 0;
  if (std::fabs(position.speedKmh - current_.speedKmh) < kSpeedNoiseKmh) position.speedKmh = current_.speedKmh;

  if (std::min(previous.speedKmh, last.speedKmh) > kAccelerationCountsKmh && acceleration_ > 0) {
    AddAcceleration(position, ageMs);
  } else if (std::max(previous.speedKmh, last.speedKmh) < kStandingKmh) {
    position.speedKmh = 0;
  }
  stopped_ = position.speedKmh == 0;
  return position;
}

// Moves the position on by a t^2 / 2, measured along the axis in which the car moves most.
void GpsState::AddAcceleration(GpsFixRecord& position, double ageMs) const {
  const double lat = std::fabs(latStep_), lon = std::fabs(lonStep_);
  if (lat == 0 && lon == 0) return;
  const double distanceDeg = acceleration_ * ageMs * ageMs / 7200 / kMetersPerDeg;
  const double steps = lat >= lon ? distanceDeg / lat : distanceDeg / cosLat_ / lon;
  position.latitude += steps * latStep_;
  position.longitude += steps * lonStep_;
}

int32_t GpsState::GetStatus() const {
  std::lock_guard lock(mutex_);
  return StatusNow();
}

void GpsState::SetSimulation(bool on) {
  std::lock_guard lock(mutex_);
  simulation_ = on;
  EndRun();
  status_ = kGpsStopped;  // a simulated fix says nothing about the receiver
}

// Simulated fixes share one GPS time, so the read-out shows the newest as it is.
void GpsState::AddSimulatedFix(double latitude, double longitude, double speedKmh, double courseDeg, int32_t status) {
  std::lock_guard lock(mutex_);
  if (!simulation_ || status != 1) return;
  if (count_ == 0) baseTick_ = platform::TickCount();
  const uint32_t timeMs = platform::TickCount() - baseTick_;
  status_ = status;
  if (count_ >= 2 && timeMs <= Slot(count_ - 1).timeMs) return;
  Slot(count_++) = current_ = {latitude, longitude, speedKmh, courseDeg, status, 0, timeMs};
}
