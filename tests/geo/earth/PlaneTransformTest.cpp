#include "geo/earth/PlaneTransform.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <limits>

#include "geo/earth/MercatorOrdinate.h"

namespace {

constexpr int32_t kPole = 1 << 30;
constexpr double kUnitsPerDeg = 11930464.711111112;
constexpr double kInfinity = std::numeric_limits<double>::infinity();

int32_t Units(double degrees) { return static_cast<int32_t>(degrees * kUnitsPerDeg); }

// How far apart on the circle.
int64_t Apart(int32_t a, int32_t b) {
  return std::abs(int64_t{static_cast<int32_t>(static_cast<uint32_t>(a) - static_cast<uint32_t>(b))});
}

TEST(MercatorOrdinate, IsTheEllipsoidsOnEveryLatitude) {
  EXPECT_EQ(TabulatedOrdinate(0), 0);
  EXPECT_EQ(TabulatedOrdinate(1 << 18), 260389);
  EXPECT_EQ(InverseTabulatedOrdinate(2146658039), kMaxTableLat);
  EXPECT_EQ(InverseTabulatedOrdinate(-2146658039), -kMaxTableLat);
  EXPECT_EQ(InverseTabulatedOrdinate(2146658040), kPole - 1);
  EXPECT_EQ(InverseTabulatedOrdinate(INT32_MIN), 1 - kPole);
  EXPECT_EQ(TabulatedOrdinate(kMaxTableLat), INT32_MAX);
  EXPECT_EQ(TabulatedOrdinate(INT32_MIN), -INT32_MAX);
  EXPECT_EQ(MercatorOrdinate(kPole), kInfinity);
  EXPECT_EQ(MercatorOrdinate(-kPole), -kInfinity);

  for (double lat = -89.97; lat < 90; lat += 0.3717) {
    const double phi = lat * M_PI / 180, e = 0.0818191908426215;
    const double expected = std::atanh(std::sin(phi)) - e * std::atanh(e * std::sin(phi));
    EXPECT_NEAR(MercatorOrdinate(Units(lat)), expected, 1e-6) << lat;
    EXPECT_NEAR(InverseMercatorOrdinate(MercatorOrdinate(Units(lat))), Units(lat), 2) << lat;
    if (std::fabs(lat) > 85) continue;
    EXPECT_NEAR(TabulatedOrdinate(Units(lat)), MercatorOrdinate(Units(lat)) * 683565275.5764316, 6) << lat;
    EXPECT_NEAR(InverseTabulatedOrdinate(TabulatedOrdinate(Units(lat))), Units(lat), 1) << lat;
  }
}

TEST(PlaneTransform, BringsEveryPlaceBack) {
  for (const double lat : {-80.0, -45.5, 0.0, 59.93, 80.0}) {
    for (const double lon : {-179.999, -0.01, 30.31, 179.999}) {
      const MapPoint centre = {Units(lon), Units(lat)};
      TrPlaneTransform transform;
      transform.Setup(10, centre, 32767, 32767);  // pixels finer than map units
      for (const double away : {-0.5, -0.002, 0.0, 0.0017, 0.4}) {
        const MapPoint place = GeoToMap({std::clamp(lat + away, -80.0, 80.0), lon + away});
        const PlaneOffset plane = transform.MapToPlane(place);
        const MapPoint back = transform.PlaneToMap(plane);
        EXPECT_LE(Apart(back.x, place.x), 1) << lat << ' ' << lon << ' ' << away;
        EXPECT_LE(Apart(back.y, place.y), 1) << lat << ' ' << lon << ' ' << away;
        // Also across the date line, east is right and near.
        EXPECT_EQ(plane.x > 0, away > 0) << lat << ' ' << lon << ' ' << away;

        const MapPoint exact = transform.PlaneToMapRounded(transform.MapToPlaneRounded(place));
        EXPECT_LE(Apart(exact.x, place.x), 1) << lat << ' ' << lon << ' ' << away;
        EXPECT_LE(Apart(exact.y, place.y), 4) << lat << ' ' << lon << ' ' << away;
      }
    }
  }
}

TEST(PlaneTransform, IsTrueToScale) {
  // At 1:10000 and 5000 pixels to the metre, a pixel is 2 metres. A minute of latitude at 60 degrees is 1856.9 m, one of
  // longitude 930.0 m.
  TrPlaneTransform transform;
  transform.Setup(10000, GeoToMap({60, 30}), 5000, 5000);
  const PointD minute = transform.MapToPlaneD(GeoToMap({60 + 1 / 60.0, 30 + 1 / 60.0}));
  EXPECT_NEAR(minute.x, 930.0 / 2, 0.2);
  EXPECT_NEAR(minute.y, 1856.9 / 2, 0.4);

  // A scale that holds at the equator shows twice as much there: the cosine of 60 degrees is a half.
  TrPlaneTransform atEquator(true);
  atEquator.Setup(10000, GeoToMap({60, 30}), 5000, 5000);
  EXPECT_NEAR(atEquator.MapToPlaneD(GeoToMap({60, 30 + 1 / 60.0})).x, 930.0, 0.2);
  EXPECT_EQ(atEquator.PixelsPerGroundX(), transform.PixelsPerGroundX());

  // As many units of a 1:5000 plane with twice the density as the scales say.
  const PointD ratio = transform.LocalScaleRatio(60 * M_PI / 180, 5000, 10000);
  EXPECT_NEAR(ratio.x, 4, 1e-6);
  EXPECT_NEAR(ratio.y, 4, 1e-6);
}

TEST(PlaneTransform, KnowsItsFrame) {
  const PlaneFrame frame = TrPlaneTransform().Frame();
  EXPECT_EQ(frame.viewMm, (MapRect{-500, -500, 500, 500}));
  EXPECT_EQ(frame.viewPixels, (MapRect{-2499, -2499, 2499, 2499}));
  EXPECT_EQ(frame.reachPixels[0], (PlaneOffset{-32767, -32767}));
  EXPECT_EQ(frame.reachPixels[1], (PlaneOffset{32767, 32767}));
}

TEST(PlaneTransform, TakesWhateverItIsGiven) {
  TrPlaneTransform transform;
  transform.Setup(0, {0, 0}, 0, 5000);
  EXPECT_EQ(transform.Scale(), 1);
  EXPECT_EQ(transform.PixelsPerMetreX(), 32767);
  EXPECT_EQ(transform.PixelsPerMetreY(), 32767);

  EXPECT_EQ(transform.MapToPlaneRounded({0, kPole}).y, INT32_MAX);
  EXPECT_EQ(transform.MapToPlaneRounded({0, INT32_MIN}).y, -INT32_MAX);
  EXPECT_EQ(transform.PlaneToMapRounded({0, INT32_MAX}).y, kPole);
  EXPECT_EQ(transform.PlaneToMapRounded({0, INT32_MIN}).y, -kPole);

  for (const double scale : {std::nan(""), kInfinity, 1e-300, 1e300}) {
    for (const MapPoint centre : {MapPoint{0, 0}, {INT32_MIN, INT32_MIN}, {INT32_MAX, kPole}}) {
      transform.Setup(scale, centre, INT32_MAX, 1);
      for (const int32_t v : {INT32_MIN, -1, 0, INT32_MAX}) {
        transform.PlaneToMap({v, v});
        transform.MapToPlane({v, v});
        transform.PlaneToMapRounded({v, v});
        transform.MapToPlaneRounded({v, v});
      }
      transform.Frame();
    }
  }
}

TEST(GeoToMap, LongitudesComeRoundAndLatitudesStop) {
  const struct {
    GeoPoint geo;
    MapPoint map;
  } cases[] = {
      {{0, 0}, {0, 0}},
      {{-45, 90}, {kPole, -kPole / 2}},
      {{90, -180}, {INT32_MIN, kPole}},
      {{100, 180}, {INT32_MAX, kPole}},  // the eastern edge stays in the east
      {{-1e9, 270}, {-kPole, -kPole}},
      {{0, -270}, {kPole, 0}},
      {{}, {0, kPole}},
  };
  for (const auto& c : cases) {
    EXPECT_LE(Apart(GeoToMap(c.geo).x, c.map.x), 1) << c.geo.lon;
    EXPECT_EQ(GeoToMap(c.geo).x < 0, c.map.x < 0) << c.geo.lon;
    EXPECT_EQ(GeoToMap(c.geo).y, c.map.y) << c.geo.lat;
  }
}

}  // namespace
