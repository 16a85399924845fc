#include "skin/cells/RowCells.h"

#include "core/TrApp.h"
#include "skin/cells/ListItemBase.h"

bool RowCell::LoadFromXml(XmlDoc& doc) {
  if (!TextCell::LoadFromXml(doc)) return false;
  SetHasAction(true);
  return true;
}

RowList* RowCell::GetList() const { return dynamic_cast<RowList*>(GetParent()); }

TextCellPtr RowCell::MakeTapTarget(std::u16string_view name) {
  TextCellPtr part = Find<TextCell>(name);
  if (part) part->SetHasAction(true);
  return part;
}

void RowCell::OnPressedChanged(bool pressed) {
  ForEachCell([pressed](LayoutCell& cell) { cell.SetPressed(pressed); });
}

void RowCell::OnSelectedChanged(bool selected) {
  ForEachCell([selected](LayoutCell& cell) { cell.SetSelected(selected); });
}

bool RowCell::TakePartTap() {
  RowList* list = GetList();
  if (list) list->SetPressedRow(nullptr);
  if ((list && !list->EndPressOnPart(*this)) || !IsEnabled()) return false;
  if (list) list->SetCurrentRow(*this);
  SetSelected(true);
  RequestRefresh();
  GetApp().PlayTick();
  return true;
}

bool RowCell::HandleAction(CellEvent event, LayoutCell& sender) {
  const std::shared_ptr<ListItemBase> handler = GetHandler();
  const bool onImage = sender.GetName() == u"image";
  if (event == CellEvent::kClick && (onImage || sender.GetName() == u"action")) {
    if (!TakePartTap() || !handler) return true;
    handler->SetHighlight(true);
    if (onImage) {
      handler->OnReturn(*this);
    } else {
      handler->OnAction(*this);
    }
    RequestRefresh();  // The handler may have run a screen, and the row been painted meanwhile.
    return true;
  }
  if (RowList* list = GetList()) list->SetPressedRow(event == CellEvent::kPress ? this : nullptr);
  if (handler) handler->SetHighlight(false);
  return false;
}

bool GroupRowCell::HandleAction(CellEvent event, LayoutCell& sender) {
  if (event != CellEvent::kClick || sender.GetName() != u"group") return RowCell::HandleAction(event, sender);
  if (!TakePartTap()) return true;
  if (IsOpened()) {
    CloseGroup();
  } else {
    OpenGroup();
  }
  return true;
}

bool ListRowCell::LoadFromXml(XmlDoc& doc) {
  if (!RowCell::LoadFromXml(doc)) return false;
  actionCell = MakeTapTarget(u"action");
  smallTextCell = Find<TextCell>(u"smallText");
  largeTextCell = Find<TextCell>(u"largeText");
  colorCell = Find<TextCell>(u"color");
  return true;
}
