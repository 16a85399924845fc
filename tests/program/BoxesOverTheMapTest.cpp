// A box that opens during a drive must neither hide the next turn nor hold up the guidance.
#include <gtest/gtest.h>

#include "VmJCore/Route/RouteManager.h"
#include "controls/keyboard/TrControl.h"
#include "core/TrApp.h"
#include "navi/TrNaviView.h"
#include "navi/screen/TrMapScreen.h"
#include "skin/TrResources.h"
#include "support/StoryDrive.h"
#include "support/StoryScreens.h"

namespace {

struct Box {
  const char* what;
  std::function<void()> show;
};
const Box kBoxes[] = {
    {"a message", [] { GetApp().AskCustom(nullptr, u"from: Mira\nHello!", 20, u"@g_ok", u"@g_reply"); }},
    {"a notice", [] { GetApp().ShowMessage(u"@say_server_connection_off"); }},
    {"a question", [] { GetApp().ShowMessage(u"@ask_restore_defaults", MessageButtons::kYesNo); }},
};

class Journey {
public:
  explicit Journey(platform::Size screen = {800, 480}) : story({.screen = screen}) {
    const GeoPoint town = GetApp().GetCameraState();
    for (int i = 0; i < 4; ++i, story.Wait(1000)) Fix(story, town);
    story.Do([town] { GetApp().SetRouteFinish({town.lat + 0.012, town.lon + 0.015}); });
    story.Wait(1000);
    Spoken(story);
  }
  void GoOn(size_t seconds = SIZE_MAX) {
    DriveRoute(story, GetCoreContext().view->GetRouteManager()->GetRouteAccess(), seconds);
  }

  Story story;
};

// How many pixels of the upper left part, where the next turn is told, differ.
int CountChanges(const ScreenPicture& a, const ScreenPicture& b) {
  int changed = 0;
  for (int y = 0; y < a.size.height / 5; ++y) {
    for (int x = 0; x < a.size.width / 5; ++x) changed += !std::equal(a.At(x, y), a.At(x, y) + 3, b.At(x, y));
  }
  return changed;
}

}  // namespace

TEST(BoxesOverTheMap, LeaveTheCardOfTheNextTurnFreeAndCounting) {
  for (const platform::Size screen : {platform::Size{800, 480}, {480, 800}}) {
    for (const Box& box : kBoxes) {
      SCOPED_TRACE(box.what);
      Journey drive(screen);
      drive.story.Do(box.show);
      ASSERT_TRUE(TopScreen());
      const std::u16string distance = Localize(u"@navPanel_txt_dist2m1");
      const ScreenPicture before = drive.story.Picture();
      drive.GoOn(15);
      ASSERT_TRUE(TopScreen());
      EXPECT_NE(Localize(u"@navPanel_txt_dist2m1"), distance);
      EXPECT_GT(CountChanges(drive.story.Picture(), before), 50);
      drive.story.Press(kKeyEnter);
      EXPECT_FALSE(TopScreen());
    }
  }
}

TEST(BoxesOverTheMap, LeaveTheVoiceSpeaking) {
  std::vector<std::string> said[2];
  for (const bool hasMessage : {false, true}) {
    Journey drive;
    if (hasMessage) drive.story.Do(kBoxes[0].show);
    drive.GoOn();
    said[hasMessage] = Spoken(drive.story);
    EXPECT_EQ(TopScreen() != nullptr, hasMessage);
  }
  EXPECT_GT(said[0].size(), 2u);
  EXPECT_EQ(said[1], said[0]);
}

// Without a receiver nothing else draws the map anew.
TEST(BoxesOverTheMap, HideTheScreenThatAsked) {
  Story story;
  GetApp().SetScale(10'000);
  const GeoPoint town = GetApp().GetCameraState();
  story.Do([town] { GetApp().AddRouteVia({town.lat + 0.01, town.lon + 0.01}); });
  story.Wait(3000);
  story.Tap({400, 200});
  TapOn(story, u"@cm_finish_txt");
  ASSERT_TRUE(ScreenShows(u"@ask_delete_route_points"));
  const ScreenPicture asked = story.Picture();
  story.Do([] { GetCoreContext().view->Update(kKeptFrame); });
  EXPECT_EQ(CountChanges(asked, story.Picture()), 0);
}

TEST(BoxesOverTheMap, LetGoOfTheZoomButtonThatIsHeldWhenTheyCome) {
  Story story;
  const uint32_t scale = GetApp().GetScaleDenominator();
  const MapRect button = FindCell(u"zoomin")->GetMarginRect();
  const ScreenPoint finger = {(button.left + button.right) / 2, (button.top + button.bottom) / 2};
  story.PutFinger(finger);
  story.Do(kBoxes[0].show);
  story.LiftFinger(finger);
  story.Press(kKeyEnter);
  story.Wait(2000);
  EXPECT_EQ(GetApp().GetScaleDenominator(), scale);
  EXPECT_FALSE(FindCell(u"zoomin")->IsPressed());
}

TEST(BoxesOverTheMap, LetThePointMenuCloseThatAFingerRestedOn) {
  Story story;
  GetApp().SetScale(200'000);  // Closer by a tap opens what lies under the finger.
  constexpr ScreenPoint kFinger = {400, 200};
  story.Tap(kFinger);
  const TrMapScreen& screen = GetCoreContext().view->MapScreen();
  ASSERT_TRUE(screen.IsPointMenuOpen());
  story.PutFinger(kFinger);
  story.Do(kBoxes[0].show);
  story.Wait(500);
  story.LiftFinger(kFinger);
  story.Press(kKeyEnter);
  ASSERT_FALSE(TopScreen());
  story.Wait(6500);
  EXPECT_FALSE(screen.IsPointMenuOpen());
}

TEST(BoxesOverTheMap, AnswerToEnterAlsoWhenAnotherHasTakenTheFinger) {
  Story story;
  story.Do(kBoxes[1].show);
  const MapRect button = FindCell(u"MB_OK")->GetMarginRect();
  const ScreenPoint finger = {(button.left + button.right) / 2, (button.top + button.bottom) / 2};
  story.PutFinger(finger);
  story.Do(kBoxes[0].show);
  story.LiftFinger(finger);
  story.Press(kKeyEnter);
  EXPECT_TRUE(TopScreen());
  story.Press(kKeyEnter);
  EXPECT_FALSE(TopScreen());
}

// It would be read on the road. Whatever is cut shows in the history.
TEST(BoxesOverTheMap, CutALongMessageBeforeItIsTooSmallToRead) {
  Story story;
  const auto show = [&story](int words) {
    std::u16string text = u"from: Mira\n";
    while (words-- > 0) text += u"word ";
    story.Do([text] { GetApp().AskCustom(nullptr, text, 20, u"@g_ok", u"@g_reply"); });
    ScreenPicture picture = story.Picture();
    story.Press(kKeyEnter);
    picture.pixels.resize(picture.pixels.size() / 3);  // The lowest rows come first.
    return picture;
  };
  EXPECT_TRUE(show(300) == show(400));
  EXPECT_FALSE(show(30) == show(40));
}
