// The raised buildings of the demo town, and the setting that chooses their look.
#include <gtest/gtest.h>

#include "View/scene/Scene3D.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "navi/TrNaviView.h"
#include "support/Story.h"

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
