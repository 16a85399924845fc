// Latitudes and longitudes as users read and type them. Values are in degrees. Any thread may call these.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "TrUtils/MapTypes.h"

// "N55.75833", "W12.50000".
std::u16string FormatLatitude(double degrees);
std::u16string FormatLongitude(double degrees);
// Returns a point for display, and as the name of a place that has no other: "N55.75833° : E37.62500°".
std::u16string FormatPointText(GeoPoint point);

// Degrees, or degrees and minutes, or degrees, minutes and seconds, parted by anything but digits and points. A single
// comma between digits is a decimal one. The first letter that names a hemisphere, in English or Russian, gives the sign;
// without one, a minus before the first number means south or west. Nothing for a text that is no such value or is out of
// range.
std::optional<double> ParseLatitudeText(std::u16string_view text);
std::optional<double> ParseLongitudeText(std::u16string_view text);
