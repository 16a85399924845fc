// Draws the wide lines of the map without seams.
//
// Each segment of a line is a four-cornered shape. Flush draws the smooth edges of all of them first and all their
// insides after that, so that where lines join and cross an inside always covers the edges of its neighbours. Edges are
// shaded from an edge colour to the fill colour through a ramp of prepared pixels.
//
// One batch belongs to one thread. Its arrays keep their size from layer to layer.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "VmJCore/Graphics/raster/QuadRows.h"
#include "geo/lines/WideSegments.h"

class jGraphics;

class jPolygonBatch {
public:
  // The quads that follow belong to one line of these colours.
  void BeginPolyline(uint32_t edgeColor, uint32_t fillColor);
  // A segment's corners in pixels, in the order of WideSegments.h, and its direction. Where the line turns and the
  // corners of two segments lie apart, the gap is filled.
  void AddQuad(const SegmentQuad& quad, const Direction& direction);
  void Flush(jGraphics& graphics);  // The quads stay in the batch until Clear.
  void Clear() { elements_.clear(); }

private:
  struct Element {
    QuadRows rows;
    uint32_t edgeColor;
    uint32_t fillColor;
  };
  static constexpr int kRampSize = 32;
  static constexpr uint32_t kNoColor = 0xFFFFFFFF;

  void AddElement(const SegmentQuad& quad);
  void SetBase(uint32_t color);
  void BuildRamp(uint32_t target);
  void MixToBase(uint16_t& pixel, int64_t kept) const;
  void DrawEdges(jGraphics& graphics, const QuadRows& rows) const;
  void DrawLevelEdge(jGraphics& graphics, const QuadRows::Level* edge) const;

  std::vector<Element> elements_;

  // These describe the polyline that is being added.
  uint32_t edgeColor_ = 0;
  uint32_t fillColor_ = 0;
  bool hasPrevious_ = false;
  SegmentQuad previous_{};
  uint32_t previousAngle16_ = 0;

  // The ramp leads from the base colour to another one. It is rebuilt only when one of the two changes.
  uint32_t base_ = kNoColor;
  uint32_t rampTarget_ = kNoColor;
  std::array<uint16_t, kRampSize> ramp_{};
};
