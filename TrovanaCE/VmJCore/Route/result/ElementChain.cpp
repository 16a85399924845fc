#include "VmJCore/Route/result/ElementChain.h"

#include <algorithm>
#include <cstdlib>

#include "TrUtils/NumCast.h"
#include "VmJCore/Route/roads/RouteMapSource.h"

namespace {

// The points of one way in the order in which they are driven.
struct Shape {
  std::vector<PlanePoint> points;
  std::vector<int16_t> heights;
};

void ReadShape(jRouteMapSource& source, int32_t way, Shape& shape) {
  SheetElement element;
  if (!source.ReadElement(static_cast<uint32_t>(std::abs(way)), element)) element = {};
  shape.points.assign(element.points.begin(), element.points.end());
  shape.heights.assign(element.heights.begin(), element.heights.end());
  shape.heights.resize(shape.points.size());
  if (way < 0) {
    std::ranges::reverse(shape.points);
    std::ranges::reverse(shape.heights);
  }
}

// The same place, counted as the way is driven. What lies past the end is the end.
PlaceOnElement AsDriven(PlaceOnElement place, int32_t way, uint32_t segmentCount) {
  if (place.segment >= segmentCount) place = {segmentCount - 1, 1};
  place.t = std::clamp(place.t, 0.0, 1.0);
  return way > 0 ? place : PlaceOnElement{segmentCount - 1 - place.segment, 1 - place.t};
}

void AddPlace(const Shape& shape, PlaceOnElement place, ChainLine& line) {
  const auto between = [t = place.t](double from, double to) { return from + (to - from) * t; };
  const PlanePoint a = shape.points[place.segment], b = shape.points[place.segment + 1];
  line.points.push_back({RoundCast<int32_t>(between(a.x, b.x)), RoundCast<int32_t>(between(a.y, b.y))});
  line.heights.push_back(RoundCast<int16_t>(between(shape.heights[place.segment], shape.heights[place.segment + 1])));
}

void AddPoints(const Shape& shape, uint32_t first, uint32_t end, ChainLine& line) {
  if (first >= end) return;
  line.points.insert(line.points.end(), shape.points.begin() + first, shape.points.begin() + end);
  line.heights.insert(line.heights.end(), shape.heights.begin() + first, shape.heights.begin() + end);
}

}  // namespace

ChainLine BuildChainLine(jRouteMapSource& source, std::span<const int32_t> ways, PlaceOnElement start,
                         PlaceOnElement end) {
  ChainLine line;
  Shape shape;
  for (size_t i = 0; i < ways.size(); ++i) {
    line.firstPoints.push_back(static_cast<uint32_t>(line.points.size()));
    ReadShape(source, ways[i], shape);
    if (shape.points.size() < 2) continue;
    const bool isFirst = i == 0, isLast = i + 1 == ways.size();
    const uint32_t segmentCount = static_cast<uint32_t>(shape.points.size() - 1);
    const PlaceOnElement from = isFirst ? AsDriven(start, ways[i], segmentCount) : PlaceOnElement{};
    const PlaceOnElement to = isLast ? AsDriven(end, ways[i], segmentCount) : PlaceOnElement{};
    const bool isBehind = to.segment < from.segment || (to.segment == from.segment && to.t < from.t);
    if (isFirst && isLast && isBehind) return line;

    if (isFirst) AddPlace(shape, from, line);
    AddPoints(shape, isFirst ? from.segment + 1 : 0, isLast ? to.segment + 1 : segmentCount + 1, line);
    if (isLast) AddPlace(shape, to, line);
  }
  return line;
}
