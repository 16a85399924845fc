#include "guidance/panels/ManeuverPictograms.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/text/Format.h"
#include "geo/Directions.h"
#include "geo/earth/PlaneTransform.h"

namespace {

constexpr uint8_t kRoundaboutRoad = 1;  // This is a value of RouteItem::roadKind.

int ArrowSector(int angleDeg) { return std::clamp(ManeuverSector(angleDeg), -6, 6); }

// The skin has three sets of images, named after the side of the picture at which the arrow's foot stands.
std::u16string_view FootOf(int arrowSector) { return arrowSector <= -2 ? u"r" : arrowSector >= 2 ? u"l" : u"c"; }

std::u16string ArrowName(int maneuver, int angleDeg) {
  const int sector = ArrowSector(angleDeg);
  return FormatWide(u"navPanel_man%d_%s_%d", maneuver, FootOf(sector), sector);
}

// At a fork the route must show as the outermost road of its sector, so either it or its neighbour moves aside.
void SpreadFork(RouteItem& item, bool keepLeft) {
  const int sector = ManeuverSector(item.turnAngle);
  for (int16_t& branch : std::span(item.enterableAngles).first(item.enterableCount)) {
    if (ManeuverSector(branch) != sector) continue;
    if (sector == 0) {
      branch = keepLeft ? 1 : -1;
    } else if (keepLeft == (sector < 0)) {
      branch = 0;
    } else {
      item.turnAngle = 0;
    }
  }
}

// The arrow points to the side that the voice names, also where the road bends to the other.
int TurnAngle(PanelKind kind, int turnDeg) {
  if (kind == PanelKind::kLeft) return -std::abs(turnDeg);
  return kind == PanelKind::kRight ? std::abs(turnDeg) : turnDeg;
}

ImageLayers JunctionLayers(PanelKind kind, RouteItem item) {
  if (kind == PanelKind::kKeepLeft || kind == PanelKind::kKeepRight) SpreadFork(item, kind == PanelKind::kKeepLeft);
  const int turnDeg = TurnAngle(kind, item.turnAngle);
  ImageLayers layers;
  const auto addLines = [&](std::u16string_view image, std::span<const int16_t> angles) {
    for (const int angle : angles) {
      layers.push_back(FormatWide(u"%s|navPanel_man1_%s_line_%d_mask", image, FootOf(ArrowSector(turnDeg)),
                                  std::clamp(ManeuverSector(angle), -7, 7)));
    }
  };
  addLines(u"navPanel_man1_line", std::span(item.enterableAngles).first(item.enterableCount));
  addLines(u"navPanel_man1_linedis", std::span(item.otherAngles).first(item.otherCount));
  layers.push_back(ArrowName(1, turnDeg));
  return layers;
}

// Two junctions close together whose roads point opposite ways, first outwards and then inwards, are one road that crosses
// the roundabout.
bool IsSameExit(const RouteItem& before, const RouteItem& item, bool driveOnLeft) {
  constexpr uint32_t kCloseM = 50;
  constexpr double kOppositeDeg = 160;
  const int outwards = driveOnLeft ? -1 : 1;
  return before.length < kCloseM && before.enterableCount == 1 && item.enterableCount == 1 &&
         (before.enterableAngles[0] - before.turnAngle) * outwards > 0 &&
         (item.enterableAngles[0] - item.turnAngle) * outwards < 0 &&
         std::abs(NormalizeDeg180(before.enterableAngles[0] - item.enterableAngles[0])) > kOppositeDeg;
}

// Returns the vector from one point to another on the ground, with x to the east and y to the north.
PointD Direction(MapPoint from, MapPoint to) {
  const double shrink = std::cos(MapToGeo(from).lat * kRadPerDeg);
  return {(1.0 * to.x - from.x) * shrink, 1.0 * to.y - from.y};
}

// Returns the angle from the entry to the exit, measured against the direction of the traffic.
int ExitAngle(const RouteItem& entryItem, const RouteItem& exitItem, bool driveOnLeft) {
  const PointD entry = Direction(entryItem.approachPoint, entryItem.junctionPoint);
  const PointD back = Direction(exitItem.departurePoint, exitItem.junctionPoint);
  const double cross = back.y * entry.x - back.x * entry.y, dot = back.x * entry.x + back.y * entry.y;
  const int angle = SaturateCast<int>(std::atan2(std::abs(cross), dot) * kDegPerRad + 1e-6);
  if (driveOnLeft ? cross < 0 : cross > 0) return 360 - angle;
  constexpr int kTurnsBackDeg = 14;  // Half a step of the pictures.
  return angle < kTurnsBackDeg ? 360 : angle;
}

ImageLayers RoundaboutLayers(const PanelManeuver& maneuver) {
  const RouteItem& entry = maneuver.items[0];
  const RouteItem& last = LastJunction(maneuver);
  // A route that begins on the roundabout passes exits from its first junction on.
  int exits = entry.roadKind == kRoundaboutRoad && entry.enterableCount > 0;
  for (const RouteItem* item = &entry; item != &last; ++item) {
    // At the way out the other road is the roundabout itself.
    const bool isWayOut = item + 1 == &last;
    exits += item[1].enterableCount > 0 && (isWayOut || !IsSameExit(item[0], item[1], maneuver.driveOnLeft));
  }
  return {
      FormatWide(u"navPanel_man1_k_exit_%02d|navPanel_man1_k_exit_mask", exits),
      RoundaboutImageName(ExitAngle(entry, last, maneuver.driveOnLeft)) + (maneuver.driveOnLeft ? u"_flip_ver" : u"")};
}

// Without the other roads, a fork's arrow can't tell its side but by pointing there.
int AngleAlone(const PanelManeuver& maneuver) {
  const int turnDeg = TurnAngle(maneuver.kind, maneuver.items[0].turnAngle);
  if (maneuver.kind == PanelKind::kKeepLeft) return std::min(turnDeg, -1);
  return maneuver.kind == PanelKind::kKeepRight ? std::max(turnDeg, 1) : turnDeg;
}

bool TurnsBackRight(const PanelManeuver& maneuver) {
  return !maneuver.items.empty() && maneuver.items[0].turnAngle > 0;
}

}  // namespace

int ManeuverSector(int angleDeg) {
  constexpr double kSectorDeg = 22.5;
  const int sector = static_cast<int>(std::lround(angleDeg / kSectorDeg));
  return sector != 0 ? sector : (angleDeg > 0) - (angleDeg < 0);
}

std::u16string RoundaboutImageName(int angleDeg) {
  constexpr int kStraightOn = 7, kLast = 13;
  constexpr double kStepDeg = 27.69;  // The pictures divide the circle into thirteen steps.
  const int step = std::min(static_cast<int>((angleDeg > 360 ? angleDeg % 360 : angleDeg) / kStepDeg + 0.5), kLast);
  return FormatWide(u"navPanel_man1_k_%02d", step == 0 ? kStraightOn : step);
}

const RouteItem& LastJunction(const PanelManeuver& maneuver) {
  const std::span<const RouteItem> items = maneuver.items;
  size_t last = 0;
  if (maneuver.kind == PanelKind::kRoundabout) {
    while (last + 1 < items.size() && items[last + 1].roadKind == kRoundaboutRoad) ++last;
  }
  return items[last];
}

ImageLayers FirstManeuverLayers(const PanelManeuver& maneuver) {
  switch (maneuver.kind) {
    case PanelKind::kNone:
      return {u"navPanel_man1_c_0"};
    case PanelKind::kFinish:
      return {u"navPanel_man1_finish"};
    case PanelKind::kStopover:
      return {u"navPanel_man1_point"};
    case PanelKind::kUturn:
      return {TurnsBackRight(maneuver) ? u"navPanel_man1_uturn2" : u"navPanel_man1_uturn"};
    case PanelKind::kRoundabout:
      return maneuver.items.empty() ? ImageLayers() : RoundaboutLayers(maneuver);
    case PanelKind::kLeft:
    case PanelKind::kRight:
    case PanelKind::kKeepLeft:
    case PanelKind::kKeepRight:
      return maneuver.items.empty() ? ImageLayers() : JunctionLayers(maneuver.kind, maneuver.items[0]);
  }
  return {u"navPanel_man1_NoRoute"};
}

ImageLayers SecondManeuverLayers(const PanelManeuver& maneuver) {
  switch (maneuver.kind) {
    case PanelKind::kFinish:
      return {u"navPanel_man2_finish"};
    case PanelKind::kStopover:
      return {u"navPanel_man2_point"};
    case PanelKind::kUturn:
      return {TurnsBackRight(maneuver) ? u"navPanel_man2_uturn2" : u"navPanel_man2_uturn"};
    case PanelKind::kRoundabout:
      return {maneuver.driveOnLeft ? u"navPanel_man2_k_left" : u"navPanel_man2_k"};
    default:
      return maneuver.items.empty() ? ImageLayers() : ImageLayers{ArrowName(2, AngleAlone(maneuver))};
  }
}
