// Maps the tags of a layout to the cells that they create.
//
// "ImageLabel", "VerticalPanel", "HorizontalPanel", "table", "EditBox", "Keyboard" and "WebView" are known from the
// start. The libraries above add "ScrollList" and "ChartWnd" before they load a layout. Core thread only.
#pragma once

#include <memory>
#include <string_view>

#include "skin/cells/LayoutCell.h"

using CellMaker = CellPtr (*)(CellHost* host, LayoutCell* parent);

// Use it like this: RegisterCellTag(u"ScrollList", MakeCell<ScrollListElement>).
template <class Cell>
CellPtr MakeCell(CellHost* host, LayoutCell* parent) {
  return std::make_shared<Cell>(host, parent);
}

// Tags are compared exactly. A tag that is registered again gets the new maker.
void RegisterCellTag(std::u16string_view tag, CellMaker maker);
// Returns null for an unknown tag.
CellMaker FindCellMaker(std::u16string_view tag);
