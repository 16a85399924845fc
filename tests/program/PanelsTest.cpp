// The panels lie over every frame of a drive: they must cost little while nothing changes, and never show anything stale.
#include <gtest/gtest.h>

#include "TrUtils/text/Format.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Graphics/jBitmap.h"
#include "VmJCore/Route/RouteManager.h"
#include "core/TrApp.h"
#include "guidance/panels/NavDrivePanel.h"
#include "navi/TrNaviView.h"
#include "navi/screen/TrMapScreen.h"
#include "navi/screen/TrNavPanels.h"
#include "skin/ImageContainer.h"
#include "skin/TrResources.h"
#include "support/Allocations.h"
#include "support/Navigator.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"

namespace {

struct Panels : testing::Test {
  static TrNaviView& View() { return *GetCoreContext().view; }
  static std::u16string Distance() { return Localize(u"@navPanel_txt_dist2m1"); }

  Panels() {
    Stand(town, 4);
    story.Do([&] { GetApp().SetRouteFinish({town.lat + 0.02, town.lon + 0.02}); });
    line.emplace(View().GetRouteManager()->GetRouteAccess().Records());
    states = line->Drive();
    Stand(town, 4);
  }

  void Stand(GeoPoint point, int seconds) {
    for (; seconds > 0; --seconds) {
      Fix(story, point);
      story.Wait(1000);
    }
  }
  void NextFix() {
    const demo::CarState& car = states.at(driven++);
    Fix(story, line->ToGeo(car.at), car.speedKmh, car.courseDeg);
  }
  void Drive(int seconds) {
    for (; seconds > 0; --seconds) {
      NextFix();
      story.Wait(1000);
    }
  }
  // Draws a frame, and answers how often it allocated.
  size_t Frame() {
    size_t allocations = 0;
    story.Do([&] {
      const size_t before = AllocationCount();
      View().Update(kKeptFrame, false);
      allocations = AllocationCount() - before;
    });
    return allocations;
  }
  // The panels alone, on a plain ground. Where they now cover another part of the map, that is drawn once more.
  ScreenPicture PanelPicture() {
    for (int round = 0; round < 2; ++round) {
      story.Do([] {
        jGraphics& graphics = View().GetDevice()->Graphics();
        graphics.Clear(0x808080);
        View().Panels().Draw(*View().GetDevice());
        GetCoreContext().workSpace->RequestRepaint(graphics);
      });
    }
    return story.Picture();
  }
  // The same from panels that have kept nothing.
  ScreenPicture FreshPicture() {
    story.Do([] {
      TrKeyboardHost::ForgetLayouts();
      GetImageContainer().Flush();
    });
    return PanelPicture();
  }

  Story story{{.screen = {400, 240}, .dpi = 67}};  // Small frames keep the drives quick.
  const GeoPoint town = GetApp().GetCameraState();
  std::optional<RouteLine> line;
  std::vector<demo::CarState> states;
  size_t driven = 0;
};

}  // namespace

TEST_F(Panels, ThatHaveNotChangedPublishComposeAndLookUpNothing) {
  const auto work = [] {
    return std::tuple(GetSkinResources().GetChangeCount(), GetImageContainer().GetChangeCount(),
                      CellContent::GetLookupCount());
  };
  Drive(10);
  Frame();
  ASSERT_TRUE(FindCell(Distance()) && FindCell(u"zoomin")) << "both panels show";
  const auto before = work();
  for (int i = 0; i < 3; ++i) EXPECT_EQ(Frame(), 0u);
  EXPECT_EQ(work(), before);
}

// Only a new maneuver or icon has a picture composed, which takes memory.
TEST_F(Panels, AWarmFrameAllocatesNothingWhileTheDistanceFalls) {
  story.Do([&] {
    GetApp().SetRouteFinish(line->ToGeo(states.at(100).at));  // The panel tells each 10 metres of the last kilometre.
    GetApp().SetAutoScaleMode(AutoScale::kNone);
    View().SetCamera({.scale = 5000, .pitchDeg = 60}, false);
  });
  Drive(30);
  int counted = 0;
  for (int second = 0; second < 30; ++second) {
    const std::u16string distance = Distance();
    const uint32_t pictures = GetImageContainer().GetChangeCount();
    NextFix();
    const size_t allocations = Frame();
    if (Distance() != distance && GetImageContainer().GetChangeCount() == pictures) {
      EXPECT_EQ(allocations, 0u) << second;
      ++counted;
    }
    story.Wait(1000);
  }
  EXPECT_GT(counted, 10);
}

TEST_F(Panels, ShowEveryChangeInTheNextFrame) {
  const struct {
    const char* name;
    std::function<void()> make;
  } changes[] = {
      {"distance and speed", [&] { Drive(3); }},
      {"maneuver", [&] { Drive(60); }},
      {"buttons", [&] { story.Do([] { GetApp().SetStatusBarItems(GetApp().GetStatusBarItems() ^ kBarZoom); }); }},
      {"night", [&] { story.Do([] { GetApp().SetAutoDayNight(false), GetApp().SetNightPalette(true); }); }},
      {"language", [&] { story.Do([] { GetApp().SetLanguage(GetSkinResources().GetLanguages().at(1).id); }); }},
      {"size",
       [&] {
         story.Resize({240, 400});
       }},
      {"menu panel", [&] { TapOn(story, u"showpanel_QuickMenu"); }},
      {"no route", [&] { story.Do([] { View().MapScreen().HideMenuPanel(); }), story.Command(u"route_off"); }},
  };
  for (const auto& [name, make] : changes) {
    const ScreenPicture before = PanelPicture();
    make();
    const ScreenPicture after = PanelPicture();
    EXPECT_FALSE(after == before) << name;
    EXPECT_TRUE(after == FreshPicture()) << name;
  }
}

// A new route's items lie where the old ones lay, and left-hand traffic mirrors only the mask of the arrow.
TEST_F(Panels, ARoundaboutShowsTheRoutesExitOnBothSidesOfTheWorld) {
  std::vector<RouteItem> items(4);
  items[0].approachPoint = {0, -1000};
  for (RouteItem& item : std::span(items).subspan(1)) {
    item.enterableCount = 1;
    item.departurePoint = {1000, 0};
  }
  const auto draw = [&](bool driveOnLeft) {
    jBitmap picture;
    story.Do([&] {
      NavDrivePanel& panel = View().MapScreen().DrivePanel();
      panel.SetFirstManeuver({PanelKind::kRoundabout, items, driveOnLeft}, 100);
      panel.Publish();
      picture = *GetImageContainer().GetImage(u"navPanel_m1");
    });
    return picture;
  };
  const auto whitePixels = [](const jBitmap& picture) {
    int count = 0;
    for (int y = 0; y < picture.GetHeight(); ++y) {
      for (int x = 0; x < picture.GetWidth(); ++x) count += picture.ColorAt(x, y) == 0xFFFFFF;
    }
    return count;
  };
  items[1].roadKind = 1;
  const jBitmap first = draw(false);
  items[2].roadKind = 1;
  items[2].departurePoint = {-1000, 0};
  const jBitmap second = draw(false);
  EXPECT_NE(whitePixels(first), whitePixels(second));
  EXPECT_NEAR(whitePixels(draw(true)), whitePixels(first), 10);
}

// The map's names keep off them.
TEST_F(Panels, TellAllThatTheyCover) {
  constexpr int kHalo = 3;
  Drive(10);
  for (const std::vector<LaneEntry>& lanes : {std::vector<LaneEntry>(), {{lane::kLeft}, {lane::kStraight}}}) {
    story.Do([&] { View().MapScreen().DrivePanel().SetLanes(lanes); });
    const ScreenPicture picture = PanelPicture();
    MapRect unknown = kNoBounds;
    for (int y = 0; y < picture.size.height; ++y) {
      for (int x = 0; x < picture.size.width; ++x) {
        const uint8_t* const pixel = picture.At(x, y);
        const bool isPainted = std::abs(pixel[0] - 0x80) + std::abs(pixel[1] - 0x80) + std::abs(pixel[2] - 0x80) > 30;
        const auto holds = [&](const MapRect& rect) { return rect.Widened(kHalo).HasInside(ScreenPoint{x, y}); };
        if (isPainted && std::ranges::none_of(View().MapScreen().Covered(), holds)) unknown.Extend(x, y);
      }
    }
    EXPECT_TRUE(unknown == kNoBounds) << unknown.left << " " << unknown.top << " " << unknown.right << " "
                                      << unknown.bottom;
  }
}

TEST_F(Panels, AButtonLooksPressedOnlyUnderTheFinger) {
  const ScreenPicture released = PanelPicture();
  const MapRect button = FindCell(u"menu")->GetContentRect();
  story.PutFinger({button.left + 10, button.top + 10});
  EXPECT_FALSE(PanelPicture() == released);
  story.LiftFinger({200, 100});
  EXPECT_TRUE(PanelPicture() == released);
}

// A skin may show these icons in menus and on the map's panels. The demo's shows them in menus alone.
TEST_F(Panels, TheStatusIconsAreStillThereAfterDusk) {
  const auto isThere = [this] {
    story.Do([] { View().Update(kKeptFrame); });
    return GetImageContainer().GetImage(u"pan_navPanel_GPS") != nullptr;
  };
  ASSERT_TRUE(isThere());
  story.Do([] {
    GetApp().SetAutoDayNight(false);
    GetApp().SetNightPalette(true);
  });
  EXPECT_TRUE(isThere());
}

TEST_F(Panels, TheLanesStandAsOnTheRoad) {
  const auto pictureIn = [](int column) {
    const ImageSlot image = GetImageContainer().GetImage(FormatWide(u"@navPanel_trlane_1_%d", column));
    std::vector<uint32_t> pixels;
    for (int y = 0; image && y < image->GetHeight(); ++y) {
      for (int x = 0; x < image->GetWidth(); ++x) pixels.push_back(image->ColorAt(x, y) | image->AlphaAt(x, y) << 24);
    }
    return pixels;
  };
  story.Do([&] {
    NavDrivePanel panel(u"MapPanels");
    const LaneEntry lanes[] = {{lane::kLeft}, {lane::kStraight}, {lane::kRight}};
    panel.SetLanes({lanes, 1});
    panel.Publish();
    const std::vector<uint32_t> left = pictureIn(5);
    EXPECT_FALSE(left.empty());
    panel.SetLanes(lanes);
    panel.Publish();
    EXPECT_EQ(pictureIn(4), left);
    EXPECT_NE(pictureIn(6), left);
  });
}

TEST_F(Panels, TheBatterysIconFallsWithIt) {
  int icon = 0;
  for (const int percent : {100, 79, 54, 34, 9}) {
    story.Do([percent] { GetApp().OnBattery(percent, false); });
    EXPECT_EQ(GetApp().GetBatteryIcon(), ++icon) << percent;
  }
}
