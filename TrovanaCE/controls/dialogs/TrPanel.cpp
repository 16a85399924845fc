#include "controls/dialogs/TrPanel.h"

#include <algorithm>
#include <utility>

#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/text/drawText.h"
#include "controls/dialogs/QuickMenu.h"
#include "controls/dialogs/QuickMenuDialog.h"
#include "controls/dialogs/SkinMenus.h"
#include "controls/keyboard/Keyboard.h"
#include "core/TrApp.h"
#include "skin/ScreenPalette.h"
#include "skin/TrResources.h"

namespace {

std::vector<TrPanel*> panels;

}  // namespace

TrPanel::TrPanel(std::u16string_view screenName) : TrSkinDialog(nullptr, screenName) { panels.push_back(this); }
TrPanel::~TrPanel() { std::erase(panels, this); }

// Content

bool TrPanel::Load() {
  if (loaded_ && !IsLayoutForgotten()) return true;
  History().clear();
  SetRect(GetScreenRect());
  loaded_ = LoadKeyboardLayout(GetScreenName());
  hasMenuTexts_ = GetSkinResources().HasMenuTexts(GetScreenName());
  if (loaded_) ApplyMenuRect();
  return loaded_;
}

bool TrPanel::Refresh() {
  if (!Load()) return false;
  Activate();
  const TrResources::ShownMenu shown(Texts());
  if (hasMenuTexts_) ReadMenu(GetScreenName());  // Its items show settings, which may have changed.
  CatchUp();
  return true;
}

void TrPanel::Unload() { loaded_ = false; }

void TrPanel::OnSize(int, int) { loaded_ = false; }

// Drawing

void TrPanel::DrawOn(jGraphics& graphics) {
  if (!GetKeyboard() || !Load()) return;
  const TrResources::ShownMenu shown(Texts());
  SetFont(graphics, u"NONAME", {}, 10);
  GetKeyboard()->Paint(GetRect(), graphics);
}

void TrPanel::DrawInto(jGraphics& target) {
  jGraphics* surface = GetScreenSurface();
  if (!surface || !GetKeyboard() || !Load()) return;
  MapRect area = GetKeyboard()->GetUpdateRect();
  area.Intersect(GetScreenRect());
  if (area.IsEmpty()) return;
  const TrResources::ShownMenu shown(Texts());
  PrepareSurface(*surface, area);
  surface->SetClip(area);
  GetKeyboard()->Paint(area, *surface);
  surface->SetClip(GetScreenRect());
  if (&target != surface) target.Blit(*surface, area, area.left, area.top);
}

// Input

bool TrPanel::PanelPointerDown(ScreenPoint point) {
  if (!loaded_) return false;
  const TrResources::ShownMenu shown(Texts());
  const auto keyboard = GetKeyboard();
  return keyboard && keyboard->OnMouseDown(point) == ControlAnswer::kUsed;
}

bool TrPanel::PanelPointerUp(ScreenPoint point) {
  if (!loaded_) return false;
  const TrResources::ShownMenu shown(Texts());
  const auto keyboard = GetKeyboard();
  return keyboard && keyboard->OnMouseUp(point) == ControlAnswer::kUsed;
}

void TrPanel::OnKeyDown(int key) {
  const TrResources::ShownMenu shown(Texts());
  TrSkinDialog::OnKeyDown(key);
}

bool TrPanel::PanelPointerQuery(ScreenPoint point) {
  return loaded_ && GetKeyboard() && GetKeyboard()->Contains(point);
}

bool TrPanel::OnAction(std::u16string_view name) {
  if (IsGoAction(name)) return false;
  RunMapAction(ResolveAction(name));
  return true;
}

bool TrPanel::OnActionPressed(std::u16string_view name) {
  if (IsGoAction(name)) return false;
  SetAction(ResolveAction(name) + u"_MD");
  RunMapAction(GetAction());
  return true;
}

void RunMapAction(std::u16string action) {
  // A command may name another to run next. Real chains are short, and the limit ends a cycle.
  constexpr int kMaxChain = 16;
  for (int step = 0; step < kMaxChain && !action.empty(); ++step) {
    if (OpensMenus(action)) {
      GetApp().ShowScreen(nullptr, action);
      return TrPanel::SetAllPanelsLoaded(false);
    }
    if (const int slot = QuickMenuSlotOfKey(action)) {
      EditQuickMenuSlot(slot, nullptr);
      return GetApp().RedrawMap(true);
    }
    std::u16string next;
    if (GetApp().ExecuteCommand(nullptr, action, &next)) return;
    action = std::move(next);
  }
}

// All panels at once

const std::vector<TrPanel*>& TrPanel::GetAllPanels() { return panels; }

void TrPanel::SetAllPanelsLoaded(bool loaded) {
  for (TrPanel* panel : panels) panel->loaded_ = loaded;
}

void TrPanel::SetAllPanelsRect(const MapRect& rect) {
  for (TrPanel* panel : panels) panel->SetRect(rect);
}
