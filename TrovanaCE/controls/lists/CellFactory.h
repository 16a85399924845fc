// Makes the rows of a scrolling list from a layout of the skin, and reuses the rows that the list gives back. Core
// thread only.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "skin/cells/LayoutCell.h"

class CellFactory {
public:
  // The name of the rows' layout, with or without the suffix of the orientation. An item may name a layout of its own.
  explicit CellFactory(std::u16string_view templateName = {}) : templateName_(templateName) {}
  virtual ~CellFactory() = default;

  // Returns a row of the list that shows the item, or null when there is no layout for it.
  virtual CellPtr CreateCell(LayoutCell& list, std::shared_ptr<ListItemBase> item);
  virtual void RecycleCell(CellPtr row);

protected:
  // The variant for the screen's orientation is preferred to the layout of the plain name.
  static bool LoadTemplate(LayoutCell& row, std::u16string_view name);
  // Makes every cell of this name take taps. A layout may repeat a part's name to let more of the row act like it.
  // False when the row has no such cell.
  static bool MakeTapTargets(LayoutCell& row, std::u16string_view name);
  static void Bind(LayoutCell& row, std::shared_ptr<ListItemBase> item);

private:
  std::u16string templateName_;
  std::vector<CellPtr> recycled_;
};
