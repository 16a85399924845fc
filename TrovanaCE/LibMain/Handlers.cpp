#include "LibMain/Handlers.h"

#include <algorithm>

#include "LibMain/ScreenSize.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Cp1251.h"
#include "core/CoreContext.h"
#include "core/CoreUtils.h"
#include "core/Script.h"
#include "core/TrApp.h"
#include "core/TrWnd.h"
#include "gpsrx/TrackLog.h"
#include "guidance/voice/VoicePrompts.h"
#include "mapdata/MapsDocument.h"
#include "navi/TrAppExchange.h"
#include "navi/TrNaviView.h"
#include "netsvc/TcpSocket.h"
#include "online/OnlineClient.h"
#include "platform/Clock.h"
#include "screens/HotKeys.h"
#include "skin/TrResources.h"

using enum SystemMessageId;

namespace {

constexpr int kHidePopup = 0, kShowPopupWindow = 2;
constexpr int kNewIcons = 1, kNewLanguage = 2;  // bits of a panel state

void RedrawMap() {
  if (TrNaviView* view = GetCoreContext().view) view->Update(kKeptFrame);
}

void OnKeyDown(int key) {
  TrNaviView* view = GetCoreContext().view;
  if (key == kExitKey) return RequestExit();
  if (GetApp().OnHotKey(key) || !view) return;
  if (key == 0) return view->Update(kRestoreFrame);  // Key 0 means that a dialog has closed.
  view->OnKey(key);
}

void OnFingers(const SystemMessage& message) {
  TrNaviView* view = GetCoreContext().view;
  if (!view) return;
  switch (message.id) {
    case kMouseDown:
      return view->OnMouseDown(message.P(1), message.P(2));
    case kMouseMove:
      return view->OnMouseMove(message.P(1), message.P(2));
    case kMouseUp:
      return view->OnMouseUp(message.P(1), message.P(2));
    case kGestInit:
      if (message.P(1) == 1) return view->OnZoomGestureBegin();
      view->OnZoomGestureEnd();
      return view->Update(kKeptFrame);
    case kGestChange:
      view->OnZoomGesture(message.P(1), message.P(2), message.Double(5), message.Double(7));
      return view->Update(kQuickFrame);
    default:
      return;
  }
}

void OnSleepState(bool asleep) {
  TrNaviView* view = GetCoreContext().view;
  if (!view) return;
  view->SetIdleValue(asleep);
  view->Update(kRestoreFrame);  // The window may have been resized meanwhile.
}

// Returns false for a size that no screen can have.
bool OnScreenSize(const SystemMessage& message) {
  const int width = message.P(1), height = message.P(2);
  if (width <= 0 || height <= 0) return false;
  CoreContext& core = GetCoreContext();
  if (width != core.screenWidth || height != core.screenHeight) {
    core.screenWidth = width;
    core.screenHeight = height;
    if (core.bufferDevice) ApplyScreenSize();
  }
  RedrawMap();
  return true;
}

void OnPanelState(const SystemMessage& message) {
  if (message.P(1) & kNewIcons) {
    TrResources& skin = GetSkinResources();
    skin.SetString(u"pan_bluetooth_icon", message.P(2) ? u"@bluetooth_icon" : u"");
    skin.SetString(u"pan_mute_icon", message.P(3) ? u"@mute_icon" : u"");
    skin.SetString(u"pan_CAN_icon", message.P(4) ? u"@CAN_icon" : u"");
    GetApp().RedrawMap(true);
  }
  if (!(message.P(1) & kNewLanguage)) return;
  GetApp().SetLanguage(SaturateCast<int>(message.Double(5)));
  GetApp().OnLanguageChanged();
}

// Runs commands from another program, which come as records or as a script's text.
void OnScript(const SystemMessage& message) {
  TrNaviView* view = GetCoreContext().view;
  if (!view || !message.data) return;
  if (message.id == kObtainData) return view->Exchange().ProcessRecords(*message.data);
  view->Exchange().ProcessRecords(BuildScriptCommands(Utf16Text(*message.data).c_str()));
}

void FreeMapMemory() {
  MapsDocument* maps = GetCoreContext().maps;
  if (!maps) return;
  maps->FlushCaches();
  maps->NotifyChanged();
  maps->CloseAllCharts();
}

void WriteTrackPoint(const SystemMessage& fix) {
  constexpr double kStandingKmh = 1;  // A receiver rarely measures none at all.
  TrackLog& track = *GetCoreContext().workSpace->GetTrackLog();
  track.WriteTrackPoint(fix.Double(5), fix.Double(7), static_cast<float>(fix.P(1)), fix.P(2));
  if (fix.P(1) >= 0 && fix.Double(9) * 3.6 < kStandingKmh) track.OnStop();
}

// Another program on the device asks to be added to the contacts, or has data for them.
void OnContactEvent(const SystemMessage& message) {
  constexpr size_t kLongestLogin = 255;
  TrOnlineClient* client = GetOnlineClient();
  if (!client || !message.data) return;
  const EventData& data = *message.data;
  if (message.id == kSendBlob) {
    client->contacts.ForwardData(
        ByteSpan(data).first(std::min<size_t>(data.size(), static_cast<uint32_t>(message.P(4)))));
    return;
  }
  const std::u16string login =
      Cp1251ToWcs(std::string(data.begin(), std::ranges::find(data, 0))).substr(0, kLongestLogin);
  client->contacts.ShowRequest(login, {}, message.P(1), static_cast<uint32_t>(message.P(2)));
}

void FlushVoice() {
  if (VoicePrompts* voice = GetCoreContext().workSpace->GetVoicePrompts()) voice->Flush();
}

// Handles the events that mean the same under the map and under a dialog.
void OnAnyScreen(const SystemMessage& message) {
  CoreContext& core = GetCoreContext();
  switch (message.id) {
    case kSocket:
      return TcpSocket::DispatchSocketEvent(message.P(1), message.P(2));
    case kSaveSettings:
      GetApp().SaveSettings(true);
      return;
    case kOnGps:
      return WriteTrackPoint(message);
    case kMute:
      return GetApp().SetSoundOn(message.P(1) == 0);
    case kShowPopup:
      return GetApp().ShowPopup(message.P(1) == 0 ? kHidePopup : kShowPopupWindow);
    case kPanelState:
      return OnPanelState(message);
    case kPhoneLineState:
      return GetApp().OnPhoneLine(message.P(1));
    case kBatteryState:
      return GetApp().OnBattery(message.P(1), message.P(2) != 0);
    case kResetMemory:
      return FreeMapMemory();
    case kObtainData:
    case kObtainString:
      return OnScript(message);
    case kAddUser:
    case kSendBlob:
      return OnContactEvent(message);
    case kShutdown:
      core.quit = true;
      return;
    case kSetTimerInt:
      core.timerIntervalMs = std::max(static_cast<uint32_t>(message.P(1)), kLoopPauseMs);
      return;
    default:
      return;
  }
}

}  // namespace

void CoreHandlers::OnMapScreen(SystemMessage& message) {
  switch (message.id) {
    case kKeyDown:
    case kKeyRepeat:
      return OnKeyDown(message.P(1));
    case kMouseDown:
    case kMouseUp:
    case kMouseMove:
    case kGestInit:
    case kGestChange:
      return OnFingers(message);
    case kJavaTimer:
      FlushVoice();
      GetCoreContext().workSpace->TickAll();
      return GetApp().OnTimer();
    case kScreenSize:
      OnScreenSize(message);
      return;
    case kRedraw:
      return RedrawMap();
    case kSetSleepState:
      return OnSleepState(message.P(1) != 0);
    case kResetMemory:
      FreeMapMemory();
      return GetApp().ReloadAtlas(true);
    default:
      return OnAnyScreen(message);
  }
}

void CoreHandlers::OnModal(ModalClient& dialog, SystemMessage& message) {
  if (message.id == kKeyRepeat) message.id = kKeyDown;  // Dialogs treat a repeat as another press.
  switch (message.id) {
    case kKeyDown:
      if (message.P(1) == 0) return dialog.Paint();
      [[fallthrough]];
    case kKeyPress:
    case kMouseDown:
    case kMouseUp:
    case kMouseMove:
      return dialog.OnModalEvent(message);
    case kJavaTimer:
      FlushVoice();
      // Only the application's jobs run here. The root scheduler may be in the middle of the job that opened this
      // dialog.
      if (TaskScheduler* jobs = GetApp().GetTaskScheduler()) jobs->Tick(platform::TickCount());
      if (TrNaviView* view = GetCoreContext().view) view->OnModalTick(platform::TickCount());
      GetApp().OnModalTimer();
      return dialog.OnModalEvent(message);
    case kScreenSize:
      if (!OnScreenSize(message)) return;
      BroadcastScreenResize();
      dialog.OnModalEvent(message);
      return dialog.Paint();
    case kRedraw:
      return dialog.Paint();
    case kObtainData:
    case kObtainString:
      OnScript(message);
      return dialog.Paint();
    case kSetSleepState:
      // A message may have opened while the window was minimised. The map behind it must wake up all the same.
      if (TrNaviView* view = GetCoreContext().view; view && GetApp().IsMapActive())
        view->SetIdleValue(message.P(1) != 0);
      return;
    case kCloseActiveDlg:
      return dialog.CancelModal();
    case kPanelState:
      if (message.P(1) & kNewLanguage) dialog.CancelModal();  // The dialog's texts are still in the old language.
      return OnPanelState(message);
    default:
      return OnAnyScreen(message);
  }
}
