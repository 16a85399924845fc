#include "controls/lists/ListControl.h"

#include <algorithm>
#include <set>
#include <utility>

#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "controls/lists/ScrollListElement.h"
#include "core/TrApp.h"
#include "skin/LetterCase.h"
#include "skin/SEngine.h"
#include "skin/TrResources.h"
#include "skin/cells/EditBoxCell.h"
#include "skin/cells/KeyboardCells.h"

namespace {

constexpr uint32_t kLargestCount = 999;

std::u16string ResultCountText(int count, int limit, bool more) {
  if (count <= 0) return {};
  const auto hits = static_cast<uint32_t>(count);
  if (hits > kLargestCount) return FormatWide(u">%d", kLargestCount);
  if (hits >= static_cast<uint32_t>(limit)) return FormatWide(u">%d", limit);
  return FormatWide(more ? u">%d" : u"%d", count);
}

// Returns the names of the keys that can continue the text.
std::set<std::u16string_view> UsableKeys(const KeyMap& keys, std::u16string_view letters, std::u16string_view typed) {
  std::set<std::u16string_view> usable;
  for (const char16_t letter : letters) usable.insert(keys.FindKeyName(letter));
  if (typed.empty()) return usable;
  // The key that was just typed may have to step on to another of its characters.
  const auto last = keys.keys.find(keys.FindKeyName(ToSmallLetters(typed).back()));
  if (last != keys.keys.end() && last->second.lower.size() > 1) usable.insert(last->first);
  return usable;
}

}  // namespace

ListControl::ListControl() {
  RegisterCommand(u"Backspace", [this] {
    OnKeyPress(kBackspaceChar);
    return true;
  });
  for (const auto* name : {u"ScrollUp", u"ScrollLeft"}) RegisterCommand(name, [this] { return PageBack(); });
  for (const auto* name : {u"ScrollDown", u"ScrollRight"}) RegisterCommand(name, [this] { return PageForward(); });
  for (const auto* name : {u"cursorleft", u"cursorright"}) RegisterCommand(name, [] { return true; });
}

ListControl::~ListControl() { Detach(); }

// ---- Setting up

// The layout outlives this control, and must keep nothing that calls back into it.
void ListControl::Detach() {
  if (const auto editBox = std::exchange(editBox_, nullptr)) editBox->SetListener(nullptr);
  if (const auto list = std::exchange(list_, nullptr)) {
    list->SetOnMoreItems(nullptr);
    list->SetOnLayout(nullptr);
    list->SetKeepSelection(false);
    list->SetSource(nullptr);
    list->SetItemFactory(nullptr);
  }
  if (keyboard_) {
    keyboard_->SetEditBox(nullptr);
    keyboard_->HideKeyboard();
  }
}

void ListControl::SetKeyboard(std::shared_ptr<Keyboard> keyboard) {
  if (keyboard == keyboard_) return;
  Detach();
  keyboard_ = std::move(keyboard);
}

void ListControl::SetKeyboardControls(std::u16string_view showWhenTrue, std::u16string_view showWhenFalse) {
  showWhenTrue_ = showWhenTrue;
  showWhenFalse_ = showWhenFalse;
}

GridResult ListControl::Load(const MapRect& rect, uint32_t flags) {
  Attach(rect, flags);
  return GridResult::kOk;
}

void ListControl::Attach(const MapRect& /*rect*/, uint32_t flags) {
  if (!keyboard_) return;
  list_ = keyboard_->Find<ScrollListElement>(u"list");
  if (list_) {
    list_->SetOnMoreItems([this] { OnMoreItems(); });
    list_->SetOnLayout([this] { UpdateNextButton(); });
    list_->SetItemFactory(itemFactory_);
    list_->SetSource(source_);
    list_->SetKeepSelection(true);
    ListControl::ShowList();
  }
  if (flags & kKeyboardHidden) {
    keyboard_->HideKeyboard();
  } else {
    keyboard_->ShowKeyboard();
  }
  ConnectEditBox();
}

void ListControl::ConnectEditBox() {
  if (!keyboard_) return;
  if (editBox_) editBox_->SetListener(nullptr);
  keyboard_->BindEditBox([this](EditBoxCell& line) { Query(std::u16string(line.GetEditText())); });
  editBox_ = keyboard_->GetEditBox();
}

// ---- Typing

std::u16string ListControl::GetQueryText() const { return editBox_ ? editBox_->GetEditText() : std::u16string(); }

void ListControl::SetQueryText(std::u16string_view text) {
  if (editBox_) {
    editBox_->SetEditText(text);  // Its listener runs the query.
  } else {
    Query(text);
  }
}

void ListControl::Query(std::u16string_view text) {
  if (source_) source_->Query(text);
  if (!text.empty()) SelectNextHit();
}

void ListControl::OnKeyPress(char16_t code) {
  if (keyboard_) keyboard_->TypeKey(code, false);
}

void ListControl::SetEditHint(int position, int accepted) {
  if (!editBox_) return;
  if (editBox_->GetEditText().empty() || position == kNone || HitCount() == 0) return editBox_->SetCompletion({});
  editBox_->SetCompletion({fixedHint_.empty() ? source_->GetRow(0).name : fixedHint_, position, accepted});
}

void ListControl::UpdateKeyboardKeys(std::u16string_view letters, int minLength) {
  const auto keysCell = keyboard_ && minLength >= 0 ? keyboard_->GetKeysCell() : nullptr;
  if (!keysCell) return;
  const KeyMap& keys = keysCell->GetKeyMap();
  const std::set<std::u16string_view> usable = UsableKeys(keys, letters, GetQueryText());
  // A key is known here by its action, so one with an action of another name, like the backspace key, stays enabled.
  keysCell->ForEachCell([&](LayoutCell& cell) {
    if (!cell.HasAction() || !cell.AsTextCell()) return;
    const std::u16string_view action = cell.AsTextCell()->GetContent().GetInvoke();
    if (keys.keys.contains(action)) cell.SetEnabled(letters == u"*" || usable.contains(action));
  });
}

void ListControl::SetResultCount(int count, int limit, bool more) {
  GetSkinResources().SetString(u"kbd_search_res_num_txt", ResultCountText(count, limit, more));
  RefreshLabel(u"SeacrhResNum");
}

// ---- The hits

int ListControl::HitCount() const { return source_ ? source_->GetCount() : 0; }

int ListControl::GetSelectedIndex() const { return list_ ? list_->GetSelectedIndex() : kNone; }

int ListControl::GetSelectedRecordIndex() const {
  const int row = GetSelectedIndex();
  if (!source_ || row == kNone) return row;
  return row < HitCount() ? static_cast<int>(source_->GetIndex(row)) : kNone;
}

const SEngineItem* ListControl::GetSelectedRecord() const {
  const int index = source_ ? GetSelectedRecordIndex() : kNone;
  if (index == kNone || static_cast<size_t>(index) >= source_->GetItemCount()) return nullptr;
  return &source_->GetItem(static_cast<uint32_t>(index));
}

bool ListControl::SelectNextHit() {
  if (!list_ || HitCount() == 0) return false;
  list_->SelectNext();
  return true;
}

bool ListControl::SelectPreviousHit() {
  if (!list_ || HitCount() == 0) return false;
  list_->SelectPrevious();
  return true;
}

bool ListControl::SelectPrevious() {
  SelectPreviousHit();
  return true;
}

bool ListControl::SelectNext() {
  SelectNextHit();
  return true;
}

void ListControl::ClearSelection() {
  if (list_) list_->ClearSelection();
}

bool ListControl::UpdateNextButton() {
  if (!keyboard_) return false;
  const bool enabled = !source_ || (HitCount() > 0 && !GetQueryText().empty()) || GetSelectedRecord();
  keyboard_->SetItemEnabled(u"StdButtonNext", enabled);
  return enabled;
}

void ListControl::OnListItemEvent(int row) {
  if (std::exchange(lastEventRow_, row) != row || !keyboard_) return;
  GetApp().PlayTick();
  keyboard_->SendAction(doneCommand_);
}

// ---- Paging

bool ListControl::PageBack() {
  const int lastPage = std::max(HitCount() - 1, 0) / kPageStep * kPageStep;
  pagePos_ = HitCount() == 0 || pagePos_ < kPageStep ? lastPage : pagePos_ - kPageStep;
  return true;
}

bool ListControl::PageForward() {
  pagePos_ = pagePos_ + kPageStep < HitCount() ? pagePos_ + kPageStep : 0;
  return true;
}

void ListControl::SetPagePos(int position) {
  if (source_) pagePos_ = position;
}

// ---- Visibility

void ListControl::HideKeyboard() {
  if (keyboard_) keyboard_->HideKeyboard();
}

void ListControl::ShowKeyboard() {
  if (keyboard_) keyboard_->ShowKeyboard();
}

void ListControl::HideList() {
  if (!list_) return;
  list_->SetVisible(false);
  list_->StopFling();
}

void ListControl::ShowList() {
  if (list_) list_->SetVisible(true);
}

void ListControl::ShowAlternate(bool flag) {
  if (!keyboard_ || showWhenTrue_.empty()) return;
  const auto show = [this](const std::u16string& name, bool visible) {
    if (const CellPtr cell = name.empty() ? nullptr : keyboard_->Find(name)) cell->SetVisible(visible);
  };
  show(showWhenTrue_, flag);
  show(showWhenFalse_, !flag);
}

void ListControl::RefreshLabel(std::u16string_view cellName) {
  if (const CellPtr label = keyboard_ ? keyboard_->Find(cellName) : nullptr) label->RequestRefresh();
}

void ListControl::Paint(const MapRect& rect, jGraphics& target) {
  if (!keyboard_) return;
  keyboard_->RefreshAll();
  keyboard_->Paint(rect, target);
}

// ---- Input

bool ListControl::DispatchCommand(std::u16string_view name) {
  if (!RunCommand(name).value_or(false) && keyboard_) keyboard_->SendAction(name);
  return true;
}

bool ListControl::IsListCommand(std::u16string_view name) {
  return SameWord(name, u"backspace") || SameWord(name, u"scrollup") || SameWord(name, u"scrolldown");
}

bool ListControl::OnArrowKey(int32_t key) {
  if (key == kKeyUp) return SelectPreviousHit();
  if (key == kKeyDown) return SelectNextHit();
  return key == kKeyLeft || key == kKeyRight;
}

ControlAnswer ListControl::OnMouseDown(ScreenPoint point) {
  swipeStart_ = point;
  return keyboard_ ? keyboard_->OnMouseDown(point) : ControlAnswer::kIgnored;
}

ControlAnswer ListControl::OnMouseMove(ScreenPoint point) {
  if (!swipeStart_) return ControlAnswer::kIgnored;
  const Swipe swipe = ClassifySwipe(*swipeStart_, point);
  const bool pages = (swipe.up || swipe.down) && HitCount() > kPageStep;
  if (!pages && !swipe.left && !swipe.right) return ControlAnswer::kIgnored;
  swipeStart_.reset();
  if (!pages) {
    SetControlFeedback(ControlFeedback::kNone);
  } else if (swipe.up ? PageForward() : PageBack()) {
    SetControlFeedback(swipe.up ? ControlFeedback::kSwipedForward : ControlFeedback::kSwipedBack);
  } else {
    return ControlAnswer::kIgnored;
  }
  return ControlAnswer::kUsed;
}

ControlAnswer ListControl::OnMouseUp(ScreenPoint point) {
  swipeStart_.reset();
  return keyboard_ ? keyboard_->OnMouseUp(point) : ControlAnswer::kIgnored;
}

bool ListControl::OnScroll(int32_t delta) {
  SetControlFeedback(delta < 0 ? ControlFeedback::kWheeledForward : ControlFeedback::kWheeledBack);
  return delta < 0 ? PageForward() : PageBack();
}
