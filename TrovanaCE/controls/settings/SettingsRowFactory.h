// Makes the rows of a list that shows a SettingsListSource.
//
// A row is loaded from the layout that its control names, and may have the parts "largeText", "smallText", "image",
// "action", "group", "color", "text" and "progress". A tap on "image" acts at once, a tap on "group" opens or closes the
// group, and a tap anywhere else first selects the row. Core thread only.
#pragma once

#include "controls/lists/CellFactory.h"

class SettingsRowFactory : public CellFactory {
public:
  CellPtr CreateCell(LayoutCell& list, std::shared_ptr<ListItemBase> item) override;
  void RecycleCell(CellPtr) override {}
};
