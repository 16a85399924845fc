#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "TrUtils/Geo.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "gpsrx/TrackReader.h"
#include "overlays/LayerPicture.h"
#include "overlays/MarkersLayer.h"
#include "overlays/RouteOverlay.h"
#include "overlays/TrackLayer.h"
#include "support/TempDevice.h"

namespace {

constexpr GeoPoint kHere = {45, 15};
constexpr uint32_t kMagenta = 0xFF00FF;

GeoPoint Away(double metres, double bearingDeg) { return OffsetPoint(kHere, metres, bearingDeg); }

TrMarkersLayer LoadedHistory() {
  TrMarkersLayer history(u"history");
  history.SetFolder(u"\\Navi\\");
  history.Load();
  return history;
}

void WriteHistory(std::string_view text) {
  ASSERT_TRUE(WriteWholeFile(u"\\Navi\\history.dat", text.data(), text.size()));
}

}  // namespace

TEST(CarOverlay, PointsAlongTheCourseAndShowsTheZoneAhead) {
  LayerPicture picture;
  TrRouteOverlay car;
  picture.Look(kHere);
  picture.Draw(car);
  EXPECT_TRUE(picture.IsBlank());

  picture.params.navi = {
      .position = NaviState::kFix, .fix = Away(60, 0), .shown = kHere, .courseDeg = 90, .speedKmh = 95};
  picture.Draw(car);
  EXPECT_FALSE(picture.Has(Away(18, 90), picture.kGround));  // the tip
  EXPECT_TRUE(picture.Has(Away(18, 270), picture.kGround));  // the notch
  EXPECT_TRUE(picture.Has(Away(60, 0), 0x0000C0));
  EXPECT_TRUE(picture.Has(Away(140, 90), picture.kGround));

  car.SetApproachDistance(150);
  const auto widthAt = [&picture](int x) { return 300 - picture.Count(picture.kGround, {x, 0, x + 1, 300}); };
  picture.Draw(car);
  EXPECT_NEAR(widthAt(347), 50, 3);
  EXPECT_EQ(widthAt(353), 0);
  picture.params.navi.speedKmh = 60;
  picture.Draw(car);
  EXPECT_NEAR(widthAt(347), 200, 5);
}

TEST(TrackLayer, BreaksTheLineWhereTheTrackLeavesTheView) {
  const auto pointAt = [](double metres, double bearingDeg) {
    return TrackPoint{Away(metres, bearingDeg).lat, Away(metres, bearingDeg).lon};
  };
  std::vector<TrackRecord> tracks(2);
  tracks[0].points = {pointAt(0, 0), pointAt(900, 90), pointAt(900, 0), pointAt(100, 0)};
  tracks[1].points = {pointAt(100, 270), pointAt(150, 270)};
  LayerPicture picture;
  picture.Look(kHere);
  TrTrackLayer layer;
  layer.SetTracks(&tracks);
  picture.Draw(layer);
  const auto isDrawn = [&](const MapRect& box) {
    return picture.Count(picture.kGround, box) != (box.right - box.left) * (box.bottom - box.top);
  };
  EXPECT_TRUE(isDrawn({390, 145, 391, 155}));
  EXPECT_TRUE(isDrawn({195, 20, 205, 21}));
  EXPECT_TRUE(isDrawn({70, 145, 71, 155}));
  EXPECT_FALSE(isDrawn({210, 0, 400, 140}));
  EXPECT_FALSE(isDrawn({105, 55, 195, 300}));

  layer.SetTrack(&tracks[1]);
  picture.Draw(layer);
  EXPECT_FALSE(isDrawn({105, 0, 400, 300}));
}

TEST(Markers, AreRingsWhereTheyAreInView) {
  LayerPicture picture;
  picture.Look(kHere);
  TrMarkersLayer markers(u"markers");
  markers.Add({Away(5000, 0)});
  EXPECT_FALSE(markers.Add({}));
  picture.Draw(markers);
  EXPECT_TRUE(picture.IsBlank());
  markers.Add({kHere});
  picture.Draw(markers);
  EXPECT_TRUE(picture.Has(kHere, 0xFFFFFF));
  EXPECT_GT(picture.Count(kMagenta), 30);
}

TEST(Markers, RecentPlacesComeNewestFirstAndSurviveARestart) {
  const TempDevice device;
  TrMarkersLayer history = LoadedHistory();
  for (char16_t i = 0; i < 130; ++i) history.AddRecent({kHere, u"Place", std::u16string(1, u'一' + i)});
  history.AddRecent({{1, 2}, u"Улица", u"Town"});
  history.AddRecent({{55.12345678, -2}, u"#1|first\nline", u"a|b"});
  history.AddRecent({{3, 4}, u"УЛИЦА", u"town"});
  ASSERT_TRUE(history.Save());

  const TrMarkersLayer again = LoadedHistory();
  ASSERT_EQ(again.Items().size(), 128u);
  EXPECT_EQ(again.Items()[0], (MarkerItem{{3, 4}, u"УЛИЦА", u"town"}));
  EXPECT_EQ(again.Items()[1], (MarkerItem{{55.12345678, -2}, u"#1|first line", u"a b"}));
  EXPECT_EQ(again.Items()[2].detail, std::u16string(1, u'一' + 129));
}

TEST(Markers, TheOldFileOutlastsAFullDiskAndAKillDuringTheSave) {
  const TempDevice device;
  WriteHistory("1|history|65001\nHome||5|6\n");
  // The limit makes the write fail, or without the handler ends the process in the middle of it.
  const auto saveTooMuch = [](void (*onLimit)(int)) {
    TrMarkersLayer history = LoadedHistory();
    history.AddRecent({kHere, std::u16string(200, u'x')});
    std::signal(SIGXFSZ, onLimit);
    const rlimit little = {100, 100}, noCore = {0, 0};
    setrlimit(RLIMIT_FSIZE, &little);
    setrlimit(RLIMIT_CORE, &noCore);
    std::_Exit(history.Save() ? 1 : 0);
  };
  EXPECT_EXIT(saveTooMuch(SIG_IGN), testing::ExitedWithCode(0), "");
  EXPECT_EXIT(saveTooMuch(SIG_DFL), testing::KilledBySignal(SIGXFSZ), "");
  const TrMarkersLayer kept = LoadedHistory();
  ASSERT_EQ(kept.Items().size(), 1u);
  EXPECT_EQ(kept.Items()[0].title, u"Home");
}

TEST(Markers, ADamagedFileLosesOnlyItsDamagedLines) {
  const TempDevice device;
  WriteHistory(
      "1||history|1251\r\n#note|a|1|2\r\n|no title|1|2\nshort|1|2\nfar||1e99|2\n\xC4\xEE\xEC||5|6\r\ncut|a|7|");
  const TrMarkersLayer read = LoadedHistory();
  ASSERT_EQ(read.Items().size(), 1u);
  EXPECT_EQ(read.Items()[0], (MarkerItem{{5, 6}, u"Дом"}));

  WriteHistory("2|history|65001\nHome||5|6\n");
  TrMarkersLayer refused = LoadedHistory();
  EXPECT_TRUE(refused.Items().empty());
  ASSERT_TRUE(refused.Save());
  EXPECT_EQ(ListFiles(u"\\Navi", u"history*").size(), 2u);
}
