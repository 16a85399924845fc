// The user's own places, as they come through edits, restarts and whatever may happen to their file.
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>
#include <set>

#include "charts/OwnPlaces.h"
#include "mapdata/MapFolder.h"
#include "mapdata/ObjectSets.h"
#include "mapdata/objects/UserLayer.h"
#include "style/TrDictionary.h"

namespace {

constexpr std::u16string_view kDictionary =
    u"<d><header attrLabel=\"200\"/><objects><category acron=\"OWN___\" name=\"Mine\" flags=\"0b1010000\">"
    u"<obj acron=\"MYPLAC\" name=\"My place\" code=\"18888\" flags=\"0b0\"/></category></objects>"
    u"<attrDef code=\"200\" acron=\"NAME\" type=\"4\"/><attrDef code=\"209\" acron=\"STRNAM\" type=\"4\"/>"
    u"<attrDef code=\"217\" acron=\"OBJUSG\" type=\"1\"/><attrDef code=\"218\" acron=\"RATING\" type=\"2\"/>"
    u"<attrDef code=\"219\" acron=\"HEIGHT\" type=\"3\"/><attrDef code=\"220\" acron=\"PAYING\" type=\"6\"/></d>";

struct Places : testing::Test {
  Places() { EXPECT_TRUE(dictionary.ParseText(kDictionary, 1)); }

  void Put(const std::string& name, std::string_view text) const {
    std::ofstream(folder.Path(name), std::ios::binary) << text;
  }
  std::string Get(const std::string& name) const {
    std::ifstream file(folder.Path(name), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }

  MapFolder folder;
  TrDictionary dictionary;
};

// The program, from its start to its end.
struct Program {
  explicit Program(const Places& test, ObjectLayer kind = ObjectLayer::kOwnPlaces)
      : shown(start.maps, start.workSpace), layer(shown, kind, &test.dictionary, u"\\Maps"), kind(kind) {}

  // As the map and the searches have it.
  std::vector<LayerObject> All() {
    std::vector<LayerObject> all;
    const auto set = shown.GetObjectLayer(kind);
    for (uint32_t cell = 0; set && cell < set->Grid().CellCount(); ++cell) {
      set->ForEachInCell(cell, [&](ObjectHandle object, const ObjectRecord&) { all.push_back(Read(object)); });
    }
    return all;
  }
  std::multiset<std::u16string> Names() {
    std::multiset<std::u16string> names;
    for (const LayerObject& object : All()) {
      const std::u16string* name = object.text.FindText(kLabel);
      names.insert(name ? *name : u"");
    }
    return names;
  }
  LayerObject Read(ObjectHandle handle) {
    LayerObject object;
    EXPECT_TRUE(shown.ReadObject({kind, -1, handle}, object.at, object.text));
    return object;
  }

  Start start;
  ObjectLayers shown;
  UserLayer layer;
  ObjectLayer kind;
};

using Names = std::multiset<std::u16string>;

LayerObject Place(double lat, double lon, std::u16string_view name) {
  return {GeoToMap({lat, lon}), Named(18888, name)};
}

}  // namespace

TEST_F(Places, ComeThroughEditsAndRestarts) {
  std::minstd_rand random(1);
  std::vector<LayerObject> known;
  auto run = std::make_unique<Program>(*this);
  for (int step = 0; step < 300; ++step) {
    const auto old = known.begin() + (known.empty() ? 0 : random() % known.size());
    const double lat = random() % 160'000'001 / 1e6 - 80, lon = random() % 360'000'001 / 1e6 - 180;
    LayerObject place = Place(lat, lon, RandomName(random) + u'!');
    for (auto& value : std::vector<AttributeValue>{{209, u"Mill Lane"},
                                                   {217, -5},
                                                   {218, 0.1f},
                                                   {219, 1203.7},
                                                   {220, std::vector<uint16_t>{1, 4}},
                                                   {999, u"?"}}) {
      if (random() % 2) place.text.attributes.push_back(std::move(value));
    }
    if (known.size() > 40 || (!known.empty() && random() % 4 == 0)) {
      ASSERT_EQ(run->layer.Delete(*old), LayerChange::kSaved);
      known.erase(old);
      continue;
    }
    ObjectHandle handle = kNoObject;
    if (!known.empty() && random() % 2) {
      ASSERT_EQ(run->layer.Replace(*old, place, &handle), LayerChange::kSaved);
      known.erase(old);
    } else {
      ASSERT_EQ(run->layer.Add(place, &handle), LayerChange::kSaved);
    }
    known.push_back(run->Read(handle));
    const GeoPoint at = MapToGeo(known.back().at);
    EXPECT_NEAR(at.lat, lat, 1.1e-6);
    EXPECT_NEAR(at.lon, lon, 1.1e-6);
    EXPECT_EQ(known.back().text.attributes, place.text.attributes);

    if (random() % 4 == 0) {
      run.reset();
      run = std::make_unique<Program>(*this);
    }
    const std::vector<LayerObject> all = run->All();
    ASSERT_TRUE(std::ranges::is_permutation(all, known)) << all.size() << " of " << known.size() << ", step " << step;
  }
}

TEST_F(Places, TakeAnyNameAndRefuseWhatCantBeKept) {
  const std::u16string longest(255, u'x');
  const std::pair<std::u16string, std::u16string> names[] = {
      {u"Home|Work", u"Home Work"}, {u"Two\r\nlines", u"Two  lines"},     {u"Я", u"Я "},     {u"", u""},
      {u"|18888|", u" 18888 "},     {u"家 \U0001F3E0", u"家 \U0001F3E0"}, {longest, longest}};
  Names expected;
  Program run(*this);
  for (const auto& [name, kept] : names) {
    EXPECT_EQ(run.layer.Add(Place(51.48, 0, name)), LayerChange::kSaved);
    expected.insert(kept);
  }
  const LayerObject home = run.All()[0];
  for (const LayerObject& bad :
       {Place(1, 2, longest + u"x"), Place(80.5, 2, u"Too far north"), LayerObject{{1, 2}, {}}}) {
    EXPECT_EQ(run.layer.Add(bad), LayerChange::kRefused);
    EXPECT_EQ(run.layer.Replace(home, bad), LayerChange::kRefused);
    EXPECT_EQ(run.layer.Replace(bad, home), LayerChange::kRefused);
    EXPECT_EQ(run.layer.Delete(bad), LayerChange::kRefused);
  }
  EXPECT_EQ(run.Names(), expected);
  EXPECT_EQ(Program(*this).Names(), expected);
}

TEST_F(Places, MayLieOnTheDateLine) {
  Program run(*this);
  EXPECT_EQ(run.layer.TakeText("2|GeneralPOI|65001\n18888|Home|46.5|-14.|\n18888|Edge|65.0|180.|\n", true),
            LayerChange::kSaved);
  EXPECT_EQ(run.Names(), (Names{u"Edge", u"Home"}));
  EXPECT_EQ(Program(*this).Names(), run.Names());
}

TEST_F(Places, AreWrittenAsOthersReadThem) {
  LayerObject place = Place(-46.5, 14.020001, u"Home");
  place.text.attributes.insert(
      place.text.attributes.end(),
      {{209, u"Mill Lane"}, {217, -1}, {218, 4.5f}, {219, 1203.25}, {220, std::vector<uint16_t>{1, 4}}});
  EXPECT_EQ(Program(*this).layer.Add(place), LayerChange::kSaved);
  EXPECT_EQ(Get("Poi.bkm"),
            "2|GeneralPOI|65001\r\n"
            "18888|Home|-46.5|14.020001|209|Mill Lane|217|4294967295|218|4.5|219|1203.25|220|1,4|\r\n");
}

TEST_F(Places, AFullDiskLosesNothing) {
  for (const std::string before :
       {"2|GeneralPOI|65001\r\n18888|Home|46.5|-14|\r\n", "2|GeneralPOI|65001\n18888|Home|46.5|-14\n?"}) {
    Put("Poi.bkm", before);
    const pid_t child = fork();
    if (child == 0) {
      std::signal(SIGXFSZ, SIG_IGN);
      Program run(*this);
      const rlimit full = {60, RLIM_INFINITY}, room = {RLIM_INFINITY, RLIM_INFINITY};
      setrlimit(RLIMIT_FSIZE, &full);
      const bool isHeard = run.layer.Add(Place(46.6, -14, u"Work")) == LayerChange::kUnsaved;
      const bool isShown = run.Names() == Names{u"Home", u"Work"};
      const bool isKept = Get("Poi.bkm") == before;
      setrlimit(RLIMIT_FSIZE, &room);
      const bool isSaved = run.layer.Add(Place(46.7, -14, u"Gym")) == LayerChange::kSaved;
      _exit(isHeard && isShown && isKept && isSaved ? 0 : 1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(Program(*this).Names(), (Names{u"Gym", u"Home", u"Work"}));
  }
}

TEST_F(Places, DamageLosesOnlyItself) {
  const std::string good = "18888|Home|46.5|-14|217|3|\r\n", head = "2|GeneralPOI|65001\r\n";
  const struct {
    std::string text;
    Names names;
    bool isDamaged = true;
  } cases[] = {
      {"\xEF\xBB\xBF" + head + "\n\n" + good, {u"Home"}, false},
      {"3|generalpoi\n" + good, {u"Home"}, false},
      {"2|GeneralPOI|1251\n18000|\xC4\xEE\xEC|46.5|-14", {u"Дом"}, false},
      {head + "18888|North|80.5|-14|\n0|None|46|-14|\n18888|Here|0|-14|\n18888\n" + good, {u"Home"}},
      {head + good + "18888|Cut sho" + std::string(100, '\0'), {u"Home"}},
      {head + "18888|" + std::string(300, 'x') + "|46|-14|\n18888|Long|46|-14|209|" + std::string(70000, 'x') + "\n" +
           good,
       {u"Home"}},
      {"2|TrafficSign|65001\n" + good, {}},
      {"2|GeneralPOI|99999\n" + good, {}},
      {good, {}},
      {"", {}, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text.substr(0, 60));
    std::filesystem::remove(folder.Path("Poi.bkm.bad1"));
    Put("Poi.bkm", c.text);
    Program run(*this);
    EXPECT_EQ(run.Names(), c.names);
    EXPECT_EQ(Get("Poi.bkm"), c.text);  // until there is something to save
    Names names = c.names;
    names.insert(u"Work");
    EXPECT_EQ(run.layer.Add(Place(46.6, -14, u"Work")), LayerChange::kSaved);
    EXPECT_EQ(Program(*this).Names(), names);
    EXPECT_EQ(std::filesystem::exists(folder.Path("Poi.bkm.bad1")), c.isDamaged);
    EXPECT_EQ(Get("Poi.bkm.bad1"), c.isDamaged ? c.text : "");
  }
  EXPECT_NE(folder.Log().find("'\\Maps\\Poi.bkm' has 4 lines that can't be read"), std::string::npos) << folder.Log();
}

TEST_F(Places, BeginWithOlderBookmarks) {
  for (const std::string text : {"1|bookmark\n\xC4\xEE\xEC|46.5|-14|x\nFar|100|20\n",
                                 "1|Bookmark|65001\nДом|46.5|-14\n", "1|bookmark|65001\n\xC4\xEE\xEC|46.5|-14\n"}) {
    std::filesystem::remove(folder.Path("Poi.bkm"));
    Put("../Navi/bookmarks.dat", text);
    EXPECT_EQ(Program(*this).Names(), Names{u"Дом"});
    EXPECT_EQ(Get("Poi.bkm"), "2|GeneralPOI|65001\r\n18000|Дом|46.5|-14.|\r\n");
    Program run(*this);
    EXPECT_EQ(run.layer.Delete(run.All()[0]), LayerChange::kSaved);
    EXPECT_EQ(Program(*this).Names(), Names());
  }
}

TEST_F(Places, CamerasAndSignsNeedAFile) {
  EXPECT_FALSE(Program(*this, ObjectLayer::kOwnCameras).layer.GetSet());
  EXPECT_EQ(Program(*this, ObjectLayer::kOwnSigns).layer.Add(Place(1, 2, u"Limit")), LayerChange::kRefused);
  Put("SpeedCam.bkm", "2|Radars|65001\r\n18058|Bridge|46.5|-14|\r\n");
  Put("TraffSign.bkm", "2|TrafficSign|65001\r\n17050||46.5|-14|\r\n");
  EXPECT_EQ(Program(*this, ObjectLayer::kOwnCameras).Names(), Names{u"Bridge"});
  EXPECT_EQ(Program(*this, ObjectLayer::kOwnSigns).Names(), Names{u""});
}

TEST_F(Places, AreTakenBackFromElsewhere) {
  Program run(*this);
  run.layer.Add(Place(46.5, -14, u"Home"));
  const std::string kept = run.layer.GetText();
  EXPECT_EQ(kept, Get("Poi.bkm"));
  LayerObject used = run.All().at(0);
  used.text.attributes.push_back({217, 3});
  EXPECT_EQ(run.layer.Replace(run.All()[0], used), LayerChange::kSaved);
  run.layer.Add(Place(46.6, -14, u"Work"));
  EXPECT_EQ(run.layer.TakeText(kept, false), LayerChange::kSaved);
  EXPECT_EQ(run.Names(), (Names{u"Home", u"Work"})) << "each once";
  for (const std::string_view useless : {"", "2|GeneralPOI|65001\r\n", "2|GeneralPOI|65001\n18888|Cut", "<html>"}) {
    EXPECT_EQ(run.layer.TakeText(useless, true), LayerChange::kRefused);
  }
  EXPECT_EQ(run.layer.TakeText("1|bookmark\nGym|46.7|-14\n", false), LayerChange::kSaved);
  EXPECT_EQ(run.Names(), (Names{u"Gym", u"Home", u"Work"}));
  EXPECT_EQ(run.layer.TakeText(kept, true), LayerChange::kSaved);
  EXPECT_EQ(run.Names(), Names{u"Home"});
}

TEST_F(Places, OfTheDemoDeviceAreThereAndTheUsersStayWhenItIsWrittenAgain) {
  const demo::Country country = demo::MakeCountry({.roads = 400});
  ASSERT_TRUE(demo::WriteOwnPlaces(country, u"\\Maps\\Poi.bkm"));
  EXPECT_EQ(Program(*this).Names(), (Names{u"Best coffee", u"Grandma", u"Home", u"Work"}));
  Program(*this).layer.Add(Place(46.6, -14, u"Gym"));
  ASSERT_TRUE(demo::WriteOwnPlaces(country, u"\\Maps\\Poi.bkm"));
  EXPECT_EQ(Program(*this).Names(), (Names{u"Best coffee", u"Grandma", u"Gym", u"Home", u"Work"}));
  EXPECT_EQ(folder.Log(), "");
}
