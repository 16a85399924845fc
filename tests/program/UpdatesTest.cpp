// Downloading and installing maps and voices in the whole program, with navserv as its server.
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "TrUtils/TimeUtils.h"
#include "charts/Charts.h"
#include "controls/dialogs/TrSkinDialog.h"
#include "core/TrApp.h"
#include "mapdata/InstalledMaps.h"
#include "mapdata/MapsDocument.h"
#include "online/updates/MapUpdateClient.h"
#include "platform/Clock.h"
#include "support/PowerCut.h"
#include "support/StoryScreens.h"
#include "support/TestPackage.h"
#include "support/TestServer.h"

namespace {

using navserv::Fault;

constexpr GeoPoint kStart = {46.492, -14.014}, kFinish = {46.509, -13.985};

// While it lives no file of the process grows beyond the size.
struct FileSizeLimit {
  explicit FileSizeLimit(rlim_t size) {
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit limit = {size, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  ~FileSizeLimit() {
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, handler);
  }
  void (*handler)(int) = std::signal(SIGXFSZ, SIG_IGN);
  rlimit before;
};

struct UpdatesTest : testing::Test {
  UpdatesTest() {
    static const demo::Country country = [] {
      demo::Country made = demo::MakeCountry({});
      made.regions[0].edition = 1;
      return made;
    }();
    EXPECT_TRUE(demo::WriteRegionChart(country, country.regions[0], 1, u"\\TestServer\\West.trmap"));
    server.Put("catalog.txt", "4|1|1|1|Newer|West.trmap\n4|2|1|0|Known|West.trmap\n");
    story.Start();
  }

  static int Edition() {
    const MapsDocument& maps = *GetCoreContext().maps;
    return maps.GetChart(maps.FindChartAt(kStart))->subversion;
  }
  void MakeRoute() {
    story.Do([] {
      GetApp().SetRouteStart(kStart);
      GetApp().SetRouteFinish(kFinish);
    });
  }
  // What was downloaded last.
  static bool HasFailed() {
    return GetCoreContext().workSpace->GetMapUpdateClient()->GetDownloads().back().percent ==
           MapUpdateClient::Download::kFailed;
  }
  void Download(std::u16string_view row) {
    story.Command(u"downloadmaps");
    ASSERT_TRUE(story.WaitUntil([] { return ScreenName() == u"dnldialog"; }, 10'000));
    EXPECT_EQ(TrSkinDialog::GetOpenScreens().size(), 1u) << "The busy box should have gone.";
    EXPECT_FALSE(ScreenShows(u"Known"));
    TapOn(story, row);
    TapOn(story, u"StdButtonNext");
    ASSERT_EQ(ScreenName(), u"dnlstatus");
    story.Wait(15'000);
  }

  Story story{{.started = false}};
  TestServer server;
};

}  // namespace

TEST(Updates, OnlyNewerVersionsAreOffered) {
  const MapFileInfo installed[] = {{.version = 3, .subversion = 5, .mapId = 7, .path = {}, .title = {}}};
  const auto isNew = [&](uint32_t mapId, uint32_t version, uint32_t subversion, std::vector<uint32_t> wanted = {}) {
    CatalogItem item;
    item.kind = CatalogItem::kMap;
    std::tie(item.mapId, item.version, item.subversion) = std::tie(mapId, version, subversion);
    return !SelectNewCatalogItems({item}, installed, wanted).empty();
  };
  EXPECT_FALSE(isNew(7, 3, 5) || isNew(7, 3, 4) || isNew(7, 2, 9) || isNew(8, 1, 0, {7}));
  EXPECT_TRUE(isNew(7, 3, 6) && isNew(7, 4, 0, {7}) && isNew(8, 1, 0));
}

// A drive has more tunnels than a download has attempts at one place.
TEST_F(UpdatesTest, TheRoutesChartIsReplacedUnderItAfterACutDownload) {
  server.SetFault("items", {Fault::kCut, 100'000}, 6);
  MakeRoute();
  ASSERT_TRUE(story.WaitUntil([] { return ScreenShows(u"newer maps"); }, 10'000));
  TapOn(story, u"Yes");
  EXPECT_TRUE(story.WaitUntil([] { return ScreenShows(u"100%"); }, 90'000));
  TapOn(story, u"Newer");
  EXPECT_FALSE(FindCell(u"interrupt")->IsEnabled());
  ASSERT_TRUE(CloseScreens(story));
  EXPECT_EQ(Edition(), 1);
  EXPECT_TRUE(GetApp().IsRoute());
  EXPECT_TRUE(story.Device().Read("TrMaps/West.trmap") == server.Get("West.trmap"));
  size_t sent = 0;
  for (const navserv::Exchange& exchange : server.Exchanges("items")) sent += exchange.sent.size();
  EXPECT_LT(sent, server.Get("West.trmap").size() + 6 * RscUploader::kBlockSize);

  story.Command(u"downloadmaps");
  EXPECT_TRUE(story.WaitUntil([] { return ScreenShows(u"up to date"); }, 10'000));
}

TEST_F(UpdatesTest, FurtherDestinationsFetchNeitherTheCatalogNorTheSameJamsAgain) {
  server.Put("catalog.txt", "4|1|1|0|Known|West.trmap\n");
  server.Put("1.jams", "17 0 60 5\n");
  MakeRoute();
  story.Wait(8000);
  const auto exchanges = [&] { return std::pair(server.Exchanges("catalog").size(), server.Exchanges("jams").size()); };
  const auto before = exchanges();
  EXPECT_EQ(before.first, 1u);
  for (int i = 0; i < 5; ++i) {
    story.Do([] { GetApp().DeleteRoute(); });
    story.Wait(4000);
    MakeRoute();
    story.Wait(4000);
  }
  EXPECT_EQ(exchanges(), before);
}

TEST_F(UpdatesTest, ANoPutsTheQuestionOffForADay) {
  MakeRoute();
  ASSERT_TRUE(story.WaitUntil([] { return ScreenShows(u"newer maps"); }, 10'000));
  TapOn(story, u"No");
  EXPECT_NEAR(GetApp().GetMapUpdateTime(), OleNow() + 1, 0.001);
  story.Restart();
  story.Wait(8000);
  EXPECT_EQ(ScreenName(), u"");
  EXPECT_TRUE(server.Exchanges("items").empty());

  // The first fix may set a clock right that was years ahead.
  platform::SetUtcMicros(platform::UtcMicros() - int64_t{3} * 86400 * 1'000'000);
  story.Restart();
  EXPECT_TRUE(story.WaitUntil([] { return ScreenShows(u"newer maps"); }, 10'000));
}

TEST_F(UpdatesTest, APowerCutLeavesTheNo) {
  story.Do([] { GetApp().SaveSettings(true); });
  PowerCut power;
  MakeRoute();
  ASSERT_TRUE(story.WaitUntil([] { return ScreenShows(u"newer maps"); }, 10'000));
  TapOn(story, u"No");
  power.Cut();
  story.Stop();
  power.Restore();
  story.Start();
  MakeRoute();
  EXPECT_FALSE(story.WaitUntil([] { return ScreenShows(u"newer maps"); }, 10'000));
}

TEST_F(UpdatesTest, AFailedOrStoppedDownloadLeavesTheOldChart) {
  const char *const ofAnEditionGone = "TrMaps/West.trmap.1.0.9.upl", *const ofAnotherCatalog =
                                                                         "TrMaps/anna.pkg.1.1.0.upl";
  for (const char* name : {ofAnEditionGone, ofAnotherCatalog}) story.Device().Write(name, "half");
  server.SetFault("items", {Fault::kCut, 20'000});
  Download(u"Newer 1.1");
  EXPECT_TRUE(story.WaitUntil(HasFailed, 90'000));
  EXPECT_EQ(story.Device().Read(ofAnEditionGone) + story.Device().Read(ofAnotherCatalog), "half");
  EXPECT_EQ(server.Exchanges("items").size(), 4u);
  ASSERT_TRUE(CloseScreens(story));

  server.SetFault("items", {Fault::kStall, 40'000});
  Download(u"Newer 1.1");
  const auto kept = [this] { return story.Device().Read("TrMaps/West.trmap.1.1.1.upl").size(); };
  // The story doesn't wait for the bytes before a stall.
  ASSERT_TRUE(story.WaitUntil([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    return kept() > 0;
  }));
  TapOn(story, u"Newer");
  story.Wait(2500);
  EXPECT_TRUE(FindCell(u"interrupt")->IsEnabled());
  TapOn(story, u"interrupt");
  EXPECT_FALSE(ScreenShows(u"Newer"));
  EXPECT_EQ(kept(), RscUploader::kBlockSize);
  story.Restart();
  EXPECT_EQ(Edition(), 0);
  MakeRoute();
  EXPECT_TRUE(GetApp().IsRoute());
}

TEST_F(UpdatesTest, ADownloadWaitsWhileTheProgramIsOffline) {
  const auto setOnline = [this](bool on) { story.Do([on] { GetApp().SetReceiveUpdates(on); }); };
  server.SetFault("items", {Fault::kStall, 100'000});
  Download(u"Newer 1.1");
  ASSERT_EQ(server.StalledConnections(), 1);
  setOnline(false);
  server.SetFault("items", {});
  story.Wait(200'000);
  EXPECT_LE(server.Exchanges("items").size(), 1u) << "More than the one that was broken off.";
  EXPECT_FALSE(HasFailed());
  setOnline(true);
  EXPECT_TRUE(story.WaitUntil([] { return Edition() == 1; }));
}

TEST_F(UpdatesTest, WhoeverGoesOfflineRightAfterPlanningARouteIsNotConnectedForItsMaps) {
  MakeRoute();
  story.Do([] { GetApp().SetReceiveUpdates(false); });
  story.Wait(20'000);
  EXPECT_TRUE(server.Exchanges("catalog").empty());
}

TEST_F(UpdatesTest, ADownloadThatWaitsCanBeStopped) {
  server.SetFault("items", {Fault::kStall, 100'000});
  Download(u"Newer 1.1");
  story.Do([] { GetApp().SetReceiveUpdates(false); });
  server.SetFault("items", {});
  TapOn(story, u"Newer");
  TapOn(story, u"interrupt");
  EXPECT_FALSE(ScreenShows(u"Newer"));
  story.Do([] { GetApp().SetReceiveUpdates(true); });
  story.Wait(20'000);
  EXPECT_EQ(Edition(), 0);
}

// A kill leaves the device as it is at that moment: nothing is flushed, saved or tidied up any more.
TEST_F(UpdatesTest, AKillDuringADownloadLeavesTheOldChartAndTheNextOneGoesOn) {
  namespace fs = std::filesystem;
  const fs::path device = story.Device().Path(""), killed = server.Folder() / "killed";
  const std::string chart = server.Get("West.trmap");
  server.SetFault("items", {Fault::kStall, 100'000});
  Download(u"Newer 1.1");
  std::string partial;
  for (const fs::directory_entry& file : fs::directory_iterator(device / "TrMaps")) {
    if (file.path().extension() == ".upl") partial = "TrMaps/" + file.path().filename().string();
  }
  // The story counts a stalled connection as quiet, even while the bytes before the stall are still being read.
  constexpr size_t arrived = 3 * RscUploader::kBlockSize;
  ASSERT_TRUE(story.WaitUntil([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    return story.Device().Read(partial).size() == arrived - 1;
  }));
  fs::copy(device, killed, fs::copy_options::recursive);
  server.SetFault("items", {});

  struct Moment {
    size_t written, kept;
  };
  // While blocks come, after a download that was stopped, and just before the rename.
  for (const Moment moment : {Moment{arrived - 1, 0}, {arrived, arrived}, {chart.size(), chart.size()}}) {
    SCOPED_TRACE(moment.written);
    story.Stop();
    fs::remove_all(device);
    fs::copy(killed, device, fs::copy_options::recursive);
    story.Device().Write(partial, chart.substr(0, moment.written));
    const size_t earlier = server.Exchanges("items").size();
    ASSERT_TRUE(story.Start());
    EXPECT_EQ(Edition(), 0);
    MakeRoute();
    EXPECT_TRUE(GetApp().IsRoute());

    ASSERT_TRUE(story.WaitUntil([] { return ScreenShows(u"newer maps"); }, 10'000));
    TapOn(story, u"Yes");
    story.Wait(5000);
    EXPECT_EQ(Edition(), 1);
    EXPECT_TRUE(story.Device().Read("TrMaps/West.trmap") == chart);
    const std::vector<navserv::Exchange> exchanges = server.Exchanges("items");
    const size_t sent = exchanges.size() > earlier ? exchanges.back().sent.size() : 0;
    EXPECT_NEAR(sent, chart.size() - moment.kept, 1000);  // The blocks have their sizes before them.
  }
}

TEST_F(UpdatesTest, AFullDiskLeavesTheOldChart) {
  const FileSizeLimit fullDisk(100'000);
  Download(u"Newer 1.1");
  EXPECT_TRUE(story.WaitUntil(HasFailed, 90'000));
  EXPECT_EQ(Edition(), 0);
}

TEST_F(UpdatesTest, AVoiceIsInstalledAndCanBeChosen) {
  const std::u16string description = u"Id=en_new\nName=Newcomer\nFolder=en\\new\nData=0\nPackageType=1\nVersion=1\n";
  WriteTestZip(
      (server.Folder() / "voice.pkg").string(),
      {{"pkg.ini", {reinterpret_cast<const char*>(description.data()), description.size() * 2}}, {"tick.wav", "RIFF"}});
  server.Put("catalog.txt", "3|0|1|0|Voice|voice.pkg\n");
  Download(u"Voice 1.0");
  EXPECT_EQ(story.Device().Read("Voice/en/new/tick.wav"), "RIFF");
  EXPECT_EQ(std::ranges::count(GetApp().GetVoicePacks(), u"Newcomer"), 1);
  EXPECT_EQ(GetApp().GetVoicePack(), u"default");
}

TEST_F(UpdatesTest, ADownloadReplacesNeitherTheUsersPlacesNorAChartByAnotherFile) {
  story.Device().Write("TrMaps/Poi.bkm", "the user's own");
  server.Put("POI.BKM", "planted");
  server.Put("West.trmap", std::string(5000, 'x'));
  server.Put("catalog.txt", "4|9|1|0|Places|POI.BKM\n4|1|1|1|Broken|West.trmap\n");
  for (const std::u16string title : {u"Places", u"Broken"}) {
    Download(title + (title == u"Places" ? u" 1.0" : u" 1.1"));
    EXPECT_TRUE(HasFailed());
    ASSERT_TRUE(CloseScreens(story));
  }
  EXPECT_EQ(story.Device().Read("TrMaps/Poi.bkm"), "the user's own");
  EXPECT_EQ(Edition(), 0);
}

TEST_F(UpdatesTest, TwoItemsOfOneTitleBothArrive) {
  server.Put("cameras.obj", "cameras");
  server.Put("catalog.txt", "4|1|1|1|West|West.trmap\n4|9|1|0|West|cameras.obj\n");
  story.Command(u"downloadmaps");
  ASSERT_TRUE(story.WaitUntil([] { return ScreenName() == u"dnldialog"; }, 10'000));
  for (const std::u16string_view cell : {u"West 1.1", u"West - cameras.obj 1.0", u"StdButtonNext"}) TapOn(story, cell);
  story.Wait(15'000);
  EXPECT_EQ(Edition(), 1);
  EXPECT_EQ(story.Device().Read("TrMaps/cameras.obj"), "cameras");
}

TEST_F(UpdatesTest, WithoutAServerTheUserIsTold) {
  server.SetFault("catalog", {Fault::kRefuse});
  story.Command(u"downloadmaps");
  EXPECT_TRUE(story.WaitUntil([] { return ScreenShows(u"could not be loaded"); }, 10'000));
  EXPECT_EQ(TrSkinDialog::GetOpenScreens().size(), 1u) << "The busy box should have gone.";
}

TEST_F(UpdatesTest, AVoiceThatCannotBeInstalledIsToldOnce) {
  const std::string archive = story.Device().Path("new.pkg");
  ASSERT_TRUE(WriteVoicePackage(archive, u"anna", 1, {"..\\..\\tick.wav"}));
  story.Restart();
  EXPECT_TRUE(ScreenShows(u"Anna Maria"));
  ASSERT_TRUE(CloseScreens(story));
  story.Restart();
  EXPECT_FALSE(ScreenShows(u"Anna Maria"));
}
