#include "navi/RoutePlan.h"

#include <optional>

#include "TrUtils/logs/ErrorLog.h"

namespace {

// The start moves with the simulated car.
bool HasSameGoals(const BookmarkGroup& a, const BookmarkGroup& b) { return a.vias == b.vias && a.finish == b.finish; }

}  // namespace

const BookmarkGroup& RoutePlan::Points() const {
  static const BookmarkGroup kNone;
  const BookmarkGroup* const current = points_.FindGroup(SavedRoutes::kCurrentName);
  return current ? *current : kNone;
}

void RoutePlan::TakeChanges() {
  if (HasSameGoals(Points(), rest_)) return;
  const std::optional<BookmarkPoint> start = plan_.start;
  Begin();
  // Without a start before, or without a route any more, there is none to go back to.
  if (start && plan_.start) plan_.start = start;
}

void RoutePlan::PassPoint() {
  rest_ = Points();
  points_.SetCurrent(plan_);
  if (!points_.Save()) LogPrintf("The route points could not be saved.");
  points_.SetCurrent(rest_);
}

void RoutePlan::SaveAs(std::u16string_view name) {
  TakeChanges();
  const BookmarkGroup rest = Points();
  points_.SetCurrent(plan_);
  points_.SaveRouteAs(name);
  if (!points_.Save()) LogPrintf("The route points could not be saved.");
  points_.SetCurrent(rest);
}

bool RoutePlan::PutBack() {
  TakeChanges();
  if (Points() == plan_) return false;
  points_.SetCurrent(plan_);
  return true;
}
