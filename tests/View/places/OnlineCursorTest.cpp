#include "View/places/OnlineCursor.h"

#include <gtest/gtest.h>

#include "core/CoreContext.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/ObjectSets.h"
#include "support/TempDevice.h"

namespace {

// Places on a grid of a hundredth of a degree, each a class of its own.
std::shared_ptr<MapObjectSet> Places(double west = 30) {
  ObjectSetWriter writer(ObjectSetKind::kLayer);
  for (int i = 0; i < 400; ++i) {
    writer.AddObject(GeoToMap({50 + i / 20 * 0.01, west + i % 20 * 0.01}), Named(static_cast<uint16_t>(i), u"Place"));
  }
  return std::make_shared<MapObjectSet>(OpenSet(writer));
}

struct OnlineCursorTest : testing::Test {
  OnlineCursorTest() {
    layers.SetUserLayer(ObjectLayer::kOwnPlaces, Places());
    layers.SetUserLayer(ObjectLayer::kOwnCameras, Places());
  }
  size_t Count(ObjectLayer layer) {
    size_t count = 0;
    TrViewAux again = cursor;
    while (again.NextObject()) count += again.Layer().layer == layer;
    return count;
  }

  TempDevice device;
  WorkSpace workSpace;
  MapsDocument maps{workSpace, u"\\Navi", u"\\Navi"};
  ObjectLayers layers{maps, workSpace};
  TrViewAux cursor{layers};
};

}  // namespace

TEST_F(OnlineCursorTest, EachKindHasItsRegion) {
  const MapPoint a = GeoToMap({50.02, 30.03}), b = GeoToMap({50.05, 30.08});
  const MapRegion region = {a.x, a.y, b.x, b.y};  // the edges lie on objects, and don't count
  cursor.SetQueryBoxes({region, {}, {a.x - 1, a.y - 1, b.x + 1, b.y + 1}});
  EXPECT_EQ(Count(ObjectLayer::kOwnPlaces), 4u * 2);
  EXPECT_EQ(Count(ObjectLayer::kOwnCameras), 6u * 4);

  // Cell by cell it is the same, and each object is what it says.
  size_t count = 0;
  while (cursor.NextLayer()) {
    EXPECT_FALSE(cursor.GetCodeGroups().empty());
    while (cursor.NextLayerObject()) {
      MapPoint at;
      ObjectText text;
      ASSERT_TRUE(layers.ReadObject(cursor.Ref(), at, text));
      EXPECT_EQ(at, cursor.Object().at);
      EXPECT_EQ(text.code, cursor.Object().code);
      ++count;
    }
  }
  EXPECT_EQ(count, 4u * 2 + 6 * 4);
  EXPECT_FALSE(cursor.NextObject());
}

TEST_F(OnlineCursorTest, TheViewIsTakenFromTheCamera) {
  TrCamera camera;
  camera.SetScreenAnchor({400, 240});
  camera.SetState({.scale = 50000, .centre = {50.1, 30.1}});
  const MapRect screen = {0, 0, 800, 480};
  cursor.SetQuery(camera, screen);
  size_t expected = 0;
  for (int i = 0; i < 400; ++i) {
    const PointD at = camera.GeoToScreen({50 + i / 20 * 0.01, 30 + i % 20 * 0.01});
    expected += at.x > -3 && at.x < 803 && at.y > -3 && at.y < 483;
  }
  EXPECT_GT(expected, 20u);
  EXPECT_EQ(Count(ObjectLayer::kOwnPlaces), expected);
  EXPECT_EQ(Count(ObjectLayer::kOwnCameras), expected);
  const MapRect nothing = {400, 240, 400, 240};
  cursor.SetQuery(camera, screen, -1, nullptr, &nothing);
  EXPECT_EQ(Count(ObjectLayer::kOwnCameras), 1u);

  // Tilted, cells that the eye can't see are left out.
  const size_t all = cursor.SetQuery(camera, screen);
  camera.SetState({.pitchDeg = 60});
  MapRect ground;
  ASSERT_TRUE(camera.Perspective().SetupForView(screen, screen, ground));
  const size_t near = cursor.SetQuery(camera, ground, 200);
  EXPECT_LT(near, cursor.SetQuery(camera, ground));
  EXPECT_GT(near, 0u);
  EXPECT_LT(near, all);

  // Places that end at the date line are seen as any others, by a camera that looks across it.
  const auto countAt = [&](double east) {
    for (const ObjectLayer layer : {ObjectLayer::kOwnPlaces, ObjectLayer::kOwnCameras}) {
      layers.SetUserLayer(layer, Places(east - 0.2));
    }
    camera.SetState({.centre = {50.1, east}});
    return cursor.SetQuery(camera, ground);
  };
  EXPECT_EQ(countAt(180), countAt(30));
}
