// The rows of lists. A row is loaded from a layout of the skin and filled by its handler, a ListItemBase.
//
// A row shares its highlight with all of its parts. It handles taps on the parts named "image", "action" and "group"
// itself, and passes every other event on to the list. Core thread only.
#pragma once

#include "skin/cells/TextCell.h"

class RowCell;

// What rows need from their list. The rows' parent cell implements it.
class RowList {
public:
  virtual ~RowList() = default;
  // The finger went down on the row or on a part of it. The row is null when the finger was lifted.
  virtual void SetPressedRow(RowCell* row) = 0;
  // The finger was lifted from a part that takes its own taps. The list ends the press as at any release, but takes no
  // tap on the row. True when the press was a tap: it neither dragged the list nor stopped a fling.
  virtual bool EndPressOnPart(RowCell& row) = 0;
  // Makes the row the selected one.
  virtual void SetCurrentRow(RowCell& row) = 0;
};

class RowCell : public TextCell {
public:
  using TextCell::TextCell;

  // The row itself becomes a tap target.
  bool LoadFromXml(XmlDoc& doc) override;
  bool IsSelectable() const override { return true; }
  bool HandleAction(CellEvent event, LayoutCell& sender) override;

protected:
  // Returns null while the row is in no list.
  RowList* GetList() const;
  // Makes the part of this name a tap target and returns it. Returns null when the layout has none.
  TextCellPtr MakeTapTarget(std::u16string_view name);
  // Ends a press on a part. True when it was a tap, which has then selected the row.
  bool TakePartTap();

  void OnPressedChanged(bool pressed) override;
  void OnSelectedChanged(bool selected) override;
};

// A row that opens and closes when its part named "group" is tapped.
class GroupRowCell : public RowCell {
public:
  using RowCell::RowCell;

  virtual bool IsOpened() const = 0;
  // They put the rows of the group's children into the list below this row, and take them out again.
  virtual void OpenGroup() = 0;
  virtual void CloseGroup() = 0;

  bool HandleAction(CellEvent event, LayoutCell& sender) override;
};

// The row of the lists that are searched by typing.
class ListRowCell : public RowCell {
public:
  using RowCell::RowCell;
  bool LoadFromXml(XmlDoc& doc) override;

  // The parts "action", "smallText", "largeText" and "color". Each is null when the layout lacks it.
  TextCellPtr actionCell;
  TextCellPtr smallTextCell;
  TextCellPtr largeTextCell;
  TextCellPtr colorCell;
};
