// Any text as a track file of either kind: its points are numbers.
#include <cmath>

#include "gpsrx/TrackReader.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  for (const char16_t* extension : {u"plt", u"log"}) {
    for (const TrackRecord& track : ParseTrack({reinterpret_cast<const char*>(data), size}, extension)) {
      for (const TrackPoint& point : track.points) {
        if (!std::isfinite(point.latitude) || !std::isfinite(point.longitude)) __builtin_trap();
      }
    }
  }
  return 0;
}
