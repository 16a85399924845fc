// Streets drawn in metres, x east and y north, as a chart of their own. Streets meet wherever they share a point.
#pragma once

#include <map>
#include <numbers>

#include "VmJCore/Route/RoadChart.h"
#include "support/Navigator.h"

class Streets {
public:
  using Road = RoadChart::Road;
  using Vec = demo::Vec;
  static constexpr Road kOneWay = {.speedBackKmh = 0};

  // Mirrored streets have east and west exchanged, and left-hand traffic.
  explicit Streets(bool isMirrored = false) : east_(isMirrored ? -10 : 10) { chart_.leftTraffic = isMirrored; }

  // Each piece between two points is an element.
  Streets& Add(const demo::Line& line, Road road = {}) {
    road.street = ++streets_;
    for (size_t i = 0; i + 1 < line.size(); ++i) AddCurve({line[i], line[i + 1]}, road);
    return *this;
  }
  // The whole line is one element.
  Streets& AddCurve(const demo::Line& line, Road road = {}) {
    RoadChart::Points points;
    for (const Vec place : line) points.push_back(ToSheet(place));
    road.from = JunctionAt(points.front());
    road.to = JunctionAt(points.back());
    chart_.Add(points, road);
    return *this;
  }
  // Of radius 20, with one of its points in each compass direction.
  Streets& AddRoundabout(Vec centre) {
    constexpr int kPieces = 16;
    demo::Line ring;
    for (int i = 0; i <= kPieces; ++i) {
      const double angle = 2 * std::numbers::pi * i / kPieces;
      ring.push_back(centre + Vec{std::cos(angle), std::sin(angle)} * 20);
    }
    return Add(ring, {.speedKmh = 30, .speedBackKmh = 0, .kind = RoadKind::kRoundabout});
  }

  // Ends the drawing.
  MapsDocument& Open() {
    folder_.Write("streets.trmap", chart_.Build());
    MapsDocument& maps = start_.emplace().maps;
    source_.emplace(maps, 0);
    return maps;
  }
  GeoPoint At(Vec place) { return source_->SheetToGeo({place.x * east_, place.y * -10}); }

private:
  PlanePoint ToSheet(Vec place) const {
    return {int32_t(std::lround(place.x * east_)), int32_t(std::lround(place.y * -10))};
  }
  uint32_t JunctionAt(PlanePoint point) {
    return junctions_.emplace(std::pair(point.x, point.y), junctions_.size()).first->second;
  }

  const double east_;  // in sheet units
  RoadChart chart_;
  std::map<std::pair<int32_t, int32_t>, uint32_t> junctions_;
  uint32_t streets_ = 0;
  MapFolder folder_;
  std::optional<Start> start_;
  std::optional<jRouteMapSource> source_;
};
