#include "controls/lists/CellFactory.h"

#include "skin/ScreenPalette.h"
#include "skin/cells/ListItemBase.h"
#include "skin/cells/RowCells.h"

CellPtr CellFactory::CreateCell(LayoutCell& list, std::shared_ptr<ListItemBase> item) {
  // Rows of another list were laid out for another screen or skin.
  if (!recycled_.empty() && recycled_.back()->GetParent() != &list) recycled_.clear();

  const std::u16string ownTemplate = item->GetTemplateName();
  CellPtr row;
  if (ownTemplate.empty() && !recycled_.empty()) {
    row = std::move(recycled_.back());
    recycled_.pop_back();
    row->ResetState(true);
  } else {
    row = std::make_shared<ListRowCell>(list.GetHost(), &list);
    if (!LoadTemplate(*row, ownTemplate.empty() ? templateName_ : ownTemplate)) return nullptr;
    for (const auto* part : {u"image", u"action"}) MakeTapTargets(*row, part);
  }
  Bind(*row, std::move(item));
  return row;
}

void CellFactory::RecycleCell(CellPtr row) {
  if (!row->GetHandler() || !row->GetHandler()->GetTemplateName().empty()) return;
  row->SetHandler(nullptr);
  recycled_.push_back(std::move(row));
}

bool CellFactory::LoadTemplate(LayoutCell& row, std::u16string_view name) {
  return row.LoadLayout(GetLayoutVariantName(name)) || row.LoadLayout(name);
}

bool CellFactory::MakeTapTargets(LayoutCell& row, std::u16string_view name) {
  bool found = false;
  row.ForEachCell([&](LayoutCell& cell) {
    if (cell.GetName() != name || !cell.AsTextCell()) return;
    cell.AsTextCell()->SetHasAction(true);
    found = true;
  });
  return found;
}

void CellFactory::Bind(LayoutCell& row, std::shared_ptr<ListItemBase> item) {
  item->SetCell(&row);
  row.SetHandler(std::move(item));
}
