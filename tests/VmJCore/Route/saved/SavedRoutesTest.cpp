#include "VmJCore/Route/saved/SavedRoutes.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "geo/camera/TrCamera.h"
#include "support/TempDevice.h"

namespace {

SavedRoutes Loaded() {
  SavedRoutes routes;
  routes.SetFolder(u"\\Navi\\");
  routes.Load();
  return routes;
}

}  // namespace

TEST(SavedRoutes, SurviveARestartWithAnyName) {
  const TempDevice device;
  SavedRoutes routes = Loaded();
  routes.SetFinish({45.5, -15.12345678});
  routes.AddVia({-1, 2});
  routes.SaveRouteAs(u"#Home|work\r\nŽupa");
  routes.SaveRouteAs(std::u16string(200, u'ж'));
  routes.SaveRouteAs(SavedRoutes::kCurrentName);
  routes.SetStart({3, 4});
  routes.AddVia({5, 6});
  ASSERT_TRUE(routes.Save());

  SavedRoutes again = Loaded();
  ASSERT_EQ(again.Groups().size(), 4u);
  EXPECT_EQ(*again.FindGroup(SavedRoutes::kCurrentName), *routes.FindGroup(SavedRoutes::kCurrentName));
  EXPECT_TRUE(again.FindGroup(std::u16string(127, u'ж')));
  const BookmarkGroup* home = again.FindGroup(u"#Home work  Župa");
  ASSERT_TRUE(home);

  // The current route is a copy.
  again.SetCurrent(*home);
  EXPECT_FALSE(again.GetStart().IsSet());
  EXPECT_EQ(again.GetVia(0), (GeoPoint{-1, 2}));
  EXPECT_TRUE(again.RemoveVia(0));
  EXPECT_EQ(home->vias.size(), 1u);
  again.DeleteGroup(*again.FindGroup(SavedRoutes::kCurrentName));
  EXPECT_FALSE(again.HasPoints());
}

TEST(SavedRoutes, LoseOnlyTheDamagedLine) {
  std::vector<BookmarkGroup> groups;
  EXPECT_EQ(ReadBookmarks("1|router|1251\r\nlost|1|2\r\n"
                          "#\xC4\xEE\xEC|1|1\r\nStart|600|2\r\nPoint|3|4\r\nPoint|4x.49946|1\r\nFinish|5|6\r\n"
                          "#half|0~1\nPoint|7|8\nFinish|7|9\n"
                          "#bare\nPoint|9|10",
                          groups),
            4);
  ASSERT_EQ(groups.size(), 3u);
  EXPECT_EQ(groups[0], (BookmarkGroup{u"bare", {}, {{u"Point", {9, 10}}}}));
  EXPECT_EQ(groups[1], (BookmarkGroup{u"half", {}, {{u"Point", {7, 8}}}, BookmarkPoint{u"Finish", {7, 9}}}));
  EXPECT_EQ(groups[2], (BookmarkGroup{u"Дом", {}, {{u"Point", {3, 4}}}, BookmarkPoint{u"Finish", {5, 6}}}));
}

TEST(SavedRoutes, KeepARefusedFileAndTheOldOneOnAFullDisk) {
  const TempDevice device;
  const std::string_view newer = "2|router|65001\n";
  ASSERT_TRUE(WriteWholeFile(u"\\Navi\\routes.dat", newer.data(), newer.size()));
  SavedRoutes routes = Loaded();
  routes.SetStart({1, 2});
  ASSERT_TRUE(routes.Save());
  EXPECT_EQ(ListFiles(u"\\Navi", u"routes*").size(), 2u);

  // The limit makes the write fail, or without the handler ends the process in the middle of it.
  const auto saveTooMuch = [&routes](void (*onLimit)(int)) {
    std::signal(SIGXFSZ, onLimit);
    const rlimit little = {100, 100}, noCore = {0, 0};
    setrlimit(RLIMIT_FSIZE, &little);
    setrlimit(RLIMIT_CORE, &noCore);
    while (routes.AddVia({3, 4})) continue;
    std::_Exit(routes.Save() ? 1 : 0);
  };
  EXPECT_EXIT(saveTooMuch(SIG_IGN), testing::ExitedWithCode(0), "");
  EXPECT_EXIT(saveTooMuch(SIG_DFL), testing::KilledBySignal(SIGXFSZ), "");
  EXPECT_EQ(Loaded().GetStart(), (GeoPoint{1, 2}));
  EXPECT_EQ(Loaded().CountVias(), 0u);
}

TEST(SavedRoutes, AFingerHitsTheNearestPoint) {
  TrCamera camera;
  camera.SetPixelsPerMm(4);
  camera.SetScreenAnchor({200, 200});
  camera.SetState({.scale = 10000, .centre = {45, 15}});
  SavedRoutes routes(&camera);
  routes.SetStart(camera.ScreenToGeoPoint({100, 100}));
  routes.AddVia(camera.ScreenToGeoPoint({150, 100}));
  routes.AddVia(camera.ScreenToGeoPoint({200, 100}));
  routes.SetFinish(camera.ScreenToGeoPoint({215, 100}));
  EXPECT_EQ(routes.HitTest({100, 117}, nullptr).kind, RoutePointHit::kNone);
  EXPECT_EQ(routes.HitTest({210, 100}, nullptr).kind, RoutePointHit::kFinish);
  EXPECT_FALSE(routes.RemoveViaAt({100, 112}, nullptr));
  EXPECT_TRUE(routes.RemoveViaAt({205, 100}, nullptr));
  EXPECT_EQ(routes.GetVia(0), camera.ScreenToGeoPoint({150, 100}));

  while (routes.AddVia({1, 1})) continue;
  EXPECT_EQ(routes.CountVias(), 19u);
}
