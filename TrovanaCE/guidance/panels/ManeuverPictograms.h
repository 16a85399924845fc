// The pictures of the next two maneuvers, as layers of the skin's images: an arrow that follows the real angle over thin
// lines for the junction's other roads, a roundabout with its exit number, or a fixed picture.
//
// Angles are degrees, 0 straight on and positive to the right. Pure functions.
#pragma once

#include <span>

#include "VmJCore/Route/result/GuidanceTypes.h"
#include "guidance/panels/PanelImage.h"

// What the first picture shows when there is no maneuver to show.
constexpr PanelKind kPanelNoRoute = static_cast<PanelKind>(-1);

struct PanelManeuver {
  PanelKind kind = kPanelNoRoute;
  std::span<const RouteItem> items;  // The maneuver's own comes first, and those behind it follow. It may be empty.
  bool driveOnLeft = false;
};

// Returns the junction where the maneuver ends: the way out of a roundabout, or else the first. There must be an item.
const RouteItem& LastJunction(const PanelManeuver& maneuver);

ImageLayers FirstManeuverLayers(const PanelManeuver& maneuver);
// The smaller picture has no other roads and no exit number.
ImageLayers SecondManeuverLayers(const PanelManeuver& maneuver);

// Returns the angle in steps of 22.5 degrees. Only 0 gives 0.
int ManeuverSector(int angleDeg);
std::u16string RoundaboutImageName(int angleDeg);
