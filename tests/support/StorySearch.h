// Story steps that operate the search pages and read their results.
#pragma once

#include <initializer_list>

#include "TrFind/Search/lists/ObjectListDlg.h"
#include "support/StoryScreens.h"

void TapAll(Story& story, std::initializer_list<std::u16string_view> cells);
// Opens a list of the page, types the text and takes the best row.
void Pick(Story& story, std::u16string_view list, std::u16string_view text = {});
// The names of the rows that the search list has made so far.
std::vector<std::u16string> ListRows();
// Returns the distance to the route's finish, or a huge one when there is no finish.
double FinishDistanceM(GeoPoint from);

// The street list, showing an object set that belongs to no chart.
class StreetsOfSetDlg final : public ObjectListDlg {
public:
  explicit StreetsOfSetDlg(std::shared_ptr<const MapObjectSet> streets)
      : ObjectListDlg(nullptr, u"SearchAddr_streetDlg"), streets_(std::move(streets)) {}

  // Shows the list as it is after the text has been typed.
  void Show(std::u16string_view text) {
    List().SetQueryText(text);
    List().ShowKeyboard();
    Paint();
  }

private:
  ListExit Fill() override { return Bind(SearchResultList::Rows::kStreets, streets_); }

  const std::shared_ptr<const MapObjectSet> streets_;
};
