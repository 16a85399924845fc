// How much of a picture is drawn anew, and when.
#include "mapview/ViewFixture.h"

TEST_F(ViewTest, RestoresTheLastFullPictureWithoutDrawing) {
  View().Update(kRestoreFrame);
  EXPECT_EQ(View().routes, 1);  // there was none yet
  const uint32_t map = device_.Graphics().GetRow(100)[100];
  device_.Graphics().FillRect({0, 0, kWidth, kHeight}, 0xFF);  // a dialog
  View().Update(kRestoreFrame);
  EXPECT_EQ(View().routes, 1);
  EXPECT_EQ(device_.Graphics().GetRow(100)[100], map);

  // After a quick picture, or on another part of the screen, the copy is worth nothing.
  View().Update(kQuickFrame);
  View().Update(kRestoreFrame);
  EXPECT_EQ(View().routes, 3);
  View().SetViewRect({0, 0, 400, 900}, false);
  EXPECT_EQ(View().GetViewRect(), (MapRect{0, 0, 400, kHeight}));
  View().Update(kRestoreFrame);
  EXPECT_EQ(View().routes, 4);
}

TEST_F(ViewTest, TakesCopiesOnlyOfItsOwnSize) {
  MapOutputDevice small;
  ASSERT_TRUE(small.Init(workSpace_, 400, 240, 4));
  EXPECT_FALSE(View().SetDevice(small));
  View().Update(kKeptFrame);
  View().Update(kRestoreFrame);
  EXPECT_EQ(View().routes, 2);
  View().OnResize(small);
  EXPECT_TRUE(View().SetDevice(copies_) == false && View().SetDevice(small));
}

TEST_F(ViewTest, SharpensThePictureOnceTheMapIsStill) {
  View().OnMouseDown(400, 240);
  View().OnMouseMove(300, 240);
  ASSERT_EQ(View().pictures.back().level, kQuickFrame);
  clock_.Advance(600);
  View().OnTick(0);
  EXPECT_EQ(View().Count(kKeptFrame), 0);
  clock_.Advance(1);
  View().OnTick(0);
  EXPECT_EQ(View().pictures.back().level, kKeptFrame);
  clock_.Advance(5000);
  View().OnTick(0);
  EXPECT_EQ(View().pictures.size(), 2u);
}

TEST_F(ViewTest, DrawsNoRoughPicturesOnAFastDevice) {
  View().pictureMs = 8;
  View().Update(kKeptFrame);
  View().pictureMs = 60;
  for (const UpdateLevel level : {kFullFrame, kFullFrame, kQuickFrame}) {  // it takes two to call it slow
    View().Update(kQuickFrame);
    EXPECT_EQ(View().pictures.back().level, level);
  }
}

TEST_F(ViewTest, ScalesWhatItDrawsByTheSettings) {
  TrDrawParams& params = View().Params();
  params.sizeMode = SizeMode::kLarge;
  params.textSizeMode = SizeMode::kSmall;
  View().Update(kKeptFrame);
  EXPECT_EQ(params.styleScale, 40'000u);  // fewer things
  EXPECT_DOUBLE_EQ(params.sizes.texts, 1.6);
  EXPECT_DOUBLE_EQ(params.sizes.roads, 1);
  EXPECT_NEAR(params.unitMm, 1.44, 1e-9);
  Look({.scale = 200'000});
  View().Update(kQuickFrame, true, 500'000);
  EXPECT_DOUBLE_EQ(params.sizes.poi, 1.3);
  EXPECT_EQ(params.styleScale, 1'000'000u);
}

TEST_F(ViewTest, ReachesTheMoreGroundTheMoreItTilts) {
  TrDrawParams& params = View().Params();
  View().Update(kKeptFrame);
  EXPECT_EQ(params.flatRect, (MapRect{-30, -30, kWidth + 30, kHeight + 30}));
  EXPECT_EQ(params.depths.lines, kHeight + 60);
  int rows = kHeight;
  for (const double pitch : {20, 45, 65}) {
    Look({.pitchDeg = pitch});
    View().Update(kKeptFrame);
    EXPECT_GT(params.flatRect.bottom - params.flatRect.top, rows) << pitch;
    rows = params.flatRect.bottom - params.flatRect.top;
    EXPECT_LE(params.depths.pois, params.depths.texts);
    EXPECT_LE(params.depths.texts, params.depths.lines);
    EXPECT_LE(params.depths.lines, rows);
    EXPECT_GT(params.depths.pois, kHeight / 4);
    EXPECT_LT(params.textHorizon, kHeight / 2);
  }
}

TEST_F(ViewTest, TakesTheWidthOfDistantRoadsFromTheCatalogue) {
  const auto widthAhead = [this](TestView& view) {
    view.OnResize(device_);
    view.GetCamera().SetState({.scale = 20'000, .centre = kCentre, .pitchDeg = 60});
    view.Update(kKeptFrame);
    return view.GetCamera().Perspective().WidthAt({.x = 0.5, .y = 0.5}, 1, 1000);
  };
  const uint32_t usual = widthAhead(View());
  ASSERT_TRUE(catalog_.Parse(u"<c><view_roads_coeffs WidthDirectionCoeff=\"1.5\"/></c>", u"catalogue"));
  TestView other(workSpace_, clock_);
  EXPECT_GT(widthAhead(other), usual);
}

TEST_F(ViewTest, KeepsItsCentreWhenTheMapGetsAnotherPlace) {
  View().SetViewRect({200, 0, kWidth, kHeight}, true);
  View().UpdateScreenAnchor();
  EXPECT_EQ(View().GetCamera().GetScreenAnchor(), (ScreenPoint{500, 240}));
  ExpectAt(View().GetCameraState(), kCentre);
}

TEST_F(ViewTest, SurvivesWhateverAPictureMeets) {
  View().onPicture = [] { throw std::bad_alloc(); };
  View().Update(kKeptFrame);
  View().onPicture = [] {};
  View().Update(kRestoreFrame);  // draws anew
  EXPECT_EQ(View().routes, 2);

  TestView bare(workSpace_, clock_);
  bare.Update(kKeptFrame);
  bare.OnMouseDown(10, 10);
  bare.OnMouseMove(200, 10);
  bare.OnMouseUp(200, 10);
  bare.LongZoom(false);
  bare.FlyTo({.centre = kCentre}, 500);
  EXPECT_TRUE(bare.pictures.empty());
}
