// Draws the route over the roads: a wide line in a casing, arrows along it that tell its direction, and a row of small
// arrows from each end of the line to the point that it stands for. In a tilted view, stretches with heights go to the
// 3D scene, and among buildings all of it does.
//
// Only what is in view is projected: the layer keeps the bounds of the route's stretches from one make to the next. Arrows
// stand at fixed distances from the route's start, so they keep their places while the map moves. Core thread only; once
// warmed up, a frame allocates nothing.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "View/MapLayer.h"
#include "geo/lines/Polylines.h"

class TrScene3D;
class jRouteManager;
struct jRouteRecord;

class TrRouteLineLayer final : public TrMapLayer {
public:
  // The scene outlives the layer. Without one everything is drawn on the ground.
  explicit TrRouteLineLayer(TrScene3D* scene = nullptr) : scene_(scene) {}

  // With null, nothing is drawn.
  void SetRouteManager(const jRouteManager* manager);

  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
            TrDeclutterGrid& grid) override;

private:
  class Painter;

  // The distances and bounds that are computed once for each record of the route.
  struct Measures {
    std::vector<double> alongM;      // This is each point's distance from the start of the route.
    std::vector<MapRect> stretches;  // Each rectangle bounds a fixed number of segments.
  };
  // A visible piece of the line, in flat pixels.
  struct Piece {
    std::vector<PointD> points;
    std::vector<int32_t> heights;
    std::vector<double> alongM;
    std::vector<PointD> bends;  // These are the points that remain after simplification.
  };

  void Measure();

  TrScene3D* const scene_;
  const jRouteManager* manager_ = nullptr;
  std::optional<uint32_t> measuredMake_;
  std::vector<Measures> measures_;
  Piece piece_;
};
