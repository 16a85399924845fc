// The map's camera: the viewpoint, and all conversions between map positions and pixels.
//
// Three pictures follow one another. The flat one has the map's centre at the anchor, a screen point, and the rotation's
// bearing up. The tilted one is what the screen shows once there is a pitch (TrPerspective); without pitch both are the
// same. The unturned one, north up, is what the flat one is turned from.
//
// Chart sheets store their points in a plane of their own. Declare it with Setup, and the camera takes sheet points
// straight to flat pixels with integers alone: this is the way that all drawing goes. To draw a sheet onto a view, copy
// the view's camera and declare the plane there.
//
// A camera is a plain value and always ready: each setter leaves all conversions right. Core thread only.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "TrUtils/MapTypes.h"
#include "geo/camera/TrPerspective.h"
#include "geo/earth/PlaneTransform.h"

struct CameraState {
  uint32_t scale = 0;  // 1:scale
  GeoPoint centre;
  double rotationDeg = 0;  // the bearing that points up, 0..360
  double pitchDeg = 0;     // 0 is flat
};

// A partial change of the camera. Missing fields, and an unset centre, keep their current values.
struct CameraChange {
  std::optional<uint32_t> scale = {};
  GeoPoint centre = {};
  std::optional<double> rotationDeg = {};
  std::optional<double> pitchDeg = {};
};

// The plane of a chart sheet: the map at a scale with so many units on a metre of paper, true at the reference latitude.
struct SheetPlane {
  double lon = 0;  // of its origin, degrees
  double lat = 0;
  double refLat = 0;
  double scale = 0;  // 0: no plane
  double unitsPerMetre = 0;

  bool operator==(const SheetPlane&) const = default;
};

// A rectangle in map units that may run past the date line; `right` is then beyond 2^31.
struct MapRegion {
  int64_t left = 0;
  int64_t top = 0;  // the southern side
  int64_t right = 0;
  int64_t bottom = 0;

  bool operator==(const MapRegion&) const = default;
};

class TrCamera {
public:
  // With an equator scale, 1:N holds at the equator, otherwise at the centre of the map.
  explicit TrCamera(bool equatorScale = false);

  CameraState GetState() const;
  void SetState(const CameraChange& change);
  double PixelsPerMm() const { return pixelsPerMm_; }
  void SetPixelsPerMm(double density);
  // The anchor is the screen point that the map turns and tilts about. Moving it leaves the flat picture in place, so
  // the centre becomes the map position under the new anchor.
  ScreenPoint GetScreenAnchor() const { return anchor_; }
  void SetScreenAnchor(ScreenPoint point);
  // Returns the transform to the unturned picture, which holds the scale, the centre and the density.
  const TrPlaneTransform& Transform() const { return transform_; }
  const TrPerspective& Perspective() const { return perspective_; }
  TrPerspective& Perspective() { return perspective_; }

  // These convert map positions to flat pixels.
  PointD MapToScreenF(MapPoint point) const;
  PointD GeoToScreen(GeoPoint point) const { return MapToScreenF(GeoToMap(point)); }
  ScreenPoint GeoToScreenPoint(GeoPoint point) const;  // truncated
  // These convert map positions to tilted pixels. Like TrPerspective, they return false for a place behind the eye.
  bool MapToScreen3D(MapPoint point, PointD& screen, double* depth = nullptr) const;
  bool MapToScreenPoint(MapPoint point, ScreenPoint& screen, double* depth = nullptr, RowScale* scale = nullptr) const;
  bool GeoToScreen3D(GeoPoint point, PointD& screen, double* depth = nullptr) const {
    return MapToScreen3D(GeoToMap(point), screen, depth);
  }
  bool GeoToScreenEx(GeoPoint point, ScreenPoint& screen, double* depth = nullptr) const {
    return MapToScreenPoint(GeoToMap(point), screen, depth);
  }

  // These convert flat pixels to map positions.
  MapPoint ScreenToMap(ScreenPoint point) const;
  MapRegion ScreenRectToMapRect(const MapRect& screen) const;
  // These convert tilted pixels, such as a touch, to map positions. Above the horizon they return false or an unset
  // point.
  bool ScreenToMap3D(ScreenPoint point, MapPoint& map) const;
  GeoPoint ScreenToGeoPoint(ScreenPoint point) const;

  // These declare the sheet's plane. SetPlane is enough for drawing; Setup also prepares the conversions between plane
  // and map.
  void Setup(const SheetPlane& plane);
  void SetPlane(const SheetPlane& plane);
  const SheetPlane& Plane() const { return plane_; }

  // These convert sheet points to flat pixels.
  ScreenPoint PlaneToScreen8(PlanePoint point) const { return sheet_.toScreen8(point); }  // in eighths of a pixel
  PointD PlaneToScreen(PlanePoint point) const;
  // Writes one result for each point, in reverse order unless `forward` is set.
  void PlaneToScreenBatch(std::span<const PlanePoint> points, PointD* screen, bool forward = true) const;
  MapRect ProjectBounds(const MapRect& plane) const;    // in eighths of a pixel
  ScreenPoint MapToScreenFlat(PlanePoint point) const;  // by way of the unturned picture, in whole pixels
  // These convert flat pixels to sheet points.
  MapRect ScreenRectToPlane(const MapRect& screen) const;
  PlanePoint UnturnedToPlane(ScreenPoint unturned) const;
  MapRect UnturnedToPlane(const MapRect& unturned) const;
  // These convert between sheet points and map positions.
  MapPoint ScreenToMapFlat(PlanePoint point) const;
  GeoPoint ScreenToGeo(PlanePoint point) const { return MapToGeo(ScreenToMapFlat(point)); }
  PlanePoint GeoToPlane(GeoPoint point) const;

  // These convert between the unturned and the flat picture.
  PointD TurnToScreen(PointD unturned) const;
  ScreenPoint RotateToScreen(ScreenPoint unturned) const;
  ScreenPoint Unturn(ScreenPoint screen) const;

  double ScaleLength(double metres) const { return metres * transform_.PixelsPerGroundX(); }    // to pixels
  double ScaleLengthAlt(double pixels) const { return pixels * transform_.GroundPerPixelX(); }  // to metres
  // These convert between metres and sheet units. Without a plane they return the value unchanged.
  double MetresToPlanePixels(double metres) const;
  double ZoomRatio(double units) const;
  // The scale at which a box, given by its north-western and south-eastern corners, fills the screen rectangle.
  uint32_t ScaleToFit(GeoPoint northWest, GeoPoint southEast, const MapRect& screen) const;

private:
  // Fixed-point factors: 28 bits below the point, 25 where the result is eighths of a pixel.
  struct ToScreen8 {
    int64_t xx = 0, xy = 0, x0 = 0;
    int64_t yx = 0, yy = 0, y0 = 0;

    ScreenPoint operator()(PlanePoint p) const { return {Sum(p, xx, xy, x0), Sum(p, yx, yy, y0)}; }
    // The sum wraps around for points far outside any sheet.
    static int32_t Sum(PlanePoint p, int64_t x, int64_t y, int64_t offset) {
      const uint64_t sum =
          uint64_t(int64_t{p.x}) * uint64_t(x) + uint64_t(int64_t{p.y}) * uint64_t(y) + uint64_t(offset);
      return static_cast<int32_t>(static_cast<int64_t>(sum) >> 25);
    }
  };
  struct Axis {
    int64_t factor = 0;
    int64_t offset = 0;

    int32_t operator()(int32_t value) const;
  };
  struct SheetFactors {
    ToScreen8 toScreen8;
    Axis toUnturnedX, toUnturnedY;
    Axis fromUnturnedX, fromUnturnedY;
  };

  void SetTransform(double scale, MapPoint centre);
  void Rebuild();
  void UpdatePlane();

  double pixelsPerMm_ = 0;  // 0: not known
  double rotationDeg_ = 0;
  double pitchDeg_ = 0;
  ScreenPoint anchor_;
  TrPlaneTransform transform_;
  TrPerspective perspective_;

  // The rotation in 16.16 fixed point. The offsets keep the anchor in its place, in both directions.
  int64_t cos16_ = 0, sin16_ = 0;
  int64_t turnX16_ = 0, turnY16_ = 0;
  int64_t unturnX16_ = 0, unturnY16_ = 0;

  SheetPlane plane_;
  SheetFactors sheet_;
  TrPlaneTransform planeTransform_;
  PlaneOffset planeOrigin_;  // the sheet's origin in planeTransform_
};
