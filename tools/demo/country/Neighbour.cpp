// Generates the second country: one small inland town, through which the program's demonstration drive runs.
#include "country/Country.h"

namespace demo {

namespace {

constexpr double kHalfSide = 2600;

// Returns a road from the town's centre through a point and on over the border.
DrawnLine RoadThrough(Vec place, LineKind grade, uint16_t route) {
  const Vec way = Unit(place), aside = LeftOf(way);
  const Line through = {{0, 0}, place * 0.3 + aside * 40, place * 0.65 - aside * 90, place, way * (2 * kHalfSide)};
  return {grade, route, Smooth(through, 40)};
}

DrawnLine RingRoad(double radius, LineKind grade) {
  Line ring;
  for (int i = 0; i < 9; ++i) ring.push_back(Vec{std::cos(i * 0.698), std::sin(i * 0.698)} * (radius + i % 3 * 15));
  ring = SmoothRing(ring, 25);
  ring.push_back(ring.front());
  return {grade, 0, ring};
}

River MakeBrook() {
  constexpr Vec kCourse[] = {{-3000, -1300}, {-1700, -350}, {-900, 520}, {-150, 1150}, {900, 1500}, {3000, 2300}};
  River river = {.name = u"Vedra", .middle = Smooth(kCourse, 40)};
  river.left = Beside(river.middle, 28);
  river.right = Beside(river.middle, -28);
  return river;
}

}  // namespace

Country MakeNeighbour() {
  Country country;
  country.name = u"Vedranija";
  country.capital = {(kDriveStart.lat + kDriveFinish.lat) / 2, (kDriveStart.lon + kDriveFinish.lon) / 2};
  const Vec start = country.FromGeo(kDriveStart), finish = country.FromGeo(kDriveFinish);
  const Box box = Box{{0, 0}, {0, 0}}.Grown(kHalfSide);

  Landscape& land = country.land;
  land.coast = OutlineOf(box.Grown(10 * kHalfSide));  // The coast lies far outside the chart.
  land.rivers = {MakeBrook()};
  land.towns = {{u"Vedrograd", {0, 0}, 720, 14000, false},
                {u"Donja Vedra", start + Vec{-40, 60}, 260, 900, false},
                {u"Gornja Vedra", finish + Vec{40, -60}, 260, 800, false}};
  land.lines = {RoadThrough(start, LineKind::kTrunkRoad, 41),
                RoadThrough(finish, LineKind::kTrunkRoad, 42),
                RoadThrough({1500, 700}, LineKind::kMainRoad, 43),
                RoadThrough({-700, -1500}, LineKind::kMainRoad, 44),
                RingRoad(410, LineKind::kStreet),
                RingRoad(660, LineKind::kSecondaryRoad)};
  country.regions.push_back(MakeRegion(land, box, {.villages = 0}, country.name));
  return country;
}

}  // namespace demo
