// A fix as a receiver hands it over, and as the core keeps it.
#pragma once

#include <cstdint>

// The status of a valid fix is its HDOP, from 0 to 50. Negative values say why there is none.
enum GpsFixStatus : int32_t {
  kGpsNoFix = -1,
  kGpsStopped = -2,  // the receiver is off, or its fixes have stopped coming
  kGpsOpenFailed = -10,
};

constexpr int32_t kNoAltitude = -1000;

struct GpsFix {
  enum Flags : int32_t {
    kHold = 0x01,  // the position must not be extrapolated
    kCourseValid = 0x10,
    kFromReceiver = 0x11E,
  };

  double latitude = 0;
  double longitude = 0;
  double courseDeg = 0;
  double speedMs = 0;     // metres a second; negative when unknown
  int32_t counterMs = 0;  // the receiver's own clock, which wraps; 0 when it has none
  int32_t status = kGpsStopped;
  int32_t gpsSatellites = 0;
  int32_t glonassSatellites = 0;
  int32_t altitudeM = kNoAltitude;
  int32_t flags = 0;
};

// This is also the record of the binary fix log.
struct GpsFixRecord {
  double latitude = 0;
  double longitude = 0;
  double speedKmh = 0;
  double courseDeg = 0;
  int32_t status = kGpsStopped;
  int32_t flag = 0;        // 1 for GpsFix::kHold
  uint32_t timeMs = 0;     // arrival by the device's clock, since the first fix of the run
  uint32_t gpsTimeMs = 0;  // the same by the receiver's clock
  uint32_t ageMs = 0;      // in a read-out: the time since the newest fix arrived
  uint32_t reserved = 0;
};
static_assert(sizeof(GpsFixRecord) == 56);
