// Ties maneuvers together that follow each other closely: they are spoken in one phrase, as one pair, or become one turn.
#pragma once

#include <span>

#include "guidance/maneuvers/ManeuverContext.h"

namespace maneuvers {

// A maneuver this close behind another is announced with it.
constexpr double kThenM = 220;
// Closer than this, the distance between the two isn't spoken.
constexpr double kNearM = 70;

// The last pass over the nodes: they must have their types and their road objects.
void LinkCloseManeuvers(const ManeuverContext& context, std::span<ManeuverNode> nodes);

}  // namespace maneuvers
