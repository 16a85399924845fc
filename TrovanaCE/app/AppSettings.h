// What the user has set: the part of the application object that stands behind core/AppOptions.h.
//
// SettingsCatalogue has a row for every setting; here are the values that the application itself keeps, and the way of all
// of them from settings.ini into the program and back. Settings of a view or a service are kept there. Core thread only.
#pragma once

#include <string>
#include <vector>

#include "app/SettingsCatalogue.h"
#include "core/TrApp.h"

class TrDictionary;

// A language that the skin has texts in.
struct SkinLanguage {
  int id = 0;
  std::u16string code;  // "en"
  std::u16string name;
  bool input = false;  // its letters are on the keyboard
};

class TrAppSettings : public TrApp {
public:
  TrAppSettings();

  // ---- All settings as a list
  void BuildSettingsTree(SettingsList& list, bool defaults) override;
  void ApplySettingsItem(const SettingsList& list, bool all) override;
  bool ApplySettingsItemByKey(const SettingsNode& item) override;
  void SetSettingsChanged() override { changed_ = true; }

  // ---- From one start to the next
  void LoadSettingsAtStart() override;
  bool SaveSettings(bool force) override;
  bool RestoreDefaults(bool ask) override;
  // Settings of a version before 7.3 mean other things. Texts are compared, so 7.10 counts as older.
  bool IsSettingsVersionOld() const { return settingsVersion_ < u"7.3."; }
  void InitProgramVersion() override;
  const std::u16string& GetSettingsVersion() const { return settingsVersion_; }
  void SetSettingsVersion(const std::u16string& version) { settingsVersion_ = version; }

  AddressSearchState GetAddressSearchState() const override { return addressSearch_; }
  void SetAddressSearchState(const AddressSearchState& state) override { addressSearch_ = state; }
  PlaceInfo GetPoiSearchState() const override { return poiSearch_; }
  void SetPoiSearchState(const PlaceInfo& state) override { poiSearch_ = state; }
  PlaceInfo GetBookmarkSearchState() const override { return bookmarkSearch_; }
  void SetBookmarkSearchState(const PlaceInfo& state) override { bookmarkSearch_ = state; }
  GeoPoint GetCoordSearchState() const override { return coordSearch_; }
  void SetCoordSearchState(GeoPoint point) override { coordSearch_ = point; }

  // ---- The map's look
  bool IsAutoDayNight() const { return autoDayNight_; }  // the palette follows the sun
  void SetAutoDayNight(bool on) { autoDayNight_ = on; }
  DetailLevel GetTextSize() const override;
  void SetTextSize(DetailLevel size) override;
  DetailLevel GetQuality() const override;
  void SetQuality(DetailLevel quality) override;
  uint32_t GetPerspMode() const override;
  void SetPerspMode(uint32_t mode) override;
  double GetScreenSize() const override;
  void SetScreenSize(double inches) override;
  ScaleView GetScaleView() const override { return scaleView_; }
  void SetScaleView(ScaleView view) override { scaleView_ = view; }
  int GetRouteColor() const { return routeColor_; }  // the position of its colours in the catalogue
  void SetRouteColor(int color) { routeColor_ = color; }
  int GetSmoothDrag() const override { return smoothDrag_; }
  void SetSmoothDrag(int amount) override { smoothDrag_ = amount; }
  bool IsDrawUiPanning() const override { return drawUiPanning_; }
  void SetDrawUiPanning(bool on) override { drawUiPanning_ = on; }

  // ---- Maps
  std::u16string GetMapsFolder() const override;
  void SetMapsFolder(std::u16string_view folder) override { mapsFolder_ = folder; }
  double GetMapUpdateTime() const override { return mapUpdateTime_; }
  void SetMapUpdateTime(double time) override { mapUpdateTime_ = time; }
  bool IsSelectChart2Find() const override { return selectChart2Find_; }
  void SetSelectChart2Find(bool on) override { selectChart2Find_ = on; }

  // ---- The route and its warnings
  bool IsConfirmRoute() const override { return confirmRoute_; }
  void SetConfirmRoute(bool on) override { confirmRoute_ = on; }
  int GetTrLane() const override { return trLane_; }
  void SetTrLane(int mode) override { trLane_ = mode; }
  int GetWarnSpeed() const override { return warnSpeed_; }
  void SetWarnSpeed(int kmh) override { warnSpeed_ = kmh; }
  bool IsRadarWarned(WarnBy by) const override;
  void SetWarnRadars(WarnBy by, bool on) override;
  bool IsTrafficSignWarned(WarnBy by) const override;
  void SetWarnTrafficSigns(WarnBy by, bool on) override;
  bool IsShowRadars() const override;
  void SetShowRadars(bool on) override;
  bool IsShowTraffic() const override;
  void SetShowTraffic(bool on) override;
  void FillPoiWarnList(SettingsList& choices) override;
  void ApplyPoiWarnList(const SettingsList& choices) override;

  // ---- The receiver
  bool IsAutoStartGps() const override { return autoStartGps_; }
  void SetAutoStartGps(bool on) override { autoStartGps_ = on; }
  bool IsPauseGps() const override { return pauseGps_; }
  void SetPauseGps(bool on) override { pauseGps_ = on; }
  bool IsBluetoothGps() const override { return bluetoothGps_; }
  void SetBluetoothGps(bool on) override { bluetoothGps_ = on; }
  int GetComPort() const override { return comPort_; }
  void SetComPort(int port) override { comPort_ = port; }
  int GetComSpeed() const override { return comSpeed_; }
  void SetComSpeed(int speed) override { comSpeed_ = speed; }
  bool IsSyncGps() const override { return syncGps_; }
  void SetSyncGps(bool on) override { syncGps_ = on; }
  int GetSyncGpsGmt() const override { return syncGpsGmt_; }
  void SetSyncGpsGmt(int minutes) override { syncGpsGmt_ = minutes; }

  // ---- Sound and device
  int GetVolume() const override { return volume_; }
  void SetVolume(int percent) override;
  bool IsPlayTick() const override { return playTick_; }
  void SetPlayTick(bool on) override { playTick_ = on; }
  bool IsVibroTick() const override { return vibroTick_; }
  void SetVibroTick(bool on) override { vibroTick_ = on; }
  bool IsSysIcon() const override { return sysIcon_; }
  void SetSysIcon(bool on) override;
  bool IsMemoryIndicator() const override;
  void SetMemoryIndicator(int megabytes) override;

  // ---- Screens and panels
  int GetLanguageId() const override { return languageId_; }
  void SetLanguage(int id) override;
  int GetSystemLanguageId() const override;
  // What there is to choose from; nothing without a skin and the catalogue's colours.
  virtual std::vector<SkinLanguage> GetLanguages() const { return {}; }
  virtual void SetInputLanguages(int /*bits, by language*/) {}
  virtual std::vector<std::u16string> GetKeyboardLayouts() const { return {}; }
  virtual std::vector<std::u16string> GetRouteColorNames() const { return {}; }
  std::u16string GetKeyboardLayout() const override { return keyboardLayout_; }
  void SetKeyboardLayout(std::u16string_view name) override { keyboardLayout_ = name; }
  KeyboardState GetKeyboardState() const override { return keyboardState_; }
  void SetKeyboardState(const KeyboardState& state) override { keyboardState_ = state; }
  int GetInterfaceMode() const override { return interfaceMode_; }
  void SetInterfaceMode(int mode) override { interfaceMode_ = mode; }
  PointMenuMode GetCmMode() const override { return cmMode_; }
  void SetCmMode(PointMenuMode mode) override { cmMode_ = mode; }
  std::u16string GetPanelType() const override { return panelType_; }
  void SetPanelType(std::u16string_view type) override { panelType_ = type; }
  uint32_t GetStatusBarItems() const override { return statusBarItems_; }
  void SetStatusBarItems(uint32_t items) override { statusBarItems_ = items; }
  bool IsShowDateTime() const override { return showDateTime_; }
  void SetShowDateTime(bool on) override { showDateTime_ = on; }
  bool IsStartMenu() const override { return startMenu_; }
  void SetStartMenu(bool on) override { startMenu_ = on; }

  // ---- The online services
  bool IsReceiveUpdates() const override { return receiveUpdates_; }
  void SetReceiveUpdates(bool on) override { receiveUpdates_ = on; }
  bool IsJamsShown() const override { return jamsShown_; }
  void SetJamsShown(bool on) override { jamsShown_ = on; }
  bool IsPagingActive() const override { return pagingActive_; }
  void SetPagingActive(bool on) override { pagingActive_ = on; }
  std::u16string GetLogin() const override { return login_; }
  void SetLogin(std::u16string_view login) override { login_ = login; }
  std::u16string GetPassword() const override { return password_; }
  void SetPassword(std::u16string_view password) override { password_ = password; }
  std::u16string GetMonitoringNickname() const override { return monitoringNickname_; }
  void SetMonitoringNickname(std::u16string_view name) override { monitoringNickname_ = name; }
  std::u16string GetPersonalName() const override { return personalName_; }
  void SetPersonalName(std::u16string_view name) override { personalName_ = name; }
  std::u16string GetPersonalTel() const override { return personalTel_; }
  void SetPersonalTel(std::u16string_view number) override { personalTel_ = number; }

protected:
  // For the application that builds on this: where the map was left, as items that settings.ini keeps beside the settings,
  // and the files that a forced save writes beside it.
  virtual void AddStartViewItems(SettingsList&) const {}
  virtual void ApplyStartView(const SettingsList&) {}
  virtual bool SaveMapData() { return true; }

private:
  bool HasKeeper(const Setting& setting) const;
  SettingsValue& Waiting(const Setting& setting);
  SettingsValue ValueOf(const Setting& setting);
  bool IsWorthSaving(const Setting& setting);
  TrDictionary* GetDictionary(std::u16string_view topic) const;
  bool IsShown(std::u16string_view topic) const;  // on the map
  void Show(std::u16string_view topic, bool on);

  std::vector<SettingsValue> waiting_;  // by the catalogue's rows: for keepers that don't exist yet
  bool loaded_ = false;
  bool changed_ = false;
  bool applying_ = false;
  std::u16string settingsVersion_ = u"1";  // of the program that wrote them

  AddressSearchState addressSearch_;
  PlaceInfo poiSearch_;
  PlaceInfo bookmarkSearch_;
  GeoPoint coordSearch_;

  bool autoDayNight_ = false;
  bool screenChosen_ = false;  // its size is the user's, not the measured one
  ScaleView scaleView_ = ScaleView::kBar;
  int routeColor_ = 0;
  int smoothDrag_ = 0;
  bool drawUiPanning_ = false;

  std::u16string mapsFolder_;  // empty: the program's own
  double mapUpdateTime_ = 0;
  bool selectChart2Find_ = false;

  bool confirmRoute_ = true;
  int trLane_ = 1;
  int warnSpeed_ = 5;

  bool autoStartGps_ = false;
  bool pauseGps_ = false;
  bool bluetoothGps_ = false;
  int comPort_ = 1;
  int comSpeed_ = 3;
  bool syncGps_ = true;
  int syncGpsGmt_ = 180;

  int volume_ = 60;
  bool playTick_ = true;
  bool vibroTick_ = true;
  bool sysIcon_ = false;

  int languageId_ = 1251;
  std::u16string keyboardLayout_;
  KeyboardState keyboardState_;
  int interfaceMode_ = 0;
  PointMenuMode cmMode_ = PointMenuMode::kTap;
  std::u16string panelType_;
  uint32_t statusBarItems_ = 0;
  bool showDateTime_ = false;
  bool startMenu_ = true;

  bool receiveUpdates_ = false;
  bool jamsShown_ = false;
  bool pagingActive_ = false;
  std::u16string login_;
  std::u16string password_;
  std::u16string monitoringNickname_;
  std::u16string personalName_;
  std::u16string personalTel_;
};
