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

  virtual std::u16string FormatPoint(GeoPoint, uint32_t /*AddressPart's bits*/) { return {}; }  // the nearest address
  virtual void AddBookmarkAtCursor() {}
  virtual bool ShowClickActions(TrDialog* /*owner*/) { return false; }  // more to do with the selected point
  virtual void ShowCursorPointInfo() {}
  virtual void ShowCoordinates(TrDialog* /*owner*/) {}
  virtual bool ShowAtlas(TrDialog* /*owner*/, std::u16string* /*next*/) { return false; }
  virtual bool ShowChartInfo(TrDialog* /*owner*/, bool /*atSelectedPoint*/) { return false; }  // or the map's centre
};
