#include "skin/cells/LayoutCell.h"

#include <algorithm>

#include "TrUtils/NumCast.h"
#include "TrUtils/text/WideString.h"
#include "skin/ScreenPalette.h"
#include "skin/cells/LayoutStyles.h"
#include "skin/cells/ListItemBase.h"

namespace {

// Whatever a skin asks for, the sizes of all its cells add up without an overflow.
constexpr int32_t kMaxExtent = 1 << 15;
constexpr int32_t kMaxOrigin = 1 << 28;

MapRect Inset(const MapRect& rect, int32_t by) {
  return {rect.left + by, rect.top + by, rect.right - by, rect.bottom - by};
}

}  // namespace

LayoutCell::LayoutCell(CellHost* host, LayoutCell* parent) {
  SetHost(host);
  SetParent(parent);
}

LayoutCell::~LayoutCell() = default;

// ---- The tree

CellHost* LayoutCell::GetHost() const {
  const LayoutCell* root = this;
  while (const LayoutCell* parent = root->GetParent()) root = parent;
  return root->host_.lock().get();
}

void LayoutCell::SetHost(CellHost* host) { host_ = host ? host->anchor_ : nullptr; }

void LayoutCell::SetParent(LayoutCell* parent) {
  parent_ = parent;
  parentAlive_ = parent ? parent->weak_from_this() : std::weak_ptr<LayoutCell>();
}

void LayoutCell::InsertChild(size_t position, CellPtr child) {
  child->RemoveFromParent();
  child->SetParent(this);
  children_.insert(children_.begin() + static_cast<ptrdiff_t>(std::min(position, children_.size())), std::move(child));
  laidOut_ = false;
}

void LayoutCell::RemoveFromParent() {
  const CellPtr self = shared_from_this();
  if (LayoutCell* parent = GetParent()) {
    if (std::erase(parent->children_, self) != 0) parent->laidOut_ = false;
  }
  SetParent(nullptr);
}

CellPtr LayoutCell::FindByName(std::u16string_view name) {
  struct Matcher : CellVisitor {
    VisitStep Enter(LayoutCell& cell) override {
      const bool matches = cell.name_.size() == name.size() && SameWord(cell.name_, name);
      return matches ? VisitStep::kFound : VisitStep::kDescend;
    }
    std::u16string_view name;
  } matcher;
  matcher.name = name;
  return Visit(matcher);
}

CellPtr LayoutCell::Visit(CellVisitor& visitor) { return Walk(visitor, false); }
CellPtr LayoutCell::VisitReverse(CellVisitor& visitor) { return Walk(visitor, true); }

// A visitor may run a whole screen, which may change this tree or drop it. So the cell keeps itself alive, and the
// children are walked by index.
CellPtr LayoutCell::Walk(CellVisitor& visitor, bool reverse) {
  const CellPtr self = shared_from_this();
  const VisitStep step = visitor.Enter(*this);
  if (step != VisitStep::kDescend) return step == VisitStep::kFound ? self : nullptr;
  for (size_t i = 0; i < children_.size(); ++i) {
    CellPtr found = reverse ? children_[children_.size() - 1 - i]->VisitReverse(visitor) : children_[i]->Visit(visitor);
    if (found) return found;
  }
  return visitor.Leave(*this) ? self : nullptr;
}

// ---- Style

const CellStyle* LayoutCell::GetStyleClass() const { return LayoutStyles::Find(className_); }
const CellStyle* LayoutCell::GetSelectedStyle() const { return LayoutStyles::Find(className_, u"_sel"); }
const CellStyle* LayoutCell::GetDisabledStyle() const { return LayoutStyles::Find(className_, u"_dis"); }

// ---- The box

void LayoutCell::SetSizeSpecs(SizeSpec width, SizeSpec height) {
  widthSpec_ = width;
  heightSpec_ = height;
}

int32_t LayoutCell::ResolveSize(SizeSpec spec, int32_t (LayoutCell::*extent)() const) const {
  float size = spec.value;
  if (spec.unit != SizeSpec::Unit::kPixels) {
    const LayoutCell* reference = spec.unit == SizeSpec::Unit::kOfParent ? GetParent() : nullptr;
    if (CellHost* host = reference ? nullptr : GetHost()) reference = host->GetRootCell();
    size *= static_cast<float>(reference ? (reference->*extent)() : 0);
  }
  return std::clamp(SaturateCast<int32_t>(size), -kMaxExtent, kMaxExtent);
}

int32_t LayoutCell::ResolveWidth() const { return ResolveSize(widthSpec_, &LayoutCell::GetWidth); }
int32_t LayoutCell::ResolveHeight() const { return ResolveSize(heightSpec_, &LayoutCell::GetHeight); }

void LayoutCell::Resize(int32_t width, int32_t height) {
  width = std::clamp(width, 0, kMaxExtent);
  height = std::clamp(height, 0, kMaxExtent);
  if (width != GetWidth() || height != GetHeight()) PlaceBox({fullRect_.left, fullRect_.top}, width, height);
}

void LayoutCell::MoveTo(ScreenPoint origin) {
  origin = {std::clamp(origin.x, -kMaxOrigin, kMaxOrigin), std::clamp(origin.y, -kMaxOrigin, kMaxOrigin)};
  if (origin != ScreenPoint{fullRect_.left, fullRect_.top}) PlaceBox(origin, GetWidth(), GetHeight());
}

void LayoutCell::Offset(int32_t dx, int32_t dy) {
  for (MapRect* rect : {&fullRect_, &marginRect_, &borderRect_, &contentRect_}) {
    *rect = {rect->left + dx, rect->top + dy, rect->right + dx, rect->bottom + dy};
  }
  for (const CellPtr& child : children_) child->Offset(dx, dy);
}

void LayoutCell::PlaceBox(ScreenPoint origin, int32_t width, int32_t height) {
  const CellStyle* style = GetStyleClass();
  fullRect_ = {origin.x, origin.y, origin.x + width, origin.y + height};
  marginRect_ = Inset(fullRect_, style ? style->margins : 0);
  borderRect_ = Inset(marginRect_, style ? style->borderWidth : 0);
  contentRect_ = Inset(borderRect_, style ? style->padding : 0);
  laidOut_ = false;
  Invalidate();
}

// ---- State

void LayoutCell::SetVisible(bool visible) {
  if (visible == visible_) return;
  visible_ = visible;
  Invalidate();
  if (LayoutCell* parent = GetParent()) parent->OnChildVisibleChanged();
  OnVisibleChanged(visible);
}

void LayoutCell::SetEnabled(bool enabled) {
  if (enabled != enabled_) Invalidate();
  enabled_ = enabled;
}

void LayoutCell::SetSelected(bool selected) {
  if (selected == selected_) return;
  Invalidate();
  selected_ = selected;
  OnSelectedChanged(selected);
}

void LayoutCell::SetPressed(bool pressed) {
  if (pressed == pressed_) return;
  Invalidate();
  pressed_ = pressed;
  OnPressedChanged(pressed);
}

bool LayoutCell::IsInputBlocked() const {
  for (const LayoutCell* cell = this; cell; cell = cell->GetParent()) {
    if (cell->inputLocked_ || !cell->visible_) return true;
  }
  return !enabled_;
}

void LayoutCell::ResetState(bool recursive) {
  visible_ = true;
  selected_ = pressed_ = laidOut_ = refreshed_ = false;
  if (!recursive) return;
  for (const CellPtr& child : children_) child->ResetState(true);
}

void LayoutCell::ClearHighlight() {
  SetSelected(false);
  SetPressed(false);
  for (const CellPtr& child : children_) child->ClearHighlight();
}

// ---- Painting

void LayoutCell::Paint(const MapRect& clip, jGraphics& g) {
  if (!visible_) return;
  const CellPtr self = shared_from_this();
  if (!laidOut_) Layout();
  if (!refreshed_) Refresh();
  Draw(clip, g);
  PaintChildren(clip, g);
}

void LayoutCell::PaintChildren(const MapRect& clip, jGraphics& g) {
  for (size_t i = 0; i < children_.size(); ++i) children_[i]->Paint(clip, g);
}

void LayoutCell::Invalidate() const {
  if (CellHost* host = GetHost()) host->AddDirtyRect(fullRect_);
}

bool LayoutCell::Layout() {
  LayoutChildren();
  return true;
}

void LayoutCell::LayoutChildren() {
  for (const CellPtr& child : children_) {
    const int32_t width = child->ResolveWidth(), height = child->ResolveHeight();
    child->MoveTo({contentRect_.left, contentRect_.top});
    child->Resize(width < 0 ? contentRect_.right - contentRect_.left : width,
                  height < 0 ? contentRect_.bottom - contentRect_.top : height);
  }
  laidOut_ = true;
}

void LayoutCell::Refresh() {
  if (const std::shared_ptr<ListItemBase> handler = handler_) handler->Fill(*this);
  refreshed_ = true;
}

// ---- Input

VisitStep LayoutCell::HitTestEnter(ScreenPoint point) const {
  return visible_ && enabled_ && marginRect_.HasInside(point) ? VisitStep::kDescend : VisitStep::kSkip;
}

bool LayoutCell::BubbleAction(CellEvent event, LayoutCell& sender) {
  const CellPtr heldSender = sender.shared_from_this();
  for (CellPtr cell = shared_from_this(); cell; cell = cell->parentAlive_.lock()) {
    if (cell->HandleAction(event, sender)) return true;
  }
  CellHost* host = GetHost();
  return host && host->OnCellEvent(event, sender);
}
