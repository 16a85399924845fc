// The program's application object: what stands behind core/TrApp.h.
//
// It owns little. Most operations look for the object that does the work, the map view or a service of the work space, and
// do nothing while that is missing: so the program starts, and runs, with whatever parts it has. The start-up makes one
// and keeps it until the core ends. Core thread only.
#pragma once

#include <optional>

#include "app/AppSettings.h"
#include "app/HotKeys.h"

class TrNaviView;
class WorkSpace;

class TrApplication final : public TrAppSettings {
public:
  // ---- Shared objects
  MapsDocument* GetMapsDocument() override;
  TrResCatalog* GetResCatalog() override;
  TrCamera* GetCamera() override;
  TrackLog* GetTrackLog() override;
  TrMarkersLayer* GetHistoryLayer() override;
  HistoryLogger* GetHistoryLogger() override;
  TaskScheduler* GetTaskScheduler() override;

  // ---- Commands
  bool ExecuteCommand(TrDialog* owner, std::u16string_view command, std::u16string* next) override;
  // The keys that always work on the map. False for any other.
  bool OnNavKey(int key);
  bool LoadHotKeys() override { return hotKeys_.Load(); }
  bool SaveHotKeys() override { return hotKeys_.Save(); }
  bool OnHotKey(int key) override;

  bool IsWaitActive() const override { return waitActive_; }
  void SetWaitActive(bool on) override { waitActive_ = on; }
  int GetWaitProgress() const override { return waitProgress_; }
  void SetWaitProgress(int percent) override { waitProgress_ = percent; }

  // ---- The map
  bool IsMapCovered() const override { return mapCovered_; }
  void SetMapCovered(bool covered) override { mapCovered_ = covered; }
  bool IsMapActive() const override { return mapActive_; }
  void SetMapActive(bool active) override;
  void RedrawMap(bool showAtOnce) override;
  void RedrawMapLight() override;
  GeoPoint GetCameraState() const override;
  uint32_t GetScaleDenominator() const override;
  double GetRotation() const override;
  double GetScreenDistance(ScreenPoint a, ScreenPoint b) const override;
  bool ShowPointAt(GeoPoint point) override;
  bool ShowRect(GeoPoint nw, GeoPoint se) override;
  void ResetRotation() override;
  GeoPoint GetSelectedPoint() const override { return selectedPoint_; }
  void SetSelectedPoint(GeoPoint point) override { selectedPoint_ = point; }
  void SaveScreenshot() override;
  bool IsViewAtScreenResolution() const override;
  bool IsNightPalette() const override;
  void SetNightPalette(bool night) override;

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

  void ShowBottomPanel() override;
  bool IsBottomPanelHidden() const override { return bottomPanelHidden_; }
  void SetBottomPanelHidden(bool hidden) override { bottomPanelHidden_ = hidden; }

  // ---- Maps on the device
  int FindChartByTitle(std::u16string_view title) const override;
  int FindChartByName(std::u16string_view name) const override;
  bool IsAtlasRebuilt() const override { return atlasRebuilt_; }
  void SetAtlasRebuilt(bool rebuilt) override { atlasRebuilt_ = rebuilt; }
  void CheckMapMemory() override;

  // ---- The car and the device
  CarPosition GetCarPosition() const override;
  void RememberCarPosition() override { rememberedCar_ = GetCarPosition().point; }
  void Minimize() override;
  bool IsMinimized() const override;
  void StartInetRadio() override;
  void StartSpeechRecognize() override;
  void StartProgramUpdate() override;
  void ShowExternalQuickMenu() override;
  void RequestScreenChange() override;
  bool GetRestartFlag() const override { return restartFlag_; }
  void SetRestartFlag(bool on) override { restartFlag_ = on; }

  // ---- The program's life
  void InitChartListeners() override;
  bool IsMenusLoaded() const override { return menusLoaded_; }
  void SetMenusLoaded(bool loaded) override { menusLoaded_ = loaded; }
  void OnTimer() override;
  bool AskExitProgram(bool ask) override;
  void OnExitPressed() override;
  bool IsExitRequested() const override { return exitRequested_; }
  void SetExitRequested() override { exitRequested_ = true; }
  std::u16string GetExitMessage() const override { return exitMessage_; }
  void SetExitMessage(std::u16string_view key) override { exitMessage_ = key; }
  bool ShowPopupWindow(jGraphics& picture, const MapRect& place) override;
  bool IsSoundPopup() const override { return soundPopup_; }
  void SetSoundPopup(bool on) override { soundPopup_ = on; }

private:
  // What users switched in the dictionaries, and in the list of charts.
  bool SaveMapData() override;
  // Where the map was left.
  void AddStartViewItems(SettingsList& list) const override;
  void ApplyStartView(const SettingsList& list) override;

  static TrNaviView* View();
  static WorkSpace* Work();

  void RepeatZoom();

  // ---- The map
  bool mapCovered_ = false;
  bool mapActive_ = false;
  bool bottomPanelHidden_ = false;
  bool atlasRebuilt_ = false;
  GeoPoint selectedPoint_;
  GeoPoint rememberedCar_;
  std::optional<uint32_t> zoomInSince_;  // a zoom button is held down, since this tick
  std::optional<uint32_t> zoomOutSince_;
  bool zoomRepeated_ = false;  // held for so long that its release is no step

  // ---- The program
  HotKeys hotKeys_;
  bool waitActive_ = false;
  int waitProgress_ = 0;
  bool menusLoaded_ = false;
  bool exitRequested_ = false;
  std::optional<uint32_t> exitSince_;  // the exit button is held down
  std::u16string exitMessage_;
  bool restartFlag_ = false;
  bool soundPopup_ = false;
};
