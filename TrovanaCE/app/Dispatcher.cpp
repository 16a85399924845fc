// The commands of the skin: what each word of a menu, a button or a key does. Letter case doesn't matter.
#include "app/Dispatcher.h"

#include <algorithm>
#include <variant>

#include "TrFind/Dlg/PoiCategoriesDlg.h"
#include "TrFind/Search/SearchLaunchers.h"
#include "TrUtils/text/WideString.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "app/Application.h"
#include "online/screens/ContactDialogs.h"
#include "online/screens/FriendsDialogs.h"
#include "online/screens/NewsDlg.h"
#include "online/screens/SendDialogs.h"
#include "screens/drive/TripComputer.h"
#include "skin/TrResources.h"

namespace {

struct Call {
  TrApplication& app;
  TrDialog* owner;
  std::u16string* next;

  // Keeps the menu open and tells it which command to go on with.
  bool GoOn(std::u16string_view command) const {
    if (next) *next = command;
    return false;
  }
};

// An operation that returns nothing closes the menu.
using Action = std::variant<void (TrApp::*)(), bool (TrApp::*)(TrDialog*), bool (TrApp::*)(TrDialog*, std::u16string*),
                            void (*)(const Call&), bool (*)(const Call&)>;

struct Command {
  std::u16string_view word;
  Action action;
};

template <RoadEvent kEvent>
void Report(const Call& call) {
  call.app.SendRoadEvent(kEvent);
}

template <bool (*kLaunch)(TrDialog*)>
bool Search(const Call& call) {
  return kLaunch(call.owner);
}

template <bool kUp>
bool Backup(const Call& call, std::u16string_view kind) {
  kUp ? call.app.UploadBackup(kind) : call.app.DownloadBackup(kind);
  return false;
}

// Sound that comes back is heard, also after the volume "None".
void SwitchSound(const Call& call) {
  constexpr int kUsualVolume = 80;
  const bool on = !call.app.IsSoundOn();
  call.app.SetSoundOn(on);
  if (on && call.app.GetVolume() == 0) call.app.SetVolume(kUsualVolume);
}

const Command kCommands[] = {
    // ---- The program and the device
    {u"gps_cmd", &TrApp::ToggleGps},
    {u"mute", &SwitchSound},
    {u"show_menu_on_start",
     [](const Call& call) {
       call.app.SetStartMenu(!call.app.IsStartMenu());
       return false;
     }},
    {u"exit_MD", &TrApp::OnExitPressed},
    {u"exit", [](const Call& call) { return call.app.AskExitProgram(true); }},
    {u"program_exit", [](const Call& call) { return call.app.AskExitProgram(false); }},
    {u"func_Favorites",
     [](const Call& call) {
       call.app.ShowScreen(call.owner, u"Favorites");
       return false;
     }},
    {u"help", &TrApp::ShowHelp},
    {u"program_help", &TrApp::ShowHelp},
    {u"minimize", &TrApp::Minimize},
    {u"inetradio", &TrApp::StartInetRadio},
    {u"speechrecognize", &TrApp::StartSpeechRecognize},
    {u"tr_update", &TrApp::StartProgramUpdate},
    {u"Hubrex_QM", &TrApp::ShowExternalQuickMenu},
    {u"Hubrex_fullscreen", &TrApp::RequestScreenChange},
    {u"screenshot", &TrApp::SaveScreenshot},
    {u"s_default", [](const Call& call) { return call.app.RestoreDefaults(true); }},
    {u"s_buttons", &TrApp::ShowHotKeys},
    {u"status", &TrApp::ShowOnlineLayers},
    {u"app_exchange", &TrApp::AppExchange},
    {u"slide_show", &TrApp::SlideShow},
    {u"forward", &TrApp::Forward},
    {u"backward", &TrApp::Backward},
    {u"alarm", &TrApp::Alarm},

    // ---- The map
    {u"zoomin", &TrApp::ZoomIn},
    {u"zoomout", &TrApp::ZoomOut},
    {u"zoomin_MD", &TrApp::ZoomInPressed},
    {u"zoomout_MD", &TrApp::ZoomOutPressed},
    {u"zoomin_simple", &TrApp::ZoomInSimple},
    {u"zoomout_simple", &TrApp::ZoomOutSimple},
    {u"zoomspeedin", &TrApp::ZoomSpeedIn},
    {u"zoomspeedout", &TrApp::ZoomSpeedOut},
    {u"inclinein", &TrApp::InclineIn},
    {u"inclineout", &TrApp::InclineOut},
    {u"north_up", &TrApp::ResetRotation},
    {u"change2D3D", [](const Call& call) { call.app.Set2D3D(!call.app.Get2D3D()); }},
    {u"overview", &TrApp::Overview},
    {u"stepback", &TrApp::StepBack},
    {u"highlight_off", &TrApp::ClearMarkers},
    {u"close_junctionview", &TrApp::CloseJunctionView},
    {u"show_bottom_panel", &TrApp::ShowBottomPanel},
    {u"navpanel_mf_invoke", &TrApp::InvokeNavPanel},
    {u"navpanel_sbr_invoke", &TrApp::InvokeNavPanelSbr},
    {u"layers", [](const Call& call) { return PoiCategoriesDlg::Show(call.owner, call.next); }},
    {u"open", &TrApp::ShowAtlas},
    {u"open_map", &TrApp::ShowAtlas},
    {u"info", [](const Call& call) { return call.app.ShowChartInfo(call.owner, true) && call.GoOn(u"chart_info"); }},
    {u"chart_info", [](const Call& call) { return call.app.ShowChartInfo(call.owner, false); }},
    {u"cm_info", [](const Call& call) { return call.app.ShowChartInfo(call.owner, true); }},

    // ---- The searches
    {u"address", Search<ShowAddressSearch>},
    {u"fin_address", Search<ShowAddressSearch>},
    {u"POI", Search<ShowPoiSearch>},
    {u"fin_POI", Search<ShowPoiSearch>},
    {u"bookmarks", Search<ShowBookmarksSearch>},
    {u"fin_bookmarks", Search<ShowBookmarksSearch>},
    {u"last10", Search<ShowSearchHistory>},
    {u"fin_last10", Search<ShowSearchHistory>},
    {u"setcoords", Search<ShowCoordsSearch>},
    {u"fin_setcoords", Search<ShowCoordsSearch>},

    // ---- The selected point
    {u"cm_start", &TrApp::SetStartAtCursor},
    {u"cm_finish", &TrApp::SetFinishAtCursor},
    {u"cm_point", &TrApp::AddPointAtCursor},
    {u"cm_addbookmark", &TrApp::AddBookmarkAtCursor},
    {u"cm_delpoint", &TrApp::DeletePointAtCursor},
    {u"cm_more", &TrApp::ShowClickActions},

    // ---- The route
    {u"routelist", &TrApp::ShowRouteList},
    {u"routesave", &TrApp::SaveRouteAs},
    {u"route_view", [](const Call& call) { call.app.ShowWholeRoute(); }},
    {u"route_viewcmd", [](const Call& call) { call.app.ShowWholeRoute(); }},
    {u"route_off", [](const Call& call) { call.app.DeleteRoute(); }},
    {u"routeedit", &TrApp::EditRoute},
    {u"route_delstop", &TrApp::DeleteRouteStop},
    {u"alter", &TrApp::RouteBypass},
    {u"r_listing", [](const Call& call) { return call.app.ShowRouteListing(call.owner, false, call.next); }},
    {u"r_listing_auto", [](const Call& call) { return call.app.ShowRouteListing(call.owner, true, call.next); }},
    {u"rs_refresh", &TrApp::RefreshRouteState},
    {u"rs_info", &TrApp::ShowRouteInfo},
    {u"route_replay", &TrApp::ReplayRoute},
    {u"route_replay_stop", &TrApp::StopReplay},
    {u"start_demo", &TrApp::StartDemo},
    {u"SEND_JAM_MB_OK", [](const Call& call) { call.app.AnswerJamSuspicion(true); }},
    {u"SEND_JAM_MB_CANCEL", [](const Call& call) { call.app.AnswerJamSuspicion(false); }},
    {u"tracks", &TrApp::ShowTracks},
    {u"playback_track", [](const Call& call) { call.app.PlaybackTrack(call.owner); }},
    {u"reset_roadcomp",
     [](const Call& call) {
       if (call.app.tripComputer) call.app.tripComputer->ResetTrip();
       call.app.ShowTripComputer(call.owner);
     }},
    {u"f_roadcomp",
     [](const Call& call) {
       call.app.ShowTripComputer(call.owner);
       return call.GoOn(u"roadcomp");
     }},

    // ---- The online services
    {u"edit_users", &TrApp::EditUsers},
    {u"monitoring", [](const Call& call) { return RunFriendsDlg(call.owner, call.next); }},
    {u"monitoring_add", [](const Call& call) { return RunAddUserDlg(call.owner, {}, call.next); }},
    {u"monitoring_list", &TrApp::EditUsers},
    {u"m_monitoring", &TrApp::ShowMonitoringMenu},
    {u"send_group", [](const Call& call) { return call.app.SendToGroup(call.owner, {}, call.next); }},
    {u"send_operator", &TrApp::SendToOperator},
    {u"send_message", [](const Call& call) { return call.app.SendMessage(call.owner, {}, false, call.next); }},
    {u"trinhis", [](const Call& call) { return call.app.ShowMessageHistory(call.owner, false, call.next); }},
    {u"trouthis", [](const Call& call) { return call.app.ShowMessageHistory(call.owner, true, call.next); }},
    {u"custom_poi", &TrApp::ShowCustomPoi},
    {u"downloadstatus", &TrApp::ShowDownloadStatus},
    {u"show_news", [](const Call& call) { return NewsDlg::Show(call.owner); }},
    {u"subscribe_news", [](const Call& call) { return NewsDlg::Subscribe(call.owner); }},
    {u"sos_cartug", [](const Call& call) { return RunSosDlg(call.owner, call.next); }},
    {u"sos_techsupport", [](const Call& call) { return call.GoOn(u"menu_back"); }},
    {u"radar", Report<RoadEvent::kRadar>},
    {u"dps", Report<RoadEvent::kPolice>},
    {u"badroad", Report<RoadEvent::kBadRoad>},
    {u"dtp", Report<RoadEvent::kAccident>},
    {u"blocked", Report<RoadEvent::kBlocked>},
    {u"evac", Report<RoadEvent::kTowing>},
    {u"achtung", Report<RoadEvent::kDanger>},
    {u"dp_text", [](const Call& call) { call.app.SendEventText(call.owner); }},
    {u"bookmarks_upload", [](const Call& call) { return Backup<true>(call, u"Bookmark"); }},
    {u"settings_upload", [](const Call& call) { return Backup<true>(call, u"Setting"); }},
    {u"quickmenu_upload", [](const Call& call) { return Backup<true>(call, u"QMenu"); }},
    {u"bookmarks_download", [](const Call& call) { return Backup<false>(call, u"Bookmark"); }},
    {u"settings_download", [](const Call& call) { return Backup<false>(call, u"Setting"); }},
    {u"quickmenu_download", [](const Call& call) { return Backup<false>(call, u"QMenu"); }},
    {u"downloadmaps", [](const Call& call) { return call.app.RequestMapData(MapRequest::kNewMaps, true); }},
    {u"deletemaps", &TrApp::DeleteMaps},
};

// Without a route, or without its points, they would end in silence.
constexpr std::u16string_view kRouteCommands[] = {u"route_view",     u"route_viewcmd", u"r_listing",
                                                  u"r_listing_auto", u"alter",         u"route_replay"};
constexpr std::u16string_view kPointCommands[] = {u"routesave", u"route_off"};

// There may be a finish for which no way was found, or from which none begins yet.
std::u16string WhyThereIsNoRoute(TrApp& app) {
  const SavedRoutes* const points = app.GetRoutePoints();
  const std::u16string unset = Localize(u"@say_route_unset", u"There is no route.");
  if (!points || !points->GetFinish().IsSet()) return unset;
  const bool hasStart = points->GetStart().IsSet() || points->CountVias() != 0 || app.GetCarPosition().point.IsSet();
  if (hasStart) return Localize(u"@say_no_route", u"No route was found.");
  return unset + u' ' + Localize(u"@say_no_gps_pos");
}

struct Perform {
  const Call& call;
  // This refers to the interface itself, because GCC 12's sanitizer miscompiles a member pointer's call through a
  // virtual base.
  TrApp& app;

  bool operator()(void (TrApp::*run)()) const {
    (app.*run)();
    return true;
  }
  bool operator()(void (*run)(const Call&)) const {
    run(call);
    return true;
  }
  bool operator()(bool (TrApp::*open)(TrDialog*)) const { return (app.*open)(call.owner); }
  bool operator()(bool (TrApp::*open)(TrDialog*, std::u16string*)) const { return (app.*open)(call.owner, call.next); }
  bool operator()(bool (*run)(const Call&)) const { return run(call); }
};

}  // namespace

bool IsCommandWord(std::u16string_view word) {
  if (TaxiService::IsAction(word)) return true;
  return std::ranges::any_of(kCommands, [word](const Command& known) { return SameWord(known.word, word); });
}

std::vector<std::u16string_view> GetCommandWords() {
  std::vector<std::u16string_view> words;
  for (const Command& known : kCommands) words.push_back(known.word);
  return words;
}

bool TrApplication::ExecuteCommand(TrDialog* owner, std::u16string_view command, std::u16string* next) {
  const auto isCommand = [command](std::u16string_view word) { return SameWord(word, command); };
  if ((!IsRoute() && std::ranges::any_of(kRouteCommands, isCommand)) ||
      (!HasRoutePoints() && std::ranges::any_of(kPointCommands, isCommand))) {
    ShowMessage(WhyThereIsNoRoute(*this));
    return false;
  }
  const Call call{*this, owner, next};
  for (const Command& known : kCommands) {
    if (isCommand(known.word)) return std::visit(Perform{call, *this}, known.action);
  }
  if (!RunPanelCommand(command)) RunTaxiCommand(owner, command);
  return true;
}
