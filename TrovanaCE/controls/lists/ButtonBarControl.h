// A menu grid with a row of equally wide buttons along its bottom edge, when the menu has a "controlbuttons" element.
// That element lists the buttons or refers to a shared row of the skin. Core thread only.
#pragma once

#include <string>
#include <vector>

#include "controls/lists/MenuGridControl.h"

class ButtonBarControl : public MenuGridControl {
public:
  // The room that the bar takes from the grid.
  static int32_t BarHeight();

  // Names a shared row to use in place of the one that the menu refers to.
  void SetBarName(std::u16string_view name) { barName_ = name; }

  GridResult Load(const MapRect& rect, uint32_t flags) override;
  GridResult Relayout() override { return Load(loadRect_, loadFlags_); }

  // The bar's height without the line above it.
  int32_t ButtonsHeight() const;
  bool IsBarButton(const ListItem& item) const;

private:
  void AddButtons(XmlDoc& doc);

  MapRect loadRect_;
  uint32_t loadFlags_ = 0;
  std::u16string barName_;
  std::vector<std::u16string> buttonNames_;
};
