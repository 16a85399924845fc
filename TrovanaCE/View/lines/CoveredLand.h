// The land of more detailed charts, where a chart's own roads aren't drawn: each place has the roads of one chart. All
// coordinates are pixels of the camera's flat picture; those of a line are eighths.
//
// Whoever draws keeps one, and once warmed up it allocates nothing. Core thread only.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "View/lines/ClipBatch.h"
#include "geo/camera/TrCamera.h"

class CoveredLand {
public:
  void Clear();
  // Adds the land within an outline, which is stored as PackedPoints. What lies outside the box isn't asked for later.
  void Add(std::span<const uint8_t> outline, const TrCamera& camera, const MapRect& box);
  bool IsEmpty() const { return outlines_.empty(); }

  bool Covers(PointD place) const;
  // Returns what is left of lines, until the next call.
  ClippedShape CutOut(const ClippedShape& lines);

private:
  struct Edge {
    PointD from;
    PointD to;
  };

  void AddRest(std::span<const ClipPoint> line, double start);
  bool IsNearEdge(std::span<const ClipPoint> line) const;
  void FindCrossings(PointD from, PointD to);

  std::vector<Edge> edges_;
  std::vector<size_t> outlines_;   // where the edges of each end
  std::vector<double> crossings_;  // of a segment with the edges, as parts of its length

  // These are what is left.
  std::vector<ClipPoint> points_;
  std::vector<uint32_t> sizes_;
  std::vector<double> starts_;
};
