// A drive goes on while a screen covers the map.
#include <gtest/gtest.h>

#include "TrUtils/Geo.h"
#include "TrUtils/text/CodePage.h"
#include "VmJCore/Route/RouteManager.h"
#include "app/Dispatcher.h"
#include "core/TrApp.h"
#include "navi/TrNaviView.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"

namespace {

void SetTrip(Story& story) {
  story.Do([] {
    GetApp().SetRouteStart({46.503, -14.008});
    GetApp().SetRouteFinish({46.497, -13.99});
  });
}

// What is said on the way while the screen of this command is open.
std::vector<std::string> SaidBehind(std::u16string_view command, bool isSimulated) {
  Story story;
  SetTrip(story);
  if (isSimulated) {
    story.Command(u"route_replay");
    story.Wait(5000);
  }
  if (!command.empty()) story.Command(command);
  EXPECT_EQ(TopScreen() != nullptr, !command.empty());
  if (isSimulated) {
    story.Wait(300'000);
  } else {
    DriveRoute(story, GetCoreContext().view->GetRouteManager()->GetRouteAccess());
  }
  return Spoken(story);
}

}  // namespace

TEST(BehindScreens, EveryTurnIsSpokenWhileTheDriverLooksForAPlace) {
  for (const bool isSimulated : {false, true}) {
    const std::vector<std::string> onTheMap = SaidBehind(u"", isSimulated);
    ASSERT_GT(onTheMap.size(), 4u) << testing::PrintToString(onTheMap);
    EXPECT_EQ(SaidBehind(isSimulated ? u"POI" : u"address", isSimulated), onTheMap);
  }
}

TEST(BehindScreens, TheCarIsFollowedWhateverScreenIsOpen) {
  constexpr std::u16string_view kNotOnADrive[] = {u"exit", u"program_exit", u"gps_cmd", u"route_replay", u"start_demo"};
  Story story;
  GeoPoint here = {46.503, -14.008};
  int screens = 0;
  for (const std::u16string_view command : GetCommandWords()) {
    if (std::ranges::count(kNotOnADrive, command) != 0) continue;
    story.Command(command);
    if (!TopScreen()) continue;
    ++screens;
    for (int second = 0; second < 3; ++second) {
      Fix(story, here = OffsetPoint(here, 25, 90), 90, 90);
      story.Wait(1000);
    }
    EXPECT_LT(GeoDistanceM(GetApp().GetCarPosition().point, here), 40)
        << WcsToMb(command) << ": " << WcsToMb(ScreenName());
    ASSERT_TRUE(CloseScreens(story)) << WcsToMb(command);
  }
  EXPECT_GT(screens, 30);
}
