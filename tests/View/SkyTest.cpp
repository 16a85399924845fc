// The sky over a tilted map.
#include <gtest/gtest.h>

#include "TrUtils/files/ZipArchive.h"
#include "View/SkyHorizon.h"
#include "VmJCore/Graphics/BitmapBytes.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/CoreContext.h"
#include "geo/camera/DeclutterGrid.h"
#include "geo/camera/TrCamera.h"
#include "support/TempDevice.h"
#include "support/TestZip.h"

namespace {

constexpr int kWidth = 200, kHeight = 160, kSkyWidth = 64, kSkyHeight = 10;
constexpr uint16_t kTop = 0xFFE0, kBottom = 0x001F, kMark = 0xF800;  // the mark is the picture's first column

struct Sky : testing::Test {
  Sky() {
    std::string bytes;
    {
      BmpImage image{.width = kSkyWidth, .height = kSkyHeight, .bits = 16};
      image.channels = {0xF800, 0x07E0, 0x001F};
      for (int y = kSkyHeight - 1; y >= 0; --y) {  // from the bottom up
        for (int x = 0; x < kSkyWidth; ++x) {
          const uint16_t pixel = x == 0 && y > 0 && y < kSkyHeight - 1 ? kMark : y < 5 ? kTop : kBottom;
          image.pixels.push_back(static_cast<uint8_t>(pixel));
          image.pixels.push_back(static_cast<uint8_t>(pixel >> 8));
        }
      }
      const auto file = image.Bytes();
      bytes.assign(file.begin(), file.end());
    }
    WriteTestZip(device_.Root() + "/Navi/pack.rsr", {{"Textures/SKY_DAY.bmp", bytes}});
    pack_.Open(u"\\Navi\\pack.rsr");
    textures_.ChooseTextureFolder(&pack_, kDayPalette, kWidth, kHeight);
    workSpace_.textures = &textures_;
    output_.Init(workSpace_, kWidth, kHeight, 4);
    camera_.SetPixelsPerMm(10);
    camera_.SetScreenAnchor({kWidth / 2, kHeight / 2});
  }

  // Answers the horizon's row.
  int Draw(TrMapLayer& layer, double pitchDeg, double rotationDeg = 0) {
    camera_.SetState({.scale = 10000, .centre = {60, 30}, .rotationDeg = rotationDeg, .pitchDeg = pitchDeg});
    const MapRect view = {0, 0, kWidth, kHeight};
    TrDrawParams params;
    params.viewRect = params.drawRect = params.flatRect = view;
    params.tilted = pitchDeg > 0;
    params.night = night_;
    if (params.tilted) camera_.Perspective().SetupForView(view, view, params.flatRect);
    output_.Graphics().Clear(0);
    layer.Draw(output_, params, camera_, grid_);
    return camera_.Perspective().HorizonY();
  }
  uint16_t At(int x, int y) { return output_.Graphics().GetRow(y)[x]; }
  int FindMark(int y) {
    for (int x = 0; x < kWidth; ++x) {
      if (At(x, y) == kMark) return x;
    }
    return -1;
  }

  TempDevice device_;
  ZipArchive pack_;
  ImageSet textures_;
  WorkSpace workSpace_;
  MapOutputDevice output_;
  TrCamera camera_;
  TrDeclutterGrid grid_{3};
  bool night_ = false;
};

TEST_F(Sky, StandsOnTheHorizon) {
  TrSkyLayer sky;
  Draw(sky, 0);
  EXPECT_EQ(At(5, 0), 0);
  const int horizon = Draw(sky, 80);
  ASSERT_GT(horizon, kSkyHeight);
  for (int x = 0; x < kWidth; ++x) {
    ASSERT_EQ(At(x, horizon - 1), kBottom) << x;
    ASSERT_EQ(At(x, horizon - kSkyHeight), kTop) << x;
    ASSERT_EQ(At(x, horizon), 0) << x;
    ASSERT_NE(At(x, 0), 0) << x;  // above the picture its colour goes on, a little darker
    ASSERT_NE(At(x, 0), kTop) << x;
  }
  EXPECT_EQ(ColorToPixel(sky.GetBottomColour(output_).value_or(0)), kBottom);
  night_ = true;  // there is no such picture
  Draw(sky, 80);
  EXPECT_EQ(At(5, 0), 0);
  EXPECT_FALSE(sky.GetBottomColour(output_));
}

// A full turn brings the same sky, and there is no jump on the way.
TEST_F(Sky, TurnsWithTheMap) {
  TrSkyLayer sky;
  const int row = Draw(sky, 80) - 3;
  int last = FindMark(row);
  for (int degrees = 1; degrees <= 360; ++degrees) {
    Draw(sky, 80, degrees);
    const int moved = (last - FindMark(row) + kSkyWidth) % kSkyWidth;
    EXPECT_LE(moved, 6) << degrees;
    EXPECT_EQ(At(FindMark(row) + kSkyWidth, row), kMark) << degrees;
    last = FindMark(row);
  }
}

TEST_F(Sky, HazeFadesIntoTheGround) {
  TrHorizonLayer haze;
  Draw(haze, 0);
  EXPECT_EQ(At(5, 0), 0);
  const int horizon = Draw(haze, 80);
  EXPECT_EQ(At(5, horizon - 5), 0);
  EXPECT_EQ(At(5, horizon - 3), 0xFFFF);
  EXPECT_GT(At(5, horizon + 5), At(5, horizon + 15));
  EXPECT_EQ(At(5, horizon + 25), 0);
}

}  // namespace
