// The land of more detailed charts, where a chart's own roads aren't drawn: each place has the roads of one chart. All
// coordinates are pixels of the camera's flat picture; those of a line are eighths.
//
// Whoever draws keeps one, and once warmed up it allocates nothing. Core thread only.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "View/lines/ClipPolyline.h"
#include "geo/camera/TrCamera.h"

class CoveredLand {
public:
  void Clear();
  // Adds the land within an outline, which is stored as PackedPoints. What lies outside the box isn't asked for later.
  void Add(std::span<const uint8_t> outline, const TrCamera& camera, const MapRect& box);
  bool IsEmpty() const { return outlines_.empty(); }

  bool Covers(PointD place) const;
  // Appends the parts of a line that are left, and their sizes.
  void CutOut(std::span<const ClipPoint> line, std::vector<ClipPoint>& points, std::vector<uint32_t>& sizes);

private:
  struct Edge {
    PointD from;
    PointD to;
  };

  bool IsNearEdge(std::span<const ClipPoint> line) const;
  void FindCrossings(PointD from, PointD to);

  std::vector<Edge> edges_;
  std::vector<size_t> outlines_;   // where the edges of each end
  std::vector<double> crossings_;  // of a segment with the edges, as parts of its length
};
