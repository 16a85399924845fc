// How the list is drawn. While it scrolls over a plain background, the rows that stay in view are moved as pixels in a
// picture that all lists share, and only the strip that comes into view is drawn.
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "VmJCore/Graphics/jGraphics.h"
#include "controls/lists/ScrollListElement.h"
#include "core/CoreUtils.h"

namespace {

constexpr int32_t kDefaultFrameWidth = 2;
constexpr int32_t kEdgeBandHeight = 2;  // It is in the skin's units.

// The picture is as large as the screen's, and holds the rows at the place where they show.
std::unique_ptr<jGraphics> g_scrollBuffer;
const ScrollListElement* g_bufferedList = nullptr;

// Narrows the clip to an area for as long as it lives.
class ClipScope {
public:
  ClipScope(jGraphics& g, MapRect area) : g_(g), outer_(g.GetClip()) {
    area.Intersect(outer_);
    g.SetClip(area);
  }
  ~ClipScope() { g_.SetClip(outer_); }

private:
  jGraphics& g_;
  const MapRect outer_;
};

bool IsPlain(const CellStyle* style) {
  return style && style->fill == CellStyle::Fill::kSolid && style->alpha == CellStyle::kNoAlpha &&
         style->roundRadius == 0 && style->bgImage.empty();
}

jGraphics* EnsureScrollBuffer(const jGraphics& target) {
  if (!g_scrollBuffer || g_scrollBuffer->GetWidth() != target.GetWidth() ||
      g_scrollBuffer->GetHeight() != target.GetHeight()) {
    g_scrollBuffer = jGraphics::Create(target.GetFontSet(), target.GetWidth(), target.GetHeight());
    g_bufferedList = nullptr;
  }
  if (g_scrollBuffer) g_scrollBuffer->SetFontSet(target.GetFontSet());
  return g_scrollBuffer.get();
}

// Fills the area of the target with the source's pixels from `shift` rows higher up. Both may be the same picture.
void CopyRows(const jGraphics& source, jGraphics& target, const MapRect& area, int32_t shift) {
  if (area.IsEmpty()) return;
  const size_t bytes = static_cast<size_t>(area.right - area.left) * sizeof(uint16_t);
  for (int32_t i = 0; i < area.bottom - area.top; ++i) {
    const int32_t y = shift > 0 ? area.bottom - 1 - i : area.top + i;
    std::memcpy(target.GetRow(y) + area.left, source.GetRow(y - shift) + area.left, bytes);
  }
}

}  // namespace

void ReleaseScrollBuffer() {
  g_scrollBuffer.reset();
  g_bufferedList = nullptr;
}

void ScrollListElement::Draw(const MapRect& clip, jGraphics& g) {
  surface_ = &g;
  TextCell::Draw(clip, g);
  MapRect area = GetContentRect();
  area.Intersect(clip);
  area.Intersect(g.GetClip());
  if (!DrawScrolled(area, g)) {
    if (g_bufferedList == this) g_bufferedList = nullptr;
    DrawRows(area, g);
  }
  scrolled_ = 0;
  dirty_ = false;
  const ClipScope scope(g, area);
  DrawEdgeBands(g);
}

// Returns false when the rows have to be drawn in place.
bool ScrollListElement::DrawScrolled(const MapRect& area, jGraphics& g) {
  jGraphics* buffer = scrolled_ != 0 && IsPlain(GetStyleClass()) ? EnsureScrollBuffer(g) : nullptr;
  if (!buffer) return false;

  MapRect view = GetContentRect();
  view.Intersect(buffer->GetClip());
  MapRect entering = view;
  if (g_bufferedList == this && !dirty_ && std::abs(scrolled_) < view.bottom - view.top) {
    MapRect kept = view;
    if (scrolled_ > 0) {
      kept.top = entering.bottom = view.top + scrolled_;
    } else {
      kept.bottom = entering.top = view.bottom + scrolled_;
    }
    CopyRows(*buffer, *buffer, kept, scrolled_);
  }
  {
    const ClipScope scope(*buffer, entering);
    buffer->FillRect(entering, GetStyleClass()->bgColor);
  }
  DrawRows(entering, *buffer);
  g_bufferedList = this;
  CopyRows(*buffer, g, area, 0);
  return true;
}

void ScrollListElement::DrawRows(const MapRect& area, jGraphics& g) {
  // The colour of the class follows day and night, which an attribute cannot do.
  const CellStyle* style = GetStyleClass();
  const uint32_t delimiterColor = delimiterColor_.value_or(style ? style->borderColor : 0);
  const ClipScope scope(g, area);
  for (size_t i = 0; i < children_.size(); ++i) {
    const CellPtr row = children_[i];
    // The layout control highlights a row at every press, but a press may be the beginning of a drag.
    row->SetSelected(row == selected_);
    row->SetPressed(false);
    row->Paint(area, g);
    const int32_t y = row->GetFullRect().bottom;
    const bool isLast = i + 1 == children_.size() && !HasRow(first_ + i + 1);
    if (!isLast) g.FillRect({area.left, y, area.right, y + 1}, delimiterColor);
  }
}

// The bands tell that the list goes on beyond an edge.
void ScrollListElement::DrawEdgeBands(jGraphics& g) {
  const MapRect view = GetContentRect();
  const int32_t height = std::max(1, ScaleToScreen(kEdgeBandHeight));
  if (first_ > LevelBegin() || offset_ < 0) {
    if (const CellStyle* header = LayoutStyles::Find(headerClass_)) {
      header->DrawBackground({view.left, view.top, view.right, view.top + height}, g);
    } else if (const CellStyle* own = GetStyleClass()) {
      const int32_t width = own->borderWidth > 0 ? own->borderWidth : kDefaultFrameWidth;
      g.FillRect({view.left, view.top, view.right, view.top + width}, own->borderColor);
    }
  }
  const CellStyle* footer = LayoutStyles::Find(footerClass_);
  if (footer && HasCellsBelow()) footer->DrawBackground({view.left, view.bottom - height, view.right, view.bottom}, g);
}

void ScrollListElement::PresentStep() {
  Keyboard* keyboard = Keyboard::Of(*this);
  if (!keyboard || !surface_) return;
  {
    // The whole tree paints, so that what lies under and over the list is there too.
    const ClipScope scope(*surface_, GetContentRect());
    keyboard->Paint(GetContentRect(), *surface_);
  }
  surface_->Present();
}
