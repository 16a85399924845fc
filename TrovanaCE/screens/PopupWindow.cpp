#include "screens/PopupWindow.h"

#include <algorithm>

#include "TrUtils/logs/ErrorLog.h"
#include "controls/dialogs/TrPanel.h"
#include "core/TrApp.h"

namespace {

constexpr MapRect kPlace = {100, 150, 166, 248};
constexpr std::u16string_view kSilentSounds[] = {u"tick", u"bzdyn", u"errorupdate"};

}  // namespace

void PopupWindow::OnSoundPlayed(std::u16string_view name) {
  const TrApp& app = GetApp();
  if (std::ranges::count(kSilentSounds, name) > 0 || !app.IsMinimized() || IsActive() || !app.IsSoundPopup()) return;
  SetRect(kPlace);
  ShowModeless();
}

void PopupWindow::Refresh() {
  if (!shown_) {
    TrPanel::SetAllPanelsLoaded(false);
    shown_ = OnInit();
    SetOpen(shown_);
    if (shown_) ApplyMenuRect();
  }
  jGraphics* surface = GetScreenSurface();
  if (!shown_ || !surface) return;
  OnPaint();
  GetApp().ShowPopupWindow(*surface, GetRect());
}

void PopupWindow::OnClose() {
  LogText("OnDestroy()");
  SetOpen(false);
  shown_ = false;
}
