#include "VmJCore/Route/search/PathSearch.h"

uint32_t PathSearch::UpdateBest(std::span<const End> finishes, Arrival& best) const {
  for (const End& finish : finishes) {
    const uint32_t cost = table_[finish.state].cost + finish.part + finish.approach;
    if (cost < best.cost) best = {cost, &finish};
  }
  return best.cost;
}

FoundPath PathSearch::Trace(const End& finish) const {
  size_t length = 1;
  uint32_t from = finish.state;
  for (; !(from & kBegins); from = table_[from & kIndex].from) ++length;
  const End& start = starts_[from & kIndex];

  FoundPath path = {.start = start.point, .finish = finish.point};
  path.ways.reserve(length);
  for (from = finish.state; !(from & kBegins); from = table_[from & kIndex].from) {
    path.ways.push_back(jNdxGraph::WayOf(from & kIndex));
  }
  path.ways.push_back(jNdxGraph::WayOf(start.state));
  return path;
}

void PathSearch::TakeAim(const jNdxGraph& graph, float rate) {
  aim_ = {};
  const std::vector<PlanePoint>& places = graph.GetPlaces().points;
  if (places.empty() || finishes_.empty()) return;
  const auto placeOf = [&](const End& end) { return places[jNdxGraph::ElementOf(end.state)]; };
  const PlanePoint middle = placeOf(finishes_[0]);
  aim_ = {places.data(), static_cast<float>(middle.x), static_cast<float>(middle.y), 0, rate * graph.GetPlaces().share};
  for (const End& finish : finishes_) {
    const PlanePoint place = placeOf(finish);
    const float distance = std::hypot(static_cast<float>(place.x) - aim_.x, static_cast<float>(place.y) - aim_.y);
    const float length = static_cast<float>(graph.Length(jNdxGraph::ElementOf(finish.state)));
    aim_.radius = std::max(aim_.radius, distance + length + graph.GetPlaces().slack);
  }
}
