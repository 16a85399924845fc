// The map view: what it shows, how it looks, and the charts behind it. Without a view nothing happens.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class SettingsList;
class TrCamera;

class MapOps {
public:
  virtual ~MapOps() = default;

  // The map is covered while a screen lies over it; whoever shows a message over the bare map says so.
  virtual bool IsMapCovered() const { return false; }
  virtual void SetMapCovered(bool) {}
  virtual bool IsMapActive() const { return false; }  // the view works only while it is
  virtual void SetMapActive(bool) {}
  virtual void RedrawMap(bool /*showAtOnce*/) {}  // unless it is covered
  virtual void RedrawMapLight() {}                // roughly, and also behind a screen
  virtual void SaveScreenshot() {}
  virtual bool IsViewAtScreenResolution() const { return false; }
  virtual void InitChartListeners() {}

  // The camera.
  virtual TrCamera* GetCamera() { return nullptr; }       // the map view's
  virtual GeoPoint GetCameraState() const { return {}; }  // the map's centre
  virtual uint32_t GetScaleDenominator() const { return 10000; }
  virtual void SetScale(double /*denominator*/) {}
  virtual double GetRotation() const { return 0; }                                // degrees
  virtual double GetScreenDistance(ScreenPoint, ScreenPoint) const { return 0; }  // metres
  virtual bool ShowPointAt(GeoPoint) { return false; }  // moves there, and no longer follows the car
  virtual bool ShowRect(GeoPoint /*nw*/, GeoPoint /*se*/) { return false; }  // or any two corners
  virtual void ResetRotation() {}
  virtual GeoPoint GetSelectedPoint() const { return {}; }  // the one last tapped
  virtual void SetSelectedPoint(GeoPoint) {}

  // Zoom and tilt. A held button zooms on until it is let go: first the Pressed operation, then the plain one.
  virtual bool CanZoomIn() const { return false; }
  virtual bool CanZoomOut() const { return false; }
  virtual void ZoomInPressed() {}
  virtual void ZoomOutPressed() {}
  virtual void ZoomIn() {}
  virtual void ZoomOut() {}
  virtual void StopZoomRepeat() {}  // the finger took over
  virtual void CancelZoomKeys() {}  // the same, and nothing is held any more
  virtual bool CanInclineIn() const { return false; }
  virtual bool CanInclineOut() const { return false; }
  virtual void InclineIn() {}
  virtual void InclineOut() {}

  // The map's look.
  virtual bool IsNightPalette() const { return false; }
  virtual void SetNightPalette(bool) {}
  virtual bool IsShowTexts() const { return false; }
  virtual void SetShowTexts(bool) {}
  virtual DetailLevel GetTextSize() const { return DetailLevel::kNormal; }
  virtual void SetTextSize(DetailLevel) {}
  virtual DetailLevel GetQuality() const { return DetailLevel::kNormal; }
  virtual void SetQuality(DetailLevel) {}
  virtual uint32_t GetPerspMode() const { return 0; }  // PerspMode's bits
  virtual void SetPerspMode(uint32_t) {}
  virtual int Get3DObjectsMode() const { return 0; }  // none, solid, textured, transparent, textured transparent
  virtual void Set3DObjectsMode(int) {}
  virtual double GetScreenSize() const { return 3.5; }  // the diagonal in inches
  virtual void SetScreenSize(double) {}
  virtual bool IsScreenSizeChosen() const { return false; }  // by the user; otherwise it is measured

  // Where the map was left, as items that settings.ini keeps beside the settings.
  virtual void AddStartViewItems(SettingsList&) const {}
  virtual void ApplyStartView(const SettingsList&) {}

  // The charts on the device.
  virtual std::u16string GetMapsFolder() const { return {}; }  // the program's own while none is set
  virtual void SetMapsFolder(std::u16string_view) {}
  virtual int FindChartByTitle(std::u16string_view) const { return -1; }
  virtual int FindChartByName(std::u16string_view) const { return -1; }  // the file's
  virtual bool IsAtlasRebuilt() const { return false; }                  // at this start, from the files
  virtual void SetAtlasRebuilt(bool) {}
  virtual void CheckMapMemory() {}  // closes all maps when memory runs out
};
