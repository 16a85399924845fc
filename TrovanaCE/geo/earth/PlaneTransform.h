// From map units to a flat picture and back: the WGS84 Mercator projection, centred on a point and scaled to pixels.
//
// A point is taken the shorter way round the earth, so that a map which reaches over the date line stays in one piece;
// the seam is the meridian opposite the centre. Conversions go by the table of ordinates, which ends at 85 degrees. A
// transform is a plain value; any thread may use one that nobody sets up meanwhile.
#pragma once

#include <cstdint>

#include "TrUtils/MapTypes.h"
#include "geo/lines/Polylines.h"

// Truncates toward zero. Longitudes come round after 360 degrees, latitudes stop at the poles.
MapPoint GeoToMap(GeoPoint point);
GeoPoint MapToGeo(MapPoint point);

// Pixels east and north of a transform's centre.
struct PlaneOffset {
  int32_t x = 0;
  int32_t y = 0;

  bool operator==(const PlaneOffset&) const = default;
};

// The extent of a square metre of paper around the centre, and the extent that 16-bit pixel coordinates can reach.
struct PlaneFrame {
  MapRect viewMap;
  MapRect viewPixels;  // rounded inwards; top is south, as in the others
  MapRect viewMm;
  MapRect reachMap;
  PlaneOffset reachPixels[2];  // its south-western and north-eastern corner
};

class TrPlaneTransform {
public:
  // With an equator scale, 1:N holds at the equator, otherwise at the centre.
  explicit TrPlaneTransform(bool equatorScale = false);

  // Takes the scale's denominator and the pixels on a metre of paper. An invalid scale counts as 1. When either density
  // is below 1, both become as large as 16-bit pixel coordinates allow.
  void Setup(double scale, MapPoint centre, int32_t pixelsPerMetreX, int32_t pixelsPerMetreY);

  PointD MapToPlaneD(MapPoint point) const;
  PlaneOffset MapToPlane(MapPoint point) const;  // truncated
  MapPoint PlaneToMap(PlaneOffset offset) const;
  // Rounds to the nearest pixel and works up to the poles, which map to the ends of the range. It is slow.
  PlaneOffset MapToPlaneRounded(MapPoint point) const;
  MapPoint PlaneToMapRounded(PlaneOffset offset) const;

  // How many pixels of another plane, with a scale and density of its own, lie on one of this at a latitude in radians.
  PointD LocalScaleRatio(double latRad, double scale, double pixelsPerMetre) const;
  PlaneFrame Frame() const;

  double Scale() const { return scale_; }
  MapPoint Centre() const { return centre_; }
  bool HasEquatorScale() const { return equatorScale_; }
  int32_t PixelsPerMetreX() const { return pixelsPerMetreX_; }  // of paper
  int32_t PixelsPerMetreY() const { return pixelsPerMetreY_; }
  double PixelsPerGroundX() const { return pixelsPerMetreX_ / scale_; }  // on a metre of ground
  double GroundPerPixelX() const { return scale_ / pixelsPerMetreX_; }

private:
  bool equatorScale_;
  double scale_;
  MapPoint centre_;
  int32_t pixelsPerMetreX_;
  int32_t pixelsPerMetreY_;

  double paperPerRadian_;  // metres on the paper for a radian of longitude at the centre
  double refFactorX_;      // the centre's share in LocalScaleRatio
  double refFactorY_;
  double factorX_;              // pixels on a map unit of longitude
  double factorY_;              // and of ordinate
  double centreOrdinate_;       // radians
  double centreOrdinateUnits_;  // whole map units
};
