// The map view as the rest of the program sees it. Without a view the operations do nothing and return defaults.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include <optional>

#include "core/Listeners.h"
#include "core/TrApp.h"

class AppMap : public virtual TrApp {
public:
  bool IsMapCovered() const override;
  void SetMapCovered(bool covered) override { mapCovered_ = covered; }
  bool IsMapActive() const override { return mapActive_; }
  void SetMapActive(bool active) override;
  void RedrawMap(bool showAtOnce) override;
  void SaveScreenshot() override;
  bool IsViewAtScreenResolution() const override;
  void InitChartListeners() override;

  TrCamera* GetCamera() override;
  GeoPoint GetCameraState() const override;
  uint32_t GetScaleDenominator() const override;
  void SetScale(double denominator) override;
  double GetRotation() const override;
  double GetScreenDistance(ScreenPoint a, ScreenPoint b) const override;
  bool ShowPointAt(GeoPoint point) override;
  bool ShowRect(GeoPoint nw, GeoPoint se) override;
  void ResetRotation() override;
  GeoPoint GetSelectedPoint() const override { return selectedPoint_; }
  void SetSelectedPoint(GeoPoint point) override { selectedPoint_ = point; }

  bool CanZoomIn() const override;
  bool CanZoomOut() const override;
  void ZoomInPressed() override;
  void ZoomOutPressed() override;
  void ZoomIn() override;
  void ZoomOut() override;
  void StopZoomRepeat() override;
  void CancelZoomKeys() override;
  bool CanInclineIn() const override;
  bool CanInclineOut() const override;
  void InclineIn() override;
  void InclineOut() override;

  bool IsNightPalette() const override;
  void SetNightPalette(bool night) override;
  bool IsShowTexts() const override;
  void SetShowTexts(bool on) override;
  DetailLevel GetTextSize() const override;
  void SetTextSize(DetailLevel size) override;
  DetailLevel GetQuality() const override;
  void SetQuality(DetailLevel quality) override;
  int Get3DObjectsMode() const override;
  void Set3DObjectsMode(int mode) override;
  uint32_t GetPerspMode() const override;
  void SetPerspMode(uint32_t mode) override;
  double GetScreenSize() const override;
  void SetScreenSize(double inches) override;
  bool IsScreenSizeChosen() const override { return screenChosen_; }

  void AddStartViewItems(SettingsList& list) const override;
  void ApplyStartView(const SettingsList& list) override;

  std::u16string GetMapsFolder() const override;
  void SetMapsFolder(std::u16string_view folder) override { mapsFolder_ = folder; }
  int FindChartByTitle(std::u16string_view title) const override;
  int FindChartByName(std::u16string_view name) const override;
  bool IsAtlasRebuilt() const override { return atlasRebuilt_; }
  void SetAtlasRebuilt(bool rebuilt) override { atlasRebuilt_ = rebuilt; }
  void CheckMapMemory() override;

protected:
  // A zoom button that is held zooms on. Called at every tick.
  void RepeatZoom();
  // Saves what the user switched in the dictionaries and in the list of charts.
  [[nodiscard]] bool SaveMapData();

private:
  bool mapCovered_ = false;
  bool mapActive_ = false;
  bool atlasRebuilt_ = false;
  bool screenChosen_ = false;
  std::u16string mapsFolder_;  // When this is empty, the program's own maps folder is used.
  GeoPoint selectedPoint_;
  std::optional<uint32_t> zoomInSince_;  // The button has been held down since this tick.
  std::optional<uint32_t> zoomOutSince_;
  bool zoomRepeated_ = false;  // The held button has zoomed already, so its release adds no step.
  Subscription screenNews_;
};
