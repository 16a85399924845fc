// The small instruments that layouts place on the screen, and the rectangles that layouts keep free for others.
//
// An indicator is named by a style class, which also gives its colours: "scale", "compass", "HDOP", "satellitesgp",
// "satellitesgl", "InetState", "ProgressBar", "PowerState", "PhoneState" or "SoundState", alone or with "_" and any
// suffix. It reads its value from the application at each paint. Core thread only.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "TrUtils/MapTypes.h"

class jGraphics;

class MapIndicators {
public:
  // Draws nothing when the name has no style class or is no indicator's.
  static void Draw(jGraphics& g, const MapRect& rect, std::u16string_view className);
  static bool NameMatches(std::u16string_view className, std::u16string_view indicator);

  // The rectangles of the "extRC" cells that were painted, by class name: "Map", "JunctionImage". Their readers empty
  // the registry before another layout is painted.
  using States = std::map<std::u16string, MapRect, std::less<>>;
  static States& GetStates();
  static MapRect& StateAt(std::u16string_view name);  // A new name gets an empty rectangle.
  static void SetState(std::u16string_view name, const MapRect& rect) { StateAt(name) = rect; }
};

// Returns a text like "1 : 25 000".
std::u16string FormatScaleNumber(uint32_t denominator);
// Returns a text like "350 m" or "1.2 km".
std::u16string FormatScaleLength(double lengthM);
