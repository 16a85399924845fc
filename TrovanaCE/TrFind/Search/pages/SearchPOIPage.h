// The page on which the user finds a place in three choices: where to look, for what, and which one.
//
// Near the car, the area is what the small map shows: it follows as the user moves and zooms it. Core thread only.
#pragma once

#include "TrFind/Dlg/PoiCategoriesDlg.h"
#include "TrFind/Search/lists/ObjectListDlg.h"
#include "TrFind/Search/menus/SearchWhereDlg.h"
#include "TrFind/Search/pages/PlacePage.h"

class SearchPOIPage final : public PlacePage {
public:
  explicit SearchPOIPage(TrDialog* owner, std::u16string_view pageName = u"SearchPOIPage");

  // The page has ended so that the user can pick the address to search around.
  bool IsAddressAsked() const { return addressAsked_; }

private:
  bool Start() override;
  void SaveSearch() override;
  Display GetDisplay() const override;
  std::u16string_view GetActionsScreen() const override { return u"ActionsPOIDlg"; }
  void EnableItems() override;
  void PublishTexts() override;
  void OnPaint() override;

  void ChooseWhere();
  void TakeWhere(SearchWhere where);
  void ChooseChart();
  void ChooseCategory();
  std::optional<PoiCategoriesDlg::Choice> AskCategory();
  void TakeCategory(const PoiCategoriesDlg::Choice& category);
  bool ShowPoiList();
  bool ShowCategoryOnMap();

  bool FollowsMap() const { return state_.bSearchByWhere && !HasPlace(); }
  void ReturnToArea();
  void FixArea();
  PoiQuery MakeQuery() const;

  std::optional<PlaceInfo> area_;  // This is the search as it was before its place was chosen.
  bool addressAsked_ = false;
};
