// A story's words for the search pages, and for what comes of them.
#pragma once

#include <initializer_list>

#include "TrFind/Search/lists/ObjectListDlg.h"
#include "support/StoryScreens.h"

void TapAll(Story& story, std::initializer_list<std::u16string_view> cells);
// Opens a list of the page, types the text and takes the best row.
void Pick(Story& story, std::u16string_view list, std::u16string_view text = {});
// The names of the rows that the search list has made so far.
std::vector<std::u16string> ListRows();
// In metres, from the route's finish; very far without one.
double FinishDistanceM(GeoPoint from);

// The list of streets, over a set that is no chart's.
class StreetsOfSetDlg final : public ObjectListDlg {
public:
  explicit StreetsOfSetDlg(std::shared_ptr<const MapObjectSet> streets)
      : ObjectListDlg(nullptr, u"SearchAddr_streetDlg"), streets_(std::move(streets)) {}

  // As after the text's last key.
  void Show(std::u16string_view text) {
    List().SetQueryText(text);
    List().ShowKeyboard();
    Paint();
  }

private:
  ListExit Fill() override { return Bind(SearchResultList::Rows::kStreets, streets_); }

  const std::shared_ptr<const MapObjectSet> streets_;
};
