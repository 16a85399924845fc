#include "controls/dialogs/TrKeyboardHost.h"

#include <set>

#include "TrUtils/text/Format.h"
#include "controls/keyboard/Keyboard.h"
#include "controls/keyboard/KeyboardRegistry.h"
#include "skin/ScreenPalette.h"
#include "skin/TrResources.h"

namespace {

uint32_t currentGeneration = 0;

std::set<const Keyboard*>& HeldKeyboards() {
  // It is never destroyed, because static dialogs may outlive any other static.
  static auto& held = *new std::set<const Keyboard*>;
  return held;
}

std::shared_ptr<Keyboard> TakeKeyboard(std::u16string_view layoutName) {
  std::shared_ptr<Keyboard> keyboard = KeyboardRegistry::Get(layoutName);
  if (keyboard && HeldKeyboards().contains(keyboard.get())) {
    keyboard = std::make_shared<Keyboard>();
    if (!keyboard->Load(layoutName, GetScreenRect())) return nullptr;
  }
  if (keyboard) HeldKeyboards().insert(keyboard.get());
  return keyboard;
}

}  // namespace

TrKeyboardHost::TrKeyboardHost(TrDialog* owner) : TrHostDialog(owner) {}
TrKeyboardHost::~TrKeyboardHost() { ReleaseKeyboard(); }

// The layout

void TrKeyboardHost::ForgetLayouts() {
  KeyboardRegistry::Init();
  ++currentGeneration;
}

bool TrKeyboardHost::IsLayoutForgotten() const { return keyboard_ && generation_ != currentGeneration; }

bool TrKeyboardHost::BindKeyboard(std::u16string_view layoutName) {
  if (!keyboard_ || layoutName != layoutName_ || IsLayoutForgotten()) {
    generation_ = currentGeneration;
    std::shared_ptr<Keyboard> next = TakeKeyboard(layoutName);
    if (!next) return false;
    ReleaseKeyboard();
    keyboard_ = std::move(next);
    layoutName_ = layoutName;
    keyboard_->ClearCellStates();
  }
  keyboard_->SetOwner(this);
  keyboard_->SetHandler(itemHandler_);
  keyboard_->RefreshAll();
  SetRootControl(keyboard_);
  StartAutoHide();
  OnLayoutBound();
  return true;
}

// The registry keeps the keyboard, which must not call this dialog any more.
void TrKeyboardHost::ReleaseKeyboard() {
  if (!keyboard_) return;
  HeldKeyboards().erase(keyboard_.get());
  keyboard_->SetHandler(nullptr);
  keyboard_->SetOwner(nullptr);
  keyboard_.reset();
}

void TrKeyboardHost::SetItemHandler(ItemActionHandler* handler) {
  itemHandler_ = handler;
  if (keyboard_) keyboard_->SetHandler(handler);
}

void TrKeyboardHost::RefreshCells() {
  if (keyboard_) keyboard_->RefreshAll();
}

void TrKeyboardHost::OnLoopClosed() {
  if (keyboard_) keyboard_->SetFocus(nullptr);
}

// Timers

void TrKeyboardHost::StartAutoHide() {
  KillTimer(kAutoHideTimer);
  const int32_t periodMs = WcsParseInt(GetSkinResources().Peek(u"@autohide", u""));
  if (periodMs > 0) SetTimer(kAutoHideTimer, static_cast<uint32_t>(periodMs));
}

void TrKeyboardHost::OnTimer(uint32_t id) {
  if (id != kAutoHideTimer) return TrHostDialog::OnTimer(id);
  KillTimer(id);
  EndDialog(kDialogCancel);
}

void TrKeyboardHost::TickControl() {
  const auto keyboard = keyboard_;
  if (keyboard && keyboard->OnTimer()) Paint();
}

// Input

bool TrKeyboardHost::OnAction(std::u16string_view name) {
  if (!RunActionHandler(name)) DefaultAction();
  return false;
}

void TrKeyboardHost::OnKeyPress(char16_t character) {
  if (const auto keyboard = keyboard_) {
    // For whoever types on real keys, Enter ends the text.
    if (character >= u' ' && keyboard->HasFocusedKey()) keyboard->SetFocus(nullptr);
    keyboard->TypeKey(character, false);
  }
  Paint();
}

void TrKeyboardHost::FocusStart() { keyboard_->FocusFirst(); }

void TrKeyboardHost::OnEnter() {
  const auto keyboard = keyboard_;
  if (!keyboard) return;
  if (!keyboard->RestoreFocus()) return FocusStart();
  keyboard->ClickFocused(CellEvent::kPress);
  keyboard->ClickFocused(CellEvent::kClick);
}

bool TrKeyboardHost::OnArrowKey(int key) {
  if (!keyboard_) return false;
  // The first key only shows where the focus is.
  if (keyboard_->FindFocusedCell()) {
    keyboard_->MoveFocus(key, true);
  } else {
    FocusStart();
  }
  return true;
}
