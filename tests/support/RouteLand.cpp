#include "support/RouteLand.h"

#include "VmJCore/Route/graph/jNdxYard.h"
#include "VmJCore/Route/roads/EdgeProjection.h"
#include "mapdata/MapFolder.h"

GeoPoint PlaceAt(Spot spot) {
  TrCamera camera;
  camera.Setup({.lon = 30, .lat = 60, .refLat = 60, .scale = 10000, .unitsPerMetre = 100000});
  return camera.ScreenToGeo(
      {static_cast<int32_t>(std::lround(spot.x * 10)), static_cast<int32_t>(std::lround(-spot.y * 10))});
}

double MetresBetween(GeoPoint place, Spot spot) { return GeoDistanceMeters(place, PlaceAt(spot)); }

std::vector<PlanePoint> LandChart::PointsOf(const std::vector<Spot>& line) const {
  const double units = isCoarse_ ? 1 : 10;
  std::vector<PlanePoint> points;
  for (const Spot spot : line) {
    points.push_back(
        {static_cast<int32_t>(std::lround(spot.x * units)), static_cast<int32_t>(std::lround(-spot.y * units))});
  }
  return points;
}

int32_t LandChart::Road(const std::vector<Spot>& line, Look look) {
  roads_.push_back({PointsOf(line), look});
  return static_cast<int32_t>(roads_.size());
}

int32_t LandChart::YardWay(const std::vector<Spot>& line) {
  yardWays_.push_back({PointsOf(line), {}});
  return static_cast<int32_t>(yardWays_.size());
}

Bytes LandChart::BuildSheet(const std::vector<Line>& lines) const {
  SheetWriter sheet({.originX = -8'000'000, .originY = -8'000'000});
  if (isCoarse_) sheet.info.scale *= 10;
  sheet.info.extent = kNoBounds;
  for (const PlanePoint corner : PointsOf({southWest_, northEast_})) sheet.info.extent.Extend(corner.x, corner.y);
  sheet.AddGeometry({{0, 0}, {0, 0}});  // element 0 is none
  sheet.AddNothing();
  for (const Line& line : lines) {
    sheet.AddAttribute(1651, SheetValueType::kUint8, uint8_t{1});
    sheet.AddLineOrArea(SheetObjectRecord::kLine, 1652, {{sheet.AddGeometry(line.points), 0}});
  }
  return sheet.Build();
}

Bytes LandChart::BuildYardGraph(const jMapIdentity& identity) const {
  const int32_t count = static_cast<int32_t>(yardWays_.size()) + 1;
  const auto startOf = [this](int32_t way) {
    return way > 0 ? yardWays_[way - 1].points.front() : yardWays_[-way - 1].points.back();
  };
  std::vector<uint16_t> lengths(1);
  for (const Line& line : yardWays_) lengths.push_back(static_cast<uint16_t>(LineLength(line.points)));
  std::vector<uint32_t> states(1), links;
  for (int32_t way = 1 - count; way < count; ++way) {
    const uint32_t first = static_cast<uint32_t>(links.size());
    const auto exit = exits_.find(way);
    for (int32_t next = 1 - count; way != 0 && next < count; ++next) {
      if (next != 0 && next != -way && startOf(next) == startOf(-way)) links.push_back(count + next);
    }
    if (exit != exits_.end()) links.push_back(exit->second.first | uint32_t{exit->second.second} / 2 << 25);
    states.push_back((exit != exits_.end() ? YardState::kExit : 0) | first << 2 |
                     (static_cast<uint32_t>(links.size()) - first) << 24);
  }
  YardHeader header;
  header.identity = identity;
  header.elementCount = count;
  header.linkCount = static_cast<uint32_t>(links.size());
  Bytes file;
  Append(file, header);
  AppendTable(file, lengths);
  AppendTable(file, states);
  AppendTable(file, links);
  return file;
}

Bytes LandChart::Build(uint32_t mapId) const {
  demo::GraphWriter graph;
  std::map<std::pair<int32_t, int32_t>, uint32_t> junctions;
  const auto junctionAt = [&](PlanePoint p) {
    return junctions.try_emplace({p.x, p.y}, junctions.size()).first->second;
  };
  for (auto [points, look] : roads_) {
    look.from = junctionAt(points.front());
    look.to = junctionAt(points.back());
    graph.AddRoad(look, points);
  }

  const jMapIdentity identity = {.mapId = mapId, .version = 1};
  const GeoPoint low = PlaceAt(southWest_), high = PlaceAt(northEast_);
  const Box box = {low.lon, low.lat, high.lon, high.lat};
  ChartWriter chart;
  const std::pair<ChartNumber, uint32_t> numbers[] = {{ChartNumber::kMapId, mapId},
                                                      {ChartNumber::kVersion, identity.version},
                                                      {ChartNumber::kMaxScale, isCoarse_ ? 2'000'000 : 50'000},
                                                      {ChartNumber::kDisplayScale, isCoarse_ ? 500'000 : 10'000},
                                                      {ChartNumber::kWest, box.Rect().left},
                                                      {ChartNumber::kSouth, box.Rect().top},
                                                      {ChartNumber::kEast, box.Rect().right},
                                                      {ChartNumber::kNorth, box.Rect().bottom},
                                                      {ChartNumber::kLeftTraffic, leftTraffic},
                                                      {ChartNumber::kRoadElements, graph.ElementCount()}};
  for (const auto& [number, value] : numbers) chart.Set(number, value);
  if (!isCoarse_) chart.Set(ChartNumber::kRegionMap, 0);
  const auto add = [&chart](ChartText role, std::string_view name, Bytes bytes) {
    chart.AddMember(name, std::move(bytes));
    chart.Set(role, name);
  };
  add(ChartText::kCoverage, "coverage", CoverageSheet(box));
  add(ChartText::kRoads, "roads", BuildSheet(roads_));
  if (hasRoadGraph) add(ChartText::kRoadGraph, "graph", graph.BuildGraph(identity));
  add(ChartText::kRoadCache, "cache", graph.BuildCache(identity, isCoarse_ ? 1 : 0.1));
  if (!yardWays_.empty()) {
    add(ChartText::kYards, "yards", BuildSheet(yardWays_));
    add(ChartText::kYardGraph, "yardgraph", BuildYardGraph(identity));
  }
  return chart.Build(1);
}

RouteLand::RouteLand(const std::vector<LandChart>& charts) : folder_(std::make_unique<MapFolder>()) {
  for (uint32_t id = 1; id <= charts.size(); ++id)
    folder_->Write(std::to_string(id) + ".trmap", charts[id - 1].Build(id));
  start_ = std::make_unique<Start>();
  points.SetFolder(u"\\Navi\\");
  Restart();
}

RouteLand::~RouteLand() = default;

MapsDocument& RouteLand::Maps() { return start_->maps; }

int RouteLand::Chart(uint32_t mapId) {
  const std::span<const ChartRecord> charts = Maps().Charts();
  return static_cast<int>(std::ranges::find(charts, mapId, &ChartRecord::mapId) - charts.begin());
}

void RouteLand::Restart() {
  manager.reset();
  manager = std::make_unique<jRouteManager>(Maps());
  manager->SetRouteSet(&points);
}

bool RouteLand::Route(const std::vector<Spot>& spots) {
  points.ClearCurrent();
  points.SetStart(PlaceAt(spots.front()));
  for (size_t i = 1; i + 1 < spots.size(); ++i) points.AddVia(PlaceAt(spots[i]));
  points.SetFinish(PlaceAt(spots.back()));
  return manager->MakeRoute();
}

std::vector<int32_t> RouteLand::Ways() const {
  std::vector<int32_t> ways;
  for (const jRouteRecord& record : Records()) ways.insert(ways.end(), record.ways.begin(), record.ways.end());
  return ways;
}

std::vector<LandChart> TownsInACountry(int townCount) {
  constexpr LandChart::Look kHighway = {.speedKmh = 90, .speedBackKmh = 90};
  std::vector<LandChart> charts;
  LandChart country({-1000, -3000}, {townCount * 4000.0, 3000}, true);
  for (int i = 0; i < townCount; ++i) {
    const double west = i * 4000;
    LandChart& town = charts.emplace_back(Spot{west, -1000}, Spot{west + 3000, 1000});
    town.Road({{west - 100, 0}, {west + 1500, 0}}, kHighway);
    town.Road({{west + 1500, 0}, {west + 3100, 0}}, kHighway);
    town.Road({{west + 1500, 0}, {west + 1500, 500}});
    for (double x = west - 500; x < west + 3500; x += 1000) country.Road({{x, 0}, {x + 1000, 0}}, kHighway);
  }
  charts.push_back(country);
  return charts;
}
