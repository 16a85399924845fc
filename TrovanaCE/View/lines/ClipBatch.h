// Takes the lines and areas of a chart sheet to the screen: projects their points, drops those too close together to be
// seen, and clips to a box. The results are points of the camera's flat picture.
//
//   batch.Begin(sheet camera, box, sheet info);
//   batch.SetThresholds2D(gap);               // or SetBandTable in a tilted view
//   while (next object) {
//     batch.ResetRefs();
//     while (object.NextElement(element)) batch.AddLine(element);
//     if (batch.WriteLines()) Draw(batch.Shape());    // or WriteAreas
//   }
//
// Objects that lie side by side share elements. Each is projected and cut once for a sheet, so neighbours have the very
// same points between them, and no gap.
//
// The view keeps one batch; its arrays keep their size, so that a frame allocates nothing once warmed up. Core thread only.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "View/lines/ClipPolyline.h"
#include "geo/camera/TrCamera.h"
#include "mapdata/chart/SheetDecoder.h"

// Parts of a line, or closed rings of an area, one after another.
struct ClippedShape {
  std::span<const ClipPoint> points;  // eighths of a pixel
  std::span<const uint32_t> sizes;    // of the parts
  std::span<const double> starts =
      {};  // of a measured line: how far from its beginning each part begins; may be missing
};

// Calls visit(points) for each part of a shape, a ScreenShape or a ClippedShape.
template <class Shape, class Visit>
void ForEachPart(const Shape& shape, Visit visit) {
  size_t begin = 0;
  for (const uint32_t size : shape.sizes) {
    visit(shape.points.subspan(begin, size));
    begin += size;
  }
}

// How far points must lie apart, in eighths of a pixel, for each eighth of a tilted view from the top down.
using GapBands = std::array<ScreenPoint, 8>;

class TrClipBatch {
public:
  // The camera must know the sheet's plane and outlive the drawing of the sheet. The box is in pixels: the clip and, on
  // every side, half of the widest line, or lines end visibly before the clip does. With kOpenClip nothing is cut off or
  // dropped.
  void Begin(const TrCamera& camera, const MapRect& box, const SheetInfo& sheet);
  // Call this or SetBandTable after Begin. Points closer together than the gap, in eighths of a pixel, are dropped, but
  // a line's ends never are.
  void SetThresholds2D(int32_t gap);
  void SetBandTable(const MapRect& view, const GapBands& gaps);  // the view in flat pixels

  // Begins an object. Dashed lines are measured, so that their dashes stay where they are while the map moves.
  void ResetRefs(bool measured = false) {
    refs_.clear();
    starts_.clear();
    measured_ = measured;
  }
  // Heights count in a tilted view only; without them the element is level. An element of one point adds nothing.
  void AddLine(const SheetElement& element);

  // These assemble the object's shape, and return false when none of it is in the box. An object with absurdly many
  // parts or rings is cut short.
  bool WriteLines();
  bool WriteAreas();
  // The shape is valid until the next AddLine.
  const ClippedShape& Shape() const { return shape_; }

private:
  // An element after projection: runs firstRun..endRun - 1.
  struct Line {
    uint32_t geometry;
    uint32_t firstRun;
    uint32_t endRun;
  };
  struct Ref {
    uint32_t line;
    uint32_t flags;  // SheetPart's
  };
  struct Band {
    int64_t gapX;
    int64_t gapY;
    int64_t longStep;
  };
  // What the gaps say of the way between two points.
  struct Step {
    bool isFar;
    bool isLong;
  };
  // A ring while it is put together: where it begins in the shape, and the turns about the box before its first point and
  // since its last one.
  struct Ring {
    size_t begin = 0;
    int leadingTurn = 0;
    int turn = 0;
  };

  void Clip(const SheetElement& element);
  void Project(const SheetElement& element, ClipPoints& points) const;
  template <class HeightAt, class Gaps>
  ClipPoint* Thin(std::span<const PlanePoint> line, ClipPoint* end, HeightAt heightAt, Gaps gaps) const;
  void Measure(size_t firstRun, bool isReversed);
  void AddLevels(size_t firstRun);
  void AddRaised(ClipPoint point, size_t runBegin);
  void AddSpaced(ClipPoint point, size_t runBegin);

  std::span<const ClipRun> SingleLine() const;
  template <class Visit>
  void ForEachRun(const Ref& ref, Visit visit) const;
  void Append(const ClipRun& run, bool reversed);
  void AddToRing(Ring& ring, const ClipRun& run, bool reversed);
  void CloseRing(Ring& ring);

  const TrCamera* camera_ = nullptr;
  MapRect box_;  // eighths of a pixel
  bool keepAll_ = false;
  int64_t gap_ = 0;
  bool tilted_ = false;
  int32_t bandTop_ = 0;
  uint64_t lastBandRow_ = 0;
  uint64_t bandsPerRow32_ = 0;  // 32 bits below the point
  std::array<Band, 8> bands_ = {};
  int32_t lowest_ = 0;  // height of the sheet
  bool hasLevels_ = false;

  // These members last for one sheet. A geometry's slot is valid only when the line that it names is of that geometry,
  // so the slots needn't be cleared for a new sheet.
  std::vector<uint32_t> slots_;
  std::vector<Line> lines_;
  std::vector<ClipRun> runs_;
  ClipPoints points_;
  ClipPoints work_;

  // These members last for one object.
  std::vector<Ref> refs_;
  bool measured_ = false;
  std::vector<double> starts_;
  ClipPoints shapePoints_;
  std::vector<uint32_t> shapeSizes_;
  ClippedShape shape_;
};
