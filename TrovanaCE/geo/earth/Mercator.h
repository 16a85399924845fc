// The ellipsoidal Mercator projection: geographic radians to a turned plane in device units at a map scale, x east and
// y south. The map view has transforms of its own; this one is for pictures of a given scale.
#pragma once

#include "geo/lines/Polylines.h"

struct GeoRadians {
  double lat = 0;
  double lon = 0;
};

class jMercator {
public:
  // Semi-major axis in metres, first eccentricity, device units per millimetre.
  jMercator(double axisM, double eccentricity, double unitsPerMm);

  // Returns false when the scale 1:N is outside 1..1e10 or is the current one. The reference point regains its place on
  // the plane only with the next SetOrigin or FitExtent.
  bool SetScale(double scale);
  // Puts the point at a place on the plane. False at the poles and when nothing changes.
  bool SetOrigin(PointD plane, GeoRadians point);
  void SetRotation(int degrees) { rotation_ = degrees; }  // 0..360
  // Makes the scale true in the middle of the rectangle, which keeps its place.
  void FitExtent(PointD corner, PointD opposite);

  // Returns false when the result doesn't fit into 32 bits. The result is stored all the same.
  bool Forward(GeoRadians point, PointD& plane) const;
  GeoRadians Inverse(PointD plane) const;
  bool Reproject(PointD plane, const jMercator& target, PointD& out) const {
    return target.Forward(Inverse(plane), out);
  }

private:
  void UpdateFactor();
  double Ordinate(double lat) const;
  double Latitude(double ordinate) const;

  const double axisM_;
  const double eccentricity_;
  const double unitsPerMm_;
  double scale_ = 0;
  double trueScaleLat_ = 0;
  double mmPerRadian_ = 0;  // of longitude
  double offsetX_ = 0;
  double offsetY_ = 0;
  int rotation_ = 0;
};
