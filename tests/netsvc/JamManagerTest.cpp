#include <lzf.h>

#include "Online.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/Paths.h"
#include "mapdata/ChartWriter.h"
#include "mapdata/MapFolder.h"
#include "netsvc/traffic/JamManager.h"

namespace {

using Calls = std::vector<std::string>;

struct JamManagerTest : testing::Test, MapFolder, Online, JamListener {
  JamManagerTest() {
    WriteChart("land.trmap", 7, 100'000);
    start.emplace();
    Restart();
  }
  void WriteChart(const std::string& name, uint32_t mapId, uint32_t maxScale, uint32_t version = 1) {
    ChartSketch sketch;
    sketch.box = {30, 60, 31, 61};
    sketch.mapId = mapId;
    sketch.maxScale = maxScale;
    sketch.version = version;
    Write(name, sketch);
  }
  void Restart() {
    jams.reset();
    jams.emplace(start->maps, manager);
    jams->SetJamsFolder(JamsPath());
    jams->SetErrorSink([this](std::string_view text) { calls.emplace_back(text); });
    jams->SetJamsShown(true);
    for (const uint32_t key : {1, 2}) jams->SetListenerSink(key, this);
    jams->SetListenerCharts(1, std::array{0, -1});
  }
  Calls Told() { return std::exchange(calls, {}); }
  Calls Download() {
    calls.clear();
    jams->RequestUpdate();
    RunSeconds(4);
    return Told();
  }
  // Of one packed chunk.
  Calls Download(uint32_t version, uint32_t base, std::string_view text) {
    Bytes packed(100);
    packed.resize(lzf_compress(text.data(), static_cast<unsigned>(text.size()), packed.data(), 100));
    MemoryByteStream reply;
    reply.WriteValue(uint16_t{1});
    reply.WriteValue(static_cast<uint32_t>(37 + packed.size()));
    reply.WriteValue(uint8_t{0});
    for (const uint32_t word : {0u, 7u, 0u, version, base}) reply.WriteValue(word);
    reply.WriteValue(OleNow());
    for (const uint32_t word : {0u, static_cast<uint32_t>(text.size())}) reply.WriteValue(word);
    reply.Write(packed.data(), packed.size());
    reply.WriteValue(0u);
    Script(reply.Bytes());
    return Download();
  }

  void JmnRefreshUpdate(int chart, std::span<const uint8_t>) override {
    calls.push_back("update " + std::to_string(chart));
  }
  void JmnRefreshJams(int chart, const JamData& data) override {
    calls.push_back(std::to_string(chart) + (data.isStale ? " stale " : " ") +
                    std::string(data.bytes.begin(), data.bytes.end()));
  }
  void JmnClearJams(int chart) override { calls.push_back("clear " + std::to_string(chart)); }
  void JmnAllMapsProceeded() override { calls.push_back("done"); }

  Calls calls;
  std::optional<Start> start;
  std::optional<JamManager> jams;
};

}  // namespace

TEST_F(JamManagerTest, JamsOutlastTheProgramUntilTheyAreStale) {
  server.Put("7.snapshot", "abc");
  jams->SetListenerCharts(2, std::array{0});
  EXPECT_EQ(Download(), (Calls{"0 abc", "done"}));
  EXPECT_EQ(jams->GetStatus().state, JamDownloadStatus::kDone);

  server.SetFault("jams", {Fault::kRefuse});
  clock.Advance(50 * 60'000);
  Restart();
  EXPECT_EQ(Told(), (Calls{"0 abc", "done"}));
  JamTimes times;
  ASSERT_TRUE(jams->GetChartTimes(0, times));
  EXPECT_NEAR(times.jams, kStartSeconds + 3, 2);

  clock.Advance(11 * 60'000);
  EXPECT_EQ(Download(), (Calls{"errorupdate", "0 stale abc", "done"}));
  Restart();
  EXPECT_EQ(Told(), Calls{});
  EXPECT_TRUE(ListFiles(JamsPath()).empty());
}

TEST_F(JamManagerTest, AFailureIsToldNowAndThenAndTriedAgainLater) {
  server.Put("7.snapshot", "abc");
  server.SetFault("jams", {Fault::kCode, 7}, 2);
  EXPECT_EQ(Download(), (Calls{"errorupdate", "clear 0", "done"}));
  EXPECT_EQ(jams->GetStatus().state, JamDownloadStatus::kFailed);
  EXPECT_EQ(jams->GetStatus().errorClass, 4u);
  EXPECT_EQ(Download(), (Calls{"clear 0", "done"}));
  RunSeconds(165);
  EXPECT_EQ(Told(), Calls{});
  RunSeconds(15);
  EXPECT_EQ(Told(), (Calls{"0 abc", "done"}));
}

TEST_F(JamManagerTest, AChartIsAskedForAtOnceUnlessThereIsRecentNewsOfIt) {
  WriteChart("town.trmap", 8, 10'000);
  start->maps.Rescan();
  const auto countAfter = [&](std::initializer_list<int> charts, int seconds = 4) {
    jams->SetListenerCharts(1, std::vector(charts));
    RunSeconds(seconds);
    return server.Exchanges("jams").size();
  };
  const size_t first = countAfter({0});
  EXPECT_EQ(countAfter({}), first);
  EXPECT_EQ(countAfter({0}), first);
  EXPECT_EQ(countAfter({0, 1}), first + 1);
  EXPECT_EQ(countAfter({1, 0}), first + 1);
  countAfter({}, 200);
  const size_t later = server.Exchanges("jams").size();
  EXPECT_EQ(countAfter({0}), later + 1);

  server.SetFault("jams", {Fault::kRefuse});
  Download();
  server.SetFault("jams", {});
  const size_t failed = countAfter({});
  EXPECT_EQ(countAfter({0}), failed + 1);
}

TEST_F(JamManagerTest, DifferencesApplyOnlyToWhatTheyWereMadeFor) {
  EXPECT_EQ(Download(1, 0, "abcd")[0], "0 abcd");
  EXPECT_EQ(Download(2, 1, "    ")[0], "0 ABCD");
  EXPECT_EQ(Download(3, 1, "    ")[0], "0 ABCD");
  EXPECT_EQ(Download(4, 4, "longer")[0], "0 longer");
  EXPECT_EQ(Download(5, 0, "short")[0], "clear 0");
  EXPECT_EQ(Download(5, 0, "short")[0], "0 short");
}

TEST_F(JamManagerTest, AnUpdateIsDeliveredOnceAndNothingIsFetchedWhileJamsAreOff) {
  server.Put("7.snapshot", "abc");
  server.Put("7.upd", Hex("'CUPD' 04000000 03000000 00000000709EE340 0000 00000000 00000000 00000000 00000000"));
  EXPECT_EQ(Download(), (Calls{"update 0", "0 abc", "done"}));
  EXPECT_EQ(Download(), (Calls{"0 abc", "done"}));
  jams->SetJamsShown(false);
  const size_t downloads = server.Exchanges("jams").size();
  EXPECT_EQ(Download(), (Calls{"clear 0", "done"}));
  EXPECT_EQ(server.Exchanges("jams").size(), downloads);
  Restart();
  EXPECT_EQ(Told(), (Calls{"update 0", "0 abc", "done"}));
}

TEST_F(JamManagerTest, ChartsAreFoundAgainInANewAtlasAndANewVersionDropsWhatTheOldOneHad) {
  server.Put("7.snapshot", "abc");
  server.Put("7.upd", Hex("'CUPD' 04000000 03000000 00000000709EE340 0000 00000000 00000000 00000000 00000000"));
  Download();
  server.SetFault("jams", {Fault::kRefuse});
  jams->SelectForward(0);
  WriteChart("town.trmap", 8, 10'000);
  start->maps.Rescan();
  jams->NotifyListeners();
  EXPECT_EQ(Told(), (Calls{"update 1", "1 abc", "done"}));
  EXPECT_EQ(jams->GetRendererChart(), 1);

  WriteChart("land.trmap", 7, 100'000, 2);
  start->maps.Rescan();
  jams->NotifyListeners();
  EXPECT_EQ(Told(), (Calls{"clear 1", "done"}));
}
