// The rows of the list, their places and the selection.
#include "controls/lists/ScrollListElement.h"

#include <algorithm>
#include <utility>

#include "TrUtils/xml/XmlDoc.h"
#include "controls/lists/CellFactory.h"
#include "core/InputGuard.h"

namespace {

constexpr int32_t kSpacing = 1;  // The delimiter lies between two rows.

}  // namespace

ScrollListElement::~ScrollListElement() {
  if (source_ && source_->GetListener() == this) source_->SetListener(nullptr);
}

bool ScrollListElement::LoadFromXml(XmlDoc& doc) {
  if (!TextCell::LoadFromXml(doc)) return false;
  headerClass_ = doc.GetAttr(u"headerClass");
  footerClass_ = doc.GetAttr(u"footerClass");
  if (const auto color = doc.GetAttr(u"delimiterColor"); !color.empty()) delimiterColor_ = ParseColorHex(color);
  return true;
}

// ---- Rows

void ScrollListElement::SetSource(std::shared_ptr<ListDataSource> source) {
  if (source_ && source_->GetListener() == this) source_->SetListener(nullptr);
  source_ = std::move(source);
  if (source_) source_->SetListener(this);
  Reset();
}

void ScrollListElement::SetItemFactory(std::shared_ptr<CellFactory> factory) {
  Reset();
  factory_ = std::move(factory);
}

void ScrollListElement::Reset() {
  children_.clear();
  for (CellPtr& row : std::exchange(rows_, {})) factory_->RecycleCell(std::move(row));
  levels_.clear();
  createdCount_ = 0;
  first_ = 0;
  offset_ = 0;
  selected_ = nullptr;
  press_.reset();
  drag_.reset();
  flick_.reset();
  Changed();
}

void ScrollListElement::Changed() {
  dirty_ = true;
  RequestLayout();
  Invalidate();
}

void ScrollListElement::RefillCells() {
  for (const CellPtr& row : rows_) row->ForEachCell([](LayoutCell& cell) { cell.RequestRefresh(); });
  dirty_ = true;
  Invalidate();
}

// A refresh of the tree reaches only the rows in view, so the list passes it on to the others.
void ScrollListElement::Refresh() {
  TextCell::Refresh();
  RefillCells();
}

// Makes the rows up to this one, if they exist.
bool ScrollListElement::HasRow(size_t index) {
  if (!levels_.empty()) return index < levels_.back().end;
  while (index >= rows_.size()) {
    if (!MakeRow()) return false;
  }
  return true;
}

// Makes the row of the source's next item. Returns false when there is none.
bool ScrollListElement::MakeRow() {
  if (source_ && createdCount_ >= source_->GetCount() && onMoreItems_) onMoreItems_();
  if (!source_ || !factory_ || createdCount_ >= source_->GetCount()) return false;
  if (auto item = source_->CreateItem(createdCount_++)) {
    if (CellPtr row = factory_->CreateCell(*this, std::move(item))) rows_.push_back(std::move(row));
  }
  return true;
}

int ScrollListElement::IndexOfCell(const LayoutCell* row) const {
  const auto found = std::ranges::find(rows_, row, &CellPtr::get);
  return found == rows_.end() ? kNone : static_cast<int>(found - rows_.begin());
}

// ---- Positions

// Sizes the row, and returns the distance from its top to that of the next one.
int32_t ScrollListElement::Pitch(size_t index) {
  if (index >= rows_.size()) return kSpacing;
  LayoutCell& row = *rows_[index];
  const int32_t width = GetContentRect().right - GetContentRect().left;
  const int32_t ownWidth = row.ResolveWidth();
  const int32_t ownHeight = row.ResolveHeight();
  row.Resize(ownWidth < 0 ? width : std::min(ownWidth, width), ownHeight < 0 ? ViewHeight() : std::max(ownHeight, 1));
  return row.GetHeight() + kSpacing;
}

void ScrollListElement::Move(int32_t pixels) {
  offset_ += pixels;
  scrolled_ += pixels;
  FindFirstRow();
}

// Makes first_ the row at the top of the view, without moving anything.
void ScrollListElement::FindFirstRow() {
  while (offset_ > 0 && first_ > LevelBegin()) offset_ -= Pitch(--first_);
  while (offset_ < 0 && HasRow(first_ + 1) && offset_ + Pitch(first_) <= 0) offset_ += Pitch(first_++);
}

// Returns the room below the last row, which is negative when the rows go on below the view.
int32_t ScrollListElement::GapAtEnd() {
  int32_t gap = ViewHeight() - offset_ + kSpacing;
  for (size_t i = first_; gap >= 0 && HasRow(i); ++i) gap -= Pitch(i);
  return gap;
}

bool ScrollListElement::HasCellsBelow() { return ViewHeight() > 0 ? GapAtEnd() < 0 : HasRow(first_ + 1); }

void ScrollListElement::RevealSelection() {
  const int selected = GetSelectedIndex();
  if (selected < static_cast<int>(LevelBegin()) || !HasRow(static_cast<size_t>(selected))) return;
  const auto index = static_cast<size_t>(selected);
  if (index <= first_) {
    first_ = index;
    offset_ = 0;
    return;
  }
  int32_t bottom = offset_ - kSpacing;
  for (size_t i = first_; i <= index && bottom <= ViewHeight(); ++i) bottom += Pitch(i);
  if (bottom <= ViewHeight()) return;
  first_ = index;
  offset_ = 0;
  Move(std::max(0, ViewHeight() + kSpacing - Pitch(index)));
}

// Keeps the rows between the list's ends, and places those in view. False when an end has pushed them back.
bool ScrollListElement::Arrange() {
  if (ViewHeight() <= 0) return true;
  FindFirstRow();
  if (std::exchange(revealSelection_, false)) RevealSelection();
  // A finger may pull the list one row past an end.
  const int32_t slack = drag_ && drag_->scrolls ? Pitch(first_) : 0;
  const int32_t pastEnd = GapAtEnd() - slack;
  if (pastEnd > 0) Move(pastEnd);
  const int32_t pastStart = offset_ - slack;
  if (pastStart > 0) Move(-pastStart);
  PlaceRows();
  return pastEnd <= 0 && pastStart <= 0;
}

void ScrollListElement::PlaceRows() {
  const MapRect view = GetContentRect();
  children_.clear();
  int32_t top = view.top + offset_;
  for (size_t i = first_; top < view.bottom && HasRow(i); ++i) {
    const int32_t pitch = Pitch(i);
    const MapRect place = rows_[i]->GetFullRect();
    rows_[i]->Offset((view.left + view.right - place.left - place.right) / 2, top - place.top);
    children_.push_back(rows_[i]);
    top += pitch;
  }
}

void ScrollListElement::LayoutChildren() {
  Arrange();
  if (keepSelection_ && !selected_ && !children_.empty()) Select(children_.front());
  dirty_ = true;
  laidOut_ = true;
  if (onLayout_) onLayout_();
}

bool ScrollListElement::ScrollBy(int32_t pixels) {
  const int32_t longest = std::max(ViewHeight(), 0);
  Move(std::clamp(pixels, -longest, longest));
  Invalidate();
  return Arrange();
}

// ---- Selection

void ScrollListElement::Select(CellPtr row) {
  // The mark of a row may show whether it is selected.
  for (const CellPtr& changed : {selected_, row}) {
    if (!changed) continue;
    changed->SetSelected(changed == row);
    changed->RequestRefresh();
  }
  selected_ = std::move(row);
  Changed();
}

void ScrollListElement::ClearSelection() {
  TextCell::ClearHighlight();
  Select(nullptr);
}

void ScrollListElement::ClearHighlight() { ClearSelection(); }

void ScrollListElement::SelectFirstVisible() {
  if (!HasRow(first_)) return;
  Select(rows_[first_]);
  revealSelection_ = true;
}

void ScrollListElement::MoveSelection(int step) {
  if (IsFlinging()) return;
  Arrange();
  const bool inView = ViewHeight() <= 0 || std::ranges::find(children_, selected_) != children_.end();
  if (!selected_ || !inView) return SelectFirstVisible();
  const int next = GetSelectedIndex() + step;
  if (next >= static_cast<int>(LevelBegin()) && HasRow(static_cast<size_t>(next)))
    Select(rows_[static_cast<size_t>(next)]);
  revealSelection_ = true;
  Changed();
  Arrange();
}

void ScrollListElement::SelectIndex(int index) {
  size_t row = LevelBegin();
  if (!HasRow(row)) return;
  while (static_cast<int>(row) < index && HasRow(row + 1)) ++row;
  Select(rows_[row]);
  ScrollToAnchor();
}

void ScrollListElement::ScrollToAnchor() {
  const int index = GetSelectedIndex();
  if (index < static_cast<int>(LevelBegin())) return;
  first_ = static_cast<size_t>(index);
  offset_ = 0;
  Changed();
  Arrange();
}

// ---- Sub-levels

void ScrollListElement::ScrollToIndex(int index) {
  if (index < static_cast<int>(LevelBegin()) || !HasRow(static_cast<size_t>(index))) return;
  const CellPtr row = rows_[static_cast<size_t>(index)];
  Select(row);
  revealSelection_ = true;
  if (auto* group = dynamic_cast<GroupRowCell*>(row.get()); group && !group->IsOpened()) group->OpenGroup();
}

void ScrollListElement::Pin(LayoutCell& group, std::span<const CellPtr> childRows) {
  const int found = IndexOfCell(&group);
  if (found == kNone) return;
  const auto index = static_cast<size_t>(found);
  rows_.insert(rows_.begin() + found + 1, childRows.begin(), childRows.end());
  levels_.push_back({index, index + 1 + childRows.size(), first_, offset_});
  first_ = index;
  offset_ = 0;
  RefillCells();
  Changed();
  GetInputGuard().OnNewScreen();
}

void ScrollListElement::Unpin() {
  if (levels_.empty()) return;
  const Level level = levels_.back();
  levels_.pop_back();
  Select(rows_[level.group]);
  rows_.erase(rows_.begin() + static_cast<ptrdiff_t>(level.group) + 1,
              rows_.begin() + static_cast<ptrdiff_t>(level.end));
  first_ = level.outerFirst;
  offset_ = level.outerOffset;
  revealSelection_ = true;
  RefillCells();
  GetInputGuard().OnNewScreen();
}

bool ScrollListElement::CloseSubLevel() {
  if (levels_.empty()) return false;
  if (const auto group = std::dynamic_pointer_cast<GroupRowCell>(rows_[levels_.back().group])) {
    group->CloseGroup();
  } else {
    Unpin();
  }
  return true;
}
