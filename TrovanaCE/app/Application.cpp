#include "app/Application.h"

#include <algorithm>

#include "VmJCore/Graphics/jGraphics.h"
#include "core/CoreContext.h"
#include "core/CoreUtils.h"
#include "core/HostCommandQueue.h"
#include "mapdata/MapsDocument.h"
#include "navi/TrNaviView.h"
#include "netsvc/SrvProtProcessManager.h"
#include "platform/Clock.h"
#include "platform/Memory.h"
#include "platform/Window.h"
#include "style/TrResCatalog.h"

namespace {

// Devices that can turn their screen want to know its size.
struct ScreenNews : ViewListener {
  void OnViewResize(int width, int height) override {
    PushHostCommand("ScreenHasChanged " + std::to_string(width) + " " + std::to_string(height));
  }
};

}  // namespace

// Shared objects

TrNaviView* TrApplication::View() { return GetCoreContext().view; }
WorkSpace* TrApplication::Work() { return GetCoreContext().workSpace; }

MapsDocument* TrApplication::GetMapsDocument() { return GetCoreContext().maps; }
TrResCatalog* TrApplication::GetResCatalog() { return Work() ? Work()->GetResCatalog() : nullptr; }
TrackLog* TrApplication::GetTrackLog() { return Work() ? Work()->GetTrackLog() : nullptr; }
TrMarkersLayer* TrApplication::GetHistoryLayer() { return Work() ? Work()->GetHistoryLayer() : nullptr; }
HistoryLogger* TrApplication::GetHistoryLogger() { return Work() ? Work()->GetHistoryLogger() : nullptr; }
TaskScheduler* TrApplication::GetTaskScheduler() { return Work() ? Work()->GetProcessManager() : nullptr; }

// Maps on the device

int TrApplication::FindChartByTitle(std::u16string_view title) const {
  const MapsDocument* maps = GetCoreContext().maps;
  if (!maps) return -1;
  const auto found = std::ranges::find(maps->Charts(), title, &ChartRecord::title);
  return found == maps->Charts().end() ? -1 : static_cast<int>(found - maps->Charts().begin());
}

int TrApplication::FindChartByName(std::u16string_view name) const {
  const MapsDocument* maps = GetCoreContext().maps;
  return maps ? maps->FindChartByName(name) : -1;
}

void TrApplication::CheckMapMemory() {
  constexpr uint32_t kLittle = 6 << 20;
  const platform::MemoryStatus memory = platform::GetMemoryStatus();
  if (std::min(memory.availablePhysical, memory.availableVirtual) > kLittle || !GetMapsDocument()) return;
  GetMapsDocument()->FlushCaches();
  GetMapsDocument()->CloseAllCharts();
}

bool TrApplication::SaveMapData() {
  const bool dictionaries = !GetResCatalog() || GetResCatalog()->SaveDictionaries();
  const bool atlas = !GetMapsDocument() || GetMapsDocument()->WriteAtlas();
  return dictionaries && atlas;
}

// The car and the device

CarPosition TrApplication::GetCarPosition() const {
  if (!View()) return {};
  const NaviState& navi = View()->Params().navi;
  const bool isKnown = navi.position == NaviState::kFix || navi.position == NaviState::kOtherFix;
  return isKnown ? CarPosition{navi.fix, navi.speedKmh} : CarPosition{};
}

void TrApplication::Minimize() { PushHostCommand("Minimize"); }
bool TrApplication::IsMinimized() const { return GetCoreContext().minimized; }
void TrApplication::StartInetRadio() { PushHostCommand("InetRadio"); }
void TrApplication::StartSpeechRecognize() { PushHostCommand("SpeechRecognize"); }
void TrApplication::StartProgramUpdate() { PushHostCommand("ProgramUpdate"); }
void TrApplication::ShowExternalQuickMenu() { PushHostCommand("ExternalQMenu"); }

void TrApplication::RequestScreenChange() {
  const GraphicsDevice screen = GetGraphicsDevice();
  PushHostCommand("ScreenCmdToChange " + std::to_string(screen.width) + " " + std::to_string(screen.height));
}

bool TrApplication::ShowPopupWindow(jGraphics& picture, const MapRect& place) {
  platform::Window* window = GetCoreContext().window;
  MapRect shown = place;
  shown.Intersect({place.left, place.top, place.left + picture.GetWidth(), place.top + picture.GetHeight()});
  return window && !shown.IsEmpty() &&
         window->PresentPopup(picture.GetRow(0), picture.GetWidth(),
                              {shown.left, shown.top, shown.right, shown.bottom});
}

// The program's life

void TrApplication::InitChartListeners() {
  static ScreenNews news;
  if (View()) View()->AddViewListener(&news);
}

void TrApplication::OnTimer() { RepeatZoom(); }

void TrApplication::ShowBottomPanel() {
  if (GetStatusBarItems() & kBarStatus) bottomPanelHidden_ = false;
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
