// How long a user waits for each letter typed, and for what is near.
#define BOOST_ALLOW_DEPRECATED_HEADERS  // they use them themselves
#include <boost/geometry.hpp>
#include <cmath>
#include <memory>

#include "Bench.h"
#include "StreetNames.h"
#include "TrUtils/Geo.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/ObjectSets.h"
#include "mapdata/objects/ObjectSearch.h"
#include "support/TempDevice.h"

namespace {

constexpr int kPage = 300;

// Words of street names letter by letter: the first page of hits from the second letter on.
const Bench letters([] {
  TempDevice device;
  const std::vector<std::u16string> names = StreetNames(200'000);
  Database database(names, "select rowid, name from streets where streets match ? limit 300");
  ObjectSetWriter writer(ObjectSetKind::kStreets);
  const uint16_t town = writer.AddCategory(u"Town", u"Town");
  for (const std::u16string& name : names) writer.AddNamed({}, name, town);
  const MapObjectSet set = OpenFile(writer);
  ObjectSearch search(set);

  std::vector<std::u16string> typed;
  for (size_t i = 0; i < 100; ++i) {
    for (size_t length = 2; length <= std::min<size_t>(names[i].find(u' '), 7); ++length)
      typed.push_back(names[i].substr(0, length));
  }
  Compare(
      "each_letter_of_200000_streets",
      [&] {
        uint64_t sum = 0;
        for (const std::u16string& text : typed) sum += search.Begin(text, kPage).size();
        return sum;
      },
      [&] {
        uint64_t sum = 0;
        for (const std::u16string& text : typed) sum += database.Find(text);
        return sum;
      });
});

// The ten nearest places, half of them crowded in towns, against Boost's R-tree over their bare positions.
// Both answer how far the tenth place is.
const Bench nearest([] {
  constexpr size_t kCount = 10, kPlaces = 100'000, kQueries = 200;
  TempDevice device;
  std::minstd_rand random(5);
  const auto about = [&random](double middle, double spread) {
    return middle + spread * (static_cast<double>(random()) / random.max() - 0.5);
  };
  std::vector<GeoPoint> towns(100);
  for (GeoPoint& town : towns) town = {about(50, 2), about(30, 3)};
  const auto anywhere = [&](size_t i) {
    const GeoPoint town = towns[i % towns.size()];
    return i % 2 ? GeoPoint{about(50, 2), about(30, 3)} : GeoPoint{about(town.lat, 0.05), about(town.lon, 0.08)};
  };
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  std::vector<MapPoint> places;
  for (size_t i = 0; i < kPlaces; ++i) {
    places.push_back(GeoToMap(anywhere(i)));
    writer.AddObject(places.back(), Named(static_cast<uint16_t>(i % 30), RandomName(random)));
  }
  const MapObjectSet set = OpenFile(writer);
  ObjectSearch search(set);
  std::vector<GeoPoint> centres;
  for (size_t i = 0; i < kQueries; ++i) centres.push_back(anywhere(i));

  const auto ours = [&] {
    double sumM = 0;
    for (const GeoPoint centre : centres) {
      search.SetSearchArea(centre, 50);
      sumM += 1000 * search.Begin({}, kCount).back().distanceKm;
    }
    return static_cast<uint64_t>(sumM);
  };

  // The tree knows a plane, in metres, which is true to scale along the middle of the land.
  namespace bg = boost::geometry;
  using Point = bg::model::point<double, 2, bg::cs::cartesian>;
  const auto toPlane = [](GeoPoint place) {
    constexpr double kMetresPerDeg = 111'200;
    return Point(place.lon * kMetresPerDeg * std::cos(50 * kRadPerDeg), place.lat * kMetresPerDeg);
  };
  std::vector<Point> points;
  for (const MapPoint place : places) points.push_back(toPlane(MapToGeo(place)));
  const bg::index::rtree<Point, bg::index::rstar<16>> tree(points);
  const auto theirs = [&] {
    double sumM = 0;
    for (const GeoPoint centre : centres) {
      const Point from = toPlane(centre);
      points.clear();
      tree.query(bg::index::nearest(from, kCount), std::back_inserter(points));
      double farthestM = 0;
      for (const Point& point : points) farthestM = std::max(farthestM, bg::distance(from, point));
      sumM += farthestM;
    }
    return static_cast<uint64_t>(sumM);
  };
  constexpr double kPlaneTolerance = 0.01;
  Compare("ten_nearest_of_100000_places", ours, theirs, kBenchRounds, kPlaneTolerance);
});

}  // namespace
