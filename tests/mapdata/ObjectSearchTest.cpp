#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "TrUtils/Geo.h"
#include "View/style/PoiTagIndex.h"
#include "View/style/TrDictionary.h"
#include "mapdata/ObjectSearch.h"
#include "mapdata/ObjectSets.h"
#include "mapview/geo/PlaneTransform.h"

namespace {

struct Known {
  MapPoint at;
  uint16_t code;
  std::u16string name;
};

std::u16string Upper(std::u16string text) {
  for (char16_t& c : text) c = WcharToUpper(c);
  return text;
}

// Whether a word begins with the text, found the long way round.
bool HasWord(const std::u16string& name, const std::u16string& text) {
  constexpr std::u16string_view kBefore = u" -([.'«№";
  const std::u16string capitals = Upper(name), wanted = Upper(text);
  for (size_t start = 0; start < name.size(); ++start) {
    if (start > 0 && kBefore.find(name[start - 1]) == kBefore.npos) continue;
    size_t at = start, matched = 0;
    while (matched < wanted.size() && at < name.size()) {
      if (capitals[at] == wanted[matched]) {
        ++matched;
      } else if (capitals[at] != u'№') {
        break;
      }
      ++at;
    }
    if (matched == wanted.size()) return true;
  }
  return false;
}

TrDictionary& Classes() {
  static TrDictionary dictionary;
  dictionary.ParseText(
      u"<dict><objects><category acron=\"A\" name=\"a\" flags=\"0b1010000\">"
      u"<obj acron=\"CAFE__\" name=\"Cafe\" code=\"1\" flags=\"0b0\"/><obj acron=\"FUEL__\" name=\"Fuel\" code=\"2\" flags=\"0b0\"/>"
      u"<obj acron=\"BANK__\" name=\"Bank\" code=\"3\" flags=\"0b0\"/></category></objects></dict>",
      1);
  return dictionary;
}

}  // namespace

TEST(ObjectSearch, FindsWhatAPlainScanFinds) {
  std::minstd_rand random(1);
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  std::vector<Known> all;
  for (int i = 0; i < 6000; ++i) {
    // Half of them crowd in a town.
    const double spread = i % 2 ? 0.02 : 0.5;
    const auto offset = [&] { return spread * (static_cast<double>(random() % 2001) / 1000 - 1); };
    Known known{GeoToMap({50 + offset(), 30 + offset()}), static_cast<uint16_t>(1 + random() % 3), RandomName(random)};
    ASSERT_TRUE(writer.AddObject(known.at, Named(known.code, known.name)));
    all.push_back(std::move(known));
  }
  const MapObjectSet set = OpenSet(writer);
  TrDictionary& classes = Classes();
  ObjectSearch search(set);
  search.SetTypeFilter(&classes);

  for (int i = 0; i < 600; ++i) {
    std::u16string text = RandomName(random);
    text.resize(std::min<size_t>(text.size(), random() % 6));
    while (!text.empty() && IsWordDelimiter(text[0])) text.erase(0, 1);
    const GeoPoint centre = {49.9 + random() % 200 / 1000.0, 29.9 + random() % 200 / 1000.0};
    const double radius = std::vector<double>{0, 0.5, 5, 30}[random() % 4];
    const uint16_t off = random() % 4;  // this class isn't wanted
    classes.SetGroupAll(TrDictionary::kSearched, true);
    if (off) classes.SetGroupFlag(classes.FindObjByCode(off), TrDictionary::kSearched, false);
    ASSERT_TRUE(search.SetSearchArea(centre, radius));

    const double cosLat = std::cos(centre.lat * kRadPerDeg);
    std::vector<double> expected;
    for (const Known& known : all) {
      const double distance = std::sqrt(MapDistanceSqM(GeoToMap(centre), known.at, cosLat)) / 1000;
      if (known.code != off && (radius == 0 || distance <= radius) && HasWord(known.name, text)) expected.push_back(distance);
    }
    std::ranges::sort(expected);

    const std::string query = WcsToMb(text) + " radius " + std::to_string(radius) + " without " + std::to_string(off);
    const size_t page = i % 2 ? all.size() : 40;
    const auto found = search.Begin(text, page);
    ASSERT_EQ(found.size(), std::min(expected.size(), page)) << query;
    EXPECT_EQ(search.HasMore(), expected.size() > page) << query;
    std::set<ObjectHandle> different;
    for (size_t k = 0; k < found.size(); ++k) {
      different.insert(found[k].object);
      EXPECT_NE(found[k].code, off);
      EXPECT_TRUE(HasWord(std::u16string(found[k].text), text)) << query;
      if (radius > 0) {
        ASSERT_NEAR(found[k].distanceKm, expected[k], 1e-6) << query;
      }
    }
    EXPECT_EQ(different.size(), found.size()) << query;
  }
}
