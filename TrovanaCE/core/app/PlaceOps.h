// Places on the map and the screens about places and charts.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class TrDialog;

class PlaceOps {
public:
  virtual ~PlaceOps() = default;

  virtual std::u16string FormatPoint(GeoPoint, uint32_t /*AddressPart's bits*/) = 0;  // the nearest address
  virtual void AddBookmarkAtCursor() = 0;
  virtual bool ShowClickActions(TrDialog* owner) = 0;  // more to do with the selected point
  virtual void ShowCursorPointInfo() = 0;
  virtual void ShowCoordinates(TrDialog* owner) = 0;
  virtual bool ShowAtlas(TrDialog* owner, std::u16string* next) = 0;
  virtual bool ShowChartInfo(TrDialog* owner, bool atSelectedPoint) = 0;  // or the map's centre
};
