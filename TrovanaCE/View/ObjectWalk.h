// Walks through the chart sheets in view and finds the map objects that are worth drawing: those with something in the
// picture that are neither too small nor, in a tilted view, too far away. Their lines and areas come as pixels.
//
//   if (!walk.BeginWalk(maps, camera, params, filter)) return;
//   while (walk.NextSheet()) {
//     while (walk.NextObject()) {
//       if (walk.Object()->kind == SheetObjectKind::kArea && walk.ReadArea()) Fill(walk.ScreenArea());
//     }
//   }
//   walk.EndWalk();
//
// Most objects are culled by their bounding rectangle; points are read only when a painter asks for them. Core thread
// only, and once warmed up nothing allocates.
#pragma once

#include <span>
#include <vector>

#include "View/MapLayer.h"
#include "View/lines/ClipBatch.h"
#include "View/lines/CoveredLand.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/chart/ChartSheet.h"

// The culling thresholds in pixels: up to which size objects are left out, and how far points must lie apart.
struct WalkFilter {
  double lineBox = 1;
  double areaBox = 1;
  double buildingGap = 1;
  double gap = 1;
  double growth = 0;  // of the gaps, for each eighth of a tilted view towards the horizon
};

// Parts of a line or rings of an area, one after another.
struct ScreenShape {
  std::span<const ScreenPoint> points;
  std::span<const uint32_t> sizes;
};

class TrPolylineBatch {
public:
  // The arguments must outlive the walk. Returns false when no chart shows anything here. Without heights all lines lie
  // on the ground.
  bool BeginWalk(MapsDocument& maps, const TrCamera& camera, const TrDrawParams& params, const WalkFilter& filter,
                 bool withHeights);
  bool NextSheet();
  bool NextObject();  // of the sheet
  void EndWalk();     // lets go of the sheets

  // What the walk covers, in map units; beyond the date line it is cut off.
  int FirstChart() const { return sheets_.empty() ? -1 : firstChart_; }  // -1 when no chart is in view

  const VisibleSheet& Sheet() const { return sheets_[next_ - 1]; }
  bool IsBuildingSheet() const { return Sheet().areaHeight != 0; }
  // Returns the part of the flat picture that the sheet is read for. With raised objects it reaches below the screen.
  const MapRect& SheetClip() const { return clip_; }
  ChartCursor& Object() { return object_; }
  uint64_t ObjectKey() const;  // differs from every other object's
  bool HasHeights() const { return withHeights_ && object_->hasHeights; }
  // True when the object lies near enough to be raised.
  bool IsNear() const;

  // True when the object lies below another chart. That one covers it unless it is drawn last, as names and raised
  // buildings are.
  bool IsBelowChart() const;

  // The place of a point on the screen.
  ScreenPoint GetObjectPoint() const;

  // These project the object's points to the flat picture, and return false when none is in view. Of a road only the part
  // is read that no more detailed chart shows, and of a name's line the part that lies below no other chart. With
  // `measured`, the flat shape may tell how far along the line each part begins.
  bool ReadLine(bool measured = false);
  bool ReadArea();
  // Returns the shape that was read last, in eighths of a pixel.
  const ClippedShape& FlatShape() const { return shape_; }
  // These return the shape in whole screen pixels. Degenerate parts and rings are dropped, and in a tilted view so is
  // what lies beside the screen. Parts that meet end to end are joined. A result is valid until either is called again.
  ScreenShape ScreenLine();
  ScreenShape ScreenArea();

private:
  // The smallest object and the shortest step that are drawn, in units of the sheet.
  struct Size {
    int64_t width;
    int64_t height;
  };

  MapRect FindSheetClip() const;
  void FindChartsAbove();
  bool LeavesRoads(int chart) const;
  void FindCoveredLand();
  void SetGaps();
  bool IsWorthDrawing() const;
  bool IsInView(const MapRect& flat, int32_t depth) const;
  bool IsPointInView(PlanePoint point) const;
  Size SheetSize(double pixels) const;
  ScreenPoint ToScreen(ClipPoint flat8) const;
  void AddElements(bool withHeights);
  void EndPart(size_t begin, size_t fewest);

  // These members last for one walk.
  MapsDocument* maps_ = nullptr;
  const TrCamera* camera_ = nullptr;
  const TrDrawParams* params_ = nullptr;
  WalkFilter filter_;
  bool withHeights_ = false;
  int firstChart_ = -1;
  std::vector<VisibleSheet> sheets_;
  size_t next_ = 0;
  CoveredLand above_;  // the charts that lie above this one
  int aboveChart_ = -1;

  // These members last for one sheet.
  ChartSheet sheet_;
  MapRect clip_;
  Size lineBox_ = {};
  Size areaBox_ = {};
  CoveredLand covered_;

  ChartCursor object_;
  TrClipBatch batch_;
  ClippedShape shape_;
  std::vector<ScreenPoint> points_;
  std::vector<uint32_t> sizes_;
};
