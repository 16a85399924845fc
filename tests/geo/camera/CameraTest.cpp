#include "geo/camera/TrCamera.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace {

constexpr GeoPoint kTown = {59.93, 30.31};

TrCamera View(double rotationDeg = 0, double pitchDeg = 0, GeoPoint centre = kTown) {
  TrCamera camera;
  camera.SetPixelsPerMm(4);
  camera.SetScreenAnchor({400, 240});
  camera.SetState({.scale = 10000, .centre = centre, .rotationDeg = rotationDeg, .pitchDeg = pitchDeg});
  return camera;
}

SheetPlane SheetAt(GeoPoint origin) {
  return {.lon = origin.lon, .lat = origin.lat, .refLat = 60, .scale = 10000, .unitsPerMetre = 100000};
}

TEST(Camera, KeepsItsState) {
  const CameraState fresh = TrCamera().GetState();
  EXPECT_EQ(fresh.scale, 1000000u);
  EXPECT_NEAR(fresh.centre.lat, 0.9 * 360 / 4294967296, 1e-15);
  EXPECT_EQ(fresh.rotationDeg, 0);
  EXPECT_EQ(fresh.pitchDeg, 0);

  const struct { double set, kept; } turns[] = {{450, 90}, {-90, 270}, {360, 360}, {40000, 0}};
  for (const auto& turn : turns) EXPECT_EQ(View(turn.set).GetState().rotationDeg, turn.kept);

  // What was read can be set again and again without a drift, on both halves of the globe.
  for (const GeoPoint centre : {GeoPoint{-33.45, -70.66}, kTown}) {
    TrCamera camera = View(0, 0, centre);
    const MapPoint place = camera.Transform().Centre();
    for (int i = 0; i < 5; ++i) camera.SetState({.centre = camera.GetState().centre});
    EXPECT_EQ(camera.Transform().Centre(), place);
    camera.SetState({.rotationDeg = 30});
    EXPECT_EQ(camera.Transform().Centre(), place);
    EXPECT_EQ(camera.GetState().scale, 10000u);
  }
}

TEST(Camera, DrawsTheMapTurnedAboutTheAnchor) {
  const GeoPoint east = {kTown.lat, kTown.lon + 0.002}, north = {kTown.lat + 0.001, kTown.lon};
  const double metresEast = 111.8, metresNorth = 111.4;  // at 2.5 metres a pixel
  const struct {
    double rotation;
    GeoPoint place;
    PointD screen;
  } cases[] = {
      {0, east, {400 + metresEast / 2.5, 240}},    {0, north, {400, 240 - metresNorth / 2.5}},
      {90, east, {400, 240 - metresEast / 2.5}},  // east is up
      {90, north, {400 - metresNorth / 2.5, 240}}, {180, north, {400, 240 + metresNorth / 2.5}},
  };
  for (const auto& c : cases) {
    const TrCamera camera = View(c.rotation);
    const PointD screen = camera.GeoToScreen(c.place);
    EXPECT_NEAR(screen.x, c.screen.x, 0.1) << c.rotation;
    EXPECT_NEAR(screen.y, c.screen.y, 0.1) << c.rotation;
  }
  EXPECT_NEAR(View().ScaleLength(100), 40, 1e-9);
  EXPECT_NEAR(View().ScaleLengthAlt(40), 100, 1e-9);
  EXPECT_NEAR(View(0, 60).ScaleLength(100), 56, 1e-9);  // a tilted map is larger
}

TEST(Camera, FindsThePlaceUnderTheFinger) {
  for (const GeoPoint centre : {kTown, GeoPoint{-80, 0}, GeoPoint{80, 179.9999}, GeoPoint{-17, -179.9999}}) {
    for (const double rotation : {0.0, 37.0, 200.0}) {
      for (const double pitch : {0.0, 50.0}) {
        const TrCamera camera = View(rotation, pitch, centre);
        for (const ScreenPoint finger : {ScreenPoint{400, 240}, {10, 470}, {790, 200}}) {
          PointD back;
          ASSERT_TRUE(camera.GeoToScreen3D(camera.ScreenToGeoPoint(finger), back));
          EXPECT_NEAR(back.x, finger.x, 2) << centre.lon << ' ' << rotation << ' ' << pitch;
          EXPECT_NEAR(back.y, finger.y, 2) << centre.lon << ' ' << rotation << ' ' << pitch;
        }
      }
    }
  }
  EXPECT_FALSE(View(0, 60).ScreenToGeoPoint({400, -100000}).IsSet());  // a piece of sky
}

TEST(Camera, MovingTheAnchorKeepsThePicture) {
  TrCamera camera = View(90);
  const GeoPoint place = {59.931, 30.312};
  const PointD before = camera.GeoToScreen(place);
  camera.SetScreenAnchor({100, 400});
  const PointD after = camera.GeoToScreen(place);
  EXPECT_NEAR(after.x, before.x, 1.5);
  EXPECT_NEAR(after.y, before.y, 1.5);
  EXPECT_NEAR(camera.GeoToScreen(camera.GetState().centre).x, 100, 0.01);
}

TEST(Camera, TheMapEndsBeforeThePoles) {
  TrCamera camera = View(0, 0, {90, 0});
  EXPECT_NEAR(camera.GetState().centre.lat, 85.078125, 1e-6);
  EXPECT_NEAR(camera.GeoToScreen(camera.GetState().centre).y, 240, 0.01);
  const GeoPoint south = camera.ScreenToGeoPoint({400, 470});  // and there is a way back
  EXPECT_LT(south.lat, 85.078125);
  EXPECT_GT(south.lat, 85);
}

TEST(Camera, SheetsLieWhereTheirPlacesAre) {
  for (const GeoPoint origin : {kTown, GeoPoint{60.1, 179.99}, GeoPoint{60.1, -179.99}}) {
    for (const double rotation : {0.0, 90.0, 213.0}) {
      // The view stands on the date line or in the town.
      TrCamera camera = View(rotation, 0, origin == kTown ? kTown : GeoPoint{60.1, 180});
      camera.Setup(SheetAt(origin));
      for (const double away : {-0.011, 0.0, 0.012}) {
        const GeoPoint place = {origin.lat + away / 2, origin.lon + away};
        const PlanePoint onSheet = camera.GeoToPlane(place);
        const PointD wanted = camera.GeoToScreen(place);
        const PointD screen = camera.PlaneToScreen(onSheet);
        EXPECT_NEAR(screen.x, wanted.x, 0.5) << origin.lon << ' ' << rotation << ' ' << away;
        EXPECT_NEAR(screen.y, wanted.y, 0.5) << origin.lon << ' ' << rotation << ' ' << away;
        const ScreenPoint whole = camera.MapToScreenFlat(onSheet);
        EXPECT_NEAR(whole.x, wanted.x, 2);
        EXPECT_NEAR(whole.y, wanted.y, 2);

        // A unit is 0.1 m: 11 map units of latitude.
        const MapPoint back = camera.ScreenToMapFlat(onSheet), map = GeoToMap(place);
        EXPECT_LE(std::abs(int64_t{back.x} - map.x), 23);
        EXPECT_LE(std::abs(int64_t{back.y} - map.y), 12);
      }
    }
  }
}

TEST(Camera, SheetPointsFollowTheFormulasToTheBit) {
  TrCamera camera = View(30);
  const SheetPlane plane = SheetAt({59.9, 30.3});
  camera.Setup(plane);
  const PointD origin = camera.Transform().MapToPlaneD(GeoToMap({plane.lat, plane.lon}));
  const PointD units = camera.Transform().LocalScaleRatio(60 * 0.01745329252, plane.scale, plane.unitsPerMetre);
  const double c = std::cos(30 * 0.01745329252), s = std::sin(30 * 0.01745329252), one = 1 << 28;
  const double ax = 400, ay = 240, t1 = origin.x + ax, t2 = ay - origin.y;
  const auto x1 = int64_t(one * c / units.x), x2 = int64_t(one * s / units.y);
  const auto x3 = int64_t(one * (ax - ax * c - ay * s + t1 * c + t2 * s));
  const auto y1 = int64_t(-one * s / units.x), y2 = int64_t(one * c / units.y);
  const auto y3 = int64_t(one * (ax * s + ay - ay * c - t1 * s + t2 * c));

  std::vector<PlanePoint> points;
  for (int i = 0; i < 200; ++i) points.push_back({i * 7919 % 50000 - 25000, i * 104729 % 50000 - 25000});
  std::vector<PointD> forward(points.size()), backward(points.size());
  camera.PlaneToScreenBatch(points, forward.data());
  camera.PlaneToScreenBatch(points, backward.data(), false);
  for (size_t i = 0; i < points.size(); ++i) {
    const PlanePoint p = points[i];
    const ScreenPoint expected = {int32_t((p.x * x1 + p.y * x2 + x3) >> 25), int32_t((p.x * y1 + p.y * y2 + y3) >> 25)};
    EXPECT_EQ(camera.PlaneToScreen8(p), expected);
    EXPECT_EQ(forward[i], (PointD{expected.x / 8.0, expected.y / 8.0}));
    EXPECT_EQ(backward[points.size() - 1 - i], forward[i]);
  }

  const MapRect bounds = camera.ProjectBounds({-1000, -2000, 3000, 4000});
  EXPECT_EQ(bounds.left, camera.PlaneToScreen8({-1000, -2000}).x);
  EXPECT_EQ(bounds.top, camera.PlaneToScreen8({3000, -2000}).y);
  EXPECT_EQ(bounds.right, camera.PlaneToScreen8({3000, 4000}).x);
  EXPECT_EQ(bounds.bottom, camera.PlaneToScreen8({-1000, 4000}).y);
}

TEST(Camera, ScreenRectanglesCoverWhatTheyShow) {
  TrCamera camera = View(30);
  camera.Setup(SheetAt({59.9, 30.3}));
  const MapRect screen = {0, 0, 800, 480};
  const MapRect sheet = camera.ScreenRectToPlane(screen);
  const MapRegion map = camera.ScreenRectToMapRect(screen);
  for (const ScreenPoint corner : {ScreenPoint{1, 1}, {799, 1}, {1, 479}, {799, 479}, {400, 240}}) {
    const GeoPoint place = camera.ScreenToGeoPoint(corner);
    const PlanePoint onSheet = camera.GeoToPlane(place);
    EXPECT_TRUE(sheet.left <= onSheet.x && onSheet.x <= sheet.right && sheet.top <= onSheet.y &&
                onSheet.y <= sheet.bottom);
    const MapPoint p = GeoToMap(place);
    EXPECT_TRUE(map.left <= p.x && p.x <= map.right && map.top <= p.y && p.y <= map.bottom);
  }
  EXPECT_NEAR(sheet.right - sheet.left, (800 * std::cos(M_PI / 6) + 480 * 0.5) * 25, 100);  // 0.1 m to 2.5 m

  const MapRegion dateLine = View(0, 0, {0, 180}).ScreenRectToMapRect(screen);
  EXPECT_GT(dateLine.left, 0);
  EXPECT_GT(dateLine.right, int64_t{INT32_MAX});
  EXPECT_LT(dateLine.right - dateLine.left, 1 << 20);
}

TEST(Camera, LengthsOnTheSheetAndFitting) {
  TrCamera camera = View();
  EXPECT_EQ(camera.MetresToPlanePixels(7), 7);  // no sheet yet
  EXPECT_EQ(camera.ZoomRatio(7), 7);
  EXPECT_EQ(camera.PlaneToScreen8({5, 5}), ScreenPoint{});
  camera.Setup(SheetAt(kTown));
  EXPECT_NEAR(camera.MetresToPlanePixels(7), 70, 1e-9);
  EXPECT_NEAR(camera.ZoomRatio(70), 7, 1e-9);

  for (const bool equatorScale : {false, true}) {
    TrCamera fitted(equatorScale);
    fitted.SetPixelsPerMm(4);
    fitted.SetScreenAnchor({400, 240});
    fitted.SetState({.scale = 10000, .centre = {60, 30}});
    for (const GeoPoint half : {GeoPoint{0.01, 0.2}, {0.3, 0.1}}) {  // wide, and high
      const GeoPoint northWest = {60 + half.lat, 30 - half.lon}, southEast = {60 - half.lat, 30 + half.lon};
      fitted.SetState({.scale = fitted.ScaleToFit(northWest, southEast, {0, 0, 800, 480})});
      const PointD corner = fitted.GeoToScreen(northWest);
      EXPECT_NEAR(std::min(corner.x / 400, corner.y / 240), 0, 0.02) << equatorScale;
      EXPECT_GE(std::max(corner.x, corner.y), 0);
    }
  }
}

// Files and screens may hold anything; none of it may do harm.
// No call may overflow or divide by zero, which the sanitizers see, and sound numbers must make the camera sound again.
TEST(Camera, SurvivesAbsurdNumbers) {
  const double inf = HUGE_VAL;
  for (const double v : {std::nan(""), inf, -inf, 1e300, -1e300, 1e-300, 0.0}) {
    TrCamera camera = View(45, 30);
    camera.SetState({.scale = 0, .centre = {v, v}, .rotationDeg = v, .pitchDeg = v});
    camera.SetPixelsPerMm(v);
    camera.SetScreenAnchor({INT32_MIN, INT32_MAX});
    camera.Setup({v, v, v, v, v});
    camera.Setup({30, 60, 60, 1, v});
    for (const int32_t x : {INT32_MIN, -1, INT32_MAX}) {
      camera.PlaneToScreen8({x, x});
      camera.ProjectBounds({x, x, INT32_MAX, INT32_MIN});
      camera.ScreenRectToPlane({x, x, INT32_MAX, INT32_MIN});
      camera.ScreenRectToMapRect({x, x, INT32_MAX, INT32_MIN});
      camera.MapToScreenFlat({x, x});
      camera.GeoToPlane(camera.ScreenToGeo({x, x}));
      camera.GeoToScreenPoint(camera.ScreenToGeoPoint({x, x}));
      ScreenPoint screen;
      camera.MapToScreenPoint({x, x}, screen);
    }
    camera.ScaleToFit({v, v}, {0, 0}, {});

    const TrCamera sound = View(45, 30);
    camera.SetPixelsPerMm(4);
    camera.SetScreenAnchor(sound.GetScreenAnchor());
    const CameraState state = sound.GetState();
    camera.SetState({state.scale, state.centre, state.rotationDeg, state.pitchDeg});
    const GeoPoint point = sound.ScreenToGeoPoint({100, 300});
    EXPECT_EQ(camera.GeoToScreenPoint(point), sound.GeoToScreenPoint(point)) << v;
  }
}

}  // namespace
