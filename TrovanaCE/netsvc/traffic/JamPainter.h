// Draws one line beside a road: its stroke in the colour of the traffic with the speeds on it, or the arrows of a one-way
// road. Lines are pixels of the flat picture and run with the traffic; the painter clips and tilts them. Core thread
// only.
#pragma once

#include <span>
#include <vector>

#include "VmJCore/Route/graph/jJam.h"
#include "geo/lines/Polylines.h"

class ChartSheet;
class MapOutputDevice;
class jGraphics;
struct TrDrawParams;

enum class JamMode { kNone, kLines, kSigns, kLinesWithSpeeds };

// The settings that all lines of a frame share.
struct JamDrawContext {
  MapOutputDevice& device;
  const TrDrawParams& params;
  ChartSheet& roads;  // Its camera follows the view.
  JamMode mode;
  bool isLeftTraffic;
};

class JamPainter {
public:
  // The vector is scratch space. The caller keeps it, so that the next frame allocates nothing.
  JamPainter(const JamDrawContext& context, std::vector<PointD>& piece);

  double LineWidth() const { return lineWidth_; }
  // There is at least one speed.
  void PaintJam(std::span<const PointD> line, std::span<const JamSpeed> speeds);
  void PaintOneWay(std::span<const PointD> line);

private:
  template <class Paint>
  void ForEachVisiblePiece(std::span<const PointD> line, Paint paint);
  bool TiltPiece();
  void Stroke(uint32_t color);
  void DrawArrows();
  void DrawSign(double length, uint32_t speedKmh, uint32_t color);
  void DrawSpeeds(double length, double room, std::span<const JamSpeed> speeds);
  void DrawTurnMark(PointD centre, uint32_t target, uint32_t color);
  PointD DirectionInto(uint32_t state);
  double Mm(double mm) const;

  const JamDrawContext context_;
  jGraphics& graphics_;
  std::vector<PointD>& piece_;
  const double sizeFactor_;
  const double lineWidth_;
  const double glyphSize_;
};
