// An open chart sheet: reads the map objects of a view, one after another, and has the camera that knows the sheet's
// plane.
//
//   ChartSheet sheet;
//   if (!sheet.Open(chart, ChartText::kRoads)) return;
//   sheet.SetView(rect, scale);
//   ChartCursor object;
//   while (sheet.NextVisible(object)) {
//     if (!object.ReadAttributes()) continue;
//     for (uint32_t i = 0; i < object->partCount && object.SelectPart(i); ++i) {
//       SheetElement element;
//       while (object.NextElement(element)) Draw(element.points);
//     }
//   }
//
// Sheets that were opened from one decoder share its data, but not their place in it. A sheet may outlive its chart.
// What a sheet hands out is valid until the next call of the same kind. Core thread only.
#pragma once

#include <cassert>
#include <memory>

#include "geo/camera/TrCamera.h"
#include "mapdata/chart/ChartFormat.h"
#include "mapdata/chart/SheetDecoder.h"

class ChartCursor;
class ChartDescriptor;

class ChartSheet {
public:
  ChartSheet() = default;
  ChartSheet(const ChartSheet&) = delete;  // cursors point here
  ChartSheet& operator=(const ChartSheet&) = delete;

  // The sheet that the chart's header names. Opening what is open already costs next to nothing, so callers that keep a
  // sheet open it again before each use: the chart may have been closed or replaced meanwhile.
  bool Open(ChartDescriptor& chart, ChartText name);
  // Without a decoder the sheet is closed.
  bool Open(std::shared_ptr<const SheetDecoder> decoder);
  void Close() { decoder_ = nullptr; }
  bool IsOpen() const { return decoder_ != nullptr; }

  // Requires that the sheet is open.
  const SheetInfo& Info() const {
    assert(IsOpen());
    return decoder_->Info();
  }

  // The camera converts between the sheet's plane and map positions, and also to the screen after FollowView.
  const TrCamera& Camera() const { return camera_; }
  void FollowView(const TrCamera& view);

  // The functions below return false when the sheet is closed. SetView selects the objects that touch the rectangle and
  // are shown at the level, which is the denominator of a scale.
  bool SetView(const MapRect& rect, uint32_t level = SheetScan::kAllLevels);
  bool NextVisible(ChartCursor& cursor);
  bool CursorAt(uint32_t object, ChartCursor& cursor);
  // Reads an element and its points by the element's number.
  bool ReadGeometry(uint32_t geometry, SheetElement& element);

private:
  friend class ChartCursor;

  std::shared_ptr<const SheetDecoder> decoder_;
  SheetScan scan_;
  SheetBuffers buffers_;
  TrCamera camera_;
};

// One object of an open sheet. Valid until the sheet is closed or opened.
class ChartCursor {
public:
  const SheetObject& operator*() const { return object_; }
  const SheetObject* operator->() const { return &object_; }

  bool ReadAttributes();
  uint16_t Class() const { return class_; }
  std::span<const SheetAttribute> Attributes() const { return attributes_; }
  // Null when the object has none of this code.
  const SheetAttribute* FindAttribute(uint16_t code) const;

  // An object begins with its first part selected.
  bool SelectPart(uint32_t part);
  // Elements that prove damaged are left out.
  bool NextElement(SheetElement& element) { return Next(element, true); }
  // Reads the next element's description and bounds, but not its points.
  bool NextElementRect(SheetElement& element) { return Next(element, false); }

private:
  friend class ChartSheet;
  void Start(ChartSheet& sheet);
  bool Next(SheetElement& element, bool withPoints);

  ChartSheet* sheet_ = nullptr;
  SheetObject object_;
  uint32_t next_ = 0;
  uint16_t class_ = 0;
  std::span<const SheetAttribute> attributes_;
};

inline void ChartCursor::Start(ChartSheet& sheet) {
  sheet_ = &sheet;
  next_ = 0;
}
inline bool ChartSheet::NextVisible(ChartCursor& cursor) {
  if (!decoder_ || !decoder_->NextVisible(scan_, cursor.object_)) return false;
  cursor.Start(*this);
  return true;
}
inline bool ChartCursor::Next(SheetElement& element, bool withPoints) {
  while (next_ < object_.part.count) {
    if (sheet_->decoder_->ReadElement(object_.part, next_++, element, withPoints ? &sheet_->buffers_ : nullptr))
      return true;
  }
  return false;
}
