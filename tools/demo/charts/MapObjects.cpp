#include "charts/MapObjects.h"

#include "charts/writers/SheetWriterA.h"
#include "charts/writers/SheetWriterB.h"
#include "geo/earth/PlaneTransform.h"

namespace demo {

namespace {

constexpr uint32_t kAllScales = 100000000;
constexpr std::u16string_view kFerryStyle = u"##r5C94B8 w28 p90:70";
constexpr std::u16string_view kTunnelStyle = u"##rBE9048 w130 p80:60#rFBE6C6 w100";
constexpr std::u16string_view kYardStyle = u"##rD6D3CE w80#rFFFFFF w55";
// Touching houses need different colours, or they look like one.
constexpr uint32_t kRoofs[] = {0xCEC7BD, 0xC5BAB5, 0xD6CFC5, 0xBDB6AD};
constexpr uint32_t kWalls[] = {0xF7E3BD, 0xEFD3C5, 0xE6E3DE, 0xF7EFDE};

constexpr uint32_t kFromThePlace = 1, kCentred = 3;  // These are values of kAlignAcross.

// The limits come first, where the renderer looks for them.
std::vector<ObjectValue> LabelValues(std::u16string_view text, const LabelLook& look, bool isPoint,
                                     uint32_t across = kCentred) {
  std::vector<ObjectValue> values = {{kShownAbove, look.scaleAbove},
                                     {kShownUpTo, look.scaleUpTo},
                                     {kText, text},
                                     {kTextSize, static_cast<double>(look.size)},
                                     {kColor, BlueFirst(look.colour)},
                                     {kAlignAcross, across}};
  if (isPoint) values.push_back({kAlignDown, 4u});  // A name along a line needs no vertical alignment.
  return values;
}

std::unique_ptr<SheetBuilder> MakeBuilder(const ChartWriter& chart, GeoPoint centre, uint32_t coarseness) {
  if (chart.HasSheetsB()) return std::make_unique<SheetWriterB>(centre, coarseness);
  return std::make_unique<SheetWriterA>(centre, coarseness);
}

}  // namespace

uint32_t ColourOf(const Area& area) {
  constexpr uint32_t kFields[] = {0xEEEADE, 0xEEEEDE, 0xEEEEE6, 0xE6E6D5};
  constexpr uint32_t kMeadows[] = {0xE6EED5, 0xE6EAD5, 0xDEEACD, 0xE6EECD};
  switch (area.use) {
    case LandUse::kSea:
    case LandUse::kWater:
      return kWaterColour;
    case LandUse::kHomes:
      return 0xEEEBE6;
    case LandUse::kOldTown:
      return 0xE6E2DE;
    case LandUse::kIndustry:
      return 0xDEDBE6;
    case LandUse::kSquare:
      return 0xEEEEE6;
    case LandUse::kPark:
      return 0xBDE79C;
    case LandUse::kWood:
      return kWoodColour;
    case LandUse::kMeadow:
      return kMeadows[area.shade];
    case LandUse::kField:
      return kFields[area.shade];
    case LandUse::kOutside:
      break;
  }
  return kGroundColour;
}

uint32_t RoadScale(LineKind grade) {
  switch (grade) {
    case LineKind::kMotorway:
      return 99000000;  // The jam layer rejects a road whose scale is 100 million or more as damaged.
    case LineKind::kTrunkRoad:
      return 5000000;
    case LineKind::kMainRoad:
      return 1500000;
    case LineKind::kSecondaryRoad:
      return 500000;
    case LineKind::kStreet:
      return 100000;
    default:
      return 50000;
  }
}

MapSheet::MapSheet(const ChartWriter& chart, const Country& country, Vec centre, uint32_t coarseness)
    : country_(country), sheet_(MakeBuilder(chart, country.ToGeo(centre), coarseness)) {}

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

void MapSheet::AddArea(std::span<const Line> rings, uint32_t colour) {
  std::vector<std::vector<GeoPoint>> shape;
  for (const Line& ring : rings) shape.push_back(ToGeo(ring));
  const ObjectValue values[] = {{kColor, BlueFirst(colour)}};
  sheet_->AddArea(kAreaClass, values, shape);
}

void MapSheet::AddBuilding(const Building& building) {
  const ObjectValue values[] = {{kColor, BlueFirst(kRoofs[building.colour % std::size(kRoofs)])},
                                {kFloors, uint32_t{building.floors}},
                                {kWallColor, BlueFirst(kWalls[building.colour % std::size(kWalls)])}};
  const std::vector<GeoPoint> outline = ToGeo(building.corners);
  sheet_->AddArea(kAreaClass, values, {&outline, 1});
}

// Ferries and tunnels have a look of their own, all others that of their class.
void MapSheet::AddRoad(const Road& road, RoadUse use) {
  const bool hasOwnLook = road.kind == Road::kFerry || road.kind == Road::kTunnel;
  const LineKind grade = road.drawnAs.value_or(road.grade);
  std::vector<ObjectValue> values;
  if (use != RoadUse::kDriven) values.push_back({kShownUpTo, hasOwnLook ? 1500000u : RoadScale(grade)});
  if (hasOwnLook) {
    values.push_back({kStyle, road.kind == Road::kFerry ? kFerryStyle : kTunnelStyle});
  } else {
    values.push_back({kRoadClass, static_cast<uint32_t>(grade)});
  }
  if (use != RoadUse::kDrawn) values.push_back({kRoadMark, 1u});
  sheet_->AddLine(kLineClass, values, ToGeo(road.points), road.heights);
}

void MapSheet::AddYardWay(const Line& line) {
  const ObjectValue values[] = {{kStyle, kYardStyle}, {kRoadMark, 1u}};
  sheet_->AddLine(kLineClass, values, ToGeo(line));
}

void MapSheet::AddStyledLine(const Line& line, std::u16string_view style) {
  const ObjectValue values[] = {{kStyle, style}};
  sheet_->AddLine(kLineClass, values, ToGeo(line));
}

void MapSheet::AddLabel(Vec at, std::u16string_view text, const LabelLook& look) {
  constexpr uint32_t kDotsAbove = 150000;
  const GeoPoint place = ToGeo({&at, 1})[0];
  LabelLook near = look, far = look;
  if (look.isTown) {
    near.scaleUpTo = std::min(look.scaleUpTo, kDotsAbove);
    far.scaleAbove = std::max(look.scaleAbove, kDotsAbove);
  }
  if (near.scaleAbove < near.scaleUpTo) sheet_->AddPoint(kLabelClass, LabelValues(text, near, true), place);
  if (!look.isTown || far.scaleAbove >= far.scaleUpTo) return;
  // The dot is part of the text, because decluttering would drop either a separate symbol or the name.
  const std::u16string dotted = u"•" + std::u16string(text);
  sheet_->AddPoint(kLabelClass, LabelValues(dotted, far, true, kFromThePlace), place);
}

void MapSheet::AddLabel(const Line& along, std::u16string_view text, const LabelLook& look) {
  sheet_->AddLine(kLabelClass, LabelValues(text, look, false), ToGeo(along));
}

}  // namespace demo
