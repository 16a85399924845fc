// The thresholds by which junctions are judged, and the kinds of road that the rules know by name.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>

#include "VmJCore/Route/result/GuidanceTypes.h"

namespace maneuvers {

// Angles in degrees, measured from straight on.
constexpr double kSlightBend = 10;  // A smaller bend is no maneuver.
constexpr double kStraightMargin = 22.5;
constexpr double kKeepLimit = 30;   // Below it the driver keeps to a side rather than turns.
constexpr double kForkSpread = 40;  // Roads that lie closer together form a fork.
constexpr double kHalfTurn = 45;
constexpr double kBendIsTurn = 60;  // From here on a bend is a turn even without a branch.
constexpr double kTurnLimit = 150;  // From here on a turn is sharp.
constexpr double kSharpLimit = 174;

// Lengths in metres.
struct jManeuverSettings {
  static constexpr double kSeenM = 30;       // Drivers judge by so much of a road where it leads,
  static constexpr double kCornerM = 5;      // and by so much whether it bends or turns a corner.
  static constexpr double kEdgeAngleM = 40;  // The arrows on the map reach this far into an element.
  static constexpr double kUseEdgeM = 40;    // A shorter road only connects two others.
  static constexpr double kMarkerM = 100;    // A road object this far behind a maneuver is still named.
};

// Kinds of road. Most of them are also the codes of road objects, to which the last two are added.
enum Kind : uint32_t {
  kRoundaboutRoad = 1,
  kSideRoad = 2,
  kRamp = 3,
  kCrossover = 4,  // It connects two carriageways.
  kBridge = 5,
  kTunnel = 6,
  kUnderBridge = 10,
  kViaduct = 11,
  kUnderViaduct = 12,
  kCrossing = 14,
  kFuel = 16,
  kSlipRoad = 21,
  kParking = 22,
  kQuay = 24,
  kBridgeQuay = 25,
  kHighway = 27,
  kYard = 28,
};

inline bool IsHighwayCategory(uint32_t category) { return category == 9 || category == 16 || category == 18; }
inline bool IsRampKind(uint32_t kind) { return kind == kRamp || kind == kSlipRoad; }
inline bool IsKeep(ManeuverType type) {
  return type == ManeuverType::kKeepSide || type == ManeuverType::kKeepOtherSide;
}
// True when the driver is told "left".
inline bool GoesLeft(const ManeuverNode& node) { return node.left != (node.type == ManeuverType::kKeepOtherSide); }

// The branches that the car may enter, which stand before the others. Only these are a choice for the driver.
inline std::span<const ManeuverEdge> Choices(const ManeuverNode& node) {
  return {node.branches.begin(), std::ranges::partition_point(node.branches, &ManeuverEdge::allowed)};
}

// Returns how far two directions lie apart, from 0 to 180.
inline double Separation(double a, double b) { return std::fabs(AngleDiffDeg(a, b)); }

// What the rules need to know of the chart, and the lengths of the settings converted to its sheet units.
struct ManeuverContext {
  explicit ManeuverContext(double metresPerSheetUnit, bool isLeftTraffic = false, bool isSpecialMap = false)
      : metresPerUnit(metresPerSheetUnit), leftTraffic(isLeftTraffic), specialMap(isSpecialMap) {}

  uint32_t ToUnits(double metres) const { return RoundToUint(metres / metresPerUnit); }
  // Turns an angle to the right into one to the driver's own side of the road.
  double ToOwnSide(double angle) const { return leftTraffic ? -angle : angle; }

  double metresPerUnit;
  bool leftTraffic;
  bool specialMap;  // On such a chart, stretches of one-way streets are announced.
  uint32_t referenceLength = ToUnits(jManeuverSettings::kEdgeAngleM);
  uint32_t minUseEdge = ToUnits(jManeuverSettings::kUseEdgeM);
  uint32_t maxMarker = ToUnits(jManeuverSettings::kMarkerM);
};

}  // namespace maneuvers
