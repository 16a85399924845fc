#include "charts/MapObjects.h"

#include "mapview/geo/PlaneTransform.h"

namespace demo {

namespace {

constexpr uint32_t kAllScales = 100000000;
constexpr uint32_t kWalls[] = {0xE8DCCB, 0xE2D2C2, 0xDDD3CF, 0xEADFC8};

// The limits come first, where the renderer looks for them.
std::vector<ObjectValue> LabelValues(std::u16string_view text, const LabelLook& look) {
  return {{kShownAbove, look.scaleAbove},
          {kShownUpTo, look.scaleUpTo},
          {kText, text},
          {kTextSize, look.size},
          {kColour, BlueFirst(look.colour)},
          {kAlignAcross, 3u},  // in the middle
          {kAlignDown, 4u}};
}

}  // namespace

uint32_t ColourOf(const Area& area) {
  constexpr uint32_t kFields[] = {0xF5F0E1, 0xF2ECD9, 0xF0EDDB, 0xF4EED6};
  constexpr uint32_t kMeadows[] = {0xEAF1DC, 0xE7EFD6, 0xECF2E0, 0xE5EED2};
  switch (area.use) {
    case LandUse::kSea:
    case LandUse::kWater: return kWaterColour;
    case LandUse::kHomes: return 0xF0ECE3;
    case LandUse::kOldTown: return 0xEFE4D6;
    case LandUse::kIndustry: return 0xE6E3EA;
    case LandUse::kSquare: return 0xFAF6EC;
    case LandUse::kPark: return 0xCBE6B8;
    case LandUse::kWood: return kWoodColour;
    case LandUse::kMeadow: return kMeadows[area.shade];
    case LandUse::kField: return kFields[area.shade];
    case LandUse::kOutside: break;
  }
  return kGroundColour;
}

uint32_t RoadScale(LineKind grade) {
  switch (grade) {
    case LineKind::kMotorway: return kAllScales;
    case LineKind::kTrunkRoad: return 5000000;
    case LineKind::kMainRoad: return 1500000;
    case LineKind::kSecondaryRoad: return 500000;
    case LineKind::kStreet: return 100000;
    case LineKind::kLane: return 50000;
    default: return 50000;
  }
}

std::vector<GeoPoint> MapSheet::ToGeo(std::span<const Vec> line) {
  std::vector<GeoPoint> out;
  out.reserve(line.size());
  for (const Vec p : line) {
    out.push_back(country_.ToGeo(p));
    const MapPoint map = GeoToMap(out.back());
    bounds_.Extend(map.x, map.y);
  }
  return out;
}

void MapSheet::AddArea(std::span<const Line> rings, uint32_t colour, uint32_t scaleUpTo) {
  std::vector<std::vector<GeoPoint>> shape;
  for (const Line& ring : rings) shape.push_back(ToGeo(ring));
  const ObjectValue values[] = {{kShownUpTo, scaleUpTo}, {kColour, BlueFirst(colour)}};
  sheet_.AddArea(kAreaClass, std::span(values).subspan(scaleUpTo == kNoValue ? 1 : 0), shape);
}

void MapSheet::AddBuilding(const Building& building) {
  const ObjectValue values[] = {{kColour, BlueFirst(building.floors > 3 ? 0xD3C4B4 : 0xDBCFC0)},
                                {kFloors, uint32_t{building.floors}},
                                {kWallColour, BlueFirst(kWalls[building.colour % std::size(kWalls)])}};
  const std::vector<GeoPoint> outline = ToGeo(building.Outline());
  sheet_.AddArea(kAreaClass, values, {&outline, 1});
}

void MapSheet::AddRoad(const Road& road) {
  if (road.kind == Road::kFerry) {
    const ObjectValue values[] = {{kShownUpTo, 1500000u}, {kRoadMark, 1u}, {kStyle, u"##r5C94B8 w16 p60:60"}};
    sheet_.AddLine(kLineClass, values, ToGeo(road.points));
    return;
  }
  const ObjectValue values[] = {
      {kShownUpTo, RoadScale(road.grade)}, {kRoadClass, static_cast<uint32_t>(road.grade)}, {kRoadMark, 1u}};
  sheet_.AddLine(kLineClass, values, ToGeo(road.points));
}

void MapSheet::AddStyledLine(const Line& line, std::u16string_view style) {
  const ObjectValue values[] = {{kStyle, style}};
  sheet_.AddLine(kLineClass, values, ToGeo(line));
}

void MapSheet::AddLabel(Vec at, std::u16string_view text, const LabelLook& look) {
  sheet_.AddPoint(kLabelClass, LabelValues(text, look), ToGeo({&at, 1})[0]);
}

void MapSheet::AddLabel(const Line& along, std::u16string_view text, const LabelLook& look) {
  sheet_.AddLine(kLabelClass, LabelValues(text, look), ToGeo(along));
}

}  // namespace demo
