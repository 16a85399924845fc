// The application, as everything above the core reaches it: GetApp().IsRoute().
//
// Each operation does nothing here, and answers that there is nothing; the program's own application object, which is
// built last and knows every library, gives them their meaning. So any library runs without the rest, and a test makes
// an application that overrides the few operations that it watches:
//
//   struct : TrApp {
//     bool ShowPointAt(GeoPoint point) override { return shown = point, true; }
//     GeoPoint shown;
//   } app;
//
// Core thread only. Points are in degrees, and an unset one means that there is none. Operations that open a screen
// take the screen that asks, if one does. They answer true when the menu that led there is to close; when it is to go on
// elsewhere instead, they leave the next command's name in `next`, which may be null.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "core/AppOptions.h"
#include "core/AppTypes.h"
#include "core/PlaceRecords.h"
#include "core/Settings.h"

class HistoryLogger;
class MapsDocument;
class SavedRoutes;
class SocketFactory;
class SrvProtRequest;
class TaskScheduler;
class TrCamera;
class TrDialog;
class TrMapScreen;
class TrMarkersLayer;
class TrResCatalog;
class TrackLog;
class jBitmap;
class jGraphics;

class TrApp : public AppOptions {
public:
  // The last one made answers GetApp until it goes.
  TrApp();
  ~TrApp() override;
  TrApp(const TrApp&) = delete;
  TrApp& operator=(const TrApp&) = delete;

  // Shared objects; null while they don't exist.
  virtual MapsDocument* GetMapsDocument() { return nullptr; }
  virtual TrResCatalog* GetResCatalog() { return nullptr; }
  virtual TrCamera* GetCamera() { return nullptr; }  // the map view's
  virtual TrMapScreen* GetMapScreen() { return nullptr; }
  virtual SavedRoutes* GetRoutePoints() { return nullptr; }
  virtual TrackLog* GetTrackLog() { return nullptr; }
  virtual TrMarkersLayer* GetHistoryLayer() { return nullptr; }
  virtual HistoryLogger* GetHistoryLogger() { return nullptr; }
  virtual TaskScheduler* GetTaskScheduler() { return nullptr; }  // of the network services and periodic jobs
  virtual SocketFactory* GetSocketFactory() { return nullptr; }
  virtual jBitmap* GetJunctionSource() { return nullptr; }  // the picture of the junction ahead

  // Settings. The application's list is empty but for the time of a save or of the menus.
  SettingsList& GetSettingsList() { return settings_; }
  virtual void BuildSettingsTree(SettingsList&, bool /*defaults*/) {}         // appends every setting
  virtual void ApplySettingsItem(const SettingsList&, bool /*all*/) {}        // the changed items, or all
  virtual bool ApplySettingsItemByKey(const SettingsNode&) { return false; }  // false: unknown
  // Around setters of the route's options, which take effect together at the end.
  virtual void BeginApplySettings() {}
  virtual void EndApplySettings() {}
  virtual void SetSettingsChanged() {}
  virtual void LoadSettingsAtStart() {}
  // Unless forced, only what has changed. False when something couldn't be written; it counts as changed still.
  virtual bool SaveSettings(bool /*force*/) { return true; }
  virtual bool RestoreDefaults(bool /*ask*/) { return false; }  // false: the user declined

  // Commands: the action words of the skin. True when the menu that gave it is to close.
  virtual bool ExecuteCommand(TrDialog* /*owner*/, std::u16string_view /*command*/, std::u16string* /*next*/) {
    return true;
  }

  // Messages. Texts that begin with '@' are keys of the skin's texts.
  virtual MessageAnswer ShowMessage(std::u16string_view /*text*/, MessageButtons = MessageButtons::kOk) {
    return MessageAnswer::kCancel;
  }
  // With two buttons of its own, the first of which answers kYes. The box goes when the program stops waiting. The
  // higher the speed, the sooner it closes by itself; below 40 it doesn't.
  virtual MessageAnswer ShowCustomMessage(std::u16string_view /*text*/, int /*speed*/, std::u16string_view /*button1*/,
                                          std::u16string_view /*button2*/ = {}) {
    return MessageAnswer::kNo;
  }
  // The same, and the program begins to wait.
  virtual MessageAnswer AskCustom(TrDialog* /*owner*/, std::u16string_view /*text*/, int /*speed*/,
                                  std::u16string_view /*button1*/, std::u16string_view /*button2*/ = {}) {
    return MessageAnswer::kNo;
  }
  virtual bool IsWaitActive() const { return false; }  // for work in the background
  virtual void SetWaitActive(bool) {}
  virtual int GetWaitProgress() const { return 0; }  // percent, drawn by the box
  virtual void SetWaitProgress(int) {}

  // Screens.
  virtual void ShowScreen(TrDialog* /*owner*/, std::u16string_view /*name*/) {}  // the skin's menus, from this one on
  virtual bool ShowAtlas(TrDialog* /*owner*/, std::u16string* /*next*/) { return false; }
  virtual bool ShowChartInfo(TrDialog* /*owner*/, bool /*atSelectedPoint*/) { return false; }  // or the map's centre
  virtual bool ShowClickActions(TrDialog* /*owner*/) { return false; }  // more to do with the selected point
  virtual void ShowCursorPointInfo() {}
  virtual void ShowCoordinates(TrDialog* /*owner*/) {}
  virtual bool ShowRouteList(TrDialog* /*owner*/, std::u16string* /*next*/) { return false; }
  virtual bool ShowRouteListing(TrDialog* /*owner*/, bool /*automatic*/, std::u16string* /*next*/) { return false; }
  virtual bool ShowRouteInfo(TrDialog* /*owner*/) { return false; }  // the state of the jams
  virtual bool ShowTracks(TrDialog* /*owner*/, std::u16string* /*next*/) { return false; }
  virtual bool ShowTripComputer(TrDialog* /*owner*/) { return false; }
  virtual bool ShowHotKeys(TrDialog* /*owner*/) { return false; }
  virtual void ShowHelp() {}

  // The map. It is covered while a screen lies over it; whoever shows a message over the bare map says so.
  virtual bool IsMapCovered() const { return false; }
  virtual void SetMapCovered(bool) {}
  virtual bool IsMapActive() const { return false; }  // the view works only while it is
  virtual void SetMapActive(bool) {}
  virtual void RedrawMap(bool /*showAtOnce*/) {}          // unless it is covered
  virtual void RedrawMapLight() {}                        // roughly, and also behind a screen
  virtual GeoPoint GetCameraState() const { return {}; }  // the map's centre
  virtual uint32_t GetScaleDenominator() const { return 10000; }
  virtual double GetRotation() const { return 0; }                                // degrees
  virtual double GetScreenDistance(ScreenPoint, ScreenPoint) const { return 0; }  // metres
  virtual bool ShowPointAt(GeoPoint) { return false; }  // moves there, and no longer follows the car
  virtual bool ShowRect(GeoPoint /*nw*/, GeoPoint /*se*/) { return false; }  // or any two corners
  virtual void ResetRotation() {}
  virtual bool IsFollowCar() const { return false; }
  virtual void SetFollowCar(bool) {}
  // How long the map then waits before it follows the car again: 0 normal, 1 and 3 short, 2 and 4 long.
  virtual void SetRouteMode(int) {}
  virtual GeoPoint GetSelectedPoint() const { return {}; }  // the one last tapped
  virtual void SetSelectedPoint(GeoPoint) {}
  virtual void AddMarker(GeoPoint, std::u16string_view /*name*/) {}
  virtual void ClearMarkers() {}
  virtual void SaveScreenshot() {}
  virtual bool IsViewAtScreenResolution() const { return false; }

  // Zoom and tilt. A held button zooms on until it is let go: Pressed, then the plain operation.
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

  // Panels of the map screen.
  virtual void InitPanels() {}
  virtual void UpdatePanelIcons() {}
  virtual void RefreshMapScreen() {}                        // hides the menu panel
  virtual void SetMapScreenFlag(bool /*keepMenuPanel*/) {}  // at the next refresh
  virtual void CloseJunctionView() {}
  virtual void ShowBottomPanel() {}
  virtual bool IsBottomPanelHidden() const { return false; }
  virtual void SetBottomPanelHidden(bool) {}
  virtual void InvokeNavPanel() {}  // its main field was tapped

  // The route.
  virtual bool IsRoute() const { return false; }
  virtual bool HasRoutePoints() const { return false; }
  virtual void SetRouteStart(GeoPoint) {}
  virtual void SetRouteFinish(GeoPoint) {}  // asks whether the points between go
  virtual void AddRouteVia(GeoPoint) {}
  virtual void DeletePointAtCursor() {}
  virtual bool DeleteRoute() { return false; }  // whether there was one
  virtual void RebuildRoute() {}
  virtual void RouteBypass() {}  // around the road ahead
  virtual bool SaveRouteAs(TrDialog* /*owner*/) { return false; }
  virtual bool ShowWholeRoute() { return false; }
  virtual RouteColors GetRouteColors() const { return {}; }  // for the present palette
  virtual void LoadRoutePresentations() {}
  // Brings the report up to date. True when its waypoints are others than before.
  virtual bool GetRouteWaypoints(RouteReport&) { return false; }

  // Simulated drives.
  virtual bool GetReplayState() const { return false; }  // one is under way
  virtual void ReplayRoute() {}
  virtual void ReplayTrackLog() {}
  virtual void StopReplay() {}
  virtual void StartDemo() {}

  // Places.
  virtual std::u16string FormatPoint(GeoPoint, uint32_t /*AddressPart's bits*/) { return {}; }  // the nearest address
  virtual void AddHistoryPoint(GeoPoint, std::u16string_view /*title*/, std::u16string_view /*detail*/) {}
  virtual void AddBookmarkAtCursor() {}
  virtual AddressSearchState GetAddressSearchState() const { return {}; }
  virtual void SetAddressSearchState(const AddressSearchState&) {}
  virtual PlaceInfo GetPoiSearchState() const { return {}; }
  virtual void SetPoiSearchState(const PlaceInfo&) {}
  virtual PlaceInfo GetBookmarkSearchState() const { return {}; }
  virtual void SetBookmarkSearchState(const PlaceInfo&) {}
  virtual GeoPoint GetCoordSearchState() const { return {}; }
  virtual void SetCoordSearchState(GeoPoint) {}

  // Maps on the device.
  virtual int FindChartByTitle(std::u16string_view) const { return -1; }
  virtual int FindChartByName(std::u16string_view) const { return -1; }  // the file's
  virtual bool InstallMapPackage(std::u16string_view /*path*/) { return false; }
  virtual bool DeleteMaps(TrDialog* /*owner*/) { return false; }
  virtual bool IsAtlasRebuilt() const { return false; }  // at this start, from the files
  virtual void SetAtlasRebuilt(bool) {}
  virtual void ReloadAtlas(bool) {}  // drops what the skin and the panels hold, to be loaded again
  virtual void CheckMapMemory() {}   // closes all maps when memory runs out
  virtual void AskUploadMaps() {}
  virtual bool RequestMapData(MapRequest, bool /*showBusy*/, std::span<const int32_t> /*charts*/ = {}) { return false; }
  virtual void RequestRouteMapUpdates() {}

  // The receiver and the car.
  virtual bool IsGpsOn() const { return false; }
  virtual void SetGpsOn(bool) {}
  virtual bool IsTrackOn() const { return false; }  // the drive is recorded
  virtual void SetTrackOn(bool) {}
  virtual double GetGpsState() const { return -2; }  // its HDOP; below 0 no fix, at -2 no data
  virtual GpsStatus GetGpsStatus() const { return GpsStatus::kNoReceiver; }
  virtual bool IsGpsReceiving() const { return false; }
  virtual bool IsGpsScanning() const { return false; }  // the ports are searched for one
  virtual void SetGpsOpenFailed(bool) {}
  virtual CarPosition GetCarPosition() const { return {}; }
  virtual void RememberCarPosition() {}  // for the road event that the user is about to report

  // Sound and device.
  virtual void PlaySound(std::u16string_view /*name*/, bool /*moreFollows*/ = false) {}
  virtual void Vibrate() {}
  virtual void SetBacklight(bool) {}
  virtual int GetJamsState() const { return 7; }        // the icon's number, 1 to 7
  virtual int GetBatteryIcon() const { return 1; }      // 1 to 6
  virtual int GetPhoneSignalIcon() const { return 0; }  // 0 to 4
  virtual int GetBatteryLevel() const { return -1; }    // percent; below 0: unknown
  virtual bool IsCharging() const { return false; }
  virtual int GetPhoneLine() const { return -1; }  // percent; below 0: no phone
  virtual void OpenUrl(std::u16string_view) {}
  virtual void CallPhone(std::u16string_view /*number*/) {}
  virtual void OpenHwKeys() {}
  virtual void CloseHwKeys() {}
  virtual void Minimize() {}
  virtual bool IsMinimized() const { return false; }
  virtual void StartInetRadio() {}
  virtual void StartSpeechRecognize() {}
  virtual void StartProgramUpdate() {}
  virtual void ShowExternalQuickMenu() {}
  virtual void RequestScreenChange() {}  // to full screen and back

  // Jams.
  virtual void RefreshRouteState() {}
  virtual void AskSendJam() {}
  virtual void AnswerJamSuspicion(bool) {}
  virtual JamTimes GetJamTimeRange(int /*chart*/) const { return {}; }

  // The online services: requests and screens.
  virtual void FillRequestHeader(SrvProtRequest&) {}  // the user's login and password, and the time
  virtual void SendRoadEvent(RoadEvent) {}            // at the car
  virtual void SendEventText(TrDialog* /*owner*/) {}
  virtual std::u16string GetPagingIcon(RoadEvent) const { return {}; }  // a file of the skin
  // Without recipients the user picks them, or with `typed` writes their names.
  virtual bool SendMessage(TrDialog* /*owner*/, std::u16string_view /*recipients*/, bool /*typed*/,
                           std::u16string* /*next*/) {
    return false;
  }
  virtual bool SendToGroup(TrDialog* /*owner*/, std::u16string_view /*recipients*/, std::u16string* /*next*/) {
    return false;
  }
  virtual bool SendToOperator(TrDialog* /*owner*/, std::u16string* /*next*/) { return false; }
  virtual bool ShowMessageHistory(TrDialog* /*owner*/, bool /*sent*/, std::u16string* /*next*/) { return false; }
  virtual bool ShowCustomPoi(TrDialog* /*owner*/, std::u16string* /*next*/) { return false; }
  virtual bool ShowOnlineLayers(TrDialog* /*owner*/) { return false; }
  virtual bool ShowDownloadStatus(TrDialog* /*owner*/, std::u16string* /*next*/) { return false; }
  virtual bool EditUsers(TrDialog* /*owner*/, std::u16string* /*next*/) { return false; }
  // The backup's kinds are "Bookmark", "Setting" and "QMenu".
  virtual void UploadBackup(std::u16string_view /*kind*/) {}
  virtual void DownloadBackup(std::u16string_view /*kind*/) {}
  virtual void SaveBackupItem(std::u16string_view /*kind*/, WireRecords) {}  // it has arrived

  // What they sent for the map.
  virtual void DinPoiLayerAdd(int /*category*/, WireRecords, size_t /*count*/, bool /*replace*/) {}
  virtual void DinPoiLayerUpdate(WireRecords /*groups*/, WireRecords /*points*/) {}
  virtual void TextDPoiLayerAdd(WireRecords /*groups*/, WireRecords /*texts*/) {}
  virtual void TextDPoiLayerSet(std::vector<uint8_t>& /*request*/) {}  // appends the keys that the layer has already
  virtual void AdvPoiLayerAdd(WireRecords /*groups*/, WireRecords /*points*/) {}
  virtual void AdvPoiLayerUpdate(const AdvPoiUpdate&) {}
  virtual std::vector<AdvPoiCode> AdvPoiLayerGet() const { return {}; }  // those that the layer has
  virtual void SetDPoiCategoryPoints(int /*category*/, std::span<const GeoPoint>) {}
  virtual void ClearMapNotes() {}
  virtual void AddMapNote(int /*id*/, GeoPoint, std::u16string_view /*text*/) {}
  virtual void ShowTextNotice(std::u16string_view) {}
  virtual void SetRouteFromPoints(std::span<const GeoPoint>) {}  // another user's

  // For devices that can show web pages.
  virtual void ShowWebView(bool, const MapRect& /*pixels*/) {}
  virtual void OpenWebPage(std::u16string_view /*address*/) {}
  virtual void SetWebPageText(std::u16string_view) {}

  // For devices that have more to tell, or more to do.
  virtual bool IsInputEngineAvailable() const { return false; }  // for the keyboards that need one
  virtual int GetInetState() const { return 0; }                 // 1 to 6 draw an image
  virtual int GetSatellitesGp() const { return 0; }
  virtual int GetSatellitesGl() const { return 0; }
  virtual bool GetScaleColorFlag() const { return false; }  // the scale bar's first colour
  virtual void Overview() {}
  virtual void StepBack() {}
  virtual void Forward() {}
  virtual void Backward() {}
  virtual void SlideShow() {}
  virtual void Alarm() {}
  virtual void AppExchange() {}
  virtual void ZoomInSimple() {}
  virtual void ZoomOutSimple() {}
  virtual void ZoomSpeedIn() {}
  virtual void ZoomSpeedOut() {}
  virtual void InvokeNavPanelSbr() {}
  virtual void DeleteRouteStop() {}
  virtual bool EditRoute(TrDialog* /*owner*/) { return false; }
  virtual void PlaybackTrack(TrDialog* /*owner*/) {}
  virtual bool ShowMonitoringMenu(TrDialog* /*owner*/) { return false; }

  // The program's life, for the start-up and the core's event handlers.
  virtual void InitProgramVersion() {}
  virtual void InitChartListeners() {}
  virtual void StartProtocols() {}
  virtual void SaveTripData() {}
  virtual bool IsMenusLoaded() const { return false; }
  virtual void SetMenusLoaded(bool) {}
  virtual void OnLanguageChanged() {}
  virtual bool LoadHotKeys() { return false; }
  virtual bool SaveHotKeys() { return false; }
  virtual bool OnHotKey(int /*key*/) { return false; }  // whether it was one
  virtual void OnTimer() {}
  virtual void OnBattery(int /*percent*/, bool /*charging*/) {}
  virtual void OnPhoneLine(int /*percent*/) {}
  virtual void OnSoundPlayed(std::u16string_view /*name*/) {}
  virtual bool AskExitProgram(bool /*ask*/) { return true; }
  virtual void OnExitPressed() {}  // the button went down: a long press exits without a question
  virtual bool IsExitRequested() const { return false; }
  virtual void SetExitRequested() {}
  virtual std::u16string GetExitMessage() const { return {}; }
  virtual void SetExitMessage(std::u16string_view) {}

  // A window over other programs while this one is minimized.
  virtual void ShowPopup(int) {}
  virtual void RefreshPopup() {}
  virtual bool ShowPopupWindow(jGraphics&, const MapRect&) { return false; }
  virtual bool IsSoundPopup() const { return false; }  // sounds open it
  virtual void SetSoundPopup(bool) {}

  // Made of the operations above.
  bool IsRotated() const { return GetRotation() != 0; }
  void ToggleGps() { SetGpsOn(!IsGpsOn()); }
  void OnSearchResult(FoundPlace, GeoPoint);  // nothing with an unset point
  void SetStartAtCursor() { OnSearchResult(FoundPlace::kStart, GetSelectedPoint()); }
  void SetFinishAtCursor() { OnSearchResult(FoundPlace::kFinish, GetSelectedPoint()); }
  void AddPointAtCursor() { OnSearchResult(FoundPlace::kVia, GetSelectedPoint()); }
  void PlayTick();  // a tap was taken: as the user wants to hear or feel it

private:
  SettingsList settings_;
};

// Never fails: without an application there is one that does nothing.
TrApp& GetApp();
