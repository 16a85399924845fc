#include "skin/cells/PanelCells.h"

#include <algorithm>

#include "TrUtils/NumCast.h"
#include "core/TrApp.h"
#include "skin/XmlElement.h"
#include "skin/cells/LayoutLoadScope.h"

namespace {

// Gives each visible child its length along a panel. Those of negative length each take an equal share of what is left.
template <class Resize>
void ShareRoom(const std::vector<CellPtr>& children, int32_t room, int32_t spacing,
               int32_t (LayoutCell::*resolve)() const, Resize resize) {
  int32_t flexible = 0;
  for (const CellPtr& child : children) {
    if (!child->IsVisible()) continue;
    const int32_t length = (*child.*resolve)();
    if (length < 0) {
      ++flexible;
    } else {
      resize(*child, length);
      room -= length + spacing;
    }
  }
  for (const CellPtr& child : children) {
    if (!child->IsVisible() || (*child.*resolve)() >= 0 || flexible == 0) continue;
    const int32_t length = std::max(room / flexible--, 0);
    resize(*child, length);
    room -= length + spacing;
  }
}

int32_t WidthWithin(const LayoutCell& child, const MapRect& content) {
  const int32_t width = child.ResolveWidth();
  return width < 0 ? content.right - content.left : width;
}

}  // namespace

void VerticalPanel::LayoutChildren() {
  const MapRect& content = GetContentRect();
  ShareRoom(children_, content.bottom - content.top, spacing_, &LayoutCell::ResolveHeight,
            [&](LayoutCell& child, int32_t height) { child.Resize(WidthWithin(child, content), height); });
  int32_t y = content.top;
  for (const CellPtr& child : children_) {
    if (!child->IsVisible()) continue;
    PlaceChild(*child, {content.left, y});
    y += child->GetHeight() + spacing_;
  }
  laidOut_ = true;
}

void VerticalPanel::PlaceChild(LayoutCell& child, ScreenPoint point) const {
  const MapRect& content = GetContentRect();
  child.MoveTo({point.x + (content.right - content.left - child.GetWidth()) / 2, point.y});
}

void HorizontalPanel::LayoutChildren() {
  const MapRect& content = GetContentRect();
  ShareRoom(children_, content.right - content.left, 0, &LayoutCell::ResolveWidth,
            [&](LayoutCell& child, int32_t width) { child.Resize(width, content.bottom - content.top); });
  int32_t x = content.left;
  for (const CellPtr& child : children_) {
    if (!child->IsVisible()) continue;
    child->MoveTo({x, content.top});
    x += child->GetWidth();
  }
  laidOut_ = true;
}

bool TableCell::LoadFromXml(XmlDoc& doc) {
  const LayoutLoadScope scope;  // The rows count with the table.
  if (!TextCell::LoadFromXml(doc)) return false;
  const XmlElement table(doc.Tree(), doc.Current());
  for (const XmlElement tr : table.Children(u"tr")) {
    if (!LayoutLoadScope::CountElement()) break;
    rows_.push_back({ParseSizeSpec(tr.HasAttr(u"height") ? tr.Attr(u"height") : u"100%").value, {}});
    for (const XmlElement td : tr.Children(u"td")) {
      const auto cell = std::make_shared<TextCell>(GetHost(), this);
      doc.SetPos(td.Node());
      if (!LoadChild(cell, doc)) break;
      rows_.back().cells.push_back(cell);
    }
  }
  doc.SetPos(table.Node());
  return true;
}

void TableCell::LayoutChildren() {
  const MapRect& content = GetContentRect();
  const auto contentHeight = static_cast<float>(content.bottom - content.top);
  int32_t y = content.top;
  for (const Row& row : rows_) {
    const int32_t height =
        std::max<int32_t>(SaturateCast<int16_t>(row.height > 1 ? row.height : row.height * contentHeight), 0);
    int32_t x = content.left;
    for (const CellPtr& cell : row.cells) {
      cell->MoveTo({x, y});
      cell->Resize(WidthWithin(*cell, content), height);
      x += cell->GetWidth();
    }
    y += height;
  }
  laidOut_ = true;
}

void WebViewCell::OnVisibleChanged(bool visible) { GetApp().ShowWebView(visible, GetMarginRect()); }
