// What the application does with the map and the program's life.
#include "app/Application.h"
#include "core/CoreScope.h"

#include <gtest/gtest.h>

#include "TrUtils/files/Paths.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Graphics/jBitmap.h"
#include "core/HostCommandQueue.h"
#include "mapdata/MapFolder.h"
#include "navi/TrNaviView.h"
#include "platform/Clock.h"
#include "platform/Messages.h"

namespace {

struct ApplicationTest : testing::Test {
  ApplicationTest() {
    folder.Write("land.trmap", {.box = {10, 40, 30, 60}, .maxScale = 20'000'000, .title = "Land"});
    maps.emplace(workSpace, u"\\Maps", u"\\Maps");
    maps->Load();
    EXPECT_TRUE(picture.Init(workSpace, 800, 480, 96 / 25.4));
    view.emplace(workSpace);
    view->OnResize(picture);
    view->SetMapContext(&*maps);
    view->SetStartState({{50, 20}, 100'000});
    GetCoreContext().workSpace = &workSpace;
    GetCoreContext().maps = &*maps;
    GetCoreContext().view = &*view;
  }
  uint32_t Scale() { return app.GetScaleDenominator(); }
  bool Do(std::u16string_view command) { return app.ExecuteCommand(nullptr, command, &next); }

  CoreScope scope;
  platform::TestClock clock{1'000'000, 0};
  MapFolder folder;
  TrApplication app;
  WorkSpace workSpace;
  std::optional<MapsDocument> maps;
  MapOutputDevice picture;
  std::optional<TrNaviView> view;
  std::u16string next;
};

}  // namespace

TEST_F(ApplicationTest, AZoomButtonStepsWhenTappedAndZoomsOnWhileHeld) {
  const uint32_t start = Scale();
  Do(u"zoomout_MD");
  app.OnTimer();
  EXPECT_TRUE(Do(u"ZoomOut"));
  const uint32_t step = Scale();
  EXPECT_GT(step, start);

  // Held for so long, it zooms as far as there are charts, and its release is no step.
  Do(u"zoomin_MD");
  clock.Advance(510);
  app.OnTimer();
  const uint32_t closest = Scale();
  EXPECT_FALSE(app.CanZoomIn());
  Do(u"zoomin");
  Do(u"zoomout");
  EXPECT_GT(Scale(), closest);

  // The map took the finger over.
  Do(u"zoomin_MD");
  app.CancelZoomKeys();
  clock.Advance(510);
  const uint32_t last = Scale();
  app.OnTimer();
  EXPECT_EQ(Scale(), last);
  EXPECT_TRUE(app.OnNavKey(platform::kKeyPageDown));
  EXPECT_GT(Scale(), last);
  EXPECT_FALSE(app.OnNavKey('A'));
}

TEST_F(ApplicationTest, ShowsPlaces) {
  EXPECT_TRUE(app.ShowPointAt({45, 15}));
  EXPECT_NEAR(app.GetCameraState().lat, 45, 1e-6);
  EXPECT_FALSE(app.ShowPointAt({45, 80})) << "no chart there";
  EXPECT_FALSE(app.ShowPointAt({}));

  EXPECT_TRUE(app.ShowRect({52, 24}, {50, 21}));
  EXPECT_NEAR(app.GetCameraState().lon, 22.5, 1e-6);
  const auto& rect = view->GetViewRect();
  const double width = app.GetScreenDistance({rect.left, 240}, {rect.right, 240});
  EXPECT_GT(width, 210'000);  // three degrees at 51 north
  EXPECT_LT(width, 600'000);
  app.ShowRect({50, 20}, {50, 20});
  EXPECT_EQ(Scale(), 10'000u);

  view->GetCamera().SetState({.rotationDeg = 30});
  EXPECT_TRUE(app.IsRotated());
  Do(u"north_up");
  EXPECT_FALSE(app.IsRotated());

  EXPECT_EQ(app.FindChartByTitle(u"Land"), 0);
  EXPECT_EQ(app.FindChartByTitle(u"land"), -1);
  EXPECT_EQ(app.FindChartByName(u"\\maps\\LAND.trmap"), 0);
}

TEST_F(ApplicationTest, CommandsTellTheMenuWhetherToClose) {
  EXPECT_TRUE(Do(u""));
  EXPECT_TRUE(Do(u"nonsense"));
  EXPECT_TRUE(Do(u"MINIMIZE"));
  EXPECT_EQ(PopHostCommand(), "Minimize");
  EXPECT_FALSE(Do(u"f_roadcomp"));
  EXPECT_EQ(next, u"roadcomp");
  const bool startMenu = app.IsStartMenu();
  EXPECT_FALSE(Do(u"show_menu_on_start"));
  EXPECT_NE(app.IsStartMenu(), startMenu);
}

TEST_F(ApplicationTest, ALongPressExitsWithoutAQuestion) {
  Do(u"exit");  // nobody answers
  EXPECT_FALSE(GetCoreContext().quit);
  Do(u"exit_MD");
  clock.Advance(1510);
  Do(u"exit");
  EXPECT_TRUE(GetCoreContext().quit);
  EXPECT_EQ(app.GetExitMessage(), u"@mess_exit");
}

TEST_F(ApplicationTest, AScreenshotIsAPictureOfTheMap) {
  Do(u"screenshot");
  const std::vector<FileRecord> pictures = ListFiles(ScreenshotsPath(), u"*.bmp");
  ASSERT_EQ(pictures.size(), 1u);
  jBitmap picture;
  EXPECT_TRUE(picture.LoadFromFile(ScreenshotsPath(pictures[0].name)));
  EXPECT_EQ(picture.GetWidth(), 800);
}
