#include "app/Application.h"

#include <utility>

#include "TrUtils/logs/ErrorLog.h"
#include "app/Shared.h"
#include "controls/dialogs/TrPanel.h"
#include "core/CoreUtils.h"
#include "netsvc/SrvProtProcessManager.h"
#include "platform/Clock.h"
#include "platform/Messages.h"
#include "screens/HotKeysDlg.h"
#include "screens/drive/ScreenResult.h"

MapsDocument* TrApplication::GetMapsDocument() { return GetCoreContext().maps; }
TrResCatalog* TrApplication::GetResCatalog() { return Work() ? Work()->GetResCatalog() : nullptr; }
HistoryLogger* TrApplication::GetHistoryLogger() { return Work() ? Work()->GetHistoryLogger() : nullptr; }
TaskScheduler* TrApplication::GetTaskScheduler() { return Work() ? Work()->GetProcessManager() : nullptr; }

void TrApplication::SetReceiveUpdates(bool on) {
  AppTraffic::SetReceiveUpdates(on);
  ApplyPaging();
}

bool TrApplication::HasKeeper(Keeper keeper) const {
  switch (keeper) {
    case Keeper::kApplication:
      return true;
    case Keeper::kMapView:
      return View();
    case Keeper::kDictionaries:
      return HasDictionaries();
    case Keeper::kCarFollower:
      return View();
    case Keeper::kScene3D:
      return View();
    case Keeper::kRouteManager:
      return HasRouteManager();
    case Keeper::kWarner:
      return View();
    case Keeper::kTraffic:
      return Jams();
    case Keeper::kReceiver:
      return Work();
    case Keeper::kTripComputer:
      return tripComputer;
    case Keeper::kVoice:
      return Work();
    case Keeper::kSkin:
      return !GetLanguages().empty();
    case Keeper::kConnection:
      return Work() && Work()->GetProcessManager();
    case Keeper::kOnlineClient:
      return Work() && Work()->GetOnlineClient();
    case Keeper::kNobody:
      return false;
  }
  return false;
}

bool TrApplication::SaveUserData(bool force) {
  bool saved = SaveCommunityData();
  if (!force) return saved;
  saved &= SaveMapData();
  saved &= SaveRouteData();
  return saved;
}

bool TrApplication::OnHotKey(int key) {
  if (OnNavKey(key)) return true;
  const HotKey* hotKey = CanBeHotKey(key) ? hotKeys_.Find(static_cast<uint32_t>(key)) : nullptr;
  if (!hotKey) return false;
  RunMapAction(hotKey->command);
  RedrawMap(true);
  return true;
}

bool TrApplication::ShowHotKeys(TrDialog* owner) {
  if (hotKeys_.Keys().empty()) OpenHwKeys();
  HotKeysDlg screen(owner, hotKeys_);
  screen.DoModal();
  if (screen.IsChanged() && !SaveHotKeys()) LogText("HotKeys.dat could not be written");
  return ClosesMenus(screen, nullptr);
}

bool TrApplication::OnNavKey(int key) {
  if (key == platform::kKeyEscape) return CloseMenuPanel();
  if (key == platform::kKeyPageUp) {
    ZoomIn();
  } else if (key == platform::kKeyPageDown) {
    ZoomOut();
  } else {
    return false;
  }
  return true;
}

void TrApplication::OnTimer() {
  OnModalTimer();
  RepeatZoom();
  ShowReadyNews();
  TickJamQuestion();
  TickNoWayMessage();
}

void TrApplication::OnModalTimer() {
  WatchReceiver();
  TickPopup();
}

void TrApplication::OnExitPressed() { exitSince_ = platform::TickCount(); }

bool TrApplication::AskExitProgram(bool ask) {
  constexpr uint32_t kLongPressMs = 1500;
  const auto since = std::exchange(exitSince_, std::nullopt);
  const bool isLongPress = since && platform::TickCount() - *since > kLongPressMs;
  if (ask && !isLongPress && ShowMessage(u"@ask_exit_program", MessageButtons::kYesNo) != MessageAnswer::kYes) {
    return true;
  }
  RequestExit();
  return true;
}
