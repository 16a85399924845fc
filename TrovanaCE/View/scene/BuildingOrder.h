// Puts buildings in the order in which they hide one another.
//
// Walls are upright, so it follows from the ground alone: one building can hide another only where it stands between that
// and the place below the eye. Distances settle most pairs. They would put a shed that stands before the far end of a long
// house behind that house, so for buildings that are about equally far a ray that meets both decides.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "geo/lines/Polylines.h"

class BuildingOrder {
public:
  // Begins anew, for an eye above this place of the flat picture.
  void Begin(PointD eye);
  // The outer ring of the next building, with its first point again at the end. It must stay until Sort has answered.
  void Add(std::span<const PointD> ring);
  // The buildings, numbered from 0, each before all that it hides.
  std::span<const uint32_t> Sort();

private:
  // A building as it is seen from below the eye. Distances are squared, and bearings are those of BearingOf.
  struct Silhouette {
    float nearest;
    float farthest;
    float left;
    float right;
    uint32_t building;
    bool isPlaced;
  };

  double DistanceAlong(PointD ray, const Silhouette& silhouette) const;
  void Place(size_t index, size_t firstOpen, int depth);

  PointD eye_;
  std::vector<std::span<const PointD>> rings_;
  std::vector<Silhouette> silhouettes_;
  std::vector<uint32_t> order_;
};
