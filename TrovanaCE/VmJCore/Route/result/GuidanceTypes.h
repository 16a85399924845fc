// What guidance knows of the record that is being driven: its maneuvers, the look of its junctions, and how far the car has
// come. Guidance fills all of it, the route manager keeps it, and everybody reads it through jRouteResult.
//
// Angles are degrees that grow clockwise on a map with north up, so a right turn is positive. kUnset marks an angle, a
// distance or a time that isn't known. Core thread only.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "VmJCore/Route/RouteMath.h"
#include "VmJCore/Route/result/RouteRecord.h"
#include "VmJCore/Route/roads/EdgeProjection.h"

// What an element looks like near one of its ends, in sheet units.
struct EdgeEnd {
  PlanePoint junction;
  PlanePoint reference;     // some way into the element
  int16_t junctionTag = 0;  // the heights of these two points
  int16_t referenceTag = 0;
};

// A road element as it is driven.
struct ManeuverEdge {
  int32_t element = 0;               // a way: negative against the element's points
  uint32_t roadId = 0;               // equal on all elements of one street
  double startAngle = kUnset;        // from where the road leads, back to the first junction
  double endAngle = kUnset;          // from the last junction back to where the road comes from
  double startCornerAngle = kUnset;  // both again, but within a few metres of the junction
  double endCornerAngle = kUnset;
  double relAngleMirrored = kUnset;  // relAngle, negated when the route turns left at this junction
  double relAngle = kUnset;          // against the road that arrives at the junction
  EdgeEnd start;
  EdgeEnd end;
  uint32_t length = 0;  // the sheet units that are driven
  uint32_t graphLength = 0;
  bool allowed = true;        // the car may enter it from the junction
  bool allowedAgain = false;  // the same for branches, but false for the elements of the route
  bool twoWay = false;
  uint8_t speed = 0;  // km/h
  uint32_t kind = 0;
  uint32_t category = 0;
  uint32_t rank = 0;    // greater for more important roads
  bool flag29 = false;  // two bits of its record in the road cache
  bool flag30 = false;
  uint32_t yard = kNoIndex;  // the place of its name among the record's names; none for an unnamed road
};

enum class ManeuverType : uint32_t {
  kNone,
  kKeepCentre,
  kTurn,  // also out of a roundabout
  kSharpTurn,
  kKeepSide,       // at a fork, to the side that the node's left tells
  kKeepOtherSide,  // and to the opposite one
  kUturn,
  kTurnBack,  // at once: the next element is this one in reverse
  kRoundabout,
  kEnd,  // of a record: its finishKind tells which
  kMerge,
  kTurnBackStretch,  // the route enters a road that it later comes back along
};

// One element of the route, and the junction at its end.
struct ManeuverNode {
  uint32_t index = 0;
  ManeuverEdge edge;
  ManeuverNode* next = nullptr;  // its neighbours in the list
  ManeuverNode* prev = nullptr;
  std::vector<ManeuverEdge> branches;  // the other roads that leave the junction
  std::u16string_view roadName = {};   // that of the element, as the list's record has it

  ManeuverType type = ManeuverType::kNone;
  bool left = false;
  bool announce = true;       // false when it is part of another maneuver
  uint32_t count = 0;         // which road or exit to take; 0 when that needn't be said
  uint32_t count2 = 0;        // the exits that are passed on the left side of a roundabout
  uint32_t markDistance = 0;  // metres back to the nearest junction that could be mistaken for this one
  bool then = false;          // another maneuver follows within 220 m
  bool near = false;          // within 70 m
  bool combined = false;      // this turn and the next are spoken as one
  bool oneway = false;        // a stretch of one-way roads follows
  double turnAngle = kUnset;

  // Codes of road objects such as bridges: on this element, on the next, and soon after the maneuver.
  uint32_t objectAt = 0;
  uint32_t objectTo = 0;
  uint32_t objectAhead = 0;
  uint32_t landmark = 0;  // at the junction

  // Metres and seconds; the first three count from the start of the element.
  double distToManeuver = kUnset;
  double distToEnd = kUnset;
  double timeToEnd = kUnset;
  double length = kUnset;
  double travelTime = kUnset;
  const ManeuverNode* nextManeuver = nullptr;  // at whose end distToManeuver ends; it may lie behind a border
  const jRouteRecord* endOf = nullptr;         // the record that ends here, when the type is kEnd
};

// Nobody changes a list once it is shared. It can't be copied, since its nodes point at each other.
struct ManeuverList {
  struct IndexEntry {
    int32_t element = 0;
    uint32_t node = 0;
  };

  ManeuverList() = default;
  ManeuverList(const ManeuverList&) = delete;
  ManeuverList& operator=(const ManeuverList&) = delete;

  jRouteRecord route;
  std::vector<ManeuverNode> nodes;  // one for each way of the record
  std::vector<IndexEntry> elementIndex;
  // That of the next record, when a maneuver lies close behind the border at the end of this one. The last node leads on to
  // it, and its nodes are numbered on from these.
  std::shared_ptr<ManeuverList> beyond;

  // Fills elementIndex from the nodes.
  void BuildIndex();
  // The first node that drives the way; kNoIndex when none does.
  uint32_t FindNodeIndexByElement(int32_t way) const;
};

// The junction at the end of a node, as pictograms and arrows draw it. The last item of a record is empty.
struct RouteItem {
  static constexpr uint32_t kMaxBranches = 15;

  uint8_t enterableCount = 0;
  uint8_t otherCount = 0;
  uint8_t roadKind = 0;
  uint16_t itemsAfter = 0;
  int16_t turnAngle = 0;
  std::array<int16_t, kMaxBranches> enterableAngles = {};
  std::array<int16_t, kMaxBranches> otherAngles = {};
  uint32_t distToEnd = 0;  // whole metres and seconds
  uint32_t length = 0;
  uint32_t timeToEnd = 0;
  MapPoint approachPoint;  // some way before the junction; all three are map units, not the sheet's
  MapPoint junctionPoint;
  MapPoint departurePoint;  // some way behind it
  int16_t approachTag = 0;  // the heights of the three points
  int16_t junctionTag = 0;
  int16_t departureTag = 0;
};

// A maneuver as the panels show it.
enum class PanelKind : int16_t {
  kNone = 0,
  kFinish = 1,
  kLeft = 3,
  kRight = 4,
  kKeepLeft = 5,
  kKeepRight = 6,
  kUturn = 7,
  kRoundabout = 8,
  kStopover = 10,
};

// What the last fix brought.
struct GuidanceState {
  RouteEndpoint fix;
  RouteEndpoint routePosition;  // on the road, with the road's course
  RouteTotals totals;
  std::u16string currentRoad;
  std::u16string nextRoad;          // the one that is taken at the next maneuver
  double distToManeuver = kUnset;   // metres to the next maneuver
  double distNextToAfter = kUnset;  // from there to the one after it
  PanelKind nextKind = PanelKind::kNone;
  PanelKind afterKind = PanelKind::kNone;
  uint16_t currentNode = kNoIndex16;
  uint16_t nextNode = kNoIndex16;
  uint16_t afterNode = kNoIndex16;
};

// The record that is being driven, and the car on it. The route manager has one.
struct RouteGuidance {
  // The manager sets these, and resets the next group, whenever the route changes.
  std::shared_ptr<const ManeuverList> maneuvers;  // null without a route
  std::vector<RouteItem> items;
  uint32_t recordIndex = kNoIndex;  // among all records of the route

  RouteTotals totals;
  GuidanceState state;
  int32_t lastElement = 0;            // the way of the last step
  uint32_t currentNode = kNoIndex;    // its node
  uint32_t maneuverNode = kNoIndex;   // the same, but only while the car is matched to the road
  uint32_t polylinePoint = kNoIndex;  // the segment of the record's points that the car is on
  double segmentFraction = 0;

  // These last from one route to the next.
  EdgeProjection matchDetail;
  bool moving = false;
  uint32_t lastTick = 0;

  // Forgets the last fix but keeps the totals.
  void ResetGuidanceState() {
    const RouteTotals kept = state.totals;
    ClearGuidanceState();
    state.totals = kept;
  }
  void ClearGuidanceState() { state = {}; }
};
