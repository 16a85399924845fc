#include <gtest/gtest.h>

#include "TrUtils/files/Seal.h"
#include "TrUtils/files/UtilFile.h"
#include "mapdata/AtlasFormat.h"
#include "mapdata/MapFolder.h"

namespace {

using Titles = std::vector<std::u16string>;

const ChartSketch kTown = {.box = {30, 59, 31, 60}, .mapId = 7, .title = "Город", .country = "Land"};
const ChartSketch kCoast = {.box = {31, 59, 32, 60}, .mapId = 8, .title = "Coast"};

}  // namespace

TEST(Atlas, IsWrittenAtTheFirstStartAndReusedWithoutOpeningAChart) {
  MapFolder folder;
  folder.Write("town.trmap", kTown);
  folder.Write("coast.TRMAP", kCoast);
  const Start first;
  EXPECT_TRUE(first.rescanned);
  EXPECT_EQ(TitlesOf(first.maps), (Titles{u"Город", u"Coast"}));

  // Files that can't be opened but look as before: nobody notices.
  for (const char* name : {"town.trmap", "coast.TRMAP"}) {
    folder.Exchange(name, Bytes(std::filesystem::file_size(folder.Path(name))));
  }
  const Start second;
  EXPECT_FALSE(second.rescanned);
  ASSERT_EQ(second.maps.GetChartCount(), 2);
  for (int i = 0; i < 2; ++i) {
    const ChartRecord &a = *first.maps.GetChart(i), &b = *second.maps.GetChart(i);
    EXPECT_EQ(std::tie(a.path, a.title, a.country, a.copyright), std::tie(b.path, b.title, b.country, b.copyright));
    EXPECT_EQ(std::tie(a.mapId, a.version, a.flags, a.codePage), std::tie(b.mapId, b.version, b.flags, b.codePage));
    EXPECT_EQ(std::tie(a.rect, a.centre, a.maxScale, a.parent), std::tie(b.rect, b.centre, b.maxScale, b.parent));
    EXPECT_EQ(a.coverage, b.coverage);
  }
  EXPECT_EQ(second.maps.FindChartAt({59.5, 31.5}), 1);
  EXPECT_EQ(second.maps.FindChartByName(u"\\MAPS\\Coast.trmap"), 1);
}

TEST(Atlas, IsRebuiltWhenTheChartsChange) {
  const struct {
    const char* what;
    void (*change)(MapFolder& folder);
    bool rescanned;
    Titles titles;
  } cases[] = {
      {"touched", [](MapFolder& folder) { folder.Write("town.trmap", kTown); }, true, {u"Город"}},
      {"exchanged for another with the same file time",
       [](MapFolder& folder) {
         ChartSketch other = kTown;
         other.title = "Another town";
         folder.Exchange("town.trmap", BuildChart(other));
       },
       true,
       {u"Another town"}},
      {"removed", [](MapFolder& folder) { std::filesystem::remove(folder.Path("town.trmap")); }, true, {}},
      {"another", [](MapFolder& folder) { folder.Write("coast.trmap", kCoast); }, true, {u"Город", u"Coast"}},
      {"newer version",
       [](MapFolder& folder) {
         ChartSketch newer = kTown;
         newer.subversion = 1;
         newer.title = "New";
         folder.Write("town2.trmap", newer);
       },
       true,
       {u"New"}},
      {"same version", [](MapFolder& folder) { folder.Write("copy.trmap", kTown); }, false, {u"Город"}},
      {"no chart", [](MapFolder& folder) { folder.Write("bad.trmap", Bytes(500)); }, false, {u"Город"}},
      {"not even called one", [](MapFolder& folder) { folder.Write("town.txt", kTown); }, false, {u"Город"}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.what);
    MapFolder folder;
    folder.Write("town.trmap", kTown);
    EXPECT_TRUE(Start().rescanned);
    test.change(folder);
    const Start next;
    EXPECT_EQ(next.rescanned, test.rescanned);
    EXPECT_EQ(TitlesOf(next.maps), test.titles);
    EXPECT_EQ(Start().rescanned, test.titles.empty());
  }
}

TEST(Atlas, ChartsStaySwitchedOffWhenOthersComeAndInNewerEditions) {
  MapFolder folder;
  ChartSketch nameless = {.box = {40, 50, 41, 51}, .mapId = 0, .title = "Isle"};
  folder.Write("isle.trmap", nameless);
  nameless.title = "Reef";
  folder.Write("reef.trmap", nameless);
  folder.Write("town.trmap", kTown);
  {
    Start first;
    ASSERT_EQ(TitlesOf(first.maps), (Titles{u"Isle", u"Reef", u"Город"})) << "without an id each is a map of its own";
    for (const int chart : {1, 2}) first.maps.SetChartEnabled(chart, false);
    ASSERT_TRUE(first.maps.WriteAtlas());
  }
  ChartSketch newer = kTown;
  newer.version = 2;
  newer.title = "New town";
  folder.Write("new.trmap", newer);
  folder.Write("coast.trmap", kCoast);
  const Start next;
  ASSERT_EQ(TitlesOf(next.maps), (Titles{u"Isle", u"Reef", u"New town", u"Coast"}));
  for (int chart = 0; chart < 4; ++chart) {
    EXPECT_EQ(next.maps.GetChart(chart)->Has(ChartRecord::kEnabled), chart == 0 || chart == 3) << chart;
  }
}

TEST(Atlas, IsRefusedWhenDamaged) {
  MapFolder folder;
  folder.Write("town.trmap", kTown);
  folder.Write("coast.trmap", kCoast);
  Start();
  Bytes sound;
  ASSERT_TRUE(ReadWholeFile(u"\\Maps\\TrMaps.atlas", sound));
  const auto isRebuilt = [&](const Bytes& atlas) {
    folder.Write("TrMaps.atlas", atlas);
    const Start next;
    EXPECT_EQ(TitlesOf(next.maps), (Titles{u"Город", u"Coast"}));
    return next.rescanned;
  };
  EXPECT_FALSE(isRebuilt(sound));
  for (const size_t length : {size_t{0}, size_t{50}, size_t{88}, size_t{300}, sound.size() - kSealBytes - 1}) {
    EXPECT_TRUE(isRebuilt(Bytes(sound.begin(), sound.begin() + static_cast<ptrdiff_t>(length)))) << length;
  }
  const size_t chart = sizeof(AtlasHeader) + sizeof(AtlasChart);  // the second
  const size_t offsets[] = {0,
                            offsetof(AtlasHeader, version),
                            offsetof(AtlasHeader, charts) + 4,
                            offsetof(AtlasHeader, names),
                            chart + offsetof(AtlasChart, name),
                            chart + offsetof(AtlasChart, title),
                            chart + offsetof(AtlasChart, coverageSize),
                            chart + offsetof(AtlasChart, parent)};
  for (const size_t offset : offsets) {
    Bytes damaged(sound.begin(), sound.end() - kSealBytes);
    damaged[offset + 1] = 0x70;
    EXPECT_TRUE(isRebuilt(damaged)) << offset;
  }
  // Only the seal can tell that a plausible value is wrong.
  sound[chart + offsetof(AtlasChart, maxScale)] ^= 1;
  EXPECT_TRUE(isRebuilt(sound));
}

TEST(Atlas, StaysWhenItCantBeWritten) {
  MapFolder folder;
  folder.Write("town.trmap", kTown);
  Start start;
  Bytes before, after;
  ASSERT_TRUE(ReadWholeFile(u"\\Maps\\TrMaps.atlas", before));
  // Folders where the new file would be written first.
  for (const char* number : {"", "1", "2", "3", "4", "5", "6", "7", "8", "9"}) {
    std::filesystem::create_directory(folder.Path(std::string("TrMaps._atlas") + number));
  }
  folder.Write("coast.trmap", kCoast);
  EXPECT_FALSE(start.maps.Rescan());
  EXPECT_EQ(start.maps.GetChartCount(), 2);
  ASSERT_TRUE(ReadWholeFile(u"\\Maps\\TrMaps.atlas", after));
  EXPECT_EQ(after, before);
}

TEST(Atlas, PutsChartsUnderTheirCountries) {
  MapFolder folder;
  folder.Write("world.trmap",
               {.box = {0, 0, 90, 80}, .mapId = 1, .maxScale = 50'000'000, .title = "World", .generalMap = true});
  folder.Write("land.trmap", {.box = {29, 58, 33, 61},
                              .mapId = 2,
                              .maxScale = 1'000'000,
                              .title = "Land",
                              .country = "Landia",
                              .regionMap = 1,
                              .subMaps = {"TOWN.trmap", "coast.dcm", "gone.trmap"}});
  folder.Write("town.trmap", {.box = kTown.box, .mapId = 3, .title = "Town", .country = "Townia"});
  folder.Write("coast.trmap", {.box = kCoast.box, .mapId = 4, .title = "Coast", .regionMap = 0});
  folder.Write("isle.trmap", {.box = {40, 50, 41, 51}, .mapId = 5, .title = "Isle", .regionMap = 0});
  Start start;
  MapsDocument& maps = start.maps;
  ASSERT_EQ(TitlesOf(maps), (Titles{u"Town", u"Coast", u"Isle", u"Land", u"World"}));
  EXPECT_EQ(maps.GetMaxChartScale(), 50'000'000u);
  EXPECT_EQ(maps.FindNextTopChart(), 3);
  EXPECT_EQ(maps.FindNextTopChart(3), -1);
  EXPECT_EQ(maps.FindNextChild(3), 0);
  EXPECT_EQ(maps.FindNextChild(3, 0), 1);
  EXPECT_EQ(maps.FindNextChild(3, 1), -1);
  EXPECT_EQ(maps.FindNextDetached(), 2);
  EXPECT_EQ(maps.FindNextGeneralMap(), 4);
  EXPECT_EQ(maps.GetChart(0)->country, u"Townia");
  EXPECT_EQ(maps.GetChart(1)->country, u"Landia");

  // A country that the user doesn't want keeps its place in the lists, and its charts.
  maps.SetChartEnabled(3, false);
  EXPECT_EQ(maps.FindNextTopChart(), 3);
  EXPECT_EQ(maps.FindNextChild(3), 0);
  EXPECT_FALSE(Start().maps.GetChart(3)->Has(ChartRecord::kEnabled));
  maps.SetChartEnabled(3, true);
  EXPECT_EQ(maps.FindNextChild(3), 0);
  EXPECT_EQ(maps.GetChart(0)->coverage.empty(), false);
}

TEST(Atlas, FindsTheChartsThatACircleTouches) {
  MapFolder folder;
  folder.Write("east.trmap", {.box = {179, 60, 180, 61}, .mapId = 1});
  folder.Write("west.trmap", {.box = {-180, 60, -179, 61}, .mapId = 2});
  folder.Write("far.trmap", {.box = {170, 60, 178, 61}, .mapId = 3});
  Start start;
  using Charts = std::vector<int>;
  EXPECT_EQ(start.maps.FindChartsAround({60.5, 179.999}, 1000), (Charts{0, 1})) << "over the date line";
  EXPECT_EQ(start.maps.FindChartsAround({61.005, 179.5}, 1000), Charts{0}) << "from outside";
  EXPECT_EQ(start.maps.FindChartsAround({61.005, 179.5}, 100), Charts{});
  start.maps.SetChartEnabled(0, false);
  EXPECT_EQ(start.maps.FindChartsAround({60.5, 179.999}, 1000), Charts{1});
}

TEST(Atlas, KeepsAChartThatAnEarlierOneListsAsACountry) {
  MapFolder folder;
  folder.Write("land.trmap", {.box = {29, 58, 33, 61}, .mapId = 1, .regionMap = 1, .subMaps = {"coast.trmap"}});
  folder.Write("coast.trmap", {.box = kCoast.box, .mapId = 2, .regionMap = 0});
  EXPECT_EQ(Start().maps.GetChart(1)->parent, ChartRecord::kTopLevel);
}

TEST(Atlas, MarksDamagedChartsAndLeavesThemOut) {
  MapFolder folder;
  ChartSketch damaged = kTown;
  damaged.withCoverage = false;
  folder.Write("town.trmap", damaged);
  folder.Write("around.trmap", {.box = {29, 58, 33, 61}, .mapId = 9, .maxScale = 60000, .title = "Around"});
  folder.Write("none.trmap", Bytes(1000, 0x55));
  Start start;
  ASSERT_EQ(TitlesOf(start.maps), (Titles{u"Город", u"Around"}));
  EXPECT_TRUE(start.maps.GetChart(0)->Has(ChartRecord::kDamaged));
  EXPECT_EQ(start.maps.FindChartAt(kTown.box.Centre()), 1);
  EXPECT_FALSE(start.maps.EnsureChartOpen(0));
  EXPECT_TRUE(start.maps.EnsureChartOpen(1));
  const std::string log = folder.Log();
  EXPECT_NE(log.find("Map '\\Maps\\town.trmap' corrupted, not loaded."), std::string::npos) << log;
  EXPECT_NE(log.find("Map '\\Maps\\none.trmap' corrupted, not loaded."), std::string::npos) << log;
  EXPECT_FALSE(Start().rescanned);
}

TEST(Atlas, SaysWhichMapsLieBehindALinkThatIsNotFollowed) {
  MapFolder otherDisk, folder;
  otherDisk.Write("town.trmap", kTown);
  std::filesystem::create_symlink(otherDisk.Path("town.trmap"), folder.Path("linked.trmap"));
  for (int start = 1; start <= 2; ++start) {
    EXPECT_EQ(Start().maps.GetChartCount(), 0);
    const std::string log = folder.Log();
    EXPECT_EQ(std::ranges::count(log, '\n'), start) << log;
    EXPECT_NE(log.find("Maps/linked.trmap"), std::string::npos) << log;
  }
}

TEST(Atlas, TakesChartsOfTwoFoldersAndFromElsewhere) {
  MapFolder folder;
  std::filesystem::create_directory(folder.Path("Subset"));
  std::filesystem::create_directory(folder.Path("Other"));
  folder.Write("Subset/town.trmap", kTown);
  folder.Write("town.trmap", kTown);  // the same map
  folder.Write("coast.trmap", kCoast);
  ChartSketch isle = {.box = {40, 50, 41, 51}, .mapId = 5, .maxScale = 1000, .title = "Isle"};
  folder.Write("Other/isle.trmap", isle);
  Start start(u"\\Maps\\Subset");
  EXPECT_EQ(TitlesOf(start.maps), (Titles{u"Город", u"Coast"}));
  EXPECT_EQ(start.maps.GetChart(0)->path, u"\\Maps\\Subset\\town.trmap");
  EXPECT_FALSE(Start(u"\\Maps\\Subset").rescanned);

  struct Listener final : MapsDocumentListener {
    void OnAtlasRebuilt() override { ++rebuilt; }
    int rebuilt = 0;
  } listener;
  start.maps.AddListener(&listener);
  EXPECT_EQ(start.maps.AddChart(u"\\Maps\\Other\\isle.trmap"), 0);  // it shows the smallest scales
  EXPECT_EQ(start.maps.FindChartAt(isle.box.Centre()), 0);
  EXPECT_EQ(start.maps.FindChartAt(kCoast.box.Centre()), 2);
  EXPECT_EQ(start.maps.AddChart(u"\\Maps\\Other\\isle.trmap"), 0);
  EXPECT_EQ(start.maps.AddChart(u"\\Maps\\Other\\none.trmap"), -1);
  EXPECT_EQ(start.maps.AddChart(u"\\Maps\\town.trmap"), -1);
  EXPECT_EQ(listener.rebuilt, 1);
  start.maps.RemoveListener(&listener);
}
