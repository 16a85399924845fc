#include "geo/camera/TrPerspective.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"

namespace {

constexpr double kNearestDepth = 0.01;
constexpr double kBehindEyeY = 2147483647.0;
constexpr double kAboveHorizonY = -2147483648.0;
constexpr double kLightDeg = -135;  // turns with the map
constexpr int32_t kFewestRows = 10;

PointD ToDouble(ScreenPoint p) { return {1.0 * p.x, 1.0 * p.y}; }
ScreenPoint Truncate(PointD p) { return {SaturateCast<int32_t>(p.x), SaturateCast<int32_t>(p.y)}; }
ScreenPoint TruncateUp(PointD p) { return Truncate({p.x + 0.5, p.y + 0.5}); }

template <class T>
void Give(T* out, T value) {
  if (out) *out = value;
}

}  // namespace

void TrPerspective::Update(const Pose& pose) {
  pose_ = pose;
  on_ = pose.pitchDeg > 0;
  const double fromUpright = (90 - pose.pitchDeg) * kRadPerDeg;
  sinPitch_ = std::cos(fromUpright);
  cosPitch_ = std::sin(fromUpright);
  const double light = (pose.rotationDeg + kLightDeg) * kRadPerDeg;
  lightSin_ = std::sin(light);
  lightCos_ = std::cos(light);
  tiltGain_ = 1 / (1 - sinPitch_ * 0.3);
  UpdateFarDistance();
}

void TrPerspective::UpdateFarDistance() {
  farDistance_ = std::max(pose_.pixelsPerGroundMetre * horizonMeters_, horizonMinPixels_);
}

void TrPerspective::SetHorizonMeters(double metres) {
  horizonMeters_ = metres;
  UpdateFarDistance();
}

void TrPerspective::SetHorizonMinPixels(double pixels) {
  horizonMinPixels_ = pixels;
  UpdateFarDistance();
}

bool TrPerspective::ProjectPointHeight(PointD flat, double height, PointD& screen, double* depth,
                                       RowScale* scale) const {
  if (!on_) {
    screen = flat;
    Give(depth, 0.0);
    Give(scale, RowScale{});
    return true;
  }
  const PointD from = FromAnchor(flat);
  const double h = height / heightDivisor_;
  const double ahead = eyeDistance_ - sinPitch_ * from.y - cosPitch_ * h;
  Give(depth, ahead);
  if (!(ahead > kNearestDepth)) {
    screen = {0, kBehindEyeY};
    Give(scale, RowScale{0, 0});
    return false;
  }
  const double zoom = eyeDistance_ / ahead;
  screen = {pose_.anchor.x + zoom * from.x, pose_.anchor.y + zoom * (cosPitch_ * from.y - sinPitch_ * h)};
  Give(scale, RowScale{zoom, zoom * cosPitch_});
  return true;
}

bool TrPerspective::ProjectSubpixel(ScreenPoint flat8, bool toPixels, PointD& screen, double* depth,
                                    RowScale* scale) const {
  if (!ProjectPoint({flat8.x * 0.125, flat8.y * 0.125}, screen, depth, scale)) return false;
  if (!toPixels) screen = {screen.x * 8, screen.y * 8};
  return true;
}

bool TrPerspective::ProjectPointInt(PointD flat, ScreenPoint& screen, double* depth) const {
  PointD exact;
  const bool visible = ProjectPoint(flat, exact, depth);
  screen = Truncate(exact);
  return visible;
}

bool TrPerspective::ProjectPointInt(ScreenPoint flat, ScreenPoint& screen, double* depth) const {
  return ProjectPointInt(ToDouble(flat), screen, depth);
}

bool TrPerspective::ProjectPointHeightInt(PointD flat, int32_t height, ScreenPoint& screen, double* depth) const {
  PointD exact;
  const bool visible = ProjectPointHeight(flat, height, exact, depth);
  screen = on_ ? TruncateUp(exact) : Truncate(exact);
  return visible;
}

bool TrPerspective::ProjectPointScaled(ScreenPoint flat, int32_t height, ScreenPoint& screen, double* depth) const {
  return ProjectPointHeightInt(ToDouble(flat), height, screen, depth);
}

bool TrPerspective::ProjectPointHeightEx(ScreenPoint flat, int32_t height, ScreenPoint& screen, EyePoint* eye) const {
  double depth;
  const bool visible = ProjectPointScaled(flat, height, screen, &depth);
  const PointD from = FromAnchor(ToDouble(flat));
  Give(eye, EyePoint{from.x, from.y * cosPitch_ - height / heightDivisor_ * sinPitch_, depth});
  return visible;
}

bool TrPerspective::ProjectRect(const MapRect& flat, MapRect& screen) const {
  ScreenPoint corners[4];
  bool visible = ProjectPointInt(ScreenPoint{flat.left, flat.top}, corners[0]);
  visible &= ProjectPointInt(ScreenPoint{flat.left, flat.bottom}, corners[1]);
  visible &= ProjectPointInt(ScreenPoint{flat.right, flat.top}, corners[2]);
  visible &= ProjectPointInt(ScreenPoint{flat.right, flat.bottom}, corners[3]);
  screen = {std::min(corners[0].x, corners[1].x), std::min(corners[0].y, corners[2].y),
            std::max(corners[2].x, corners[3].x), std::max(corners[1].y, corners[3].y)};
  return visible;
}

bool TrPerspective::Unproject(PointD screen, PointD& flat, double* scale) const {
  if (!on_) {
    flat = screen;
    Give(scale, DBL_MAX);
    return true;
  }
  const PointD from = FromAnchor(screen);
  const double eyeHeight = eyeDistance_ * cosPitch_;
  const double below = sinPitch_ * from.y + eyeHeight;  // the horizon
  if (!(below > kNearestDepth)) {
    flat = {0, kAboveHorizonY};
    return false;
  }
  flat = {pose_.anchor.x + eyeHeight / below * from.x, pose_.anchor.y + eyeDistance_ / below * from.y};
  Give(scale, eyeHeight * eyeDistance_ / below);
  return true;
}

bool TrPerspective::UnprojectPoint(ScreenPoint screen, ScreenPoint& flat, double* scale) const {
  if (!on_) {
    flat = screen;
    Give(scale, DBL_MAX);
    return true;
  }
  PointD exact;
  const bool onGround = Unproject(ToDouble(screen), exact, scale);
  flat = onGround ? TruncateUp(exact) : Truncate(exact);
  return onGround;
}

RowScale TrPerspective::DepthScale(int32_t flatY) const {
  const double depth = eyeDistance_ - sinPitch_ * (1.0 * flatY - pose_.anchor.y);
  if (!on_ || !(depth > kNearestDepth)) return {};
  return {eyeDistance_ / depth, eyeDistance_ * cosPitch_ / depth};
}

double TrPerspective::HeightShift(double metres) const {
  return on_ ? metres * pose_.pixelsPerGroundMetre * sinPitch_ / cosPitch_ : 0;
}

uint32_t TrPerspective::WidthAt(RowScale row, double factor, uint32_t width) const {
  const double further = std::max(nearScale_.x - row.x, 0.0);
  return SaturateCast<uint32_t>(width * (tiltGain_ + widthGain_ * further * factor * factor));
}

bool TrPerspective::WallFacing(ScreenPoint a, ScreenPoint b, double& facing, double* light) const {
  const double x = 1.0 * a.x - b.x;
  const double y = 1.0 * b.y - a.y;
  if (x == 0 && y == 0) return false;
  const PointD from = FromAnchor(ToDouble(a));
  facing = (from.y - eyeDistance_ * sinPitch_) * x + from.x * y;
  const double length = std::floor(std::sqrt((x * x + y * y) * 256)) * 0.0625;
  Give(light, (y * lightSin_ + x * lightCos_) / length);
  return true;
}

bool TrPerspective::SetupForView(const MapRect& view, const MapRect& drawing, MapRect& ground) {
  const double half = (int64_t{view.right} - view.left) / 2;
  eyeDistance_ = half / std::tan(fieldOfViewDeg_ / 2 * kRadPerDeg);
  farRow_ = 0;

  // The far line may lie below the top of the screen.
  PointD farLine;
  if (!ProjectPoint({1.0 * drawing.left, -farDistance_}, farLine)) return false;
  double top = std::max(1.0 * drawing.top, std::trunc(farLine.y));
  PointD farLeft, nearLeft, nearRight, farRight;
  const auto findFarCorners = [&] {
    return Unproject({1.0 * drawing.left, top}, farLeft) && Unproject({1.0 * drawing.right, top}, farRight);
  };
  if (!findFarCorners() || !Unproject({1.0 * drawing.left, 1.0 * drawing.bottom}, nearLeft) ||
      !Unproject({1.0 * drawing.right, 1.0 * drawing.bottom}, nearRight)) {
    return false;
  }
  // Nor does the ground reach further from the near line than the far distance.
  const double rows = std::min(farDistance_, nearLeft.y - farLeft.y);
  if (!ProjectPoint({(farLeft.x + farRight.x) * 0.5, nearLeft.y - rows}, farLine)) return false;
  top = farLine.y;
  if (!findFarCorners()) return false;

  nearScale_ = DepthScale(SaturateCast<int32_t>(nearLeft.y));
  ground_ = {Truncate(farLeft), Truncate(nearLeft), Truncate(nearRight), Truncate(farRight)};
  ground = {ground_[0].x, ground_[0].y, ground_[3].x, ground_[2].y};
  const int64_t height = int64_t{ground.bottom} - ground.top;
  if (height < kFewestRows) return false;

  leftSlope_ = (1.0 * ground_[1].x - ground_[0].x) / height;
  rightSlope_ = (1.0 * ground_[3].x - ground_[2].x) / height;
  ScreenPoint farMiddle;
  ProjectPointInt(ScreenPoint{pose_.anchor.x, ground_[0].y}, farMiddle);
  farRow_ = farMiddle.y;
  return true;
}

bool TrPerspective::VisibleArea(Quad& area, int32_t rows) const {
  if (!on_) return false;
  area = ground_;
  if (rows == -1) return true;
  const auto cut = [&](ScreenPoint far, ScreenPoint near, MapPoint& at) {
    const int32_t row = SaturateCast<int32_t>(1.0 * ground_[1].y - rows);
    return SegmentXAtY({far.x, far.y}, {near.x, near.y}, row, ground_[0].x, ground_[3].x, at);
  };
  MapPoint left, right;
  if (cut(ground_[0], ground_[1], left) && cut(ground_[3], ground_[2], right)) {
    area[0] = {left.x, left.y};
    area[3] = {right.x, right.y};
  }
  return true;
}

ViewSide TrPerspective::HorizonTest(ScreenPoint flat) const {
  if (!on_) return kInView;
  const double left = ground_[0].x + std::trunc((1.0 * flat.y - ground_[0].y) * leftSlope_);
  if (flat.x < left) return kLeftOfView;
  const double right = ground_[3].x - std::trunc((1.0 * flat.y - ground_[3].y) * rightSlope_);
  return flat.x > right ? kRightOfView : kInView;
}
