// Searches inside a yard: from place to place, and from a place to the ways out.
#include "VmJCore/Route/search/RouteSearch.h"

namespace {

// Yards don't hang together, and each is small. Whether there is a way, the search tells.
std::vector<bool> ElementsOfYard(const jNdxGraph& graph, uint32_t element) {
  std::vector<bool> isInYard(graph.ElementCount());
  std::vector<uint32_t> elements;
  const auto add = [&](uint32_t found) {
    if (isInYard[found]) return;
    isInYard[found] = true;
    elements.push_back(found);
  };
  add(element);
  for (size_t i = 0; i < elements.size(); ++i) {
    const uint32_t state = graph.StateOf(static_cast<int32_t>(elements[i]));
    for (const uint32_t way : {state, graph.ReverseOf(state)}) {
      for (const RoadLink link : graph.LinksOf(way)) add(graph.ElementOf(link.Target()));
    }
  }
  return isInYard;
}

}  // namespace

jSearchResult RouteSearch::FindYardRoute(const jNdxYard& yard, const jRoadPoint& start, const jRoadPoint& finish) {
  const jNdxGraph& graph = yard.Graph();
  const ShortestCost cost(graph, false);
  return FindItems(search_, graph, yard.Cache(), cost, FastestCost(graph, yard.Cache(), false), {&start, 1},
                   {&finish, 1});
}

std::vector<RouteSearch::ExitRoute> RouteSearch::FindExitRoutes(const jNdxYard& yard, jRoadPoint place,
                                                                YardDrive drive) {
  if (place.element <= 0 || static_cast<uint32_t>(place.element) >= yard.Graph().ElementCount()) return {};
  const std::vector<bool> isInYard = ElementsOfYard(yard.Graph(), static_cast<uint32_t>(place.element));
  // Nothing leads on from an exit, but that doesn't make it a dead end where the car would have to turn round.
  const int32_t outwards = (place.direction != 0) == (drive == YardDrive::kOut) ? place.element : -place.element;
  if (place.oneDirection && std::ranges::count(yard.Exits(), outwards, &jNdxYard::Exit::way) != 0) {
    place.oneDirection = jRoadPoint::kStrictly;
  }
  std::vector<ExitRoute> routes;
  for (const jNdxYard::Exit& exit : yard.Exits()) {
    if (!isInYard[static_cast<uint32_t>(std::abs(exit.way))]) continue;
    jRoadPoint gate = {.element = std::abs(exit.way), .position = exit.way > 0 ? uint8_t{255} : uint8_t{0}};
    gate.oneDirection = jRoadPoint::kStrictly;
    gate.direction = (exit.way > 0) == (drive == YardDrive::kOut);
    jSearchResult route =
        drive == YardDrive::kOut ? FindYardRoute(yard, place, gate) : FindYardRoute(yard, gate, place);
    if (!route.items.empty()) routes.push_back({exit, std::move(route)});
  }
  return routes;
}
