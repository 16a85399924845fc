// Where the car is now. Fixes come about once a second; between them the position is extrapolated from the newest two,
// so that the car moves smoothly. It is held while the car stands or fixes are late.
//
// A receiver that says that it has no fix keeps the position for five seconds, as under a bridge, one that says nothing
// keeps it for two minutes, and one that is gone loses it at once.
//
// A "run" is the fixes since the first one, or since the position was last given up. Any thread may call: the reader
// thread feeds fixes while the core thread reads the position.
#pragma once

#include <array>
#include <mutex>

#include "gpsrx/GpsFix.h"
#include "gpsrx/GpsLog.h"

class GpsState {
public:
  // The catalogue says whether fixes are logged; without one they aren't.
  explicit GpsState(const TrResCatalog* catalog = nullptr) : log_(catalog) {}

  // Takes a fix or a status. Fixes that no car could produce are dropped. Does nothing during a simulation.
  void OnFix(const GpsFix& fix);
  // The position at this moment; false when there is none. True may still come with a negative status, so check that
  // too. `newest` takes the newest fix as it arrived, unless the run is empty.
  bool GetPosition(GpsFixRecord& position, GpsFixRecord* newest = nullptr);
  // The HDOP of the last fix, or a GpsFixStatus once that is given up.
  int32_t GetStatus() const;

  // During a simulation only simulated fixes count. Switching it either way begins a new run.
  void SetSimulation(bool on);
  // Only status 1 is stored.
  void AddSimulatedFix(double latitude, double longitude, double speedKmh, double courseDeg, int32_t status);

private:
  GpsFixRecord& Slot(uint32_t number) { return ring_[number % ring_.size()]; }
  const GpsFixRecord& Newest() const { return ring_[(count_ - 1) % ring_.size()]; }
  uint32_t AgeMs() const;
  int32_t StatusNow() const;
  void TakeStatus(const GpsFixRecord& record);
  void EndRun();
  bool FollowsNewest(const GpsFixRecord& record);
  GpsFixRecord Extrapolate(const GpsFixRecord& previous, const GpsFixRecord& last, double ageMs, double stepMs);
  void AddAcceleration(GpsFixRecord& position, double ageMs) const;

  mutable std::mutex mutex_;  // guards everything
  std::array<GpsFixRecord, 3> ring_;
  uint32_t count_ = 0;  // fixes in this run
  uint32_t baseTick_ = 0;
  uint32_t baseGps_ = 0;
  int32_t status_ = kGpsStopped;  // the receiver's last word
  GpsFixRecord current_;          // the last fix or read-out

  double acceleration_ = 0;  // km/h per millisecond; halved when positive
  double latStep_ = 0;       // degrees between the newest two fixes
  double lonStep_ = 0;
  double cosLat_ = 0;
  double lastSpeedKmh_ = 0;  // these two stand in when a fix lacks them
  double lastCourseDeg_ = 0;
  bool jumped_ = false;  // the newest fix doesn't continue the one before it
  bool stopped_ = false;
  bool simulation_ = false;
  GpsLog log_;
};
