// How long a user waits for each letter typed, and for what is near.
#include <sqlite3.h>

#include <chrono>
#include <cmath>
#include <cstdio>
#include <memory>
#include <set>

#include "Bench.h"
#include "TrUtils/Geo.h"
#include "TrUtils/UtilFile.h"
#include "geo/PlaneTransform.h"
#include "mapdata/ObjectSets.h"
#include "mapdata/objects/ObjectSearch.h"
#include "support/TempDevice.h"

namespace {

constexpr int kPage = 300;

std::u16string RandomWord(std::minstd_rand& random) {
  constexpr std::u16string_view kSyllables[] = {u"ma", u"ne", u"ro", u"sti", u"la", u"gra", u"du",
                                                u"vi", u"ko", u"lo", u"be",  u"ha", u"ter", u"nov",
                                                u"so", u"pe", u"ži", u"mi",  u"ta", u"rin"};
  std::u16string word;
  for (uint32_t i = 2 + random() % 3; i > 0; --i) {
    // Some are much more common than others, as in any language.
    const uint32_t pick = random() % 400;
    word += kSyllables[pick * pick / 8000];
  }
  word[0] = WcharToUpper(word[0]);
  return word;
}

std::vector<std::u16string> StreetNames(size_t count) {
  constexpr std::u16string_view kKinds[] = {u" Street", u" Road", u" Lane", u" Square"};
  std::minstd_rand random(3);
  std::set<std::u16string> names;
  while (names.size() < count) {
    std::u16string name = RandomWord(random);
    if (random() % 2) name += u" " + RandomWord(random);
    names.insert(name.append(kKinds[random() % 4]));
  }
  std::vector<std::u16string> shuffled(names.begin(), names.end());
  std::ranges::shuffle(shuffled, random);
  return shuffled;
}

class Database {
public:
  explicit Database(const std::vector<std::u16string>& names) {
    sqlite3_open(":memory:", &database_);
    Run("create virtual table streets using fts5(name, prefix='1 2 3'); begin");
    sqlite3_stmt* insert = Prepare("insert into streets values (?)");
    for (const std::u16string& name : names) {
      const std::string text = WcsToMb(name);
      sqlite3_bind_text(insert, 1, text.data(), static_cast<int>(text.size()), SQLITE_TRANSIENT);
      sqlite3_step(insert);
      sqlite3_reset(insert);
    }
    sqlite3_finalize(insert);
    Run("commit; insert into streets(streets) values ('optimize')");
    query_ = Prepare("select rowid, name from streets where streets match ? limit 300");
  }
  ~Database() {
    sqlite3_finalize(query_);
    sqlite3_close(database_);
  }
  Database(const Database&) = delete;
  Database& operator=(const Database&) = delete;

  size_t Find(std::u16string_view prefix) {
    const std::string text = "\"" + WcsToMb(prefix) + "\" *";
    sqlite3_bind_text(query_, 1, text.data(), static_cast<int>(text.size()), SQLITE_STATIC);
    size_t count = 0;
    while (sqlite3_step(query_) == SQLITE_ROW) count += sqlite3_column_bytes(query_, 1) != 0;
    sqlite3_reset(query_);
    return count;
  }

private:
  void Run(const char* statement) { sqlite3_exec(database_, statement, nullptr, nullptr, nullptr); }
  sqlite3_stmt* Prepare(const char* statement) {
    sqlite3_stmt* prepared = nullptr;
    sqlite3_prepare_v2(database_, statement, -1, &prepared, nullptr);
    return prepared;
  }

  sqlite3* database_ = nullptr;
  sqlite3_stmt* query_ = nullptr;
};

// The set as a chart has it: in a file.
MapObjectSet OpenFile(ObjectSetWriter& writer) {
  constexpr std::u16string_view kPath = u"\\objects";
  UtilFile file{std::u16string(kPath)};
  const std::vector<uint8_t> bytes = writer.Finish();
  file.OpenWrite();
  file.Write(bytes.data(), bytes.size());
  file.Close();
  auto stream = std::make_unique<jFileStream>();
  stream->Open(kPath);
  MapObjectSet set;
  set.Open(std::move(stream), kCpUtf8);
  return set;
}

// Words of street names letter by letter: the first page of hits from the second letter on.
const Bench letters([] {
  TempDevice device;
  const std::vector<std::u16string> names = StreetNames(200'000);
  Database database(names);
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
