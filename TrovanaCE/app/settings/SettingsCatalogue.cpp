#include "app/settings/SettingsCatalogue.h"

#include <cmath>

#include "TrUtils/text/Strings.h"
#include "TrUtils/text/WideString.h"
#include "app/drive/AppDriving.h"
#include "app/settings/SettingAccess.h"
#include "core/CoreUtils.h"
#include "gpsrx/BaudRate.h"
#include "navi/screen/TrMapScreen.h"
#include "screens/drive/TripComputer.h"
#include "skin/TrResources.h"

namespace {

using namespace settings;
using enum SettingsKind;
using enum Keeper;
constexpr int32_t kKept = Setting::kKept;
constexpr int32_t kDeclared = Setting::kDeclared;

using Text = std::u16string_view;

// ---- The choices of the groups: keys of the skin's texts

constexpr Text kPalettes[] = {u"PaletteAuto", u"PaletteDay", u"PaletteNight"};
constexpr Text kAutoScales[] = {u"autoscale_none", u"autoscale_fixed", u"autoscale_2D_3D", u"autoscale_3D_2D"};
constexpr Text kSmoothDrags[] = {u"msd_minimum", u"msd_medium", u"msd_full"};
constexpr Text kTextSizes[] = {u"textsize_verylow", u"textsize_low", u"textsize_normal", u"textsize_high",
                               u"textsize_veryhigh"};
constexpr Text kQualities[] = {u"quality_verylow", u"quality_low", u"quality_normal", u"quality_high",
                               u"quality_veryhigh"};
constexpr Text kInterfaces[] = {u"interface_standard", u"interface_simple"};
constexpr Text kRouteTypes[] = {u"route_type_optimal", u"route_type_shortest", u"route_type_pedestrian"};
constexpr Text kJamsViews[] = {u"jamsview_none", u"jamsview_color", u"jamsview_speed", u"jamsview_speedlines"};
constexpr Text kScaleViews[] = {u"scale_none", u"scale_linear", u"scale_numeric"};
constexpr Text kPerspectives[] = {u"persp_minimum", u"persp_weak", u"persp_medium", u"persp_strong", u"persp_maximum"};
constexpr Text kPanelViews[] = {u"panel_style1", u"panel_style2"};
constexpr Text kVolumes[] = {u"volume_none",   u"volume_minimum", u"volume_weak",
                             u"volume_medium", u"volume_strong",  u"volume_maximum"};
constexpr Text kPointMenus[] = {u"cm_normal", u"cm_longclick", u"cm_button"};
constexpr Text k3DObjects[] = {u"3D_objects_none", u"3D_objects_solid", u"3D_objects_texture",
                               u"3D_objects_transparent", u"3D_objects_texture_transparent"};
constexpr Text kWarnings[] = {u"warn_by_voice", u"warn_by_visual"};
constexpr Text kBanLayers[] = {u"layer_oneway", u"layer_no_turn"};
constexpr Text kRoadTypes[] = {u"subset_use_innerpassages", u"subset_use_tollroads", u"subset_use_groundroads",
                               u"subset_use_sideways"};
constexpr Text kSmoothRoutes[] = {u"subset_smooth_route_no", u"subset_smooth_route_weak",
                                  u"subset_smooth_route_strong"};
constexpr Text kScales[] = {u"1000",   u"2000",    u"5000",    u"10000",   u"20000",    u"25000",
                            u"50000",  u"75000",   u"100000",  u"200000",  u"250000",   u"500000",
                            u"750000", u"1000000", u"2000000", u"5000000", u"10000000", u"250000000"};

constexpr Text kBarItems[] = {u"subset_SB_quick", u"subset_SB_dpoi", u"subset_SB_zoom", u"subset_SB_incline",
                              u"subset_SB_invisible"};
constexpr uint32_t kBarBits[] = {kBarQuickMenu, kBarRoadEvents, kBarZoom, kBarIncline, kBarInvisible};

constexpr Text kRoadEvents[] = {u"subset_poi_dps",     u"subset_poi_badroad", u"subset_poi_dtp",
                                u"subset_poi_blocked", u"subset_poi_evac",    u"subset_poi_achtung"};
constexpr uint32_t kRoadEventBits[] = {2, 4, 8, 16, 32, 64};
constexpr Text kChannels[] = {u"subset_poi_dps",        u"subset_poi_badroad",        u"subset_poi_dtp",
                              u"subset_poi_blocked",    u"subset_poi_evac",           u"subset_poi_achtung",
                              u"subset_new_monitoring", u"subset_monitoring_objects", u"subset_custom_poi"};
// Reported cameras come with the patrols.
constexpr uint32_t kChannelBits[] = {3, 4, 8, 16, 32, 64, kChannelOwnPosition, kChannelContacts, kChannelMonitoring};

// ---- What numbers the choices stand for

constexpr int kRecalcM[] = {30, 50, 100, 200, 300, 400, 500};
constexpr Steps kRecalc = {.numbers = kRecalcM, .other = 1, .format = u"more_%d_m"};
constexpr int kApproachM[] = {0, 50, 100, 200, 300, 400, 500};
constexpr Steps kApproach = {.numbers = kApproachM, .format = u"in_%d_m", .none = u"nowarn_approach"};
constexpr int kOverLimitKmh[] = {0, 5, 10, 15, 20, 30, 40, 60};
constexpr Steps kOverLimit = {.numbers = kOverLimitKmh, .format = u"on_%d_kmh", .none = u"nowarn_speed"};
constexpr int kBeforeTurnSec[] = {1, 2, 3, 4, 5};
constexpr Steps kBeforeTurn = {.numbers = kBeforeTurnSec, .other = 0, .format = u"in_%d_sec"};
// In ascending order of speed.
constexpr int kSpeedNumbers[] = {1, 2, 3, 4, 5, 9, 6, 7, 8};
constexpr Steps kSpeeds = {.numbers = kSpeedNumbers, .other = 0};
// These are the minutes by which each time zone is ahead of GMT. The first choice means the system's own zone.
constexpr int kZoneMinutes[] = {1000, -720, -660, -600, -540, -480, -420, -360, -300, -270, -240, -210,
                                -180, -120, -60,  0,    60,   120,  180,  210,  240,  270,  300,  330,
                                345,  360,  390,  420,  480,  540,  570,  600,  660,  720,  780};
constexpr Steps kZones = {.numbers = kZoneMinutes, .other = 0};

void AddZones(App&, SettingsList& choices) {
  choices.AddOption(u"sync_gps_system", false);
  for (const int minutes : kZones.numbers.subspan(1)) {
    const int ahead = std::abs(minutes);
    choices.AddOption(minutes == 0
                          ? u"GMT"
                          : FormatWide(minutes > 0 ? u"(GMT+%02d:%02d)" : u"(GMT-%02d:%02d)", ahead / 60, ahead % 60),
                      false);
  }
}

void AddComPorts(App&, SettingsList& choices) {
  choices.AddOption(u"com_none", false);
  for (int port = 1; port < 100; ++port) choices.AddOption(FormatWide(u"COM%d", port), false);
}

void AddBauds(App&, SettingsList& choices) {
  for (const int speed : kSpeedNumbers) choices.AddOption(FormatWide(u"%d", BaudOf(speed)), false);
}

// ---- Settings that stand for more than one value, or for a part of one

// The update time is stored relative to this day number.
constexpr double kUpdateEpoch = 41000;
double GetUpdateTime(App& app) { return app.GetMapUpdateTime() - kUpdateEpoch; }
void SetUpdateTime(App& app, double time) { app.SetMapUpdateTime(time + kUpdateEpoch); }

enum class Palette { kAuto, kDay, kNight };
Palette GetPalette(App& app) {
  if (app.IsAutoDayNight()) return Palette::kAuto;
  return app.IsNightPalette() ? Palette::kNight : Palette::kDay;
}
void SetPalette(App& app, Palette palette) {
  app.SetAutoDayNight(palette == Palette::kAuto);
  if (palette != Palette::kAuto) app.SetNightPalette(palette == Palette::kNight);
}

constexpr int kVolumeStep = 20;
int GetVolumeStep(App& app) { return app.GetVolume() / kVolumeStep; }
void SetVolumeStep(App& app, int step) {
  app.SetSoundOn(step > 0);
  app.SetVolume(step * kVolumeStep);
}
bool IsMuted(App& app) { return !app.IsSoundOn(); }
void SetMuted(App& app, bool muted) { app.SetSoundOn(!muted); }

// The file can't keep blanks at the ends, so they must not count before the restart either.
void SetLogin(App& app, const std::u16string& login) { app.SetLogin(Trimmed(login)); }
void SetPassword(App& app, const std::u16string& password) { app.SetPassword(Trimmed(password)); }

bool IsTrLane(const PlainSettings& app) { return app.GetTrLane() > 0; }

// 0 is the system's language, or no connection; the others follow in the order of their list.
int GetLanguage(App& app) {
  const auto languages = app.GetLanguages();
  const auto found = std::ranges::find(languages, app.GetLanguageId(), &SkinLanguage::id);
  return found == languages.end() ? 0 : static_cast<int>(found - languages.begin()) + 1;
}
void SetLanguage(App& app, int choice) {
  const auto languages = app.GetLanguages();
  if (choice <= 0) return app.SetLanguage(app.GetSystemLanguageId());
  if (static_cast<size_t>(choice) <= languages.size()) app.SetLanguage(languages[choice - 1].id);
}
void AddLanguages(App& app, SettingsList& choices) {
  choices.AddOption(u"language_system", false);
  for (const SkinLanguage& language : app.GetLanguages()) choices.AddOption(language.name, false);
}
int GetInputLanguages(App& app) {
  int checked = 0;
  int bit = 1;
  for (const SkinLanguage& language : app.GetLanguages()) {
    if (language.input) checked |= bit;
    bit <<= 1;
  }
  return checked;
}
void AddInputLanguages(App& app, SettingsList& choices) {
  for (const SkinLanguage& language : app.GetLanguages()) choices.AddOption(language.name, false);
}

// The search tries one port after the other. A program that ends meanwhile has to search again, not to wait at the port
// that was just tried.
int GetPort(App& app) { return app.IsGpsScanning() ? 0 : app.GetComPort(); }
// Likewise. A search begins with 4800.
int GetSpeed(App& app) { return app.IsGpsScanning() ? 3 : app.GetComSpeed(); }

int GetDialup(App& app) {
  const auto names = app.GetDialupList();
  const auto found = std::ranges::find(names, app.GetDialupName());
  return found == names.end() ? 0 : static_cast<int>(found - names.begin()) + 1;
}
void SetDialup(App& app, int choice) {
  const auto names = app.GetDialupList();
  if (choice <= 0) return app.SetDialupName({});
  if (static_cast<size_t>(choice) <= names.size()) app.SetDialupName(names[choice - 1]);
}
void AddDialups(App& app, SettingsList& choices) {
  choices.AddOption(u"scale_none", false);
  AddNames<&App::GetDialupList>(app, choices);
}

// The choices are the usual screen sizes. A measured size may lie between two of them.
constexpr double kScreenInches[] = {1.2, 1.5, 2,  2.5, 2.8, 3,  3.2, 3.5, 3.7, 3.8, 4,  5,  5.4,
                                    7,   8,   10, 12,  14,  15, 17,  19,  21,  24,  32, 40, 52};
int GetScreenClass(App& app) {
  const double inches = app.GetScreenSize();
  int choice = 0;
  while (choice + 1 < std::ssize(kScreenInches) && inches >= (kScreenInches[choice] + kScreenInches[choice + 1]) * 0.5)
    ++choice;
  return choice;
}
void SetScreenClass(App& app, int choice) {
  // A measured size is more exact than the nearest choice, so choosing that one keeps the measurement.
  if (choice >= 0 && choice < std::ssize(kScreenInches) && choice != GetScreenClass(app))
    app.SetScreenSize(kScreenInches[choice]);
}
void AddScreenSizes(App&, SettingsList& choices) {
  const std::u16string format = Localize(u"@inches_sm", u"%.1lf\" (%.1lf cm)");
  for (const double inches : kScreenInches) choices.AddOption(FormatWide(format, inches, inches * 2.54), false);
}

int GetRoadTypes(App& app) {
  return app.IsUseInnerPassages() | app.IsUseTollRoads() << 1 | app.IsUseGroundRoads() << 2 | app.IsUseSideways() << 3;
}
void SetRoadTypes(App& app, int checked) {
  app.SetUseInnerPassages(checked & 1);
  app.SetUseTollRoads(checked & 2);
  app.SetUseGroundRoads(checked & 4);
  app.SetUseSideways(checked & 8);
}

template <auto Is>
int GetWarnedBy(App& app) {
  return (app.*Is)(WarnBy::kVoice) | (app.*Is)(WarnBy::kPanel) << 1;
}
template <auto Set>
void SetWarnedBy(App& app, int checked) {
  (app.*Set)(WarnBy::kVoice, checked & 1);
  (app.*Set)(WarnBy::kPanel, checked & 2);
}

void AddPlaces(App& app, SettingsList& choices) { app.FillPoiWarnList(choices); }
int GetWarnedPlaces(App& app) {
  SettingsNode places;
  app.FillPoiWarnList(places.children);
  return static_cast<int>(places.GetCheckedMask());
}
void SetWarnedPlaces(App& app, int checked) {
  SettingsNode places;
  app.FillPoiWarnList(places.children);
  places.SetCheckedMask(static_cast<uint32_t>(checked));
  app.ApplyPoiWarnList(places.children);
}

std::vector<std::u16string> GetPanelModes(App& app) {
  return app.GetMapScreen() ? app.GetMapScreen()->GetModes() : std::vector<std::u16string>();
}
std::u16string GetPanelMode(App& app) { return app.GetMapScreen()->GetMode(); }
void SetPanelMode(App& app, const std::u16string& mode) {
  if (mode == GetPanelMode(app)) return;
  app.SetPanelType(mode);
  app.GetMapScreen()->SetMode(mode);
}

TripComputer& Trips(App& app) { return *dynamic_cast<AppDriving&>(app).tripComputer; }
template <auto Field>
constexpr SettingAccess kFuel = {[](App& app) -> SettingsValue { return Trips(app).fuel.*Field; },
                                 [](App& app, const SettingsValue& value) {
                                   Trips(app).fuel.*Field = std::get<double>(value);
                                   Trips(app).Fill();
                                 }};

constexpr int kIndicatorMb = 16;
void SetIndicator(App& app, bool on) { app.SetMemoryIndicator(on ? kIndicatorMb : 0); }

constexpr int32_t kOff = 0;
constexpr int32_t kOn = 1;
constexpr int32_t kAll = -1;  // This checks every choice.

constexpr Setting kSettings[] = {
    {u"programver", kString, kKept, kApplication, kPlain<&App::GetSettingsVersion, &App::SetSettingsVersion>},
    {u"gps", kBoolean, kOff, kReceiver, kPlain<&App::IsGpsOn, &App::SetGpsOn>, nullptr, Setting::kShown},
    {u"track", kBoolean, kOff, kReceiver, kPlain<&App::IsTrackOn, &App::SetTrackOn>},
    {u"parking", kBoolean, kOff, kNobody, {}, nullptr, Setting::kShown},
    {u"MapUpdateTime", kDouble, kKept, kApplication, kPlain<&GetUpdateTime, &SetUpdateTime>},
    {u"palette", kRadioGroup, 0, kMapView, kPlain<&GetPalette, &SetPalette>, &AddTexts<kPalettes>},
    {u"2D3D", kBoolean, kOff, kNobody},
    {u"autoscale", kRadioGroup, 3, kCarFollower, kPlain<&App::GetAutoScaleMode, &App::SetAutoScaleMode>,
     &AddTexts<kAutoScales>},
    {u"rs_jams", kBoolean, kDeclared, kApplication, kPlain<&App::IsJamsShown, &App::SetJamsShown>},
    {u"rs_confirm", kBoolean, kDeclared, kApplication, kPlain<&App::IsConfirmRoute, &App::SetConfirmRoute>},
    {u"subset_restart", kBoolean, kDeclared, kApplication, kPlain<&App::GetRestartFlag, &App::SetRestartFlag>},
    {u"subset_rotate", kBoolean, kOn, kCarFollower, kPlain<&App::IsRotateMap, &App::SetRotateMap>},
    {u"subset_autodaynight", kBoolean, kDeclared, kApplication, kPlain<&App::IsAutoDayNight, &App::SetAutoDayNight>},
    {u"subset_autostartgps", kBoolean, kDeclared, kApplication, kPlain<&App::IsAutoStartGps, &App::SetAutoStartGps>},
    {u"subset_pausegps", kBoolean, kDeclared, kApplication, kPlain<&App::IsPauseGps, &App::SetPauseGps>},
    {u"subset_Bluetooth", kBoolean, kDeclared, kApplication, kPlain<&App::IsBluetoothGps, &App::SetBluetoothGps>},
    {u"subset_sysicon", kBoolean, kOff, kApplication, kPlain<&App::IsSysIcon, &App::SetSysIcon>},
    {u"subset_show_speed", kBoolean, kOn, kNobody},
    {u"subset_show_datetime", kBoolean, kDeclared, kApplication, kPlain<&App::IsShowDateTime, &App::SetShowDateTime>},
    {u"subset_receive_upd", kBoolean, kDeclared, kApplication, kPlain<&App::IsReceiveUpdates, &App::SetReceiveUpdates>},
    {u"subset_hold_inet", kBoolean, kOn, kConnection, kPlain<&App::IsHoldInternet, &App::SetHoldInternet>},
    {u"subset_warn_route", kBoolean, kOff, kRouteManager, kPlain<&App::IsWarnRoute, &App::SetWarnRoute>},
    {u"subset_warn_inet", kBoolean, kOff, kRouteManager, kPlain<&App::IsWarnInternet, &App::SetWarnInternet>},
    {u"subset_autoincline", kBoolean, kOff, kNobody},
    {u"subset_texts", kBoolean, kOff, kMapView, kPlain<&App::IsShowTexts, &App::SetShowTexts>},
    {u"subset_select_chart2find", kBoolean, kDeclared, kApplication,
     kPlain<&App::IsSelectChart2Find, &App::SetSelectChart2Find>},
    {u"subset_photo_junctions", kBoolean, kOn, kNobody},
    {u"subset_play_tick", kBoolean, kDeclared, kApplication, kPlain<&App::IsPlayTick, &App::SetPlayTick>},
    {u"subset_vibro_tick", kBoolean, kDeclared, kApplication, kPlain<&App::IsVibroTick, &App::SetVibroTick>},
    {u"subset_smoothdrag", kRadioGroup, kKept, kApplication, kPlain<&App::GetSmoothDrag, &App::SetSmoothDrag>,
     &AddTexts<kSmoothDrags>},
    {u"subset_paneltype", kString, kKept, kApplication, kPlain<&App::GetPanelType, &App::SetPanelType>},
    {u"largetexts", kRadioGroup, 2, kMapView, kPlain<&App::GetTextSize, &App::SetTextSize>, &AddTexts<kTextSizes>},
    {u"subset_KBD", kRadioGroup, kKept, kSkin,
     kName<&App::GetKeyboardLayouts, &App::GetKeyboardLayout, &App::SetKeyboardLayout>,
     &AddNames<&App::GetKeyboardLayouts>},
    {u"subset_limits_upd", kBoolean, kOff, kRouteManager, kPlain<&App::IsLimitsUpdate, &App::SetLimitsUpdate>},
    {u"subset_login", kString, kKept, kApplication, kPlain<&App::GetLogin, &SetLogin>},
    {kPasswordKey, kString, kKept, kApplication, kPlain<&App::GetPassword, &SetPassword>},
    {u"subset_dialup_list", kRadioGroup, 0, kConnection, kPlain<&GetDialup, &SetDialup>, &AddDialups},
    {u"subset_nochangetitle", kBoolean, kOn, kNobody},
    {u"subset_COM_port", kRadioGroup, 0, kApplication, kPlain<&GetPort, &App::SetComPort>, &AddComPorts},
    {u"subset_COM_speed", kRadioGroup, 0, kApplication, kStep<&GetSpeed, &App::SetComSpeed, kSpeeds>, &AddBauds},
    {u"subset_startmenu", kBoolean, kDeclared, kApplication, kPlain<&App::IsStartMenu, &App::SetStartMenu>},
    {u"subset_draw_ui_panning", kBoolean, kDeclared, kApplication,
     kPlain<&App::IsDrawUiPanning, &App::SetDrawUiPanning>},
    {u"subset_interface", kRadioGroup, kDeclared, kApplication, kPlain<&App::GetInterfaceMode, &App::SetInterfaceMode>,
     &AddTexts<kInterfaces>},
    {u"scale", kRadioGroup, 13, kNobody, {}, &AddTexts<kScales>},
    {u"route_type", kRadioGroup, 0, kRouteManager, kPlain<&App::GetRouteType, &App::SetRouteType>,
     &AddTexts<kRouteTypes>},
    {u"route_color", kRadioGroup, kDeclared, kApplication, kPlain<&App::GetRouteColor, &App::SetRouteColor>,
     &AddNames<&App::GetRouteColorNames>},
    {u"rs_jamsview", kRadioGroup, 3, kTraffic, kPlain<&App::GetJamsView, &App::SetJamsView>, &AddTexts<kJamsViews>},
    {u"subset_language", kRadioGroup, 0, kSkin, kPlain<&GetLanguage, &SetLanguage>, &AddLanguages, Setting::kShown},
    {u"subset_input_language", kCheckList, kKept, kSkin, kPlain<&GetInputLanguages, &App::SetInputLanguages>,
     &AddInputLanguages},
    {u"s_scale_view", kRadioGroup, kDeclared, kApplication, kPlain<&App::GetScaleView, &App::SetScaleView>,
     &AddTexts<kScaleViews>},
    {u"subset_persp_angle", kRadioGroup, 0, kNobody, {}, &AddTexts<kPerspectives>},
    {u"subset_panel_view", kRadioGroup, 0, kNobody, {}, &AddTexts<kPanelViews>},
    {u"subset_route_recalc", kRadioGroup, 1, kRouteManager,
     kStep<&App::GetRouteRecalcDist, &App::SetRouteRecalcDist, kRecalc>, &AddSteps<kRecalc>},
    // The file tells only the volume, and the start applies both in this order: without any volume there is no sound.
    {u"subset_mute", kBoolean, kOff, kVoice, kPlain<&IsMuted, &SetMuted>, nullptr, Setting::kShown},
    {u"subset_volume", kRadioGroup, 4, kApplication, kPlain<&GetVolumeStep, &SetVolumeStep>, &AddTexts<kVolumes>},
    {u"subset_voicepack", kRadioGroup, kKept, kVoice,
     kName<&App::GetVoicePacks, &App::GetVoicePack, &App::SetVoicePack>, &AddNames<&App::GetVoicePacks>},
    {u"subset_warn_approach", kRadioGroup, 6, kWarner, kStep<&App::GetWarnApproach, &App::SetWarnApproach, kApproach>,
     &AddSteps<kApproach>},
    {u"subset_warn_speed", kRadioGroup, kDeclared, kApplication,
     kStep<&App::GetWarnSpeed, &App::SetWarnSpeed, kOverLimit>, &AddSteps<kOverLimit>},
    {u"subset_warn_turn", kRadioGroup, 4, kRouteManager, kStep<&App::GetWarnTurn, &App::SetWarnTurn, kBeforeTurn>,
     &AddSteps<kBeforeTurn>},
    {u"subset_cm_mode", kRadioGroup, kDeclared, kApplication, kPlain<&App::GetCmMode, &App::SetCmMode>,
     &AddTexts<kPointMenus>},
    {u"subset_sync_gps", kBoolean, kKept, kApplication, kPlain<&App::IsSyncGps, &App::SetSyncGps>},
    {u"subset_sync_gps_gmt", kRadioGroup, kDeclared, kApplication,
     kStep<&App::GetSyncGpsGmt, &App::SetSyncGpsGmt, kZones>, &AddZones},
    {u"persp_mode_3D_objects", kRadioGroup, kKept, kScene3D, kPlain<&App::Get3DObjectsMode, &App::Set3DObjectsMode>,
     &AddTexts<k3DObjects>},
    {u"persp_mode_3D_junctions", kBoolean, kOn, kMapView,
     kBit<&App::GetPerspMode, &App::SetPerspMode, kPersp3DJunctions>},
    {u"persp_mode_overview", kBoolean, kOn, kMapView, kBit<&App::GetPerspMode, &App::SetPerspMode, kPerspOverview>},
    {u"s_view", kCheckList, kDeclared, kApplication,
     kBits<&App::GetStatusBarItems, &App::SetStatusBarItems, kBarBits, kBarStatus>, &AddTexts<kBarItems>},
    {u"subset_warn_POI", kCheckList, kAll, kDictionaries, kPlain<&GetWarnedPlaces, &SetWarnedPlaces>, &AddPlaces},
    {u"subset_warn_traf", kCheckList, kAll, kDictionaries,
     kPlain<&GetWarnedBy<&App::IsTrafficSignWarned>, &SetWarnedBy<&App::SetWarnTrafficSigns>>, &AddTexts<kWarnings>},
    {u"subset_warn_radars", kCheckList, kAll, kDictionaries,
     kPlain<&GetWarnedBy<&App::IsRadarWarned>, &SetWarnedBy<&App::SetWarnRadars>>, &AddTexts<kWarnings>},
    {u"subset_show_traf", kBoolean, kOn, kDictionaries, kPlain<&App::IsShowTraffic, &App::SetShowTraffic>},
    {u"subset_show_radars", kBoolean, kOn, kDictionaries, kPlain<&App::IsShowRadars, &App::SetShowRadars>},
    {u"subset_show_oneway", kBoolean, kOn, kTraffic, kPlain<&App::IsShowOneway, &App::SetShowOneway>},
    {u"ban_layers", kCheckList, 0, kNobody, {}, &AddTexts<kBanLayers>},
    {u"subset_warn_DPOI", kCheckList, kAll, kWarner,
     kBits<&App::GetDinPoiWarnings, &App::SetDinPoiWarnings, kRoadEventBits>, &AddTexts<kRoadEvents>},
    {u"subset_din_poi", kCheckList, 0xFF, kOnlineClient,
     kBits<&App::GetOnlineChannels, &App::SetOnlineChannels, kChannelBits, kChannelNews>, &AddTexts<kChannels>},
    {u"subset_news", kBoolean, kOff, kOnlineClient,
     kBit<&App::GetOnlineChannels, &App::SetOnlineChannels, kChannelNews>},
    {u"monitoring_active", kBoolean, kOff, kOnlineClient,
     kBit<&App::GetOnlineChannels, &App::SetOnlineChannels, kChannelContacts>},
    {u"paging_active", kBoolean, kDeclared, kApplication, kPlain<&App::IsPagingActive, &App::SetPagingActive>},
    {u"vkbd_FastFind", kBoolean, kOff, kApplication, kKeyboard<&KeyboardState::fastFind>},
    {u"ViewTraffSignZones", kInteger, 0, kWarner, kPlain<&App::GetViewTraffSignZones, &App::SetViewTraffSignZones>},
    {u"ViewCarZone", kBoolean, kOff, kWarner, kPlain<&App::IsViewCarZone, &App::SetViewCarZone>},
    {u"ViewWarnPanel", kInteger, 0, kWarner, kPlain<&App::GetViewWarnPanel, &App::SetViewWarnPanel>},
    {u"CodirDetectedAngle", kInteger, 45, kWarner, kPlain<&App::GetCodirDetectedAngle, &App::SetCodirDetectedAngle>},
    {u"RouteDetectionDist", kInteger, 50, kWarner, kPlain<&App::GetRouteDetectionDist, &App::SetRouteDetectionDist>},
    {u"vkbd_CurrentPage", kInteger, 0, kApplication, kKeyboard<&KeyboardState::currentPage>},
    {u"vkbd_SelectedIndex", kInteger, 0, kApplication, kKeyboard<&KeyboardState::selectedIndex>},
    {u"vkbd_SelectedIndexIndex", kInteger, 0, kApplication, kKeyboard<&KeyboardState::selectedIndexIndex>},
    {u"vkbd_WildCard", kString, 0, kApplication, kKeyboard<&KeyboardState::wildCard>},
    {u"subset_screensize", kRadioGroup, kKept, kMapView, kPlain<&GetScreenClass, &SetScreenClass>, &AddScreenSizes},
    {u"subset_quality", kRadioGroup, 2, kMapView, kPlain<&App::GetQuality, &App::SetQuality>, &AddTexts<kQualities>},
    {u"subset_fuel_highway", kDouble, kKept, kTripComputer, kFuel<&TripComputer::Fuel::highway>, nullptr,
     Setting::kShown},
    {u"subset_fuel_city", kDouble, kKept, kTripComputer, kFuel<&TripComputer::Fuel::city>, nullptr, Setting::kShown},
    {u"subset_fuel_cost", kDouble, kKept, kTripComputer, kFuel<&TripComputer::Fuel::price>, nullptr, Setting::kShown},
    {u"subset_mapsdir", kString, kKept, kApplication, kPlain<&App::GetMapsFolder, &App::SetMapsFolder>},
    {u"subset_road_types", kCheckList, 0b0101, kRouteManager, kPlain<&GetRoadTypes, &SetRoadTypes>,
     &AddTexts<kRoadTypes>},
    {u"subset_calc_detailedroute", kBoolean, kOn, kRouteManager,
     kPlain<&App::IsCalcDetailedRoute, &App::SetCalcDetailedRoute>},
    {u"subset_check_two_way", kBoolean, kOff, kRouteManager, kPlain<&App::IsCheckTwoWay, &App::SetCheckTwoWay>},
    {u"subset_allow_uturn", kBoolean, kOff, kRouteManager, kPlain<&App::IsAllowUturn, &App::SetAllowUturn>},
    {u"subset_smooth_route", kRadioGroup, 1, kRouteManager, kPlain<&App::GetSmoothRoute, &App::SetSmoothRoute>,
     &AddTexts<kSmoothRoutes>},
    {u"subset_warn_short_dist", kBoolean, kOn, kRouteManager, kPlain<&App::IsWarnShortDist, &App::SetWarnShortDist>},
    {u"subset_warn_long_dist", kBoolean, kOn, kRouteManager, kPlain<&App::IsWarnLongDist, &App::SetWarnLongDist>},
    {u"subset_warn_long_dist_periodic", kBoolean, kOn, kRouteManager,
     kPlain<&App::IsWarnLongDistPeriodic, &App::SetWarnLongDistPeriodic>},
    {u"subset_trlane", kBoolean, kDeclared, kApplication, kPlain<&IsTrLane, &App::SetTrLane>},
    {u"subset_program_ver", kString, kKept, kApplication, {[](App&) -> SettingsValue {
       return std::u16string(kProgramVersion);
     }}},
    {u"monitoring_nickname", kString, kKept, kApplication,
     kPlain<&App::GetMonitoringNickname, &App::SetMonitoringNickname>},
    {u"personal_Name", kString, kKept, kApplication, kPlain<&App::GetPersonalName, &App::SetPersonalName>},
    {u"personal_TelNumber", kString, kKept, kApplication, kPlain<&App::GetPersonalTel, &App::SetPersonalTel>},
    {u"subset_gpsautofix", kBoolean, kDeclared, kApplication, kPlain<&App::IsGpsAutoFix, &App::SetGpsAutoFix>},
    {u"rs_colortype", kBoolean, kOn, kRouteManager, kPlain<&App::IsRouteColorType, &App::SetRouteColorType>},
    {u"memory_indicator", kBoolean, kKept, kApplication, kPlain<&App::IsMemoryIndicator, &SetIndicator>, nullptr,
     Setting::kShown},
    {u"subset_navPanels", kRadioGroup, kKept, kMapView, kName<&GetPanelModes, &GetPanelMode, &SetPanelMode>,
     &AddNames<&GetPanelModes>, Setting::kShown},

    // Skins may make items of these.
    {u"persp_mode_sights_sprite", kBoolean, kKept, kMapView, kBit<&App::GetPerspMode, &App::SetPerspMode, kPerspSights>,
     nullptr, Setting::kApplied},
    {u"ViewDpoiTime", kInteger, kKept, kOnlineClient, kPlain<&App::GetViewDpoiTime, &App::SetViewDpoiTime>, nullptr,
     Setting::kApplied},
};

}  // namespace

SettingsValue Setting::Default() const {
  if (byDefault == kDeclared) return access.declared();
  const int32_t value = byDefault == kKept ? 0 : byDefault;
  switch (kind) {
    case kBoolean:
      return value != 0;
    case kString:
      return std::u16string();
    case kDouble:
      return 0.0;
    default:
      return value;
  }
}

std::span<const Setting> AllSettings() { return kSettings; }

const Setting* FindSetting(std::u16string_view key) {
  const auto found = std::ranges::find_if(kSettings, [key](const auto& row) { return WcsICmp(row.key, key) == 0; });
  return found == std::end(kSettings) ? nullptr : found;
}
