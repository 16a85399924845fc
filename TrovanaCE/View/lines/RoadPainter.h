// Draws the roads of charts that classify them: wide lines with a casing, as the map styles have it for each class. They
// are gathered and drawn together, so that joints and crossings show no seams. Stretches that lie above the ground go to
// the 3D scene. Core thread only.
#pragma once

#include <array>
#include <span>

#include "View/DrawPass.h"
#include "VmJCore/Graphics/raster/jPolygonBatch.h"

class TrResCatalog;

class RoadPainter {
public:
  // Takes the "_LINE_" styles of the catalogue's map.
  RoadPainter(TrResCatalog& catalog, NightColors& nightColors);

  // Adds the pass's current object to the batch. A road class without a style isn't drawn.
  void Add(const DrawPass& pass, uint32_t roadClass);
  // Draws the roads added since the last time.
  void Flush(jGraphics& graphics);
  std::vector<uint32_t> Widths() const;  // by class

private:
  struct Colors {
    uint32_t road = 0;
    uint32_t casing = 0;
  };
  struct Style {
    int32_t width = 0;  // 0: there is none
    Colors day = {};
    Colors night = {};
  };

  void BeginRibbon() { ribbons_.BeginPolyline(colors_.casing, colors_.road); }
  void AddRibbon(const DrawPass& pass, std::span<const ClipPoint> line, int32_t width);
  void AddRaised(const DrawPass& pass, std::span<const ClipPoint> line, int32_t width, int32_t priority);
  void AddQuad(const DrawPass& pass, SegmentQuad quad, const Direction& direction);

  std::array<Style, 32> styles_ = {};
  jPolygonBatch ribbons_;
  Colors colors_;  // of the road being added
};
