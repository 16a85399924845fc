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

  // The map counts as covered while a screen lies over it. A message box is such a screen, so nobody has to set the
  // flag for one.
  virtual bool IsMapCovered() const = 0;
  virtual void SetMapCovered(bool) = 0;
  virtual bool IsMapActive() const = 0;  // the view works only while it is
  virtual void SetMapActive(bool) = 0;
  virtual void RedrawMap(bool showAtOnce) = 0;  // unless it is covered
  virtual void SaveScreenshot() = 0;
  virtual bool IsViewAtScreenResolution() const = 0;
  virtual void InitChartListeners() = 0;

  // The camera.
  virtual TrCamera* GetCamera() = 0;            // the map view's
  virtual GeoPoint GetCameraState() const = 0;  // the map's centre
  virtual uint32_t GetScaleDenominator() const = 0;
  virtual void SetScale(double denominator) = 0;
  virtual double GetRotation() const = 0;                                // degrees
  virtual double GetScreenDistance(ScreenPoint, ScreenPoint) const = 0;  // metres
  virtual bool ShowPointAt(GeoPoint) = 0;                                // moves there, and no longer follows the car
  virtual bool ShowRect(GeoPoint nw, GeoPoint se) = 0;                   // or any two corners
  virtual void ResetRotation() = 0;
  virtual GeoPoint GetSelectedPoint() const = 0;  // the one last tapped
  virtual void SetSelectedPoint(GeoPoint) = 0;

  // Zoom and tilt. A held button zooms on until it is let go: first the Pressed operation, then the plain one.
  virtual bool CanZoomIn() const = 0;
  virtual bool CanZoomOut() const = 0;
  virtual void ZoomInPressed() = 0;
  virtual void ZoomOutPressed() = 0;
  virtual void ZoomIn() = 0;
  virtual void ZoomOut() = 0;
  virtual void StopZoomRepeat() = 0;  // the finger took over
  virtual void CancelZoomKeys() = 0;  // the same, and nothing is held any more
  virtual bool CanInclineIn() const = 0;
  virtual bool CanInclineOut() const = 0;
  virtual void InclineIn() = 0;
  virtual void InclineOut() = 0;

  // The map's look.
  virtual bool IsNightPalette() const = 0;
  virtual void SetNightPalette(bool) = 0;
  virtual bool IsShowTexts() const = 0;
  virtual void SetShowTexts(bool) = 0;
  virtual DetailLevel GetTextSize() const = 0;
  virtual void SetTextSize(DetailLevel) = 0;
  virtual DetailLevel GetQuality() const = 0;
  virtual void SetQuality(DetailLevel) = 0;
  virtual uint32_t GetPerspMode() const = 0;  // PerspMode's bits
  virtual void SetPerspMode(uint32_t) = 0;
  virtual int Get3DObjectsMode() const = 0;  // none, solid, textured, transparent, textured transparent
  virtual void Set3DObjectsMode(int) = 0;
  virtual double GetScreenSize() const = 0;  // the diagonal in inches
  virtual void SetScreenSize(double) = 0;
  virtual bool IsScreenSizeChosen() const = 0;  // by the user; otherwise it is measured

  // Where the map was left, as items that settings.ini keeps beside the settings.
  virtual void AddStartViewItems(SettingsList&) const = 0;
  virtual void ApplyStartView(const SettingsList&) = 0;

  // The charts on the device.
  virtual std::u16string GetMapsFolder() const = 0;  // the program's own while none is set
  virtual void SetMapsFolder(std::u16string_view) = 0;
  virtual int FindChartByTitle(std::u16string_view) const = 0;
  virtual int FindChartByName(std::u16string_view) const = 0;  // the file's
  virtual bool IsAtlasRebuilt() const = 0;                     // at this start, from the files
  virtual void SetAtlasRebuilt(bool) = 0;
  virtual void CheckMapMemory() = 0;  // closes all maps when memory runs out
};
