#include "guidance/panels/NavButtonsPanel.h"

#include "core/TrApp.h"
#include "skin/TrResources.h"

namespace {

using Text = std::u16string_view;

// A key of the skin, and the value that it holds while the button is offered.
struct Entry {
  Text key, value;
};

struct Button {
  Entry icon, action, text;
  uint32_t setting;  // This bit of the status bar's items switches it on. With 0 it is always there.
  bool (MapOps::*isPossible)() const = nullptr;
  bool keepsTextWhenInvisible = false;
};

const Button kButtons[] = {
    {{u"ico_2D3D", u"ico_3D"}, {u"btn_2D3D", u"change2D3D"}, {u"txt_2D3D", u"@txt_3D"}, kBarIncline},
    {{u"ico_InclineIn", u"ico_InclineIn"}, {u"InclineIn", u"InclineIn"}, {}, kBarIncline, &MapOps::CanInclineIn},
    {{u"ico_InclineOut", u"ico_InclineOut"}, {u"InclineOut", u"InclineOut"}, {}, kBarIncline, &MapOps::CanInclineOut},
    {{u"ico_QM", u"ico_QM"},
     {u"btn_QM", u"showpanel_QuickMenu"},
     {u"txt_btn_QM", u"@txt_QM"},
     kBarQuickMenu,
     nullptr,
     true},
    {{u"ico_dPOI", u"ico_dPOI"},
     {u"btn_dPOI", u"showpanel_dPOIPanel"},
     {u"txt_btn_dPOI", u"@txt_dPOI"},
     kBarRoadEvents,
     nullptr,
     true},
    {{u"ico_ZoomIn", u"ico_ZoomIn"},
     {u"zoomin", u"zoomin"},
     {u"txt_btn_zoomin", u"@txt_zoomin"},
     kBarZoom,
     &MapOps::CanZoomIn},
    {{u"ico_ZoomOut", u"ico_ZoomOut"},
     {u"zoomout", u"zoomout"},
     {u"txt_btn_zoomout", u"@txt_zoomout"},
     kBarZoom,
     &MapOps::CanZoomOut},
    {{u"ico_btn_menu", u"ico_menu"}, {u"btn_menu", u"mainscreens"}, {u"txt_btn_menu", u"@txt_menu"}, 0},
    // Skins may have a cell for this one, but it never is offered.
    {{u"ico_btn_finish", {}}, {u"btn_finish", {}}, {u"txt_btn_finish", {}}, 0},
};

// These are offered during a simulated drive.
constexpr Entry kZoomSpeedEntries[] = {{u"zoomspeedin", u"zoomspeedin"},
                                       {u"zoomspeedout", u"zoomspeedout"},
                                       {u"navPanel_txt_zoomspeedin", u"+"},
                                       {u"navPanel_txt_zoomspeedout", u"-"}};
constexpr Entry kFixedEntries[] = {{u"ico_btn_menu_sel", u"@ico_menu_sel"},
                                   {u"btn_search", {}},
                                   {u"txt_btn_search", {}},
                                   {u"navPanel_mf_invoke", u"navPanel_mf_invoke"}};

Text MainIcon(const TrApp& app, bool pointMenuOpen) {
  if (pointMenuOpen) return u"navPanel_mf_CM";
  if (app.IsGpsScanning()) return u"navPanel_mf_GPS_OFF";
  if (app.IsGpsReceiving() && app.GetGpsStatus() != GpsStatus::kFix) return {};
  if (app.IsParking()) return u"navPanel_mf_parking";
  if (!app.IsGpsReceiving()) return u"navPanel_mf_GPS_ON";
  return app.IsFollowCar() ? u"" : u"navPanel_mf_return";
}

}  // namespace

NavButtonsPanel::NavButtonsPanel(std::u16string_view screenName) : TrPanel(screenName) {
  for (const Button& button : kButtons) icons_.emplace_back(button.icon.key);
}

void NavButtonsPanel::Update(bool pointMenuOpen) {
  const TrApp& app = GetApp();
  TrResources& skin = GetSkinResources();
  const uint32_t settings = app.GetStatusBarItems();
  for (size_t i = 0; i < icons_.size(); ++i) {
    const Button& button = kButtons[i];
    const bool switchedOn = (settings & button.setting) == button.setting;
    const bool offered = switchedOn && (!button.isPossible || (app.*button.isPossible)());
    const bool invisible = button.setting != 0 && (settings & kBarInvisible);
    icons_[i].Set(offered && !invisible ? button.icon.value : Text());
    icons_[i].Publish(GetImagePrefix());
    // Whoever zooms with quick taps mustn't hit the map when the button goes at the last scale.
    skin.SetString(button.action.key, offered ? button.action.value : switchedOn ? Text() : u"skip_invoke");
    const bool hasText = offered && (!invisible || button.keepsTextWhenInvisible);
    if (!button.text.key.empty()) skin.SetString(button.text.key, hasText ? button.text.value : Text());
  }
  for (const Entry& entry : kZoomSpeedEntries) skin.SetString(entry.key, app.GetReplayState() ? entry.value : Text());
  // A recorded drive needs no route, and could go on for hours.
  const bool replays = app.GetReplayState(), canReplay = app.IsRoute();
  skin.SetString(u"btn_replay", replays ? u"route_replay_stop" : canReplay ? u"route_replay" : u"skip_invoke");
  skin.SetString(u"ico_replay", replays ? u"@ic_replay_stop" : canReplay ? u"@ic_replay_start" : u"");
  for (const Entry& entry : kFixedEntries) skin.SetString(entry.key, entry.value);
  mainIcon_.Set(MainIcon(app, pointMenuOpen));
  mainIcon_.Publish(GetImagePrefix());
}
