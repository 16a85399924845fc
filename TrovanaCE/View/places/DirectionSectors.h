// The ground on which traffic signs and speed cameras apply, drawn as wedges and corridors: red for an object's first
// direction, green for its second. Core thread only, and once warmed up nothing allocates.
#pragma once

#include <vector>

#include "View/MapLayer.h"
#include "mapdata/objects/MapObjectSet.h"

// Attributes of signs and cameras. Directions are degrees from north, lengths are metres.
enum SectorAttribute : uint16_t {
  kSectorDirectionA = 1705,
  kSectorLengthA = 1706,
  kSectorDirectionB = 1707,
  kSectorLengthB = 1708,
  kSectorType = 1713,
};
constexpr int32_t kNoSectorDirection = -720;

class DirectionSectors {
public:
  void Clear() { sectors_.clear(); }
  // An object without a direction adds nothing.
  void Add(const MapObjectSet& set, ObjectHandle object, MapPoint at, uint16_t code, bool isCamera);
  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera);

private:
  enum class Shape { kWedge, kWedgeWithBase, kCorridor };
  struct Sector {
    GeoPoint at;
    Shape shape;
    int32_t directionDeg;
    int32_t lengthM;
    uint32_t color;
  };

  void Outline(const Sector& sector, const TrCamera& camera);

  std::vector<Sector> sectors_;
  std::vector<ScreenPoint> polygon_;
  std::vector<ScreenPoint> spare_;
};
