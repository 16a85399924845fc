// A search list of map objects: the towns or streets of a chart, or places. Core thread only.
#pragma once

#include "TrFind/Search/lists/SearchListDlg.h"
#include "core/PlaceRecords.h"

class ObjectListDlg : public SearchListDlg {
public:
  ObjectListDlg(TrDialog* owner, std::u16string_view screenName);

  // The object that was selected when the list was accepted; nothing when none was.
  const std::optional<SearchHit>& GetChosen() const { return chosen_; }

protected:
  // Makes the list search the set. Without one the user is told, and the answer is kNoLayer.
  ListExit Bind(SearchResultList::Rows rows, std::shared_ptr<const MapObjectSet> set, int chart = -1);

private:
  void BuildResult() override;

  std::optional<SearchHit> chosen_;
};

// Where places are looked for, and which.
struct PoiQuery {
  // The point, the radius and the category of the search; its name is the chart's file.
  PointInfoState area;
  // When there is one, it is searched in place of the chart: the user's bookmarks.
  std::shared_ptr<const MapObjectSet> set = {};
  // When there are any, they are searched in place of the chart, also when the list is empty.
  std::optional<std::vector<RouteObjects>> alongRoute = {};
};

// Sets the store up for the query. False when the chart's places can't be read.
bool PreparePoiSearch(const PoiQuery& query, ObjectSearchStore& store);

// The places of a query. When they come by distance or by use the list opens without the keyboard.
class SearchPoiListDlg final : public ObjectListDlg {
public:
  SearchPoiListDlg(TrDialog* owner, std::u16string_view screenName, PoiQuery query, std::u16string_view title);

private:
  ListExit Fill() override;

  const PoiQuery query_;
};
