// The source of a type-to-find list: the hits of a search engine as rows, each with an optional check mark or image.
//
// A tap on the selected row sends "StdButtonReturn" to the screen, a tap on its "action" part "StdButtonAction". The
// source must be held by a shared_ptr, since its rows share it. Core thread only.
#pragma once

#include <string>
#include <vector>

#include "skin/SEngine.h"

class CheckListSource : public SEngineListSource {
public:
  struct Check {
    bool checked = false;
    bool disabled = false;
    bool partly = false;
  };

  std::shared_ptr<ListItemBase> CreateItem(int row) override;
  void Clear() override;
  // The index is that of an item, not of a row.
  bool SetCheck(int index, bool value, bool toggle) override;
  // Returns a name in the form in which a row shows it.
  virtual std::u16string GetDisplayText(std::u16string_view text) const { return std::u16string(text); }

  // Both are indexed by item, and may be shorter than the table.
  std::vector<Check> checks;
  std::vector<std::u16string> images;
  bool radioMode = false;  // The mark shows whether the row is selected.
};
