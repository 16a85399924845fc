#include "View/scene/BuildingOrder.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace {

// A damaged chart may pile thousands of buildings on one spot; they must not take long.
constexpr int kMaxRays = 32;  // for each building
constexpr int kMaxDepth = 32;

// Grows with the angle from straight ahead, which is up the picture: -2 behind, -1 left, 0 ahead, 1 right, 2 behind.
double BearingOf(PointD way) {
  const double across = way.x / std::max(std::fabs(way.x) + std::fabs(way.y), DBL_MIN);
  return way.y <= 0 ? across : std::copysign(2.0, across) - across;
}

PointD RayOf(double bearing) {
  const double size = std::fabs(bearing);
  return {std::copysign(std::min(size, 2 - size), bearing), size - 1};
}

double Cross(PointD a, PointD b) { return a.x * b.y - a.y * b.x; }

// From the origin.
double SquaredDistanceToSegment(PointD a, PointD b) {
  const PointD way = {b.x - a.x, b.y - a.y};
  const double along = -(a.x * way.x + a.y * way.y), length = LengthSquared(way);
  return LengthSquared(along <= 0 ? a : along >= length ? b : Lerp(a, b, along / length));
}

}  // namespace

void BuildingOrder::Begin(PointD eye) {
  eye_ = eye;
  rings_.clear();
  silhouettes_.clear();
}

void BuildingOrder::Add(std::span<const PointD> ring) {
  Silhouette silhouette = {FLT_MAX, 0, FLT_MAX, -FLT_MAX, static_cast<uint32_t>(rings_.size()), false};
  for (size_t i = 1; i < ring.size(); ++i) {
    const PointD a = {ring[i - 1].x - eye_.x, ring[i - 1].y - eye_.y}, b = {ring[i].x - eye_.x, ring[i].y - eye_.y};
    const auto bearing = static_cast<float>(BearingOf(b));
    silhouette.nearest = std::min(silhouette.nearest, static_cast<float>(SquaredDistanceToSegment(a, b)));
    silhouette.farthest = std::max(silhouette.farthest, static_cast<float>(LengthSquared(b)));
    silhouette.left = std::min(silhouette.left, bearing);
    silhouette.right = std::max(silhouette.right, bearing);
  }
  rings_.push_back(ring);
  silhouettes_.push_back(silhouette);
}

// How many lengths of the ray away it first meets the building.
double BuildingOrder::DistanceAlong(PointD ray, const Silhouette& silhouette) const {
  const std::span<const PointD> ring = rings_[silhouette.building];
  double nearest = DBL_MAX;
  for (size_t i = 1; i < ring.size(); ++i) {
    const PointD a = {ring[i - 1].x - eye_.x, ring[i - 1].y - eye_.y}, b = {ring[i].x - eye_.x, ring[i].y - eye_.y};
    const double sideOfA = Cross(ray, a), sideOfB = Cross(ray, b);
    if ((sideOfA < 0) == (sideOfB < 0)) continue;
    const double distance = Cross(a, b) / (sideOfB - sideOfA);
    if (distance >= 0) nearest = std::min(nearest, distance);
  }
  return nearest;
}

// Places first what stands before the building and isn't placed yet. All silhouettes before the first open one are placed.
void BuildingOrder::Place(size_t index, size_t firstOpen, int depth) {
  silhouettes_[index].isPlaced = true;
  const Silhouette silhouette = silhouettes_[index];
  int rays = depth < kMaxDepth ? kMaxRays : 0;
  for (size_t i = firstOpen; rays > 0 && i < silhouettes_.size() && silhouettes_[i].nearest < silhouette.farthest;
       ++i) {
    const Silhouette& other = silhouettes_[i];
    const float left = std::max(silhouette.left, other.left), right = std::min(silhouette.right, other.right);
    if (left >= right || other.isPlaced) continue;
    --rays;
    const PointD ray = RayOf((left + right) / 2);
    if (DistanceAlong(ray, other) < DistanceAlong(ray, silhouette)) Place(i, firstOpen, depth + 1);
  }
  order_.push_back(silhouette.building);
}

std::span<const uint32_t> BuildingOrder::Sort() {
  std::ranges::sort(silhouettes_, {}, &Silhouette::nearest);
  order_.clear();
  for (size_t i = 0; i < silhouettes_.size(); ++i) {
    if (!silhouettes_[i].isPlaced) Place(i, i + 1, 0);
  }
  return order_;
}
