// The tilted view. The flat picture of a camera lies on the ground and is seen from an eye above and behind the screen;
// this takes flat points to the tilted screen and back. The camera's anchor stays where it is, rows above it shrink
// towards the horizon, rows below it grow.
//
// Each TrCamera has one and keeps it up to date. Without pitch it is off, and every point stays as it is.
//
// A flat point behind the eye has no place on the screen, a screen point above the horizon none on the ground. Then the
// answer is false and the point's y, the largest integer or the smallest one, lies beyond every clip.
#pragma once

#include <array>
#include <cstdint>

#include "TrUtils/MapTypes.h"
#include "geo/lines/Polylines.h"

// How much larger than in the flat picture things appear, along and across a row.
struct RowScale {
  double x = 1;
  double y = 1;

  bool operator==(const RowScale&) const = default;
};

// As the eye sees a point, in pixels from it: to the right, downwards, ahead.
struct EyePoint {
  double x = 0;
  double y = 0;
  double depth = 0;
};

enum ViewSide { kInView = 0, kLeftOfView = 1, kRightOfView = 2 };

class TrPerspective {
public:
  bool IsOn() const { return on_; }

  // These project from the flat picture to the screen. Heights are pixels above the ground. Without tilt the depth is
  // 0.
  bool ProjectPoint(PointD flat, PointD& screen, double* depth = nullptr, RowScale* scale = nullptr) const {
    return ProjectPointHeight(flat, 0, screen, depth, scale);
  }
  bool ProjectPointHeight(PointD flat, double height, PointD& screen, double* depth = nullptr,
                          RowScale* scale = nullptr) const;
  // Projects a point given in eighths of a pixel, to whole pixels or again to eighths.
  bool ProjectSubpixel(ScreenPoint flat8, bool toPixels, PointD& screen, double* depth = nullptr,
                       RowScale* scale = nullptr) const;
  // Projects a point and truncates the result to whole pixels.
  bool ProjectPointInt(PointD flat, ScreenPoint& screen, double* depth = nullptr) const;
  bool ProjectPointInt(ScreenPoint flat, ScreenPoint& screen, double* depth = nullptr) const;
  // Projects a raised point and rounds the result to the nearest pixel.
  bool ProjectPointHeightInt(PointD flat, int32_t height, ScreenPoint& screen, double* depth = nullptr) const;
  bool ProjectPointScaled(ScreenPoint flat, int32_t height, ScreenPoint& screen, double* depth = nullptr) const;
  bool ProjectPointHeightEx(ScreenPoint flat, int32_t height, ScreenPoint& screen, EyePoint* eye = nullptr) const;
  // Computes the bounds of the four projected corners. Returns true when none of them lies behind the eye.
  bool ProjectRect(const MapRect& flat, MapRect& screen) const;

  // These project from the screen to the flat picture. Without tilt the scale is the largest double.
  bool Unproject(PointD screen, PointD& flat, double* scale = nullptr) const;
  bool UnprojectPoint(ScreenPoint screen, ScreenPoint& flat, double* scale = nullptr) const;

  RowScale DepthScale(int32_t flatY) const;
  // How far up the screen a thing of this height reaches.
  double HeightShift(double metres) const;
  // A line's width at a row with this scale; the factor is how far the line runs up the screen, 0 to 1.
  uint32_t WidthAt(RowScale row, double factor, uint32_t width) const;
  // The sign of `facing` tells which side of a wall between two flat points the eye sees, `light` how bright it is. False
  // for a wall without length.
  bool WallFacing(ScreenPoint a, ScreenPoint b, double& facing, double* light = nullptr) const;

  // Begins a frame: finds the ground that the drawing rectangle shows and gives its flat bounds. False when that is less
  // than 10 rows. What follows holds for the last frame that began.
  bool SetupForView(const MapRect& view, const MapRect& drawing, MapRect& ground);
  using Quad = std::array<ScreenPoint, 4>;  // far left, near left, near right, far right
  // Computes the ground in view, or only its nearest `rows` flat rows. Returns false without tilt.
  bool VisibleArea(Quad& area, int32_t rows = -1) const;
  ViewSide HorizonTest(ScreenPoint flat) const;
  int32_t HorizonY() const { return on_ ? farRow_ : 0; }  // the far line on the screen
  int32_t FarTop() const { return on_ ? ground_[0].y : 0; }
  int32_t NearBottom() const { return on_ ? ground_[1].y : 0; }

  void SetFieldOfView(double degrees) { fieldOfViewDeg_ = degrees; }  // from side to side; for the next frame
  // How far ahead the far line lies, and how near it may come on large scales.
  void SetHorizonMeters(double metres);
  void SetHorizonMinPixels(double pixels);
  // Heights are divided by this value. A caller that uses other units than pixels sets it back to 1 afterwards.
  void SetHeightDivisor(double divisor) { heightDivisor_ = divisor; }
  double HeightDivisor() const { return heightDivisor_; }
  // How much wider than their scale lines that run into the distance are drawn.
  void SetWidthGain(double gain) { widthGain_ = gain; }
  double EyeDistance() const { return eyeDistance_; }  // pixels, at the anchor

private:
  friend class TrCamera;
  // The part of the camera's state that the perspective depends on.
  struct Pose {
    ScreenPoint anchor;
    double rotationDeg = 0;
    double pitchDeg = 0;
    double pixelsPerGroundMetre = 0;
  };
  void Update(const Pose& pose);
  void UpdateFarDistance();
  PointD FromAnchor(PointD point) const { return {point.x - pose_.anchor.x, point.y - pose_.anchor.y}; }

  Pose pose_;
  bool on_ = false;
  double sinPitch_ = 0;
  double cosPitch_ = 1;
  double lightSin_ = 0;  // of the direction that walls are lit from
  double lightCos_ = 0;
  double tiltGain_ = 1;  // lines are drawn wider as the view tilts

  double fieldOfViewDeg_ = 70;
  double horizonMeters_ = 3000;
  double horizonMinPixels_ = 2000;
  double heightDivisor_ = 1;
  double widthGain_ = 0.9;
  double farDistance_ = 500;  // flat pixels
  double eyeDistance_ = 500;

  Quad ground_ = {};
  double leftSlope_ = 0;  // x by y of the ground's sides
  double rightSlope_ = 0;
  int32_t farRow_ = 0;
  RowScale nearScale_;
};
