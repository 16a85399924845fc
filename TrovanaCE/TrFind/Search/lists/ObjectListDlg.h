// A search list of map objects: the towns or streets of a chart, or places. Core thread only.
#pragma once

#include "TrFind/Search/lists/SearchListDlg.h"
#include "core/PlaceRecords.h"

class ObjectListDlg : public SearchListDlg {
public:
  ObjectListDlg(TrDialog* owner, std::u16string_view screenName);

  // Returns the object that was selected when the list was accepted, if any.
  const std::optional<SearchHit>& GetChosen() const { return chosen_; }

protected:
  // Makes the list search the set. Without a set it tells the user and returns kNoLayer.
  ListExit Bind(SearchResultList::Rows rows, std::shared_ptr<const MapObjectSet> set, int chart = -1);

private:
  void BuildResult() override;

  std::optional<SearchHit> chosen_;
};

// The area and the kind of places to search for.
struct PoiQuery {
  // The point, the radius and the category of the search. All charts within the radius are searched; without one, the
  // whole chart or country whose file is the area's name.
  PointInfoState area;
  // When it is set, it is searched instead of charts. The user's bookmarks are searched this way.
  std::shared_ptr<const MapObjectSet> set = {};
  // When it is set, these objects are searched instead of charts, even if there are none.
  std::optional<std::vector<RouteObjects>> alongRoute = {};
};

// Sets the store up for the query. False when no chart there has places that can be read.
bool PreparePoiSearch(const PoiQuery& query, ObjectSearchStore& store);

// The places that a query finds. When they are sorted by distance or by use, the list opens without the keyboard.
class SearchPoiListDlg final : public ObjectListDlg {
public:
  SearchPoiListDlg(TrDialog* owner, std::u16string_view screenName, PoiQuery query, std::u16string_view title);

private:
  ListExit Fill() override;

  const PoiQuery query_;
};
