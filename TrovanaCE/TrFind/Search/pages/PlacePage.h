// What the pages of places and of bookmarks share: a search that ends at a map object, whose name and details they show.
// Core thread only.
#pragma once

#include "TrFind/Search/pages/SearchPage.h"

class ObjectListDlg;

class PlacePage : public SearchPage {
public:
  // The prefix is that of the page's texts and actions in the skin: "search_poi" has "search_poi_val" and "search_poi_info".
  PlacePage(TrDialog* owner, std::u16string_view pageName, std::u16string_view prefix, size_t detailLines);

  std::optional<SearchActionRecord> GetRecord() const override;

protected:
  bool HasPlace() const { return state_.res == PlaceInfo::kPoi; }
  // The list's chosen object becomes the search's result. False when it has none.
  bool TakePlace(const ObjectListDlg& list);

  void PublishTexts() override;
  void EnableItems() override;

  PlaceInfo state_;
  std::shared_ptr<const MapObjectSet> set_;  // The chosen place belongs to this set.

private:
  void ShowInfo();

  const std::u16string prefix_;
  const size_t detailLines_;
};
