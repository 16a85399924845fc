// How the camera moves with the car, what the driver is shown of a turn, and the panels on a device without a touch screen.
#include <gtest/gtest.h>

#include <fstream>
#include <random>

#include "TrUtils/Geo.h"
#include "VmJCore/Graphics/jBitmap.h"
#include "core/TrApp.h"
#include "geo/Directions.h"
#include "navi/NaviRoute.h"
#include "navi/TrNaviView.h"
#include "navi/screen/TrMapScreen.h"
#include "platform/DeviceIni.h"
#include "platform/Messages.h"
#include "skin/ImageContainer.h"
#include "support/Navigator.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"

namespace {

struct Following : testing::Test {
  static TrNaviView& View() { return *GetCoreContext().view; }
  static const NaviState& Car() { return View().Params().navi; }
  static CameraState Camera() { return View().GetCameraState(); }

  // The car goes straight on from where it is, with a fix each second.
  void Go(double speedKmh, double courseDeg, int seconds) {
    for (int i = 0; i < seconds; ++i) {
      here = OffsetPoint(here, speedKmh / 3.6, courseDeg);
      Fix(story, here, speedKmh, courseDeg);
      story.Wait(1000);
    }
  }

  Story story;
  const GeoPoint town = GetApp().GetCameraState();
  // No road is near, so the car is shown where the fixes are.
  const GeoPoint field = OffsetPoint(town, 4000, 315);
  GeoPoint here = town;
};

}  // namespace

TEST_F(Following, TheMapMovesOnBetweenTwoFixes) {
  here = field;
  Go(0, 0, 4);
  story.Do([] { View().SetCamera({.scale = 5000}, false); });
  Go(36, 70, 5);
  Fix(story, here = OffsetPoint(here, 10, 70), 36, 70);
  story.Wait(100);
  for (int step = 0; step < 4; ++step) {
    const GeoPoint before = Camera().centre;
    story.Wait(200);
    EXPECT_NEAR(GeoDistanceM(before, Camera().centre), 2, 1.1);
  }
}

TEST_F(Following, TheMapTurnsWithTheCarButNotWithTheNoiseOfAStandstill) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> anyDeg(0, 360);
  for (const GeoPoint start : {field, town}) {
    here = start;
    Go(0, 0, 5);
    story.Do([] { View().SetCamera({.scale = 5000}, false); });
    for (const double speedKmh : {15, 15, 15, 15, 8, 2, 0, 0}) Go(speedKmh, 100, 1);
    const double rotationDeg = Camera().rotationDeg;
    if (start == field) { EXPECT_NEAR(rotationDeg, 100, 1); }
    for (int second = 0; second < 30; ++second) {
      Fix(story, OffsetPoint(here, 4, anyDeg(random)), 1, anyDeg(random));
      story.Wait(1000);
      ASSERT_NEAR(NormalizeDeg180(Camera().rotationDeg - rotationDeg), 0, 5) << second << " " << (start == field);
    }
  }
  story.Do([] { GetApp().SetRotateMap(false); });
  story.Wait(2000);
  EXPECT_EQ(Camera().rotationDeg, 0) << "also while the car stands";
  Go(15, 100, 3);
  EXPECT_EQ(Camera().rotationDeg, 0);
}

TEST_F(Following, SpeedZoomsAndTiltsAsTheModeSays) {
  const struct {
    AutoScale mode;
    double slowPitchDeg, fastPitchDeg;
  } cases[] = {{AutoScale::kFixed, 0, 0}, {AutoScale::k2DTo3D, 0, 60}, {AutoScale::k3DTo2D, 60, 0}};
  here = field;
  for (const auto& test : cases) {
    story.Do([&] { GetApp().SetAutoScaleMode(test.mode); });
    Go(0, 0, 4);
    Go(20, 0, 4);
    const CameraState slow = Camera();
    for (const double speedKmh : {40, 60, 80, 80, 80}) Go(speedKmh, 0, 2);
    EXPECT_EQ(slow.pitchDeg, test.slowPitchDeg);
    EXPECT_EQ(Camera().pitchDeg, test.fastPitchDeg);
    EXPECT_GT(Camera().scale, 2 * slow.scale);
    for (const double speedKmh : {65, 50, 35, 20, 5}) Go(speedKmh, 0, 2);
    EXPECT_EQ(Camera().pitchDeg, test.slowPitchDeg);
  }
}

// A camera that changes its mind makes a driver look at the screen.
TEST_F(Following, TheMapDoesNotTiltToAndFroAroundOneSpeed) {
  here = field;
  for (const AutoScale mode : {AutoScale::k2DTo3D, AutoScale::k3DTo2D}) {
    story.Do([mode] { GetApp().SetAutoScaleMode(mode); });
    Go(5, 0, 6);
    int changes = 0;
    // The speed rises to 90 km/h and sinks again, and on the way it wavers by 8 km/h.
    for (int second = 0; second < 90; ++second) {
      const double beforeDeg = Camera().pitchDeg;
      Go(std::max(90 - 2 * std::abs(45 - second) + (second / 2 % 2 ? 4 : -4), 5), 0, 1);
      changes += std::abs(Camera().pitchDeg - beforeDeg) > 1;
    }
    EXPECT_LE(changes, 2) << static_cast<int>(mode);
  }
}

// The receiver always tells the same speed, so only the turns can change the scale.
TEST_F(Following, ANearTurnZoomsInInEveryAutomaticMode) {
  story.Resize({320, 240});
  for (const AutoScale mode : {AutoScale::kFixed, AutoScale::k2DTo3D, AutoScale::k3DTo2D}) {
    Go(0, 0, 4);
    story.Do([&] {
      GetApp().SetAutoScaleMode(mode);
      GetApp().SetRouteFinish({town.lat + 0.02, town.lon + 0.02});
    });
    const RouteLine line(View().GetRouteManager()->GetRouteAccess().Records());
    const std::vector<demo::CarState> states = line.Drive();
    uint32_t farScale = 0, nearScale = UINT32_MAX;
    for (size_t i = 0; i < states.size() && nearScale == UINT32_MAX; ++i) {
      Fix(story, line.ToGeo(states[i].at), 45, states[i].courseDeg);
      story.Wait(1000);
      if (Car().toManeuverM > 300) farScale = std::max(farScale, Camera().scale);
      if (farScale != 0 && Car().toManeuverM < 40) nearScale = Camera().scale;
    }
    EXPECT_LT(nearScale, farScale / 2) << static_cast<int>(mode);
    story.Command(u"route_off");
  }
}

TEST_F(Following, TheMapStaysCloseForAMomentBehindATurn) {
  story.Resize({320, 240});
  Go(0, 0, 4);
  story.Do([this] {
    GetApp().SetAutoScaleMode(AutoScale::kFixed);
    GetApp().SetRouteFinish(OffsetPoint(town, 2500, 40));
  });
  const RouteLine line(View().GetRouteManager()->GetRouteAccess().Records());
  int turns = 0;
  for (const demo::CarState& car : line.Drive()) {
    const double beforeM = Car().toManeuverM;
    const uint32_t scale = Camera().scale;
    Fix(story, line.ToGeo(car.at), car.speedKmh, car.courseDeg);
    story.Wait(1000);
    if (beforeM > 30 || Car().toManeuverM < 300) continue;
    ++turns;
    EXPECT_EQ(Camera().scale, scale);
  }
  EXPECT_GT(turns, 0);
}

TEST_F(Following, APannedMapReturnsToTheCarOnlyIfTheUserWantsThat) {
  here = field;
  for (const bool returns : {true, false}) {
    GetApp().SetGpsAutoFix(returns);
    Go(10, 0, 4);
    const GeoPoint car = Camera().centre;
    const double quarterM = View().GetCamera().ScaleLengthAlt(View().GetViewRect().right / 4);
    story.Do([] { View().HandleKey(ViewCommand::kLeft); });
    EXPECT_NEAR(GeoDistanceM(car, Camera().centre), quarterM, quarterM / 4);
    EXPECT_FALSE(GetApp().IsFollowCar());
    Go(10, 0, 90);
    EXPECT_EQ(GetApp().IsFollowCar(), returns);
  }
  story.Command(u"navPanel_mf_invoke");
  EXPECT_TRUE(GetApp().IsFollowCar());

  story.Do([] { View().HandleKey(ViewCommand::kLeft); });
  Go(10, 0, 90);
  EXPECT_FALSE(GetApp().IsFollowCar());
  GetApp().SetGpsAutoFix(true);
  Go(10, 0, 2);
  EXPECT_TRUE(GetApp().IsFollowCar());
}

TEST_F(Following, AMapThatDoesNotReturnKeepsTheScaleThatTheDriverChose) {
  Go(40, 0, 8);
  GetApp().SetGpsAutoFix(false);
  for (int i = 0; i < 2; ++i) TapOn(story, u"zoomout");
  const uint32_t chosen = Camera().scale;
  Go(40, 0, 5);
  EXPECT_EQ(Camera().scale, chosen);
}

TEST_F(Following, AnAutomaticZoomReplacesTheOneThatWasSetByHand) {
  story.Do([] { GetApp().SetAutoScaleMode(AutoScale::kNone); });
  Go(50, 0, 4);
  for (int step = 0; step < 2; ++step) story.Command(u"zoomout");
  Go(50, 0, 3);
  const uint32_t byHand = Camera().scale;
  story.Do([] { GetApp().SetAutoScaleMode(AutoScale::k2DTo3D); });
  Go(50, 0, 5);
  EXPECT_LT(Camera().scale, byHand);
}

TEST_F(Following, AReceiverThatFallsSilentAtAStandstillIsMissed) {
  Go(0, 0, 4);
  story.Wait(130'000);
  EXPECT_FALSE(Car().HasFix());
  for (const bool on : {false, true}) {
    story.Do([on] {
      GetApp().SetComPort(1);
      GetApp().SetGpsOn(on);
      View().Update(kKeptFrame);
    });
    EXPECT_TRUE(ScreenShows(on ? u"@txt_GPS_none" : u"@txt_GPS_off"));
  }
  Go(0, 0, 4);
  EXPECT_TRUE(GetApp().IsFollowCar());
}

TEST_F(Following, ASimulatedDriveThatEndsBehindAScreenDoesNotDrawOverIt) {
  story.Do([&] {
    GetApp().SetRouteStart(town);
    GetApp().SetRouteFinish(OffsetPoint(town, 300, 45));
    GetApp().ReplayRoute();
  });
  story.Wait(4000);
  story.Command(u"r_listing");
  story.Wait(1000);
  const ScreenPicture legend = story.Picture();
  ASSERT_TRUE(story.WaitUntil([] { return !GetApp().GetReplayState(); }, 300'000));
  EXPECT_GT(story.Picture().SharedWith(legend), 0.99);
}

// Where the voice says "turn left", the panel's picture, the arrow on the map and the legend must go left too.
TEST_F(Following, PictureArrowAndLegendTellTheTurnThatIsSpoken) {
  // The tip of an arrow draws the picture's upper half to its side, away from the foot.
  const auto picturePointsLeft = [] {
    const ImageSlot picture = GetImageContainer().GetImage(u"navPanel_m1");
    double sum[2] = {}, count[2] = {};
    for (int y = 0; y < picture->GetHeight(); ++y) {
      for (int x = 0; x < picture->GetWidth(); ++x) {
        if (picture->AlphaAt(x, y) < 250 || (picture->ColorAt(x, y) & 0xFF00) < 0xE000) continue;
        const bool isFoot = y > picture->GetHeight() * 3 / 4;
        sum[isFoot] += x;
        ++count[isFoot];
      }
    }
    return sum[0] / count[0] < sum[1] / count[1];
  };
  story.Resize({320, 240});  // Small frames keep four drives quick.
  int turns[2] = {}, inLegend = 0;
  for (const double bearingDeg : {40, 130, 220, 310}) {
    story.Do([&] {
      GetApp().StopReplay();
      GetApp().SetRouteStart(town);
      GetApp().SetRouteFinish(OffsetPoint(town, 700, bearingDeg));
      GetApp().ReplayRoute();
    });
    jRouteManager& routes = *View().GetRouteManager();
    while (GetApp().GetReplayState()) {
      story.Wait(300);
      for (const std::string& phrase : Spoken(story)) {
        if (!phrase.starts_with("turn")) continue;
        const bool left = phrase.starts_with("turnleft");
        ++turns[left];
        EXPECT_EQ(picturePointsLeft(), left) << phrase;

        const RouteItem& arrow = *routes.GetRouteView().GetRouteItem(routes.GetRouteView().GetNextNode());
        const MapPoint from = arrow.approachPoint, at = arrow.junctionPoint, to = arrow.departurePoint;
        EXPECT_EQ(1.0 * (at.x - from.x) * (to.y - at.y) > 1.0 * (at.y - from.y) * (to.x - at.x), left) << phrase;

        for (const RouteLegendEntry& entry : routes.Legend()) {
          for (const jLegendItem& line : entry.items) {
            if (line.kind < jLegendItem::kStraight || GeoDistanceM(line.point, MapToGeo(at)) > 3) continue;
            ++inLegend;
            EXPECT_EQ(line.kind, left ? jLegendItem::kLeft : jLegendItem::kRight) << phrase;
          }
        }
      }
    }
  }
  EXPECT_TRUE(turns[0] > 0 && turns[1] > 0 && inLegend > 1);
}

TEST_F(Following, WithoutATouchScreenTheKeysZoomAndOpenThePointsMenu) {
  story.Stop();
  std::ofstream(story.Device().Root() + "/device.ini", std::ios::app) << "touch=0\n";
  platform::ForgetDeviceSettings();
  story.Start();
  const uint32_t scale = 500'000;  // So far out a tap asks for no address.
  story.Do([] { View().SetCamera({.scale = scale}, false); });
  story.Press(platform::kKeyDown);
  story.Wait(1000);
  EXPECT_GT(Camera().scale, scale);

  story.Press(platform::kKeyEnter);
  story.Press(platform::kKeyRight);
  story.Wait(1000);
  EXPECT_GT(Camera().centre.lon, town.lon) << "the map moves under the marker";
  story.Press(platform::kKeyEnter);
  ASSERT_TRUE(View().MapScreen().IsPointMenuOpen());
  EXPECT_LT(GeoDistanceM(GetApp().GetSelectedPoint(), Camera().centre), 200);
  story.Press(platform::kKeyEscape);
  EXPECT_FALSE(View().MapScreen().IsPointMenuOpen());

  // The other ways to open it need a finger.
  for (const PointMenuMode mode : {PointMenuMode::kLongTap, PointMenuMode::kButton}) {
    story.Do([mode] { GetApp().SetCmMode(mode); });
    story.Press(platform::kKeyEnter);
    story.Press(platform::kKeyEnter);
    EXPECT_TRUE(View().MapScreen().IsPointMenuOpen());
    story.Press(platform::kKeyEscape);
  }

  // A mark that nobody moves doesn't stay over the road.
  story.Press(platform::kKeyEnter);
  story.Wait(6000);
  story.Press(platform::kKeyLeft);
  story.Wait(6000);
  EXPECT_TRUE(View().MapScreen().IsTapMarkerShown());
  story.Wait(5000);
  EXPECT_FALSE(View().MapScreen().IsTapMarkerShown());

  story.Do([this] {
    GetApp().SetRouteStart(town);
    GetApp().SetRouteFinish(OffsetPoint(town, 1000, 45));
    GetApp().ReplayRoute();
  });
  story.Wait(3000);
  ASSERT_TRUE(GetApp().GetReplayState());
  story.Press('F');
  EXPECT_FALSE(GetApp().GetReplayState());
}
