#include "support/StoryScreens.h"

#include <algorithm>
#include <stdexcept>

#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/WideString.h"
#include "controls/dialogs/TrPanel.h"
#include "controls/keyboard/Keyboard.h"
#include "controls/lists/ScrollListElement.h"
#include "core/TrApp.h"
#include "skin/ScreenPalette.h"
#include "skin/TrResources.h"
#include "skin/cells/EditBoxCell.h"

namespace {

ScreenPoint Middle(const MapRect& rect) { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }

// A cell is in sight when its middle lies inside all of its ancestors.
void Collect(LayoutCell& cell, MapRect view, std::vector<TextCellPtr>& cells) {
  if (!cell.IsVisible()) return;
  if (cell.AsTextCell() && !cell.GetMarginRect().IsEmpty() && view.HasInside(Middle(cell.GetMarginRect()))) {
    cells.push_back(std::static_pointer_cast<TextCell>(cell.shared_from_this()));
  }
  view.Intersect(cell.GetFullRect());
  for (const CellPtr& child : cell.GetChildren()) Collect(*child, view, cells);
}

void Collect(const TrSkinDialog& screen, std::vector<TextCellPtr>& cells) {
  LayoutCell* root = screen.GetKeyboard() ? screen.GetKeyboard()->GetRootCell() : nullptr;
  if (root) Collect(*root, root->GetFullRect(), cells);
}

std::shared_ptr<ScrollListElement> ScreenList() {
  for (const TextCellPtr& cell : ScreenCells()) {
    if (auto list = std::dynamic_pointer_cast<ScrollListElement>(cell)) return list;
  }
  return nullptr;
}

// Looks through the list from its top.
TextCellPtr ScrollToCell(Story& story, std::u16string_view what) {
  const auto list = ScreenList();
  if (!list) return nullptr;
  const auto scroll = [&](int32_t pixels) {
    bool moved = false;
    story.Do([&] { moved = list->ScrollBy(pixels); });
    story.Post(SystemMessageId::kRedraw);
    return moved;
  };
  const int32_t step = std::max(list->GetHeight() / 2, 1);
  while (scroll(step)) continue;
  for (bool more = true; more && !FindCell(what);) more = scroll(-step);
  return FindCell(what);
}

TextCellPtr Require(Story& story, std::u16string_view what) {
  if (TextCellPtr cell = FindCell(what)) return cell;
  if (TextCellPtr cell = ScrollToCell(story, what)) return cell;
  std::u16string message = u"No cell \"" + std::u16string(what) + u"\" on the screen \"" + ScreenName() + u"\":";
  for (const TextCellPtr& cell : ScreenCells()) {
    if (!cell->GetText().empty()) message += u" \"" + cell->GetText() + u"\"";
    if (!cell->GetAction().empty()) message += u" [" + cell->GetAction() + u"]";
  }
  throw std::runtime_error(WcsToMb(message));
}

// True when the topmost cell at this point of a row is a part that takes its own taps.
bool ActsAtOnce(LayoutCell& row, ScreenPoint point) {
  bool acts = false;
  row.ForEachCell([&](LayoutCell& part) {
    acts |= &part != &row && part.HasAction() && part.IsVisible() && part.GetMarginRect().HasInside(point);
  });
  return acts;
}

}  // namespace

// What is on the screen

TrSkinDialog* TopScreen() {
  const auto& screens = TrSkinDialog::GetOpenScreens();
  return screens.empty() ? nullptr : screens.back();
}

std::u16string ScreenName() { return TopScreen() ? TopScreen()->GetScreenName() : std::u16string(); }

std::vector<TextCellPtr> ScreenCells() {
  std::vector<TextCellPtr> cells;
  if (TopScreen()) return Collect(*TopScreen(), cells), cells;
  for (const TrPanel* panel : TrPanel::GetAllPanels()) {
    if (panel->IsLoaded()) Collect(*panel, cells);
  }
  return cells;
}

std::vector<std::u16string> ScreenTexts() {
  std::vector<std::u16string> texts;
  for (const TextCellPtr& cell : ScreenCells()) {
    if (!cell->GetText().empty()) texts.push_back(cell->GetText());
  }
  return texts;
}

bool ScreenShows(std::u16string_view text) {
  const std::u16string wanted = Localize(text);
  return std::ranges::any_of(ScreenTexts(), [&](const auto& shown) { return shown.find(wanted) != shown.npos; });
}

TextCellPtr FindCell(std::u16string_view what) {
  const std::u16string text = Localize(what);
  const std::vector<TextCellPtr> cells = ScreenCells();
  const auto first = [&cells](auto fits) {
    const auto found = std::ranges::find_if(cells, fits);
    return found == cells.end() ? nullptr : *found;
  };
  if (auto cell = first([&](auto& c) { return WStringICmp(c->GetAction(), text) == 0; })) return cell;
  if (auto cell = first([&](auto& c) { return WStringICmp(c->GetName(), what) == 0; })) return cell;
  // A title often says the same as a button or a row, and is painted before them.
  const auto last = std::ranges::find(cells.rbegin(), cells.rend(), text, &TextCell::GetText);
  if (last == cells.rend()) return nullptr;
  const auto inList = [&](auto& c) {
    for (LayoutCell* above = c->GetParent(); above && c->GetText() == text; above = above->GetParent()) {
      if (dynamic_cast<ScrollListElement*>(above)) return true;
    }
    return false;
  };
  const TextCellPtr row = first(inList);
  return row ? row : *last;
}

std::u16string TypedText() {
  const auto line = TopScreen() ? TopScreen()->GetKeyboard()->Find<EditBoxCell>(u"editbox") : nullptr;
  return line ? line->GetEditText() : std::u16string();
}

// What the user does

void OpenMenu(Story& story, std::u16string_view name) {
  story.Do([name = std::u16string(name)] { GetApp().ShowScreen(nullptr, name); });
}

void TapOn(Story& story, std::u16string_view what) {
  const ScreenPoint point = Middle(Require(story, what)->GetMarginRect());
  story.Tap(point);
}

void Choose(Story& story, std::u16string_view rowText) {
  bool needsSelecting = false;
  ScreenPoint point;
  {  // No cell is held during the taps, as none is in the program.
    const TextCellPtr cell = Require(story, rowText);
    point = Middle(cell->GetMarginRect());
    LayoutCell* row = cell.get();
    while (row && !dynamic_cast<ScrollListElement*>(row->GetParent())) row = row->GetParent();
    needsSelecting = row && !ActsAtOnce(*row, point) &&
                     static_cast<ScrollListElement*>(row->GetParent())->GetSelected().get() != row;
  }
  if (needsSelecting) story.Tap(point);
  story.Tap(point);
}

void Type(Story& story, std::u16string_view text) {
  for (const char16_t character : text) story.Post(SystemMessageId::kKeyPress, character);
}

bool CloseScreens(Story& story) {
  constexpr int kMostSteps = 20;
  for (int step = 0; step < kMostSteps && TopScreen(); ++step) story.Press(kKeyEscape);
  return !TopScreen();
}
