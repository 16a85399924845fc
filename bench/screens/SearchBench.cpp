// How long the user waits for a letter typed into a search list, and for the places along a long route.
#include <cmath>

#include "MapFrame.h"
#include "StreetNames.h"
#include "TrUtils/Geo.h"
#include "geo/earth/PlaneTransform.h"
#include "support/StorySearch.h"

namespace {

constexpr size_t kLetters = 5;

// Both find all hits of each of the first letters of a hundred names.
const Bench wordSearch([] {
  const std::vector<std::u16string> names = StreetNames(100'000);
  Database database(names, "select rowid from streets where streets match ?");
  SEngineListSource source;
  for (const std::u16string& name : names) source.AddItem({.name = name});
  source.BuildWordIndex();
  const auto type = [&names](auto find) {
    uint64_t hits = 0;
    for (size_t i = 0; i < 100; ++i) {
      for (size_t length = 1; length <= std::min(names[i].find(u' '), kLetters); ++length) {
        hits += find(std::u16string_view(names[i]).substr(0, length));
      }
    }
    return hits;
  };
  const auto ours = [&] { return type([&](auto text) { return source.Query(text), source.GetCount(); }); };
  const auto theirs = [&] { return type([&](auto text) { return database.Find(text); }); };
  Compare("word_search", ours, theirs, 7);
});

const Bench streetKey([] {
  Story story;
  const std::vector<std::u16string> names = StreetNames(200'000);
  ObjectSetWriter writer(ObjectSetKind::kStreets);
  const uint16_t town = writer.AddCategory(u"Town", u"Town");
  for (const std::u16string& name : names) writer.AddNamed({}, name, town);
  const auto streets = std::make_shared<MapObjectSet>(OpenFile(writer));
  const double openMs = TimeMs([&] { story.Do([&] { StreetsOfSetDlg(streets).Run(); }); });
  std::fprintf(stderr, "street_key: the list opens in %.1f ms, with its layouts\n", openMs);

  // Each step has another beginning than the one before, so that it runs a query.
  auto& list = static_cast<StreetsOfSetDlg&>(*TopScreen());
  size_t next = 0;
  const auto key = [&](size_t length) {
    while (names[next % names.size()][0] == names[(next + 1) % names.size()][0]) ++next;
    list.Show(std::u16string_view(names[++next % names.size()]).substr(0, length));
  };
  std::pair<double, size_t> worst;
  for (size_t length = 1; length <= kLetters; ++length) {
    story.Do([&] {
      const double ms = TimeMs([&] {
        for (int i = 0; i < kRepeats; ++i) key(length);
      });
      std::fprintf(stderr, "street_key: letter %zu takes %.2f ms\n", length, ms / kRepeats);
      worst = std::max(worst, {ms, length});
    });
  }
  CompareWithMapFrame(story, "street_key", [&] { key(worst.second); });
  story.Stop();
});

// A winding road with a point every 20 m, through a land of 200,000 places.
const Bench alongRoute([] {
  const Story story;
  constexpr GeoPoint kStart = {46, 10};
  const auto at = [&](double eastM, double northM) {
    return GeoToMap(OffsetPoint(OffsetPoint(kStart, eastM, 90), northM, 0));
  };
  std::minstd_rand random(5);
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  for (int i = 0; i < 200'000; ++i) {
    writer.AddObject(at(random() % 300'000, random() % 60'000 - 30'000.0), Named(1, RandomWord(random)));
  }
  const auto places = std::make_shared<MapObjectSet>(OpenFile(writer));
  std::vector<MapPoint> line;
  for (double eastM = 0; eastM < 300'000; eastM += 20) line.push_back(at(eastM, 1000 * std::sin(eastM / 5000)));

  ObjectSearchStore store;
  const double ms = TimeMs([&] {
    store.SetRouteObjects({{0, places, RouteObjectSearch(line, RouteSides::kBoth).FindObjects(*places)}});
    store.Begin({}, true);
  });
  std::fprintf(stderr, "places_along_300_km: the first page of %zu takes %.1f ms\n", store.Hits().size(), ms);
});

}  // namespace
