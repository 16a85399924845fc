// What the user can set, as pairs of a getter and a setter: the part of TrApp that stands behind the keys of
// settings.ini. Whoever needs a setting asks the application for it.
//
// A setter makes its value effective at once, but doesn't mark the settings as changed: the settings screens do that
// when they apply a list. Without a map view, a setting that belongs to it keeps nothing and answers its default.
// Numbers without a unit are positions in the list of choices that the user sees. Core thread only.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class SettingsList;

// Where the on-screen keyboard of the search lists was left.
struct KeyboardState {
  bool fastFind = true;
  bool flag = false;
  std::u16string wildCard;  // what was typed
  std::u16string text;
  int32_t currentPage = 0;
  int32_t selectedIndex = -1;
  int32_t selectedIndexIndex = -1;  // within the selection

  bool operator==(const KeyboardState&) const = default;
};

enum class ScaleView { kNone, kBar, kNumber };
enum class JamsView { kNone, kColors, kSpeeds, kSpeedLines };
enum class AutoScale { kNone, kFixed, k2DTo3D, k3DTo2D };
// How the menu of a map point opens.
enum class PointMenuMode { kTap, kLongTap, kButton };
// Text size and drawing quality.
enum class DetailLevel { kVeryLow, kLow, kNormal, kHigh, kVeryHigh };
enum class WarnBy { kVoice, kPanel };

enum PerspMode : uint32_t {
  kPersp3DObjects = 1,
  kPersp3DJunctions = 2,
  kPerspSights = 4,
  kPerspOverview = 8,
};

// What the navigation screen offers.
enum StatusBarItem : uint32_t {
  kBarQuickMenu = 0x01,
  kBarZoom = 0x04,
  kBarIncline = 0x10,
  kBarInvisible = 0x20,  // buttons without their images
  kBarStatus = 0x40,     // shown for six seconds at a time
  kBarRoadEvents = 0x80,
};

// What the online client is to fetch and to send. The lowest seven bits are the kinds of road events.
enum OnlineChannel : uint32_t {
  kChannelRoadEvents = 0x7F,
  kChannelOwnPosition = 0x80,
  kChannelContacts = 0x100,
  kChannelMonitoring = 0x200,
  kChannelNews = 0x400,
};

class AppOptions {
public:
  virtual ~AppOptions() = default;

  // The map's look.
  virtual bool IsNightPalette() const { return false; }
  virtual void SetNightPalette(bool) {}
  virtual bool IsRotateMap() const { return false; }  // turns with the direction of travel
  virtual void SetRotateMap(bool) {}
  virtual AutoScale GetAutoScaleMode() const { return AutoScale::kNone; }
  virtual void SetAutoScaleMode(AutoScale) {}
  virtual bool IsAutoIncline() const { return false; }
  virtual void SetAutoIncline(bool) {}
  virtual double GetScale() const { return 10000; }
  virtual void SetScale(double /*denominator*/) {}
  virtual ScaleView GetScaleView() const { return ScaleView::kNone; }
  virtual void SetScaleView(ScaleView) {}
  virtual bool IsShowTexts() const { return false; }
  virtual void SetShowTexts(bool) {}
  virtual DetailLevel GetTextSize() const { return DetailLevel::kNormal; }
  virtual void SetTextSize(DetailLevel) {}
  virtual DetailLevel GetQuality() const { return DetailLevel::kNormal; }
  virtual void SetQuality(DetailLevel) {}
  virtual int GetSmoothDrag() const { return 0; }
  virtual void SetSmoothDrag(int) {}
  virtual bool IsDrawUiPanning() const { return false; }  // draws the panels while the map is dragged
  virtual void SetDrawUiPanning(bool) {}
  virtual int GetBanLayers() const { return 0; }  // bits: 1 one-way streets, 2 forbidden turns
  virtual void SetBanLayers(int) {}
  virtual bool IsShowOneway() const { return false; }
  virtual void SetShowOneway(bool) {}
  virtual int GetViewDpoiTime() const { return 0; }  // how road events are labelled with their age
  virtual void SetViewDpoiTime(int) {}

  // The third dimension.
  virtual bool Get2D3D() const { return false; }
  virtual void Set2D3D(bool) {}
  virtual double GetPerspAngle() const { return 76; }
  virtual void SetPerspAngle(double /*degrees*/) {}
  virtual uint32_t GetPerspMode() const { return 0; }  // PerspMode's bits
  virtual void SetPerspMode(uint32_t) {}
  virtual int Get3DObjectsMode() const { return 0; }  // none, solid, textured, transparent, textured transparent
  virtual void Set3DObjectsMode(int) {}
  virtual bool IsPhotoJunctions() const { return false; }
  virtual void SetPhotoJunctions(bool) {}

  // Maps.
  virtual std::u16string GetMapsFolder() const { return {}; }  // the program's own while none is set
  virtual void SetMapsFolder(std::u16string_view) {}
  virtual double GetMapUpdateTime() const { return 0; }  // when to ask for new ones: days since 1899-12-30
  virtual void SetMapUpdateTime(double) {}
  virtual bool IsSelectChart2Find() const { return false; }  // searches ask for the map first
  virtual void SetSelectChart2Find(bool) {}

  // Traffic.
  virtual bool IsJamsShown() const { return false; }
  virtual void SetJamsShown(bool) {}
  virtual JamsView GetJamsView() const { return JamsView::kNone; }
  virtual void SetJamsView(JamsView) {}

  // The route. Its setters gather their values: they reach the route manager together, in EndApplySettings.
  virtual int GetRouteType() const { return 0; }  // fastest, shortest, on foot
  virtual void SetRouteType(int) {}
  virtual int GetSmoothRoute() const { return 1; }
  virtual void SetSmoothRoute(int) {}
  virtual int GetRouteRecalcDist() const { return 50; }  // metres off the route
  virtual void SetRouteRecalcDist(int) {}
  virtual bool IsUseInnerPassages() const { return false; }
  virtual void SetUseInnerPassages(bool) {}
  virtual bool IsUseTollRoads() const { return false; }
  virtual void SetUseTollRoads(bool) {}
  virtual bool IsUseGroundRoads() const { return false; }
  virtual void SetUseGroundRoads(bool) {}
  virtual bool IsUseSideways() const { return false; }
  virtual void SetUseSideways(bool) {}
  virtual bool IsCalcDetailedRoute() const { return false; }
  virtual void SetCalcDetailedRoute(bool) {}
  virtual bool IsCheckTwoWay() const { return false; }
  virtual void SetCheckTwoWay(bool) {}
  virtual bool IsAllowUturn() const { return false; }
  virtual void SetAllowUturn(bool) {}
  virtual bool IsLimitsUpdate() const { return false; }
  virtual void SetLimitsUpdate(bool) {}
  virtual int GetWarnTurn() const { return 0; }  // seconds ahead
  virtual void SetWarnTurn(int) {}
  virtual bool IsWarnRoute() const { return false; }
  virtual void SetWarnRoute(bool) {}
  virtual bool IsWarnInternet() const { return false; }
  virtual void SetWarnInternet(bool) {}
  virtual bool IsWarnShortDist() const { return false; }
  virtual void SetWarnShortDist(bool) {}
  virtual bool IsWarnLongDist() const { return false; }
  virtual void SetWarnLongDist(bool) {}
  virtual bool IsWarnLongDistPeriodic() const { return false; }
  virtual void SetWarnLongDistPeriodic(bool) {}

  // How the route is shown.
  virtual bool IsConfirmRoute() const { return false; }  // asks before a jam is reported
  virtual void SetConfirmRoute(bool) {}
  virtual bool IsRouteSchema() const { return false; }
  virtual void SetRouteSchema(bool) {}
  virtual bool IsRouteColorType() const { return false; }
  virtual void SetRouteColorType(bool) {}
  virtual int GetTrLane() const { return 0; }  // lanes ahead: 0 off, 1 from signs, else from every source
  virtual void SetTrLane(int) {}

  // Warnings.
  virtual int GetWarnApproach() const { return 500; }  // metres ahead; 0 none
  virtual void SetWarnApproach(int) {}
  virtual int GetWarnSpeed() const { return 0; }  // km/h above the limit; 0 none
  virtual void SetWarnSpeed(int) {}
  virtual bool IsRadarWarned(WarnBy) const { return false; }
  virtual void SetWarnRadars(WarnBy, bool) {}
  virtual bool IsTrafficSignWarned(WarnBy) const { return false; }
  virtual void SetWarnTrafficSigns(WarnBy, bool) {}
  virtual bool IsShowRadars() const { return false; }
  virtual void SetShowRadars(bool) {}
  virtual bool IsShowTraffic() const { return false; }  // traffic signs
  virtual void SetShowTraffic(bool) {}
  virtual void FillPoiWarnList(SettingsList&) {}  // a choice for each category of road events
  virtual void ApplyPoiWarnList(const SettingsList&) {}
  virtual uint32_t GetDinPoiWarnings() const { return 0; }  // road events to warn of, as OnlineChannel's lowest bits
  virtual void SetDinPoiWarnings(uint32_t) {}
  virtual int GetViewTraffSignZones() const { return 0; }
  virtual void SetViewTraffSignZones(int) {}
  virtual bool IsViewCarZone() const { return false; }
  virtual void SetViewCarZone(bool) {}
  virtual int GetViewWarnPanel() const { return 0; }
  virtual void SetViewWarnPanel(int) {}
  virtual int GetCodirDetectedAngle() const { return 45; }  // degrees between the car's direction and a sign's
  virtual void SetCodirDetectedAngle(int) {}
  virtual int GetRouteDetectionDist() const { return 0; }  // metres from the route
  virtual void SetRouteDetectionDist(int) {}

  // The receiver.
  virtual bool IsAutoStartGps() const { return false; }
  virtual void SetAutoStartGps(bool) {}
  virtual bool IsPauseGps() const { return false; }  // while minimized
  virtual void SetPauseGps(bool) {}
  virtual bool IsBluetoothGps() const { return false; }
  virtual void SetBluetoothGps(bool) {}
  virtual bool IsGpsAutoFix() const { return false; }  // onto the road
  virtual void SetGpsAutoFix(bool) {}
  virtual int GetComPort() const { return 0; }  // 0: whichever has a receiver
  virtual void SetComPort(int) {}
  virtual int GetComSpeed() const { return 0; }  // 1 to 8, from 1200 baud
  virtual void SetComSpeed(int) {}
  virtual bool IsSyncGps() const { return false; }  // sets the clock
  virtual void SetSyncGps(bool) {}
  virtual int GetSyncGpsGmt() const { return 0; }  // local time minus GMT, in minutes; 1000: the system's
  virtual void SetSyncGpsGmt(int) {}

  // Sound.
  virtual bool IsSoundOn() const { return false; }
  virtual void SetSoundOn(bool) {}
  virtual int GetVolume() const { return 0; }  // 0 to 100
  virtual void SetVolume(int) {}
  virtual std::vector<std::u16string> GetVoicePacks() const { return {}; }
  virtual std::u16string GetVoicePack() const { return {}; }
  virtual void SetVoicePack(std::u16string_view) {}
  virtual bool IsPlayTick() const { return false; }
  virtual void SetPlayTick(bool) {}
  virtual bool IsVibroTick() const { return false; }
  virtual void SetVibroTick(bool) {}

  // Screens and panels.
  virtual int GetLanguageId() const { return 0; }  // 0x656E: "en"
  virtual void SetLanguage(int /*id*/) {}          // below 1: the system's
  virtual int GetSystemLanguageId() const { return 0; }
  virtual std::u16string GetKeyboardLayout() const { return {}; }
  virtual void SetKeyboardLayout(std::u16string_view) {}  // if there is one of this name
  virtual KeyboardState GetKeyboardState() const { return {}; }
  virtual void SetKeyboardState(const KeyboardState&) {}
  virtual int GetInterfaceMode() const { return 0; }  // standard, simple: one layout for every screen size
  virtual void SetInterfaceMode(int) {}
  virtual PointMenuMode GetCmMode() const { return PointMenuMode::kTap; }
  virtual void SetCmMode(PointMenuMode) {}
  virtual std::u16string GetPanelType() const { return {}; }
  virtual void SetPanelType(std::u16string_view) {}
  virtual int GetPanelView() const { return 1; }  // from 1
  virtual void SetPanelView(int) {}
  virtual uint32_t GetStatusBarItems() const { return 0; }  // StatusBarItem's bits
  virtual void SetStatusBarItems(uint32_t) {}
  virtual bool IsShowSpeed() const { return true; }
  virtual void SetShowSpeed(bool) {}
  virtual bool IsShowDateTime() const { return false; }
  virtual void SetShowDateTime(bool) {}
  virtual bool IsStartMenu() const { return false; }  // the program starts with the menu, not the map
  virtual void SetStartMenu(bool) {}
  virtual double GetScreenSize() const { return 3.5; }  // the diagonal in inches
  virtual void SetScreenSize(double) {}
  virtual bool IsMemoryIndicator() const { return false; }
  virtual void SetMemoryIndicator(int /*megabytes*/) {}  // shown below so much free memory; 0: never

  // The device.
  virtual bool IsSysIcon() const { return false; }
  virtual void SetSysIcon(bool) {}
  virtual bool GetRestartFlag() const { return false; }
  virtual void SetRestartFlag(bool) {}
  virtual bool IsParking() const { return false; }
  virtual void SetParking(bool) {}
  virtual bool IsNoChangeTitle() const { return false; }
  virtual void SetNoChangeTitle(bool) {}

  // The connection and the online services.
  virtual bool IsReceiveUpdates() const { return false; }  // off: the program is offline
  virtual void SetReceiveUpdates(bool) {}
  virtual bool IsHoldInternet() const { return false; }
  virtual void SetHoldInternet(bool) {}
  virtual std::vector<std::u16string> GetDialupList() const { return {}; }
  virtual std::u16string GetDialupName() const { return {}; }  // empty: none
  virtual void SetDialupName(std::u16string_view) {}
  virtual uint32_t GetOnlineChannels() const { return 0; }  // OnlineChannel's bits
  virtual void SetOnlineChannels(uint32_t) {}
  virtual bool IsPagingActive() const { return false; }
  virtual void SetPagingActive(bool) {}
  virtual std::u16string GetLogin() const { return {}; }
  virtual void SetLogin(std::u16string_view) {}
  virtual std::u16string GetPassword() const { return {}; }  // for requests only: never into a log or a message
  virtual void SetPassword(std::u16string_view) {}
  virtual std::u16string GetMonitoringNickname() const { return {}; }
  virtual void SetMonitoringNickname(std::u16string_view) {}
  virtual std::u16string GetPersonalName() const { return {}; }
  virtual void SetPersonalName(std::u16string_view) {}
  virtual std::u16string GetPersonalTel() const { return {}; }
  virtual void SetPersonalTel(std::u16string_view) {}
};
