// Small lands to route in, sketched in metres east and north of one origin, and a route manager over them.
//
//   LandChart town({-500, -500}, {2000, 500});
//   town.Road({{0, 0}, {1000, 0}});
//   RouteLand land({town});
//   land.Route({{100, 0}, {900, 0}});
//
// The charts have only what a chart must have: no country above them, no row index, no names.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "VmJCore/Route/RouteManager.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "tools/demo/charts/writers/GraphWriter.h"

class MapFolder;
class MapsDocument;
struct Start;

struct Spot {
  double x = 0;
  double y = 0;
};
GeoPoint PlaceAt(Spot spot);
double MetresBetween(GeoPoint place, Spot spot);

class LandChart {
public:
  using Look = demo::GraphWriter::Road;

  // A coarse chart has a unit of one metre and comes last in the atlas. The others have a unit of a tenth of a metre.
  LandChart(Spot southWest, Spot northEast, bool isCoarse = false)
      : southWest_(southWest), northEast_(northEast), isCoarse_(isCoarse) {}

  // Both return the element number. Lines meet where their ends lie on the same spot.
  int32_t Road(const std::vector<Spot>& line, Look look = {});
  int32_t YardWay(const std::vector<Spot>& line);
  // Makes a yard's way end on a road. The position along the road runs from 0 to 255.
  void YardExit(int32_t way, int32_t road, uint8_t position) { exits_[way] = {road, position}; }

  std::vector<uint8_t> Build(uint32_t mapId) const;

  bool leftTraffic = false;
  bool hasRoadGraph = true;

private:
  struct Line {
    std::vector<PlanePoint> points;
    Look look;
  };
  std::vector<PlanePoint> PointsOf(const std::vector<Spot>& line) const;
  std::vector<uint8_t> BuildSheet(const std::vector<Line>& lines) const;
  std::vector<uint8_t> BuildYardGraph(const jMapIdentity& identity) const;

  Spot southWest_;
  Spot northEast_;
  bool isCoarse_;
  std::vector<Line> roads_;
  std::vector<Line> yardWays_;
  std::map<int32_t, std::pair<int32_t, uint8_t>> exits_;
};

// A device with the charts "1.trmap", "2.trmap"... whose map ids are their numbers.
class RouteLand {
public:
  explicit RouteLand(const std::vector<LandChart>& charts);
  ~RouteLand();

  MapFolder& Folder() { return *folder_; }
  MapsDocument& Maps();
  // Returns the atlas index of the chart with this map id.
  int Chart(uint32_t mapId);
  // Makes another manager, as a new start of the program does.
  void Restart();

  // The first spot is the start and the last the finish.
  bool Route(const std::vector<Spot>& spots);
  std::span<const jRouteRecord> Records() const { return manager->GetRouteAccess().Records(); }
  // Returns the ways of all records.
  std::vector<int32_t> Ways() const;

private:
  std::unique_ptr<MapFolder> folder_;
  std::unique_ptr<Start> start_;

public:
  SavedRoutes points;
  std::unique_ptr<jRouteManager> manager;
};

// Towns in a row along y = 0, each 3 km wide with 1 km between them, and then the coarse chart of their country. A
// highway runs through all of them. In each town a street leaves it 1.5 km from the western border and runs 500 m north.
std::vector<LandChart> TownsInACountry(int townCount);
