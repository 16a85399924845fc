// A car that drives along a line as a careful driver would, and what a GPS receiver in it would send.
#pragma once

#include <string>

#include "country/Country.h"

namespace demo {

// Where the car is at one moment.
struct CarState {
  Vec at;
  double along = 0;  // metres from the line's start
  double speedKmh = 0;
  double courseDeg = 0;
};

// From a standstill to a standstill, slowing down for bends. There is a speed limit for each point, which holds from there on.
std::vector<CarState> DriveAlong(std::span<const Vec> line, std::span<const double> limitsKmh, double stepSec = 1);

// Past the sights of the region's main town and back to its centre.
std::vector<CarState> DriveRound(const Region& region);

// A sentence with '$', checksum and line end around the text.
std::string NmeaSentence(const std::string& text);
// GGA, GSA and RMC of one fix.
std::string NmeaFix(GeoPoint position, double speedKmh, double courseDeg, int64_t unixMs);

// A round through the capital and its outskirts, in NMEA. Each second fills the 480 bytes that a port at 4800 baud carries in
// that time, so that the recording plays at the car's own pace.
std::string RecordDrive(const Country& country);
// The same for a minute in which the car stands in a street near the capital's centre.
std::string RecordStanding(const Country& country);

}  // namespace demo
