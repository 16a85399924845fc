// Simulates a car that drives carefully along a line, and writes the sentences that a GPS receiver in it would send.
#pragma once

#include <string>

#include "country/Country.h"

namespace demo {

// The state of the car at one moment.
struct CarState {
  Vec at;
  double along = 0;  // metres from the line's start
  double speedKmh = 0;
  double courseDeg = 0;
};

// Drives from a standstill to a standstill, slowing down for bends. Each point has a speed limit, which holds from
// there on.
std::vector<CarState> DriveAlong(std::span<const Vec> line, std::span<const double> limitsKmh, double stepSec = 1);

// Drives a round through the capital and back to its centre.
std::vector<CarState> DriveRound(const Region& region);

// Wraps the text in '$', a checksum and a line end.
std::string NmeaSentence(const std::string& text);
// Returns the GGA, GSA and RMC sentences of one fix.
std::string NmeaFix(GeoPoint position, double speedKmh, double courseDeg, int64_t unixMs);

// Returns that round in NMEA. Each second is padded to the 480 bytes that a port at 4800 baud carries in that time, so
// that the recording plays at the car's own pace.
std::string RecordDrive(const Country& country);
// Does the same for a minute in which the car stands in a street near the capital's centre.
std::string RecordStanding(const Country& country);

}  // namespace demo
