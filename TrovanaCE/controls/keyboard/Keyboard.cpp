// The layout, the pointer and the focus. The on-screen keyboard and the edit line are in KeyboardTyping.cpp.
#include "controls/keyboard/Keyboard.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "TrUtils/text/WideString.h"
#include "TrUtils/xml/XmlDoc.h"
#include "controls/lists/ScrollListElement.h"
#include "core/TrApp.h"
#include "skin/ScreenPalette.h"
#include "skin/TrResources.h"
#include "skin/cells/CellRegistry.h"
#include "skin/cells/KeyboardCells.h"

namespace {

constexpr int64_t kDragDistance = 2;  // A finger that stays this near to its press doesn't drag.
constexpr std::u16string_view kHiddenSuffix = u"_hidden";

// Offers the cells under the point to `take`, the topmost and deepest first, until it takes one.
template <class Take>
CellPtr HitTest(CellPtr top, ScreenPoint point, Take take) {
  struct Visitor : CellVisitor {
    Visitor(ScreenPoint point, Take& take) : point(point), take(take) {}
    VisitStep Enter(LayoutCell& cell) override { return covered ? VisitStep::kSkip : cell.HitTestEnter(point); }
    bool Leave(LayoutCell& cell) override {
      if (covered) return false;
      // A tap between the keys, or on a disabled one, must not reach a list that lies under the keyboard.
      covered = dynamic_cast<KeyboardLayoutCell*>(&cell) != nullptr;
      return take(cell);
    }
    ScreenPoint point;
    Take& take;
    bool covered = false;
  } visitor(point, take);
  return top ? top->VisitReverse(visitor) : nullptr;
}

// Returns the first cell that can take the keyboard focus and that `match` accepts.
template <class Match>
CellPtr FindFocusable(LayoutCell* root, Match match) {
  struct Visitor : CellVisitor {
    explicit Visitor(Match& match) : match(match) {}
    VisitStep Enter(LayoutCell& cell) override { return cell.IsSelectable() ? VisitStep::kSkip : VisitStep::kDescend; }
    bool Leave(LayoutCell& cell) override { return cell.HasAction() && !cell.IsInputBlocked() && match(cell); }
    Match& match;
  } visitor(match);
  return root ? root->Visit(visitor) : nullptr;
}

// What a screen is for comes before the ways out of it. A cell without a place of its own has that of the box around it.
enum class KeyPlace { kFirst, kUsual, kLast };
KeyPlace PlaceOf(LayoutCell& button) {
  for (LayoutCell* cell = &button; cell; cell = cell->GetParent()) {
    const std::u16string* keys =
        cell->AsTextCell() ? cell->AsTextCell()->GetContent().attributes.Find(u"keys") : nullptr;
    if (keys) return *keys == u"first" ? KeyPlace::kFirst : KeyPlace::kLast;
  }
  return KeyPlace::kUsual;
}

void SetHighlighted(LayoutCell& cell, bool on) {
  cell.SetSelected(on);
  cell.SetPressed(on);
}

// The lowest score wins. Up and down take the nearest row, left and right stay in the row; all four wrap around.
int64_t MoveScore(const MapRect& from, int32_t key, const MapRect& to) {
  constexpr int64_t kRowWeight = 10;
  constexpr int64_t kSameRowPixels = 2;
  constexpr int64_t kWrappedRow = 1 << 24;
  constexpr int64_t kWrappedColumn = 4096;
  const auto centre = [](int64_t a, int64_t b) { return (a + b) / 2; };
  if (key == kKeyUp || key == kKeyDown) {
    int64_t ahead = key == kKeyDown ? int64_t{to.top} - from.top : int64_t{from.bottom} - to.bottom;
    if (std::abs(ahead) <= kSameRowPixels) ahead = 0;
    return ahead * kRowWeight + (ahead <= 0 ? kWrappedRow : 0) +
           std::abs(centre(from.left, from.right) - centre(to.left, to.right));
  }
  const int64_t ahead = key == kKeyRight ? int64_t{to.left} - from.left : int64_t{from.right} - to.right;
  return ahead + (ahead < 0 ? kWrappedColumn : 0) +
         kWrappedColumn * std::abs(centre(from.top, from.bottom) - centre(to.top, to.bottom));
}

ControlAnswer UsedIf(bool used) { return used ? ControlAnswer::kUsed : ControlAnswer::kIgnored; }

}  // namespace

Keyboard* Keyboard::Of(const LayoutCell& cell) { return dynamic_cast<Keyboard*>(cell.GetHost()); }

bool Keyboard::Load(std::u16string_view name, const MapRect& rect) {
  RegisterCellTag(u"ScrollList", MakeCell<ScrollListElement>);
  focus_ = dragCell_ = keyboardTree_ = nullptr;
  editBox_ = nullptr;
  keyboardTrees_.clear();
  root_ = std::make_shared<TextCell>(this, nullptr);
  if (!root_->LoadLayout(name)) {
    root_ = nullptr;
    return false;
  }
  name_ = name;
  root_->Resize(rect.right - rect.left, rect.bottom - rect.top);
  TrResources& resources = GetSkinResources();
  if (resources.AreDocumentsReleased()) resources.FindNode(u"layout", name)->Clear();
  return true;
}

void Keyboard::RefreshAll() {
  if (root_) root_->ForEachCell([](LayoutCell& cell) { cell.RequestRefresh(); });
}

void Keyboard::ClearCellStates() {
  if (root_) root_->ClearHighlight();
}

void Keyboard::SetItemEnabled(std::u16string_view action, bool enabled) {
  if (!root_) return;
  root_->ForEachCell([&](LayoutCell& cell) {
    TextCell* button = cell.HasAction() ? cell.AsTextCell() : nullptr;
    if (!button || !SameWord(button->GetContent().GetInvoke(), action)) return;
    cell.ForEachCell(
        [enabled](LayoutCell& part) { part.SetEnabled(enabled); });  // The icon on a button looks off, too.
  });
}

void Keyboard::SetHandler(ItemActionHandler* handler) {
  handler_ = handler;
  overlay_ = {};
}

bool Keyboard::SendAction(std::u16string_view action) { return handler_ && handler_->OnItemClick(action); }

void Keyboard::Notify(ListItem* item) {
  if (handler_) handler_->OnControlNotify(item);
}

bool Keyboard::OnCellEvent(CellEvent event, LayoutCell& sender) {
  if (!handler_ || !sender.AsTextCell()) return false;
  std::u16string action = sender.AsTextCell()->GetAction();
  if (event == CellEvent::kPress) return handler_->OnItemNotify(action);
  if (&sender != focus_.get()) return false;
  if (action.size() > kHiddenSuffix.size() && action.ends_with(kHiddenSuffix)) {
    action.resize(action.size() - kHiddenSuffix.size());
  }
  return SendAction(action);
}

void Keyboard::Paint(const MapRect& rect, jGraphics& target) {
  if (root_) root_->Paint(rect.IsEmpty() ? root_->GetFullRect() : rect, target);
}

MapRect Keyboard::GetUpdateRect() const {
  if (overlay_ != MapRect{}) return overlay_;
  return focus_ ? focus_->GetFullRect() : dirty_;
}

void Keyboard::AddDirtyRect(const MapRect& rect) {
  dirty_.Extend(rect.left, rect.top);
  dirty_.Extend(rect.right, rect.bottom);
}

ControlAnswer Keyboard::OnMouseDown(ScreenPoint point) {
  const auto alive = weak_from_this().lock();
  // The previous press may still be open, if its release went to a screen that it opened.
  if (const CellPtr dragged = std::exchange(dragCell_, nullptr)) dragged->Drop(point);
  dragging_ = false;
  pressPoint_ = point;

  bool handled = false;
  const CellPtr found = HitTest(root_, point, [&](LayoutCell& cell) {
    if (cell.IsSelectable()) cell.SetSelected(true);
    handled = cell.OnPointerDown(point);
    return handled || cell.HasAction();
  });
  const bool focusChanged = SetFocus(found);
  if (focusChanged && found && !handled) GetApp().PlayTick();
  return UsedIf(focusChanged || found);
}

ControlAnswer Keyboard::OnMouseMove(ScreenPoint point) {
  const auto alive = weak_from_this().lock();
  if (pressPoint_ && !dragging_) {
    const ScreenPoint from = *pressPoint_;
    const int64_t dx = int64_t{point.x} - from.x;
    const int64_t dy = int64_t{point.y} - from.y;
    dragging_ =
        std::max(std::abs(dx), std::abs(dy)) > kDragDistance || dx * dx + dy * dy > kDragDistance * kDragDistance;
    if (dragging_) {
      dragCell_ =
          HitTest(root_, from, [&](LayoutCell& cell) { return IsUnderFinger(cell) && cell.OnPointerMove(from); });
    }
  }
  Drag(point);
  return UsedIf(dragCell_ != nullptr);
}

// A button takes no drag itself, and what lies behind it must not: a finger that taps rolls a little.
bool Keyboard::IsUnderFinger(const LayoutCell& cell) const {
  const LayoutCell* pressed = focus_.get();
  while (pressed && pressed != &cell) pressed = pressed->GetParent();
  return pressed || !focus_;
}

void Keyboard::Drag(ScreenPoint point) {
  const CellPtr dragged = dragCell_;
  if (!dragged) return;
  dragged->TrackPointer(point);
  if (CellPtr child = dragged->GetTrackedChild()) SetFocus(std::move(child));
}

ControlAnswer Keyboard::OnMouseUp(ScreenPoint point) {
  const auto alive = weak_from_this().lock();
  if (!std::exchange(pressPoint_, std::nullopt)) return ControlAnswer::kIgnored;  // It was another screen's press.
  Drag(point);
  const CellPtr dragged = std::exchange(dragCell_, nullptr);
  dragging_ = false;
  repeat_.reset();

  bool used = DismissKeyPopup() || dragged;
  // A drag ends in the cell that took it: lifting the finger from a list over a key must not type.
  if (HitTest(dragged ? dragged : root_, point, [point](LayoutCell& cell) { return cell.OnPointerUp(point); })) {
    used = true;
  }
  if (SetFocus(nullptr)) used = true;
  if (dragged) dragged->Drop(point);
  return UsedIf(used);
}

void Keyboard::CancelPress() {
  const std::optional<ScreenPoint> press = std::exchange(pressPoint_, std::nullopt);
  if (!press) return;
  if (const CellPtr dragged = std::exchange(dragCell_, nullptr)) dragged->Drop(*press);
  // A list would go on choosing the row that was held.
  for (LayoutCell* cell = focus_ ? focus_->GetParent() : nullptr; cell; cell = cell->GetParent()) cell->Drop(*press);
  dragging_ = false;
  repeat_.reset();
  DismissKeyPopup();
  SetFocus(nullptr);
}

bool Keyboard::Contains(ScreenPoint point) const { return focus_ && focus_->GetFullRect().HasInside(point); }

bool Keyboard::SetFocus(CellPtr cell) {
  if (cell == focus_) return false;
  // A cell that the arrow keys highlighted is also selected; a row and a switched-on key stay so.
  if (focus_) {
    const TextCell* text = focus_->AsTextCell();
    if (!focus_->IsSelectable() && !(text && text->IsToggled())) focus_->SetSelected(false);
    focus_->SetPressed(false);
  }
  focus_ = std::move(cell);
  if (focus_ && focus_->HasAction()) focus_->SetPressed(true);
  return true;
}

CellPtr Keyboard::HighlightFirstFocusable() {
  CellPtr first;
  FindFocusable(root_.get(), [&first](LayoutCell& cell) {
    if (!first || PlaceOf(cell) < PlaceOf(*first)) first = cell.shared_from_this();
    return false;
  });
  if (first) SetHighlighted(*first, true);
  return first;
}

void Keyboard::FocusFirst() { SetFocus(HighlightFirstFocusable()); }

bool Keyboard::FocusAction(std::u16string_view action) {
  const CellPtr button = FindFocusable(root_.get(), [action](LayoutCell& cell) {
    return cell.AsTextCell() && SameWord(cell.AsTextCell()->GetContent().GetInvoke(), action);
  });
  if (!button || action.empty()) return false;
  SetFocus(button);
  SetHighlighted(*button, true);
  return true;
}

bool Keyboard::FocusMain() {
  const CellPtr main = FindFocusable(root_.get(), [](LayoutCell& cell) { return PlaceOf(cell) == KeyPlace::kFirst; });
  if (main) FocusFirst();
  return main != nullptr;
}

CellPtr Keyboard::FindFocusedCell() const {
  return FindFocusable(root_.get(), [](LayoutCell& cell) { return cell.IsPressed() && cell.IsLaidOut(); });
}

bool Keyboard::RestoreFocus() {
  const CellPtr cell = FindFocusedCell();
  if (cell) SetFocus(cell);
  return cell != nullptr;
}

CellPtr Keyboard::FindNeighbour(const LayoutCell& current, int32_t key) const {
  CellPtr best;
  int64_t bestScore = INT64_MAX;
  FindFocusable(root_.get(), [&](LayoutCell& cell) {
    const int64_t score = MoveScore(current.GetMarginRect(), key, cell.GetMarginRect());
    if (&cell != &current && cell.IsLaidOut() && score < bestScore) {
      best = cell.shared_from_this();
      bestScore = score;
    }
    return false;
  });
  return best;
}

bool Keyboard::MoveFocus(int32_t key, bool allowWrap) {
  if (key < kKeyLeft || key > kKeyDown) return false;
  CellPtr current = FindFocusedCell();
  if (!current) current = HighlightFirstFocusable();
  const CellPtr best = current ? FindNeighbour(*current, key) : nullptr;
  if (!best) return false;

  const MapRect& from = current->GetMarginRect();
  const MapRect& to = best->GetMarginRect();
  const bool leavesEdge = key == kKeyDown ? to.top < from.top : to.bottom > from.bottom;
  SetHighlighted(*current, false);
  if (allowWrap || !leavesEdge) {
    SetFocus(best);
    SetHighlighted(*best, true);
  }
  return leavesEdge;
}

void Keyboard::StepFocus(bool forward) {
  std::vector<CellPtr> buttons;
  FindFocusable(root_.get(), [&](LayoutCell& cell) {
    if (cell.IsLaidOut()) buttons.push_back(cell.shared_from_this());
    return false;
  });
  const auto current = std::ranges::find(buttons, FindFocusedCell());
  if (current == buttons.end()) return FocusFirst();
  const size_t step = forward ? 1 : buttons.size() - 1;
  const CellPtr& next = buttons[(static_cast<size_t>(current - buttons.begin()) + step) % buttons.size()];
  SetHighlighted(**current, false);
  SetFocus(next);
  SetHighlighted(*next, true);
}

void Keyboard::ClickFocused(CellEvent phase) {
  const auto alive = weak_from_this().lock();
  const CellPtr cell = FindFocusedCell();
  if (!cell) return;
  if (phase == CellEvent::kClick) SetHighlighted(*cell, false);
  cell->OnRelease(phase);
  if (phase != CellEvent::kClick) return;
  DismissKeyPopup();
  repeat_.reset();
}

// The on-screen keys

CellPtr Keyboard::FindFocusedKey() const {
  if (IsKeyboardHidden()) return nullptr;
  return FindFocusable(keyboardTree_.get(), [](LayoutCell& cell) { return cell.IsPressed(); });
}

// Without a place it takes the first key.
void Keyboard::HighlightKeyNear(const LayoutCell* place) {
  const auto distance = [place](const LayoutCell& key) {
    if (!place) return int64_t{0};
    const MapRect &a = place->GetMarginRect(), &b = key.GetMarginRect();
    const int64_t x = a.left - b.left, y = a.top - b.top;
    return x * x + y * y;
  };
  CellPtr nearest;
  if (!IsKeyboardHidden()) {
    FindFocusable(keyboardTree_.get(), [&](LayoutCell& key) {
      if (!nearest || distance(key) < distance(*nearest)) nearest = key.shared_from_this();
      return false;
    });
  }
  SetFocus(nearest);
  if (nearest) SetHighlighted(*nearest, true);
}

bool Keyboard::MoveAmongKeys(int32_t key) {
  if (FindFocusedKey()) {
    MoveFocus(key, true);
    if (!FindFocusedKey()) SetFocus(nullptr);
    return true;
  }
  if (IsKeyboardHidden() || (key != kKeyLeft && key != kKeyRight)) return false;
  HighlightKeyNear(nullptr);
  return HasFocus();
}

bool Keyboard::TapFocusedKey() {
  const auto alive = weak_from_this().lock();
  const CellPtr key = FindFocusedKey();
  if (!key) return false;
  SetFocus(key);
  key->OnPointerDown({});
  key->OnPointerUp({});
  DismissKeyPopup();
  repeat_.reset();
  HighlightKeyNear(key.get());
  return true;
}

void Keyboard::AddTimerClient(const std::shared_ptr<TimerClient>& client) {
  std::erase_if(timerClients_, [&](const auto& known) { return known.expired() || known.lock() == client; });
  timerClients_.push_back(client);
}

bool Keyboard::OnTimer() {
  const auto alive = weak_from_this().lock();
  bool repaint = false;
  for (size_t i = 0; i < timerClients_.size(); ++i) {
    const auto client = timerClients_[i].lock();
    if (client && client->OnTimer()) repaint = true;
  }
  return RepeatKey() || repaint;
}
