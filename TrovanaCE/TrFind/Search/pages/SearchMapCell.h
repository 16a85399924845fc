// The small live map of a search page, tag "ChartWnd". It draws the map view that it has been lent, lets the user drag it,
// and marks the found place. Without a view it is a plain table. Core thread only.
#pragma once

#include <functional>

#include "skin/cells/PanelCells.h"

class TrView;

class SearchMapCell final : public TableCell {
public:
  using TableCell::TableCell;

  // Makes the skin's layouts know the tag. Call it before a layout is read.
  static void Register();

  // The view is borrowed: set null here before the view is given back. The listener is called when a drag begins or
  // ends.
  void SetMapView(TrView* view, std::function<void()> onMovingChanged = {});
  bool IsMoving() const { return moving_; }
  // An unset point has no marker. A centred marker stays in the middle while the map moves under it.
  void SetPoint(GeoPoint point, bool centred);

  // These two need the cell to have been laid out. Without a view they return an unset point and -1.
  GeoPoint GetCentre();
  double GetDiagonalM();

  void Draw(const MapRect& clip, jGraphics& g) override;
  bool OnPointerDown(ScreenPoint point) override;
  bool OnPointerUp(ScreenPoint point) override;
  bool OnPointerMove(ScreenPoint) override { return pressed_; }
  void TrackPointer(ScreenPoint point) override;
  void Drop(ScreenPoint point) override { OnPointerUp(point); }

private:
  bool PlaceView();
  void SetMoving(bool moving);
  void DrawMarker(jGraphics& g) const;

  TrView* view_ = nullptr;
  std::function<void()> onMovingChanged_;
  GeoPoint point_;
  bool centred_ = false;
  bool pressed_ = false;
  bool moving_ = false;
};

// Makes the view draw into this part of the screen, with its centre in the middle of it.
void PlaceMapView(TrView& view, const MapRect& rect, bool isMapScreen);
