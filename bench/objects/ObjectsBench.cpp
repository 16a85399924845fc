// How long a user waits for each letter typed, and for what is near.
#include <chrono>
#include <cmath>
#include <cstdio>
#include <memory>

#include "Bench.h"
#include "StreetNames.h"
#include "TrUtils/Geo.h"
#include "geo/PlaneTransform.h"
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
  size_t ours = 0, theirs = 0;
  for (const std::u16string& text : typed) {
    ours += search.Begin(text, kPage).size();
    theirs += database.Find(text);
  }
  std::fprintf(stderr, "%zu queries, hits: ours %zu, theirs %zu\n", typed.size(), ours, theirs);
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

// The ten nearest places, half of them crowded in towns, against sorting the bare distances of all.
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
    uint64_t sum = 0;
    for (const GeoPoint centre : centres) {
      search.SetSearchArea(centre, 50);
      sum += search.Begin({}, kCount).size();
    }
    return sum;
  };
  std::vector<double> distances(kPlaces);
  const auto sorting = [&] {
    uint64_t sum = 0;
    for (const GeoPoint centre : centres) {
      const MapPoint from = GeoToMap(centre);
      const double cosLat = std::cos(centre.lat * kRadPerDeg);
      for (size_t i = 0; i < kPlaces; ++i) distances[i] = MapDistanceSqM(from, places[i], cosLat);
      std::ranges::partial_sort(distances, distances.begin() + kCount);
      sum += distances[0] < distances[kCount - 1];
    }
    return sum;
  };
  ours();
  const auto start = std::chrono::steady_clock::now();
  ours();
  const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
  std::fprintf(stderr, "ten nearest places: %.1f microseconds\n", time.count() / kQueries);
  Compare("ten_nearest_of_100000_places", ours, sorting, 5);
});

}  // namespace
