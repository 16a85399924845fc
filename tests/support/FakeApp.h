// An application whose operations do nothing and return neutral values. A test overrides the few that it watches:
//
//   struct : FakeApp {
//     void SetRouteFinish(GeoPoint point) override { finish = point; }
//     GeoPoint finish;
//   } app;
#pragma once

#include "core/TrApp.h"

class FakeApp : public virtual TrApp {
public:
  // CommunityOps
  uint32_t GetOnlineChannels() const override { return 0; }
  void SetOnlineChannels(uint32_t) override {}
  int GetViewDpoiTime() const override { return 0; }
  void SetViewDpoiTime(int) override {}
  void SendRoadEvent(RoadEvent) override {}
  void SendEventText(TrDialog*) override {}
  bool SendMessage(TrDialog*, std::u16string_view, bool, std::u16string*) override { return false; }
  bool SendToGroup(TrDialog*, std::u16string_view, std::u16string*) override { return false; }
  bool SendToOperator(TrDialog*, std::u16string*) override { return false; }
  bool ShowMessageHistory(TrDialog*, bool, std::u16string*) override { return false; }
  bool ShowCustomPoi(TrDialog*, std::u16string*) override { return false; }
  bool ShowOnlineLayers(TrDialog*) override { return false; }
  bool EditUsers(TrDialog*, std::u16string*) override { return false; }
  void UploadBackup(std::u16string_view) override {}
  void DownloadBackup(std::u16string_view) override {}
  void SaveBackupItem(std::u16string_view, WireRecords) override {}
  void DinPoiLayerAdd(int, WireRecords, size_t, bool) override {}
  void DinPoiLayerUpdate(WireRecords, WireRecords) override {}
  void TextDPoiLayerAdd(WireRecords, WireRecords) override {}
  void TextDPoiLayerSet(std::vector<uint8_t>&) override {}
  void AdvPoiLayerAdd(WireRecords, WireRecords) override {}
  void AdvPoiLayerUpdate(const AdvPoiUpdate&) override {}
  std::vector<AdvPoiCode> AdvPoiLayerGet() const override { return {}; }

  // DeviceOps
  void Minimize() override {}
  bool IsMinimized() const override { return false; }
  void RequestScreenChange() override {}
  bool IsSysIcon() const override { return false; }
  void SetSysIcon(bool) override {}
  bool IsMemoryIndicator() const override { return false; }
  void SetMemoryIndicator(int) override {}
  void OpenUrl(std::u16string_view) override {}
  void ShowHelp() override {}
  void CallPhone(std::u16string_view) override {}
  void StartInetRadio() override {}
  void StartSpeechRecognize() override {}
  void StartProgramUpdate() override {}
  void ShowExternalQuickMenu() override {}
  void Vibrate() override {}
  void SetBacklight(bool) override {}
  void OpenHwKeys() override {}
  void CloseHwKeys() override {}
  void OnBattery(int, bool) override {}
  int GetBatteryIcon() const override { return 1; }
  int GetBatteryLevel() const override { return -1; }
  bool IsCharging() const override { return false; }
  void OnPhoneLine(int) override {}
  int GetPhoneSignalIcon() const override { return 0; }
  int GetPhoneLine() const override { return -1; }

  // DrivingOps
  CarPosition GetCarPosition() const override { return {}; }
  void RememberCarPosition() override {}
  bool IsFollowCar() const override { return false; }
  void SetFollowCar(bool) override {}
  void SetRouteMode(FollowPause) override {}
  bool IsRotateMap() const override { return false; }
  void SetRotateMap(bool) override {}
  AutoScale GetAutoScaleMode() const override { return AutoScale::kNone; }
  void SetAutoScaleMode(AutoScale) override {}
  TrMapScreen* GetMapScreen() override { return nullptr; }
  void InitPanels() override {}
  void UpdatePanelIcons() override {}
  void RefreshMapScreen() override {}
  void SetMapScreenFlag(bool) override {}
  void CloseJunctionView() override {}
  void ShowBottomPanel() override {}
  bool IsBottomPanelHidden() const override { return false; }
  void SetBottomPanelHidden(bool) override {}
  void InvokeNavPanel() override {}
  std::u16string GetPagingIcon(RoadEvent) const override { return {}; }
  bool GetReplayState() const override { return false; }
  void ReplayRoute() override {}
  void ReplayTrackLog() override {}
  void StopReplay() override {}
  void StartDemo() override {}
  bool ShowRouteList(TrDialog*, std::u16string*) override { return false; }
  bool ShowRouteListing(TrDialog*, bool, std::u16string*) override { return false; }
  bool ShowTracks(TrDialog*, std::u16string*) override { return false; }
  bool ShowTripComputer(TrDialog*) override { return false; }
  void SaveTripData() override {}

  // MapOps
  bool IsMapCovered() const override { return false; }
  void SetMapCovered(bool) override {}
  bool IsMapActive() const override { return false; }
  void SetMapActive(bool) override {}
  void RedrawMap(bool) override {}
  void SaveScreenshot() override {}
  bool IsViewAtScreenResolution() const override { return false; }
  void InitChartListeners() override {}
  TrCamera* GetCamera() override { return nullptr; }
  GeoPoint GetCameraState() const override { return {}; }
  uint32_t GetScaleDenominator() const override { return 10000; }
  void SetScale(double) override {}
  double GetRotation() const override { return 0; }
  double GetScreenDistance(ScreenPoint, ScreenPoint) const override { return 0; }
  bool ShowPointAt(GeoPoint) override { return false; }
  bool ShowRect(GeoPoint, GeoPoint) override { return false; }
  void ResetRotation() override {}
  GeoPoint GetSelectedPoint() const override { return {}; }
  void SetSelectedPoint(GeoPoint) override {}
  bool CanZoomIn() const override { return false; }
  bool CanZoomOut() const override { return false; }
  void ZoomInPressed() override {}
  void ZoomOutPressed() override {}
  void ZoomIn() override {}
  void ZoomOut() override {}
  void StopZoomRepeat() override {}
  void CancelZoomKeys() override {}
  bool CanInclineIn() const override { return false; }
  bool CanInclineOut() const override { return false; }
  void InclineIn() override {}
  void InclineOut() override {}
  bool IsNightPalette() const override { return false; }
  void SetNightPalette(bool) override {}
  bool IsShowTexts() const override { return false; }
  void SetShowTexts(bool) override {}
  DetailLevel GetTextSize() const override { return DetailLevel::kNormal; }
  void SetTextSize(DetailLevel) override {}
  DetailLevel GetQuality() const override { return DetailLevel::kNormal; }
  void SetQuality(DetailLevel) override {}
  uint32_t GetPerspMode() const override { return 0; }
  void SetPerspMode(uint32_t) override {}
  int Get3DObjectsMode() const override { return 0; }
  void Set3DObjectsMode(int) override {}
  double GetScreenSize() const override { return 3.5; }
  void SetScreenSize(double) override {}
  bool IsScreenSizeChosen() const override { return false; }
  void AddStartViewItems(SettingsList&) const override {}
  void ApplyStartView(const SettingsList&) override {}
  std::u16string GetMapsFolder() const override { return {}; }
  void SetMapsFolder(std::u16string_view) override {}
  int FindChartByTitle(std::u16string_view) const override { return -1; }
  int FindChartByName(std::u16string_view) const override { return -1; }
  bool IsAtlasRebuilt() const override { return false; }
  void SetAtlasRebuilt(bool) override {}
  void CheckMapMemory() override {}

  // PlaceOps
  std::u16string FormatPoint(GeoPoint, uint32_t) override { return {}; }
  void AddBookmarkAtCursor() override {}
  bool ShowClickActions(TrDialog*) override { return false; }
  void ShowCursorPointInfo() override {}
  void ShowCoordinates(TrDialog*) override {}
  bool ShowAtlas(TrDialog*, std::u16string*) override { return false; }
  bool ShowChartInfo(TrDialog*, bool) override { return false; }

  // ProgramOps
  MapsDocument* GetMapsDocument() override { return nullptr; }
  TrResCatalog* GetResCatalog() override { return nullptr; }
  HistoryLogger* GetHistoryLogger() override { return nullptr; }
  TaskScheduler* GetTaskScheduler() override { return nullptr; }
  bool ExecuteCommand(TrDialog*, std::u16string_view, std::u16string*) override { return true; }
  bool LoadHotKeys() override { return false; }
  bool SaveHotKeys() override { return false; }
  bool OnHotKey(int) override { return false; }
  int GetWaitProgress() const override { return 0; }
  void SetWaitProgress(int) override {}
  void OnTimer() override {}
  void OnModalTimer() override {}
  bool AskExitProgram(bool) override { return true; }
  void OnExitPressed() override {}
  bool IsExitRequested() const override { return false; }
  void SetExitRequested() override {}
  std::u16string GetExitMessage() const override { return {}; }
  void SetExitMessage(std::u16string_view) override {}

  // ReceiverOps
  bool IsGpsOn() const override { return false; }
  void SetGpsOn(bool) override {}
  double GetGpsState() const override { return -2; }
  GpsStatus GetGpsStatus() const override { return GpsStatus::kNoReceiver; }
  bool IsGpsReceiving() const override { return false; }
  bool IsGpsScanning() const override { return false; }
  void SetGpsOpenFailed(bool) override {}
  bool IsTrackOn() const override { return false; }
  void SetTrackOn(bool) override {}
  TrackLog* GetTrackLog() override { return nullptr; }

  // RouteOps
  SavedRoutes* GetRoutePoints() override { return nullptr; }
  bool IsRoute() const override { return false; }
  bool HasRoutePoints() const override { return false; }
  void SetRouteStart(GeoPoint) override {}
  void SetRouteFinish(GeoPoint) override {}
  void AddRouteVia(GeoPoint) override {}
  void DeletePointAtCursor() override {}
  void DeleteRouteStop() override {}
  bool DeleteRoute() override { return false; }
  void RebuildRoute() override {}
  void RouteBypass() override {}
  bool SaveRouteAs(TrDialog*) override { return false; }
  bool ShowWholeRoute() override { return false; }
  bool GetRouteWaypoints(RouteReport&) override { return false; }
  void SetRouteFromPoints(std::span<const GeoPoint>) override {}
  void AddMarker(GeoPoint, std::u16string_view) override {}
  void ClearMarkers() override {}
  TrMarkersLayer* GetHistoryLayer() override { return nullptr; }
  void AddHistoryPoint(GeoPoint, std::u16string_view, std::u16string_view) override {}
  RouteColors GetRouteColors() const override { return {}; }
  std::vector<std::u16string> GetRouteColorNames() const override { return {}; }
  void LoadRoutePresentations() override {}
  bool IsRouteColorType() const override { return false; }
  void SetRouteColorType(bool) override {}
  void BeginApplySettings() override {}
  void EndApplySettings() override {}
  int GetRouteType() const override { return 0; }
  void SetRouteType(int) override {}
  int GetSmoothRoute() const override { return 1; }
  void SetSmoothRoute(int) override {}
  int GetRouteRecalcDist() const override { return 50; }
  void SetRouteRecalcDist(int) override {}
  bool IsUseInnerPassages() const override { return false; }
  void SetUseInnerPassages(bool) override {}
  bool IsUseTollRoads() const override { return false; }
  void SetUseTollRoads(bool) override {}
  bool IsUseGroundRoads() const override { return false; }
  void SetUseGroundRoads(bool) override {}
  bool IsUseSideways() const override { return false; }
  void SetUseSideways(bool) override {}
  bool IsCalcDetailedRoute() const override { return false; }
  void SetCalcDetailedRoute(bool) override {}
  bool IsCheckTwoWay() const override { return false; }
  void SetCheckTwoWay(bool) override {}
  bool IsAllowUturn() const override { return false; }
  void SetAllowUturn(bool) override {}
  bool IsLimitsUpdate() const override { return false; }
  void SetLimitsUpdate(bool) override {}
  int GetWarnTurn() const override { return 0; }
  void SetWarnTurn(int) override {}
  bool IsWarnRoute() const override { return false; }
  void SetWarnRoute(bool) override {}
  bool IsWarnInternet() const override { return false; }
  void SetWarnInternet(bool) override {}
  bool IsWarnShortDist() const override { return false; }
  void SetWarnShortDist(bool) override {}
  bool IsWarnLongDist() const override { return false; }
  void SetWarnLongDist(bool) override {}
  bool IsWarnLongDistPeriodic() const override { return false; }
  void SetWarnLongDistPeriodic(bool) override {}

  // ScreenOps
  MessageAnswer ShowMessage(std::u16string_view, MessageButtons) override { return MessageAnswer::kCancel; }
  MessageAnswer ShowBusy(const std::function<bool()>&, std::u16string_view, std::u16string_view) override {
    return MessageAnswer::kNo;
  }
  MessageAnswer AskCustom(TrDialog*, std::u16string_view, int, std::u16string_view, std::u16string_view) override {
    return MessageAnswer::kNo;
  }
  void ShowScreen(TrDialog*, std::u16string_view) override {}
  bool ShowHotKeys(TrDialog*) override { return false; }
  bool IsMenusLoaded() const override { return false; }
  void SetMenusLoaded(bool) override {}
  void ReloadAtlas(bool) override {}
  bool IsSoundPopup() const override { return false; }
  void SetSoundPopup(bool) override {}
  void OnSoundPlayed(std::u16string_view) override {}
  void RefreshPopup() override {}
  bool ShowPopupWindow(jGraphics&, const MapRect&) override { return false; }
  std::vector<SkinLanguage> GetLanguages() const override { return {}; }
  int GetLanguageId() const override { return 0; }
  void SetLanguage(int) override {}
  int GetSystemLanguageId() const override { return 0; }
  void OnLanguageChanged() override {}
  void SetInputLanguages(int) override {}
  std::vector<std::u16string> GetKeyboardLayouts() const override { return {}; }
  std::u16string GetKeyboardLayout() const override { return {}; }
  void SetKeyboardLayout(std::u16string_view) override {}

  // SettingsOps
  void BuildSettingsTree(SettingsList&, bool) override {}
  void ApplySettingsItem(const SettingsList&, bool) override {}
  bool ApplyAtOnce(SettingsList&) override { return false; }
  bool ApplySettingsItemByKey(const SettingsNode&) override { return false; }
  void SetSettingsChanged() override {}
  void LoadSettingsAtStart() override {}
  bool SaveSettings(bool) override { return true; }
  bool RestoreDefaults(bool) override { return false; }
  void InitProgramVersion() override {}

  // SoundOps
  bool IsSoundOn() const override { return false; }
  void SetSoundOn(bool) override {}
  int GetVolume() const override { return 0; }
  void SetVolume(int) override {}
  void PlaySound(std::u16string_view, bool) override {}
  std::vector<std::u16string> GetVoicePacks() const override { return {}; }
  std::u16string GetVoicePack() const override { return {}; }
  void SetVoicePack(std::u16string_view) override {}
  void SetDefaultVoice() override {}

  // TrafficOps
  void FillRequestHeader(SrvProtRequest&) override {}
  bool IsHoldInternet() const override { return false; }
  void SetHoldInternet(bool) override {}
  std::vector<std::u16string> GetDialupList() const override { return {}; }
  std::u16string GetDialupName() const override { return {}; }
  void SetDialupName(std::u16string_view) override {}
  int GetJamsState() const override { return 7; }
  JamsView GetJamsView() const override { return JamsView::kNone; }
  void SetJamsView(JamsView) override {}
  bool IsShowOneway() const override { return false; }
  void SetShowOneway(bool) override {}
  void RefreshRouteState() override {}
  void AskSendJam() override {}
  void AnswerJamSuspicion(bool) override {}
  JamTimes GetJamTimeRange(int) const override { return {}; }
  bool ShowRouteInfo(TrDialog*) override { return false; }
  bool RequestMapData(MapRequest, bool, std::span<const int32_t>) override { return false; }
  void RequestRouteMapUpdates() override {}
  bool InstallMapPackage(std::u16string_view) override { return false; }
  bool DeleteMaps(TrDialog*) override { return false; }
  bool ShowDownloadStatus(TrDialog*, std::u16string*) override { return false; }

  // WarningOps
  bool IsRadarWarned(WarnBy) const override { return false; }
  void SetWarnRadars(WarnBy, bool) override {}
  bool IsTrafficSignWarned(WarnBy) const override { return false; }
  void SetWarnTrafficSigns(WarnBy, bool) override {}
  bool IsShowRadars() const override { return false; }
  void SetShowRadars(bool) override {}
  bool IsShowTraffic() const override { return false; }
  void SetShowTraffic(bool) override {}
  void FillPoiWarnList(SettingsList&) override {}
  void ApplyPoiWarnList(const SettingsList&) override {}
  int GetWarnApproach() const override { return 500; }
  void SetWarnApproach(int) override {}
  uint32_t GetDinPoiWarnings() const override { return 0; }
  void SetDinPoiWarnings(uint32_t) override {}
  int GetViewTraffSignZones() const override { return 0; }
  void SetViewTraffSignZones(int) override {}
  bool IsViewCarZone() const override { return false; }
  void SetViewCarZone(bool) override {}
  int GetViewWarnPanel() const override { return 0; }
  void SetViewWarnPanel(int) override {}
  int GetCodirDetectedAngle() const override { return 45; }
  void SetCodirDetectedAngle(int) override {}
  int GetRouteDetectionDist() const override { return 0; }
  void SetRouteDetectionDist(int) override {}
};
