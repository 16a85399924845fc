#include "TrFind/Search/lists/AddressLists.h"

#include <cassert>

#include "controls/keyboard/KeyboardDefinitions.h"
#include "core/TrApp.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/ChartGroups.h"
#include "mapdata/MapsDocument.h"
#include "poidata/search/ChartLayers.h"
#include "skin/TrResources.h"
#include "style/TrResCatalog.h"

namespace {

std::u16string PathTitle(std::u16string_view parent, std::u16string_view key) {
  return GetSkinResources().FormatPathTitle(parent, key);
}

const std::u16string& SmallestArea(const AddressSearchState& address) {
  return address.RegTitle.empty() ? address.CountryTitle : address.ChartTitle;
}

}  // namespace

// Charts. A row's id is 1 more than the number that its chart had when the list was filled.

ChartListDlg::ChartListDlg(TrDialog* owner, Mode mode, std::u16string_view countryFile)
    : SearchListDlg(owner, mode == Mode::kCountries ? u"SearchAddr_countryDlg" : u"SearchAddr_regionDlg"),
      mode_(mode),
      countryFile_(countryFile) {}

ListExit ChartListDlg::Fill() {
  const MapsDocument* maps = GetApp().GetMapsDocument();
  if (!maps) return ReportNoLayer();
  const int country = maps->FindChartByName(countryFile_);
  const bool isCountries = mode_ == Mode::kCountries;
  const int parent = isCountries ? ChartRecord::kTopLevel : country == -1 ? ChartRecord::kDetached : country;
  // The charts of a country that is switched off stay in reach.
  const auto parentOf = [maps](const ChartRecord& chart) {
    const ChartRecord* above = maps->GetChart(chart.parent);
    return above && !above->IsUsable() ? ChartRecord::kDetached : chart.parent;
  };
  SEngineListSource& rows = *List().GetSource();
  bool hasDetached = false;
  paths_.clear();
  for (int chart = 0; chart < maps->GetChartCount(); ++chart) {
    const ChartRecord& record = *maps->GetChart(chart);
    paths_.push_back(record.path);
    if (!record.IsUsable() || record.Has(ChartRecord::kGeneralMap)) continue;
    hasDetached = hasDetached || parentOf(record) == ChartRecord::kDetached;
    if (parentOf(record) != parent) continue;
    rows.AddItem(
        {.name = isCountries ? record.title : ChartDisplayName(record), .id = static_cast<uint32_t>(chart + 1)});
  }
  rows.Sort();
  if (isCountries && hasDetached) rows.AddItem({.name = Localize(u"@search_chart_nocountry"), .id = kNoCountry + 1});
  if (rows.GetCount() == 0) return ReportNoLayer();
  rows.BuildWordIndex();

  int firstChartRow = 0;
  for (int row = 0; row < rows.GetCount(); ++row) {
    if (rows.GetRow(row).id == 1) firstChartRow = row;
  }
  StartWithList(firstChartRow);
  SetListTitle(Localize(u"@map_title"));
  return ListExit::kNone;
}

std::optional<int> ChartListDlg::GetChosenChart() const {
  if (!GetChosenRow()) return std::nullopt;
  const int listed = static_cast<int>(GetChosenRow()->id) - 1;
  if (listed == kNoCountry) return kNoCountry;
  const int chart = GetApp().FindChartByName(paths_[listed]);
  return chart != -1 ? std::optional(chart) : std::nullopt;
}

// Towns and streets

ListExit TownListDlg::Fill() {
  SetListTitle(PathTitle(SmallestArea(address_), u"s_city"));
  const ListExit exit = Bind(SearchResultList::Rows::kTowns, OpenTowns(address_));
  if (const TrResCatalog* catalog = GetApp().GetResCatalog()) List().Store().SetBigTowns(*catalog);
  return exit;
}

ListExit StreetListDlg::Fill() {
  SetListTitle(PathTitle(address_.TownTitle.empty() ? SmallestArea(address_) : address_.TownTitle, u"s_street"));
  const ListExit exit = Bind(SearchResultList::Rows::kStreets, OpenStreets(address_));
  // Another town may have the chosen one's name, and its streets are listed too.
  if (address_.point.IsSet()) List().Store().SetSearchArea(address_.point, 0);
  return exit;
}

// Houses and crossings

AddrItemListDlg::AddrItemListDlg(TrDialog* owner, Items items, const AddressSearchState& address)
    : SearchListDlg(owner, items == Items::kHouses ? u"SearchAddr_buildingDlg" : u"SearchAddr_crossDlg"),
      items_(items),
      address_(address) {
  SetItemTemplate(u"SearchListElement_action");
}

ListExit AddrItemListDlg::Run() {
  std::optional<DigitsKeyboard> digits;
  if (items_ == Items::kHouses) digits.emplace();
  return SearchListDlg::Run();
}

ListExit AddrItemListDlg::Fill() {
  const std::shared_ptr<const MapObjectSet> streets = OpenStreets(address_);
  if (!streets) return ReportNoLayer();
  const auto street = static_cast<ObjectHandle>(address_.StreetNdx);
  if (items_ == Items::kHouses) {
    for (HouseNumber& house : streets->GetHouseNumbers(street)) AddPoint(std::move(house.number), house.at);
  } else {
    for (const Crossing& crossing : streets->GetCrossings(street)) {
      MapPoint middle;
      std::u16string name;
      if (streets->GetObjectPoint(crossing.street, middle, &name)) AddPoint(std::move(name), crossing.at);
    }
    if (points_.empty()) GetApp().ShowMessage(u"@ask_empty_crossroads");
  }
  List().GetSource()->BuildWordIndex();
  const std::u16string town = address_.TownTitle.empty() ? u"" : address_.TownTitle + u" › ";
  SetListTitle(PathTitle(town + address_.StreetTitle, items_ == Items::kHouses ? u"s_building" : u"cross"));
  return points_.empty() ? ListExit::kNext : ListExit::kNone;
}

void AddrItemListDlg::AddPoint(std::u16string name, MapPoint at) {
  List().GetSource()->AddItem({.name = std::move(name), .id = static_cast<uint32_t>(points_.size())});
  points_.push_back(at);
}

GeoPoint AddrItemListDlg::GetChosenPoint() const {
  assert(GetChosenRow());
  return MapToGeo(points_[GetChosenRow()->id]);
}
