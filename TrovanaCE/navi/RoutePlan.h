// The points of the route as the user has set them, while a simulated drive uses them up: each stop that it reaches leaves
// the route, and at the finish all points do. Core thread only.
#pragma once

#include "VmJCore/Route/saved/SavedRoutes.h"

class RoutePlan {
public:
  // The points must outlive it.
  explicit RoutePlan(SavedRoutes& points) : points_(points) {}

  void Begin() { plan_ = rest_ = Points(); }
  // What has changed without the drive was the user, and is the plan from now on. Must be called at each step of the drive.
  void TakeChanges();
  // Must be called when the drive has reached a point. The file keeps the plan, since a power cut may end the drive.
  void PassPoint();
  // Keeps a copy of the whole plan. Must be called only during the drive.
  void SaveAs(std::u16string_view name);
  // Puts back what the drive has used up, and the start. False when nothing has changed.
  bool PutBack();

private:
  const BookmarkGroup& Points() const;

  SavedRoutes& points_;
  BookmarkGroup plan_, rest_;
};
