// Places on the map and the screens about places and charts.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class TrNaviView;

class AppPlaces : public virtual TrApp {
public:
  // Gives the view the screens that it can't link to itself: those that open on a tap, and the editor of places.
  static void Connect(TrNaviView& view);

  std::u16string FormatPoint(GeoPoint point, uint32_t parts) override;
  void AddBookmarkAtCursor() override;
  bool ShowClickActions(TrDialog* owner) override;
  void ShowCursorPointInfo() override;
  void ShowCoordinates(TrDialog* owner) override;
  bool ShowAtlas(TrDialog* owner, std::u16string* next) override;
  bool ShowChartInfo(TrDialog* owner, bool atSelectedPoint) override;
};
