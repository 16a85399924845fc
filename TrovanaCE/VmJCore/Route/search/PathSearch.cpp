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
  for (; !(from & kBegins); from = table_[from].from) ++length;
  const End& start = starts_[from & ~kBegins];

  FoundPath path = {.start = start.point, .finish = finish.point};
  path.ways.reserve(length);
  for (from = finish.state; !(from & kBegins); from = table_[from].from) path.ways.push_back(jNdxGraph::WayOf(from));
  path.ways.push_back(jNdxGraph::WayOf(start.state));
  return path;
}
