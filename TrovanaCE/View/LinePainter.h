// Draws the lines of the map. Roads of charts that classify them look as the map styles say, and are gathered so that
// their joints and crossings show no seams; all other lines bring their own look. Core thread only.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "View/DrawPass.h"
#include "View/StyleString.h"
#include "VmJCore/Graphics/jPolygonBatch.h"

class TrResCatalog;

class LinePainter {
public:
  // Roads need the "_LINE_" styles of the catalogue's map; without them they aren't drawn.
  LinePainter(TrResCatalog& catalog, NightColors& nightColors);

  void Draw(DrawPass& pass, bool areRoadsClassified);
  // Draws the roads gathered since the last time.
  void Flush(jGraphics& graphics);

private:
  static constexpr uint32_t kNoClass = 0xFFFFFFFF;

  struct RoadColors {
    uint32_t road = 0;
    uint32_t casing = 0;
  };
  struct RoadStyle {
    int32_t width = 0;  // 0: there is none
    RoadColors day = {};
    RoadColors night = {};
  };
  // What an object says of itself; -1 where it doesn't.
  struct Look {
    int32_t color = -1;
    int32_t width = -1;
    int32_t offset = -1;
    bool isHollow = false;
  };

  // Both sides of a road at one of its points, in eighths of a pixel.
  struct Across {
    Across() = default;
    Across(ScreenPoint point, int64_t x, int64_t y)
        : left{static_cast<int32_t>(point.x + x), static_cast<int32_t>(point.y + y)},
          right{static_cast<int32_t>(point.x - x), static_cast<int32_t>(point.y - y)} {}
    Across(ScreenPoint point, const Direction& direction, int32_t half, int32_t ahead);
    Across(ScreenPoint point, const Direction& before, const Direction& after, int64_t cosine16, int32_t half);

    ScreenPoint left;
    ScreenPoint right;
  };

  void AddRoad(const DrawPass& pass, const RoadStyle& style);
  void BeginRibbon() { ribbons_.BeginPolyline(colors_.casing, colors_.road); }
  void AddRibbon(const DrawPass& pass, std::span<const ClipPoint> line, int32_t width);
  void AddSegment(const DrawPass& pass, const Direction& direction, const Across& from, const Across& to);
  static int32_t HalfWidth(const DrawPass& pass, ScreenPoint point, const Direction& direction, int32_t width);

  void DrawLine(DrawPass& pass, std::u16string_view style, const Look& look);
  void DrawThin(DrawPass& pass, const LineStroke& stroke, uint32_t color);
  void DrawWide(DrawPass& pass, double width, uint32_t color, bool isHollow);
  void DrawDashes(DrawPass& pass, const LineStroke& stroke, double width, uint32_t color);
  void DrawSegments(DrawPass& pass, double width, uint32_t color);
  std::span<const PointD> FlatLine(std::span<const ClipPoint> part);

  std::array<RoadStyle, 32> roads_ = {};
  jPolygonBatch ribbons_;
  RoadColors colors_;  // of the ribbon being added
  std::vector<PointD> line_;
  std::vector<PointD> moved_;
};
