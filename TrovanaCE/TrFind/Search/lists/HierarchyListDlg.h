// The categories and classes that a set of places has objects of, as a list that shows one level of their tree and is
// narrowed by typing. "HierarchyDown" enters the selected category, "HierarchyUp" leaves it. Core thread only.
#pragma once

#include "TrFind/Search/lists/SearchListDlg.h"

class HierarchyListDlg final : public SearchListDlg {
public:
  // The set must outlive the list. A chosen row's id is the dictionary's node, and its extra word is 1 for a category.
  HierarchyListDlg(TrDialog* owner, std::u16string_view screenName, const MapObjectSet& places);

private:
  // A category that has been entered, with the list's position before that.
  struct Level {
    int32_t node;
    std::u16string title;
    Position outer;
  };

  ListExit Fill() override;
  void FillLevel();
  void LevelDown();
  void LevelUp();

  const MapObjectSet& places_;
  TrDictionary* dictionary_ = nullptr;
  std::vector<Level> levels_;
};
