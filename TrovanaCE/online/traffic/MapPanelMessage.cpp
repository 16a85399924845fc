#include "online/traffic/MapPanelMessage.h"

#include "core/TrApp.h"
#include "navi/screen/TrMapScreen.h"
#include "platform/Clock.h"
#include "skin/TrResources.h"

namespace {

constexpr uint32_t kStepMs = 1000;
constexpr int kStepPercent = 5;

}  // namespace

void MapPanelMessage::Show(std::u16string_view panel, std::u16string_view text) {
  TrMapScreen* const screen = GetApp().GetMapScreen();
  if (!screen) return;
  panel_ = panel;
  stepTick_ = platform::TickCount();
  percent_ = 0;
  GetApp().PlaySound(u"bzdyn");
  GetApp().SetWaitProgress(percent_);
  GetSkinResources().SetString(u"MB_TextVal", Localize(text));
  screen->ShowMenuPanel(panel_);
  GetApp().RedrawMap(true);
}

void MapPanelMessage::Tick() {
  if (!stepTick_ || platform::TickCount() - *stepTick_ <= kStepMs) return;
  stepTick_.reset();
  TrMapScreen* const screen = GetApp().GetMapScreen();
  if (!screen || !screen->IsCurrentPanel(panel_)) return;
  percent_ += kStepPercent;
  if (percent_ <= 100) {
    stepTick_ = platform::TickCount();
  } else {
    percent_ = 0;
    screen->HideMenuPanel(panel_);
  }
  GetApp().SetWaitProgress(percent_);
  GetApp().RedrawMap(true);
}
