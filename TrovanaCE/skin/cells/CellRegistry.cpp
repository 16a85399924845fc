#include "skin/cells/CellRegistry.h"

#include <map>

#include "skin/cells/EditBoxCell.h"
#include "skin/cells/KeyboardCells.h"
#include "skin/cells/PanelCells.h"

namespace {

CellPtr MakeKeyboardCell(CellHost* host, LayoutCell* parent) {
  if (host && host->UsesSystemPanel()) return MakeCell<SystemPanelCell>(host, parent);
  return MakeCell<OnScreenKeyboardCell>(host, parent);
}

std::map<std::u16string, CellMaker, std::less<>>& GetMakers() {
  static std::map<std::u16string, CellMaker, std::less<>> makers = {
      {u"ImageLabel", MakeCell<TextCell>},
      {u"VerticalPanel", MakeCell<VerticalPanel>},
      {u"HorizontalPanel", MakeCell<HorizontalPanel>},
      {u"table", MakeCell<TableCell>},
      {u"EditBox", MakeCell<EditBoxCell>},
      {u"Keyboard", MakeKeyboardCell},
      {u"WebView", MakeCell<WebViewCell>},
  };
  return makers;
}

}  // namespace

void RegisterCellTag(std::u16string_view tag, CellMaker maker) { GetMakers()[std::u16string(tag)] = maker; }

CellMaker FindCellMaker(std::u16string_view tag) {
  const auto found = GetMakers().find(tag);
  return found != GetMakers().end() ? found->second : nullptr;
}
