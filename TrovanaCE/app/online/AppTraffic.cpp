#include "app/online/AppTraffic.h"

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "VmJCore/Route/JamStore.h"
#include "app/Shared.h"
#include "mapdata/MapsDocument.h"
#include "navi/NaviRoute.h"
#include "navi/TrNaviView.h"
#include "netsvc/ConnectionHolder.h"
#include "netsvc/SrvProtProcessManager.h"
#include "online/traffic/JamInfoDlg.h"
#include "online/updates/DownloadStatusDlg.h"
#include "online/updates/MapUpdateClient.h"
#include "platform/Clock.h"
#include "platform/Connections.h"

namespace {

jRouteManager* Routes() { return View() ? View()->GetRouteManager() : nullptr; }
MapUpdateClient* Updates() { return Work() ? Work()->GetMapUpdateClient() : nullptr; }

ConnectionHolder* Connection() {
  SrvProtProcessManager* processes = Work() ? Work()->GetProcessManager() : nullptr;
  return processes ? &processes->GetConnectionHolder() : nullptr;
}

// A download's name is its target's name followed by three numbers and an extension. Any other name gives an empty
// text.
std::u16string_view TargetOfDownload(std::u16string_view path) {
  for (int part = 0; part < 4; ++part) {
    const size_t dot = path.find_last_of(u".\\/");
    if (dot == path.npos || path[dot] != u'.') return {};
    path = path.substr(0, dot);
  }
  return path;
}

}  // namespace

// The connection

void AppTraffic::FillRequestHeader(SrvProtRequest& request) {
  request = {};
  request.login = GetLogin();
  request.password = GetPassword();
  request.service = SrvProtRequest::kNavigationService;
  request.time = OleNow();
}

std::vector<std::u16string> AppTraffic::GetDialupList() const { return platform::DialUpEntries(); }

std::u16string AppTraffic::GetDialupName() const { return Connection() ? Connection()->GetDialEntryName() : u""; }

void AppTraffic::SetDialupName(std::u16string_view name) {
  if (Connection()) Connection()->SetDialEntry(name);
}

bool AppTraffic::IsHoldInternet() const { return Connection() && Connection()->IsHoldInternet(); }

void AppTraffic::SetHoldInternet(bool on) {
  if (Connection()) Connection()->SetHoldInternet(on);
}

// Jams

JamStore* AppTraffic::Jams() { return View() ? View()->Route().Jams() : nullptr; }

void AppTraffic::SetJamsShown(bool on) {
  TrApp::SetJamsShown(on);
  ApplyJamsShown();
}

void AppTraffic::SetReceiveUpdates(bool on) {
  TrApp::SetReceiveUpdates(on);
  ApplyJamsShown();
  if (Updates()) Updates()->SetOnline(on);
}

void AppTraffic::ApplyJamsShown() {
  if (Jams()) Jams()->SetJamsShown(IsJamsShown() && IsReceiveUpdates());
}

int AppTraffic::GetJamsState() const {
  enum Icon { kFresh = 1, kOldest = 3, kLoading = 5, kFailed = 6, kOff = 7 };
  const JamDownloadStatus status = Jams() ? Jams()->GetStatus() : JamDownloadStatus();
  switch (status.state) {
    case JamDownloadStatus::kDone: {
      const uint64_t ageMs = platform::TickCount() - status.changeTick;
      return static_cast<int>(std::min<uint64_t>(kFresh + ageMs * kOldest / status.freshMs, kOldest));
    }
    case JamDownloadStatus::kRunning:
      return kLoading;
    case JamDownloadStatus::kFailed:
      return kFailed;
    default:
      return kOff;
  }
}

JamsView AppTraffic::GetJamsView() const {
  return Jams() ? static_cast<JamsView>(Jams()->GetJamLevel()) : JamsView::kNone;
}

void AppTraffic::SetJamsView(JamsView view) {
  if (Jams()) Jams()->SetJamLevel(static_cast<int>(view));
}

bool AppTraffic::IsShowOneway() const { return Jams() && Jams()->GetRendererOption(); }

void AppTraffic::SetShowOneway(bool on) {
  if (Jams()) Jams()->SetRendererOption(on);
}

void AppTraffic::RefreshRouteState() {
  if (!IsReceiveUpdates()) ShowMessage(u"@say_server_connection_off");
  if (Jams()) Jams()->RequestUpdate();
}

void AppTraffic::RouteBypass() {
  if (Routes()) Routes()->Bypass();
}

void AppTraffic::AskSendJam() {
  if (IsMapCovered() || !IsConfirmRoute() || !IsReceiveUpdates()) return AnswerJamSuspicion(false);
  jamQuestion_.Show(u"MessageBoxSendJam", u"@ask_send_jam");
  PlaySound(u"sendjaminfo");
}

void AppTraffic::AnswerJamSuspicion(bool isJam) {
  if (Routes()) Routes()->AnswerJamSuspicion(isJam);
}

JamTimes AppTraffic::GetJamTimeRange(int chart) const {
  JamTimes times;
  return Jams() && Jams()->GetChartTimes(chart, times) ? times : JamTimes();
}

bool AppTraffic::ShowRouteInfo(TrDialog* owner) {
  if (!Jams()) return false;
  return ShowJamInfo(owner, Jams()->GetMapsDocument().FindChartAt(GetCameraState()), Jams()->GetStatus());
}

// Updates

bool AppTraffic::RequestMapData(MapRequest request, bool showBusy, std::span<const int32_t> charts) {
  if (!Updates()) return false;
  std::vector<uint32_t> mapIds;
  if (request == MapRequest::kTheseMaps) {
    for (const int32_t chart : charts) {
      if (const ChartRecord* record = GetMapsDocument()->GetChart(chart)) mapIds.push_back(record->mapId);
    }
  }
  Updates()->RequestCatalog(request == MapRequest::kProgram ? kPackagesQuery : kMapsQuery, std::move(mapIds));
  if (!showBusy) return true;
  const auto isOver = [this] { return !Updates()->IsRequesting(); };
  if (ShowBusy(isOver, u"@interrupt", u"@background") == MessageAnswer::kYes) Updates()->CancelRequest();
  return true;
}

void AppTraffic::RequestRouteMapUpdates() {
  constexpr size_t kMostCharts = 16;
  // A time that lies further ahead was stored while the clock was wrong.
  const double waitDays = GetMapUpdateTime() - OleNow();
  const bool isPostponed = waitDays > 0 && waitDays < 2 * MapUpdateClient::kPostponedDays;
  if (!Routes() || !IsReceiveUpdates() || isPostponed) return;
  const std::vector<int> charts = Routes()->GetMapIndexArray(kMostCharts);
  if (!charts.empty()) RequestMapData(MapRequest::kTheseMaps, false, charts);
}

// One rename replaces the chart, so at any moment there is the old one or the new one. Whoever still reads the old one
// keeps it until the new atlas is there.
bool AppTraffic::InstallMapPackage(std::u16string_view path) {
  MapsDocument* const maps = GetMapsDocument();
  const std::u16string_view target = TargetOfDownload(path);
  if (!maps || target.empty()) return false;
  maps->CloseAllCharts();
  if (!platform::ReplaceFile(path, target)) {
    LogPrintf("The downloaded map '%s' could not be put in its place.", WcsToMb(path).c_str());
    return false;
  }
  platform::SyncFolder(PathFolder(target));
  maps->Rescan();
  RedrawMap(true);
  return true;
}

bool AppTraffic::ShowDownloadStatus(TrDialog* owner, std::u16string* next) {
  return Updates() && RunDownloadStatusDlg(owner, *Updates(), next);
}
