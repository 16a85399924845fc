#include "VmJCore/Route/follow/MapContainCheck.h"

#include "TrUtils/Geo.h"

bool MapContainCheck::Check(const RouteMapSet& maps, GeoPoint position) {
  marginM_ *= 0.75;
  if (maps.Contains(chart_, position)) return true;
  for (int bearingDeg = 0; bearingDeg < 360; bearingDeg += 30) {
    if (maps.Contains(chart_, OffsetPoint(position, marginM_, bearingDeg))) return true;
  }
  return false;
}
