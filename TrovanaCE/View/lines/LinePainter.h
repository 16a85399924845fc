// Draws the lines of the map that bring their own look: rivers, railways, borders, and the roads of charts that don't
// classify them. The others it hands on. Core thread only.
#pragma once

#include <span>
#include <vector>

#include "View/DrawPass.h"
#include "View/StyleString.h"

class RoadPainter;

class LinePainter {
public:
  explicit LinePainter(RoadPainter& roads) : roads_(roads) {}

  void Draw(DrawPass& pass, bool areRoadsClassified);

private:
  static constexpr uint32_t kNoClass = 0xFFFFFFFF;

  // The look that an object's own attributes give it. Fields without an attribute are -1.
  struct Look {
    int32_t color = -1;
    int32_t width = -1;
    int32_t offset = -1;
  };

  static LineStrokes StrokesOf(std::u16string_view style, const Look& look);
  void DrawLine(DrawPass& pass, LineStrokes line, int32_t level);
  static void Raise(DrawPass& pass, double width, uint32_t color, int32_t level, bool hasCasing);
  void DrawThin(DrawPass& pass, const LineStroke& stroke, uint32_t color);
  void DrawWide(DrawPass& pass, double width, uint32_t color, bool isHollow);
  void DrawDashes(DrawPass& pass, const LineStroke& stroke, double width, uint32_t color);
  void DrawSegments(DrawPass& pass, double width, uint32_t color);
  std::span<const PointD> FlatLine(std::span<const ClipPoint> part);
  void StartBefore(double distance);

  RoadPainter& roads_;
  std::vector<PointD> line_;
  std::vector<PointD> moved_;
};
