// The raised buildings of the demo town, and the setting that chooses their look.
#include <gtest/gtest.h>

#include "View/scene/Scene3D.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "navi/TrNaviView.h"
#include "support/Story.h"
#include "support/StoryDrive.h"

TEST(SceneStory, EachChoiceLooksDifferentAndIsKept) {
  Story story({.started = false});
  story.Device().SetSetting("subset_autostartgps", "0");
  ASSERT_TRUE(story.Start());
  EXPECT_EQ(GetApp().Get3DObjectsMode(), 4);
  std::vector<ScreenPicture> pictures;
  for (const int choice : {4, 3, 0, 1, 2}) {
    story.Do([choice] {
      GetApp().Set3DObjectsMode(choice);
      GetCoreContext().view->SetCamera({.scale = 8000, .centre = {46.502, -14}, .pitchDeg = 60});
      GetApp().RedrawMap(true);
    });
    EXPECT_EQ(GetApp().Get3DObjectsMode(), choice);
    for (const ScreenPicture& other : pictures) EXPECT_LT(story.Picture().SharedWith(other), 0.95) << choice;
    pictures.push_back(story.Picture());
  }
  story.Restart();
  EXPECT_EQ(GetCoreContext().view->Scene().GetMode(), SceneMode::kTextured);
}

TEST(SceneStory, NoBuildingCoversTheCar) {
  constexpr GeoPoint kInTown = {46.502, -14};
  Story story;
  for (int i = 0; i < 3; ++i, story.Wait(1000)) Fix(story, kInTown);
  TrNaviView& view = *GetCoreContext().view;
  for (const double rotationDeg : {45, 90, 135}) {
    const auto carWith = [&](int choice) {
      story.Do([&] {
        GetApp().Set3DObjectsMode(choice);
        view.Params().followCar = false;
        view.SetCamera({.scale = 3000, .centre = kInTown, .rotationDeg = rotationDeg, .pitchDeg = 70});
        GetApp().RedrawMap(true);
      });
      const ScreenPoint at = view.GetCamera().GetScreenAnchor();
      const ScreenPicture picture = story.Picture();
      return std::array{picture.At(at.x, at.y)[0], picture.At(at.x, at.y)[1], picture.At(at.x, at.y)[2]};
    };
    const auto flat = carWith(0);
    for (const int choice : {1, 4}) EXPECT_EQ(carWith(choice), flat) << rotationDeg;
  }
}
