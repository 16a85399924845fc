#include "skin/cells/KeyboardCells.h"

#include <algorithm>
#include <cstdlib>

#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/WideString.h"
#include "platform/Clock.h"
#include "skin/LetterCase.h"
#include "skin/ScreenPalette.h"
#include "skin/cells/EditBoxCell.h"

namespace {

constexpr size_t kMaxKeyChars = 4;
constexpr uint32_t kMultiTapMs = 750;

constexpr std::u16string_view kShiftKey = u"key_shift";
constexpr std::u16string_view kBackspaceKey = u"key_backspace";
constexpr std::u16string_view kSwitchKey = u"key_showkeyboard";

// A sliding finger passes over these keys.
bool IsControlKey(std::u16string_view name) {
  constexpr std::u16string_view kControlKeys[] = {kShiftKey, kBackspaceKey, kSwitchKey, u"key_right", u"key_left"};
  return std::ranges::any_of(kControlKeys, [name](std::u16string_view key) { return SameWord(name, key); });
}

// A lower score is better. Left and right prefer the same row, up and down the nearest row. Keys in the opposite
// direction come last.
int64_t ArrowScore(const MapRect& from, int key, const MapRect& to) {
  enum { kLeft = 37, kUp, kRight, kDown };
  constexpr int64_t kRow = 4096;
  const auto sideways = [&](int64_t step) {
    return step + (step < 0 ? kRow : 0) + kRow * std::abs((from.top + from.bottom) / 2 - (to.top + to.bottom) / 2);
  };
  const auto vertically = [&](int64_t step) {
    return kRow * (step + (step <= 0 ? kRow : 0)) + std::abs((from.left + from.right) / 2 - (to.left + to.right) / 2);
  };
  switch (key) {
    case kLeft:
      return sideways(from.right - to.right);
    case kRight:
      return sideways(to.left - from.left);
    case kUp:
      return vertically(from.bottom - to.bottom);
    case kDown:
      return vertically(to.top - from.top);
    default:
      return 0;
  }
}

}  // namespace

bool ArrowNeighbourLess(const MapRect& current, int key, const MapRect& a, const MapRect& b) {
  return ArrowScore(current, key, a) < ArrowScore(current, key, b);
}

void KeyMap::SetKeyChars(std::u16string_view name, std::u16string_view characters, bool searchable) {
  KeyDef& key = keys[std::u16string(name)] = {};
  for (const char16_t c : characters.substr(0, kMaxKeyChars)) {
    key.lower += ToSmallLetter(c);
    key.upper += ToCapitalLetter(c);
    if (searchable) keyOfCharacter[ToSmallLetter(c)] = name;
  }
}

std::u16string_view KeyMap::FindKeyName(char16_t character) const {
  const auto found = keyOfCharacter.find(character);
  return found != keyOfCharacter.end() ? found->second : std::u16string_view();
}

KeyboardLayoutCell::KeyboardLayoutCell(CellHost* host, LayoutCell* parent) : TextCell(host, parent) {
  SetVisible(false);
}

// ---- The keys and their labels

bool OnScreenKeyboardCell::LoadFromXml(XmlDoc& doc) {
  if (!TextCell::LoadFromXml(doc)) return false;
  shiftKey_ = FindPart(kShiftKey);
  pressedView_ = FindPart(u"key_pressed_view");
  pressedViewPos_ = FindPart(u"key_pressed_view_pos");
  viewShown_ = true;
  HidePressedView();
  return true;
}

// The keyboard itself is never returned, because holding it as a part would be a cycle of ownership.
TextCellPtr OnScreenKeyboardCell::FindPart(std::u16string_view name) {
  TextCellPtr part = Find<TextCell>(name);
  return part.get() != this ? part : nullptr;
}

void OnScreenKeyboardCell::SetKeys(const KeyMap& keys) {
  keys_ = keys;
  Relabel();
}

void OnScreenKeyboardCell::SetShift(bool shift) {
  if (std::exchange(shift_, shift) != shift) Relabel();
  if (shiftKey_) shiftKey_->SetToggled(shift);
}

// Every button below the keyboard becomes a key, even one that has no characters.
void OnScreenKeyboardCell::Relabel() {
  ForEachCell([this](LayoutCell& cell) {
    TextCell* key = cell.AsTextCell();
    if (key && key->HasAction()) key->SetLiteralText(CharactersOf(keys_.keys[key->GetName()]));
  });
  Invalidate();
}

char16_t OnScreenKeyboardCell::CurrentChar(const KeyDef& key) const {
  return key.index < CharactersOf(key).size() ? CharactersOf(key)[key.index] : u'\0';
}

// ---- The view of the pressed key

void OnScreenKeyboardCell::TrackPointer(ScreenPoint point) {
  hotKey_ = nullptr;
  ForEachCell([&](LayoutCell& cell) {
    if (&cell == this || &cell == shownKey_.get() || !cell.IsEnabled()) return;
    if (!cell.GetFullRect().HasInside(point) || IsControlKey(cell.GetName())) return;
    const auto key = keys_.keys.find(cell.GetName());
    if (key == keys_.keys.end()) return;
    hotKey_ = cell.shared_from_this();
    ShowPressedView(key->second, cell);
  });
}

void OnScreenKeyboardCell::ShowPressedView(const KeyDef& key, LayoutCell& cell) {
  shownChar_ = CurrentChar(key);
  if (!pressedView_ || !pressedViewPos_ || &cell == this) return;
  shownKey_ = cell.shared_from_this();
  viewShown_ = true;
  pressedView_->SetEnabled(true);
  pressedView_->SetLiteralText({&shownChar_, shownChar_ != 0 ? size_t{1} : 0});
  PlacePressedView();

  MapRect covered = cell.GetFullRect();
  ++covered.bottom;
  covered.Extend(pressedView_->GetFullRect());
  if (overlayRect_ != MapRect{}) covered.Extend(overlayRect_);
  overlayRect_ = covered;
  if (CellHost* host = GetHost()) host->SetOverlayRect(&overlayRect_);
}

void OnScreenKeyboardCell::PlacePressedView() {
  const MapRect& key = shownKey_->GetFullRect();
  const int32_t width = pressedView_->GetWidth();
  const int32_t x = std::min((key.left + key.right) / 2 - width / 2, GetScreenRect().right - width);
  pressedViewPos_->MoveTo({std::max(x, 0), std::max(key.top - pressedView_->GetHeight(), 0)});
  pressedViewPos_->LayoutChildren();
}

void OnScreenKeyboardCell::PaintChildren(const MapRect& clip, jGraphics& g) {
  if (shownKey_) PlacePressedView();  // A new layout puts the view back into the corner.
  TextCell::PaintChildren(clip, g);
}

bool OnScreenKeyboardCell::HidePressedView() {
  if (!viewShown_ || !pressedView_) return false;
  viewShown_ = false;
  pressedView_->SetEnabled(false);
  pressedView_->SetText({});
  overlayRect_ = {};
  shownKey_ = nullptr;
  if (CellHost* host = GetHost()) host->SetOverlayRect(nullptr);
  return true;
}

// ---- Typing

void OnScreenKeyboardCell::MultiTap(KeyDef& key) {
  char16_t typed = CurrentChar(key);
  if (typed == 0 || typed != shownChar_) return;
  const uint32_t now = platform::TickCount();
  const bool again = key.typedLast && now - key.lastTick < kMultiTapMs;
  key.index = again ? (key.index + 1) % key.lower.size() : 0;
  if (again) typed = CurrentChar(key);
  // A key may replace only its own character, never that of another key typed in between.
  for (auto& [name, other] : keys_.keys) other.typedLast = &other == &key;
  key.lastTick = now;
  const bool replace = again && key.lower.size() > 1;
  if (CellHost* host = GetHost()) host->TypeKey(typed, replace);  // This may give the keyboard other keys.
  SetShift(false);
}

bool OnScreenKeyboardCell::HandleAction(CellEvent event, LayoutCell& sender) {
  const auto key = keys_.keys.find(sender.GetName());
  if (key == keys_.keys.end()) return false;
  const bool press = event == CellEvent::kPress;
  CellHost* host = GetHost();
  if (SameWord(key->first, kShiftKey)) {
    SetShift(press);
  } else if (SameWord(key->first, kBackspaceKey)) {
    if (host && press) host->StartKeyRepeat(kBackspaceChar);
    if (host && !press) host->TypeKey(kBackspaceChar, false);
  } else if (SameWord(key->first, kSwitchKey)) {
    const std::u16string type = sender.AsTextCell() ? sender.AsTextCell()->GetAction() : u"";
    if (host && !press && !type.empty()) host->RequestKeyboardType(type);
  } else if (press) {
    ShowPressedView(key->second, sender);
  } else {
    MultiTap(key->second);
  }
  return true;
}
