// The ordinate of a latitude: its distance from the equator on a Mercator map of the WGS84 ellipsoid. Exactly it takes two
// logarithms; the table, which ends at 85 degrees, gives it within some centimetres and with integers alone. Any thread.
#pragma once

#include <cstdint>

// Where the table ends, in map units.
constexpr int32_t kMaxTableLat = 0x3C800000;

// Returns the exact ordinate in radians for a latitude in map units. It is infinite at and beyond the poles.
double MercatorOrdinate(int32_t lat);
int32_t InverseMercatorOrdinate(double ordinate);  // within 2 units

// These convert between latitude and ordinate, both in map units. Beyond the table the ordinate is plus or minus
// INT32_MAX and the latitude is a pole.
int32_t TabulatedOrdinate(int32_t lat);
int32_t InverseTabulatedOrdinate(int32_t ordinate);
