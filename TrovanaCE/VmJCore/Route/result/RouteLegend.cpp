#include "VmJCore/Route/result/RouteLegend.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "TrUtils/Geo.h"
#include "TrUtils/text/WideString.h"
#include "VmJCore/Route/RouteMath.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/roads/RouteMapSet.h"

namespace {

constexpr size_t kMaxName = 31;

// An end of a line, and the first other point from there.
struct LineEnd {
  PlanePoint junction;
  PlanePoint inside;
};

LineEnd EndOf(std::span<const PlanePoint> points, bool isStart) {
  const auto at = [&](size_t step) { return points[isStart ? step : points.size() - 1 - step]; };
  LineEnd end = {at(0), at(0)};
  for (size_t step = 1; step < points.size() && end.inside == end.junction; ++step) end.inside = at(step);
  return end;
}

std::optional<LineEnd> StartOf(jRouteMapSource& source, int32_t way) {
  const std::span<const PlanePoint> points = source.ReadPoints(static_cast<uint32_t>(std::abs(way)));
  return points.empty() ? std::nullopt : std::optional(EndOf(points, way > 0));
}

double DirectionOf(PlanePoint from, PlanePoint to) { return std::atan2(double(to.y) - from.y, double(to.x) - from.x); }

jLegendItem::Kind KindOfTurn(const LineEnd& in, const LineEnd& out, bool isLeftTraffic) {
  constexpr double kStraightDeg = 20, kUturnDeg = 160, kExactlyBackDeg = 179.5;
  const double turn = WrapAnglePi(DirectionOf(out.junction, out.inside) - DirectionOf(in.inside, in.junction));
  const double rightDeg = turn * kDegPerRad;
  // Cars turn round across the oncoming traffic.
  const double acrossDeg = isLeftTraffic ? rightDeg : -rightDeg;
  if (std::abs(rightDeg) > kExactlyBackDeg || acrossDeg > kUturnDeg) return jLegendItem::kUturn;
  if (std::abs(rightDeg) <= kStraightDeg) return jLegendItem::kStraight;
  return rightDeg > 0 ? jLegendItem::kRight : jLegendItem::kLeft;
}

struct Turn {
  jLegendItem::Kind kind = jLegendItem::kUnknownTurn;
  std::optional<PlanePoint> junction = {};
};

Turn TurnAt(jRouteMapSource& source, int32_t way, int32_t next) {
  const std::optional<LineEnd> in = StartOf(source, -way), out = StartOf(source, next);
  if (!in || !out) return {};
  return {KindOfTurn(*in, *out, source.IsLeftTraffic()), in->junction};
}

// A stretch without a name goes on with any road, and so does one whose name begins with the same word.
bool RoadNamesMatch(std::u16string_view stretch, std::u16string_view road) {
  if (stretch.empty() || stretch == road) return true;
  const size_t blank = stretch.find(u' ');
  return blank == road.find(u' ') && SameWord(stretch.substr(0, blank), road.substr(0, blank));
}

// Streets often begin with the same word, such as "Rue", and a turn from one into another must be listed.
bool TurnsOff(std::u16string_view road, jLegendItem::Kind turn, std::u16string_view next) {
  return (turn == jLegendItem::kRight || turn == jLegendItem::kLeft) && !road.empty() && !SameWord(road, next);
}

std::vector<jLegendItem> BuildItems(jRouteMapSource& source, const jRouteRecord& record) {
  const auto nameOf = [&record](size_t item) { return record.NameOf(item).substr(0, kMaxName); };
  const auto gapOf = [](const RouteEndMatch& end) { return GeoDistanceMeters(end.point, end.matched); };
  std::vector<jLegendItem> items = {
      {.kind = jLegendItem::kStart, .point = record.start.point},
      {jLegendItem::kApproach, gapOf(record.start), kUnset, record.start.point, std::u16string(nameOf(0))}};

  const jLegendItem kNewStretch = {.lengthM = 0, .timeSec = 0};
  jLegendItem stretch = kNewStretch;
  for (size_t i = 0; i < record.items.size(); ++i) {
    const Turn turn = i > 0 ? TurnAt(source, record.ways[i - 1], record.ways[i]) : Turn();
    if (turn.kind == jLegendItem::kUturn || !RoadNamesMatch(stretch.name, nameOf(i)) ||
        (i > 0 && TurnsOff(nameOf(i - 1), turn.kind, nameOf(i)))) {
      stretch.kind = turn.kind;
      if (turn.junction) stretch.point = record.ToGeo(*turn.junction);
      items.push_back(std::exchange(stretch, kNewStretch));
    }
    if (stretch.name.empty()) stretch.name = nameOf(i);
    const double lengthM = record.items[i].coveredLength * record.MetresPerUnit();
    const double timeSec = CalcTimeSec(lengthM, record.items[i].speed * 3.6);
    stretch.lengthM += lengthM;
    stretch.timeSec = IsValidCost(stretch.timeSec) && IsValidCost(timeSec) ? stretch.timeSec + timeSec : kUnset;
  }
  stretch.kind = jLegendItem::kLastStretch;
  stretch.point = record.finish.matched;
  items.push_back(std::move(stretch));
  items.push_back({.kind = jLegendItem::kFinish, .lengthM = gapOf(record.finish), .point = record.finish.point});
  return items;
}

}  // namespace

RouteLegendData BuildRouteLegend(const RouteMapSet& maps, std::span<const jRouteRecord> records) {
  RouteLegendData legend;
  for (const jRouteRecord& record : records) {
    RouteLegendEntry& entry = legend.emplace_back();
    const std::shared_ptr<MapRouter> router = maps.GetRouter(record.chart, record.layer);
    if (!router) continue;
    jRouteMapSource& source = router->Source();
    entry = {record.startKind, record.finishKind, record.chart, source.Identity().mapId, BuildItems(source, record)};
    if (record.finishKind == RouteEndKind::kYardExit && &record != &records.back()) {
      const LineEnd out = EndOf((&record)[1].points, true);
      entry.turnAtGate = KindOfTurn(EndOf(record.points, false), out, record.leftTraffic);
    }
  }
  return legend;
}
