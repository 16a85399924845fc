// Points that the online services and the user put on the map: road reports, short texts, advertised places.
//
// They are kept in the order of their kinds, and within a kind in that of their groups, which is also the order in which
// they are drawn. Their map positions lie side by side, so that a frame passes over thousands with integer tests alone.
// Core thread only.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "TrUtils/GeoRect.h"
#include "TrUtils/MapTypes.h"
#include "TrUtils/wire/OnlineRecords.h"

struct OnlinePoint {
  static constexpr uint32_t kNoGroup = 0xFFFFFFFF;  // The point came in a list of its kind, or from the user.

  uint32_t kind = 0;  // The kind of a report, the key of a text, or the id of an advertised place.
  uint32_t group = kNoGroup;
  GeoPoint position = {};
  double time = 0;  // Days since 1899-12-30, UTC.
  std::u16string text = {};
  std::u16string label = {};  // A name in a bubble, shown as a dot while it is hidden.
  bool isLabelShown = false;
};

// What a search finds. It is a copy, and stays right when the layer changes.
struct DinPoiHit {
  GeoPoint position;
  double distanceSqM = 0;
  uint32_t kind = 0;
  double time = 0;
  std::u16string text;
};

class OnlinePoints {
public:
  std::span<const OnlinePoint> All() const { return points_; }

  // ---- Changes
  void Assign(std::vector<OnlinePoint> points);
  // Adds points of one kind that have no group. With `replace` they take the place of those that were added before.
  // A new point inherits the label of the old one of its kind at exactly its position.
  void AddUngrouped(uint32_t kind, std::vector<OnlinePoint> points, bool replace);
  // Removes every point for which the others hold one of its kind within some 30 metres, and those that have waited for
  // one for an hour.
  void RemoveConfirmed(std::span<const OnlinePoint> others);
  // Both change the first point of the kind at exactly this position, and answer false when nothing changed.
  bool SetLabel(uint32_t kind, GeoPoint position, std::u16string_view label, bool isShown);
  bool ToggleLabel(uint32_t kind, GeoPoint position);

  // ---- Searches. They add to the hits, and leave them sorted with the nearest first.
  void FindNear(GeoPoint centre, double radiusKm, std::vector<DinPoiHit>& hits) const;
  // Bit k - 1 of the mask stands for kind k. Distances count from the middle of the box.
  void FindInRect(const GeoRect& rect, uint32_t kindMask, std::vector<DinPoiHit>& hits) const;

  // Calls visit(point, mapPosition) for the points strictly inside the box, in their order.
  template <class Visit>
  void ForEachInside(const MapRect& box, Visit visit) const {
    for (size_t i = 0; i < places_.size(); ++i) {
      if (IsStrictlyInside(places_[i], box)) visit(points_[i], places_[i]);
    }
  }
  // The tests are joined without branches, because the processor would mispredict them for scattered points.
  static bool IsStrictlyInside(MapPoint at, const MapRect& box) {
    return (box.left < at.x) & (at.x < box.right) & (box.top < at.y) & (at.y < box.bottom);
  }

private:
  OnlinePoint* Find(uint32_t kind, GeoPoint position);
  void Arrange();

  std::vector<OnlinePoint> points_;
  std::vector<MapPoint> places_;  // One for each point.
};
