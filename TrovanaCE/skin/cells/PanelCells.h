// The cells that arrange their children: in a column, in a row, in a table. Hidden children take no room in a column or
// a row, and children of negative size share the room that the others leave. Core thread only.
#pragma once

#include "skin/cells/TextCell.h"

class VerticalPanel : public TextCell {
public:
  using TextCell::TextCell;
  void LayoutChildren() override;
  // Moves the child to the point, and from there to the middle of the panel's width.
  void PlaceChild(LayoutCell& child, ScreenPoint point) const;

protected:
  void OnChildVisibleChanged() override { RequestLayout(); }

  int32_t spacing_ = 0;  // So many pixels lie between two children.
};

// Every child gets the panel's whole height.
class HorizontalPanel : public TextCell {
public:
  using TextCell::TextCell;
  void LayoutChildren() override;

protected:
  void OnChildVisibleChanged() override { RequestLayout(); }
};

// The tag "table". It has rows "tr", each with a height and with cells "td". Nothing is wrapped or cut off.
class TableCell : public TextCell {
public:
  using TextCell::TextCell;
  bool LoadFromXml(XmlDoc& doc) override;
  void LayoutChildren() override;

private:
  struct Row {
    float height = 1;  // Above 1 it is pixels, else a share of the table.
    std::vector<CellPtr> cells;
  };
  std::vector<Row> rows_;
};

// Reserves the room for a web page, which the application lays over it on devices that can show one.
class WebViewCell : public TableCell {
public:
  using TableCell::TableCell;

protected:
  void OnVisibleChanged(bool visible) override;
};
