// The on-screen keyboard and the edit line of a layout control.
#include <utility>

#include "controls/keyboard/Keyboard.h"
#include "controls/keyboard/KeyboardDefinitions.h"
#include "platform/Clock.h"
#include "skin/ScreenPalette.h"
#include "skin/cells/EditBoxCell.h"

namespace {

constexpr uint32_t kFirstRepeatMs = 700;
constexpr uint32_t kNextRepeatMs = 100;

// It is never destroyed, since static objects may hold keyboards until the program ends.
std::vector<Keyboard*>& LiveKeyboards() {
  static auto* keyboards = new std::vector<Keyboard*>;
  return *keyboards;
}

}  // namespace

std::shared_ptr<EditBoxCell>& CurrentEditBox() {
  static std::shared_ptr<EditBoxCell> editBox;
  return editBox;
}

Keyboard::Keyboard() { LiveKeyboards().push_back(this); }

Keyboard::~Keyboard() { std::erase(LiveKeyboards(), this); }

CellPtr Keyboard::GetKeyboardLayoutTree(std::u16string_view layout) {
  const std::u16string variant = GetLayoutVariantName(layout);
  if (const auto known = keyboardTrees_.find(variant); known != keyboardTrees_.end()) return known->second;
  const CellPtr tree = std::make_shared<TextCell>(this, nullptr);
  if (tree->LoadLayout(variant)) keyboardTrees_[variant] = tree;
  return tree;
}

std::shared_ptr<KeyboardLayoutCell> Keyboard::GetKeysCell() const {
  return keyboardTree_ ? keyboardTree_->Find<KeyboardLayoutCell>(u"keyboard") : nullptr;
}

void Keyboard::ShowKeyboard() {
  const KeyboardDefinition* definition = root_ ? ChooseKeyboardDefinition() : nullptr;
  if (!definition) return;
  const CellPtr tree = GetKeyboardLayoutTree(definition->layout);
  if (tree != keyboardTree_) {
    DismissKeyPopup();
    if (keyboardTree_) keyboardTree_->RemoveFromParent();
    keyboardTree_ = tree;
    const CellPtr place = Find(u"KeyboardRoot");
    (place ? place : root_)->AppendChild(tree);
  }
  if (const auto keys = GetKeysCell()) {
    keys->SetKeys(definition->items);
    keys->SetVisible(true);
  }
  tree->SetVisible(true);
  ShowKeyboardRoot(true);
}

void Keyboard::HideKeyboard() {
  DismissKeyPopup();
  if (const auto keys = GetKeysCell()) keys->SetVisible(false);
  if (keyboardTree_) keyboardTree_->SetVisible(false);
  ShowKeyboardRoot(false);
}

void Keyboard::ShowKeyboardRoot(bool visible) {
  const CellPtr place = Find(u"KeyboardRoot");
  if (!place || !place->GetParent()) return;
  const bool holdsMore = place->GetChildren().size() > (keyboardTree_ ? 1u : 0u);
  if (!holdsMore) place->SetVisible(visible);
}

bool Keyboard::DismissKeyPopup() {
  const auto keys = GetKeysCell();
  return keys && keys->HidePressedView();
}

void Keyboard::UpdateAllKeyboards() {
  for (Keyboard* keyboard : LiveKeyboards()) {
    if (!keyboard->IsKeyboardHidden()) keyboard->ShowKeyboard();
  }
}

void Keyboard::RequestKeyboardType(std::u16string_view type) {
  SetKeyboardTypeForAll(type == u"Restore" ? GetPreviousKeyboardType() : type);
}

bool Keyboard::UsesSystemPanel() const {
  const KeyboardDefinition* definition = GetCurrentKeyboardDefinition();
  return definition && (definition->flags & KeyboardDefinition::kSystemPanel);
}

void Keyboard::BindEditBox(std::function<void(EditBoxCell&)> listener) {
  if (!root_) return;
  std::shared_ptr<EditBoxCell>& current = CurrentEditBox();
  if (const auto own = Find<EditBoxCell>(u"editbox"); own && own != current) {
    own->SetListener(nullptr);
    own->SetMasked(false);
    // A password is never carried over to another edit line.
    const bool carryOver = current && !current->IsMasked();
    own->SetEditText(carryOver ? current->GetEditText() : std::u16string());
    own->SetCompletion(carryOver ? current->GetCompletion() : EditBoxCell::Completion{});
    current = own;
  }
  editBox_ = current;
  if (editBox_) editBox_->SetListener(std::move(listener));
}

void Keyboard::TypeKey(char16_t code, bool replace) {
  repeat_.reset();
  overlay_ = {};
  // A real keyboard also sends Escape, Tab and their like as characters.
  const bool isText = code >= u' ' && code != u'\x7F';
  if (const auto editBox = editBox_; editBox && (isText || code == kBackspaceChar)) editBox->OnChar(code, replace);
}

void Keyboard::StartKeyRepeat(char16_t code) { repeat_ = KeyRepeat{code, platform::TickCount(), kFirstRepeatMs}; }

bool Keyboard::RepeatKey() {
  const uint32_t now = platform::TickCount();
  const auto editBox = editBox_;
  if (!repeat_ || !editBox || now - repeat_->sinceTick <= repeat_->delayMs) return false;
  repeat_->sinceTick = now;
  repeat_->delayMs = kNextRepeatMs;
  editBox->OnChar(repeat_->code, false);
  overlay_ = GetScreenRect();
  if (editBox->GetEditText().empty()) repeat_.reset();
  return true;
}
