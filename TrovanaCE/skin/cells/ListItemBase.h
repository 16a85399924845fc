// The object behind a row of a list. It fills the row from its record and handles the row's taps. Core thread only.
#pragma once

#include <string>

class LayoutCell;

class ListItemBase {
public:
  virtual ~ListItemBase() = default;

  virtual void SetHighlight(bool on) { highlighted_ = on; }
  virtual bool IsHighlighted() const { return highlighted_; }
  // The row was chosen: it was tapped while selected, or its part named "image" was tapped.
  virtual void OnReturn(LayoutCell& /*row*/) {}
  // The row's part named "action" was tapped.
  virtual void OnAction(LayoutCell& /*row*/) {}
  // Tells the item which row shows it. The row owns the item, so the item must not own the row.
  virtual void SetCell(LayoutCell* /*row*/) {}
  // Writes the item's texts and images into the row's parts. It runs before the row is painted.
  virtual void Fill(LayoutCell& row) = 0;
  // Returns the skin's layout for the row. An empty name leaves the choice to the list.
  virtual std::u16string GetTemplateName() const { return {}; }

private:
  bool highlighted_ = false;
};
