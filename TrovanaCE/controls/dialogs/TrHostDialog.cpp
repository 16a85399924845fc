#include "controls/dialogs/TrHostDialog.h"

#include "controls/lists/ListItem.h"
#include "core/TrApp.h"
#include "platform/Clock.h"

namespace {

constexpr uint32_t kControlPeriodMs = 10;

}  // namespace

TrHostDialog::TrHostDialog(TrDialog* owner) : TrDialog(owner) {
  SetControlFeedback(ControlFeedback::kNone);
  SetActionHandler(u"StdButtonClose", [this] { EndDialog(kDialogCancel); });
}

MapRect TrHostDialog::GetClientRect() const {
  return {0, 0, GetRect().right - GetRect().left, GetRect().bottom - GetRect().top};
}

// Actions

void TrHostDialog::SetActionHandler(std::u16string_view name, std::function<void()> handler) {
  actionHandlers_[std::u16string(name)] = std::move(handler);
}

bool TrHostDialog::RunActionHandler(std::u16string_view name) {
  const auto found = actionHandlers_.find(name);
  if (found == actionHandlers_.end()) return false;
  const std::function<void()> handler = found->second;  // It is copied, because it may replace itself.
  handler();
  return true;
}

void TrHostDialog::DispatchAction(ListItem* item) {
  if (item && !RunActionHandler(item->name)) OnItemAction(*item);
}

void TrHostDialog::OnItemAction(ListItem& item) {
  if (const auto control = rootControl_) control->Notify(&item);
}

// Layout and painting

bool TrHostDialog::OnInit() {
  SetTimer(kControlTimer, kControlPeriodMs);
  return true;
}

void TrHostDialog::OnSize(int width, int height) { SetDialogClientArea({0, 0, width, height}); }

// The background is restored first, because a layout may be translucent or leave parts of the screen free.
void TrHostDialog::OnPaint() {
  jGraphics& surface = *GetScreenSurface();
  PrepareSurface(surface, GetRect());
  if (const auto control = rootControl_) control->Paint(GetClientRect(), surface);
}

void TrHostDialog::OnTimer(uint32_t id) {
  if (id == kControlTimer) TickControl();
}

// Input. A handler may replace the root control, so each of these keeps a reference to the control that it calls.

void TrHostDialog::OnMouseDown(ScreenPoint point) {
  lastDownTick_ = platform::TickCount();
  if (point.x < 0 || point.y < 0) return EndDialog(kDialogCancel);
  const auto control = rootControl_;
  if (!control || control->OnMouseDown(point) == ControlAnswer::kIgnored) return;
  if (GetControlFeedback() == ControlFeedback::kKeyPressed) GetApp().PlayTick();
  Paint();
}

void TrHostDialog::OnMouseMove(ScreenPoint point) {
  const auto control = rootControl_;
  if (control && control->OnMouseMove(point) != ControlAnswer::kIgnored) Paint();
}

void TrHostDialog::OnMouseUp(ScreenPoint point) {
  lastUpTick_ = platform::TickCount();
  const auto control = rootControl_;
  const ControlAnswer answer = control ? control->OnMouseUp(point) : ControlAnswer::kIgnored;
  if (answer == ControlAnswer::kActivated) {
    ListItem* item = control->GetActivatedItem();
    control->SetActivatedItem(nullptr);
    control->SetFocusedItem(nullptr);
    DispatchAction(item);
  }
  if (answer != ControlAnswer::kIgnored) Paint();
}

void TrHostDialog::OnKeyDown(int key) {
  if (key == kKeyEscape) {
    OnBack();
  } else if (key == kKeyEnter) {
    OnEnter();
  } else if (!IsArrowKey(key) || !OnArrowKey(key)) {
    return;
  }
  Paint();
}

void TrHostDialog::OnEnter() {
  if (const auto control = rootControl_) DispatchAction(control->GetFocusedItem());
}

void TrHostDialog::OnBack() { OnAction(u"StdButtonBack"); }
