#include "TrFind/Search/pages/SearchPOIPage.h"

#include "TrFind/Search/state/PlacesAlongRoute.h"
#include "TrUtils/Geo.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "core/TrApp.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/MapsDocument.h"
#include "mapview/TrScaleTable.h"
#include "poidata/search/ChartLayers.h"
#include "poidata/search/PoiText.h"
#include "skin/TrResources.h"

using enum PlaceInfo::Step;

namespace {

constexpr size_t kDetailLines = 2;
constexpr int32_t kNearScale = 1'000'000;
constexpr int32_t kNearRadiusM = 1000;
constexpr size_t kMaxMarkers = 129;
constexpr double kMarkersMarginDeg = 0.002;
// The values of PlaceInfo::bSearchByRoute.
constexpr int32_t kAlongRoute = 1;
constexpr int32_t kAlongOwnSide = 2;

const ChartRecord* GetChart(int chart) {
  const MapsDocument* maps = GetApp().GetMapsDocument();
  return maps ? maps->GetChart(chart) : nullptr;
}

void TakeChart(PlaceInfo& search, const ChartRecord* chart) {
  if (!chart) return;
  search.ChartFileName = chart->path;
  search.ChartTitle = chart->title;
}

void TakeChartAtPoint(PlaceInfo& search) {
  const MapsDocument* maps = GetApp().GetMapsDocument();
  if (maps && search.point.IsSet()) TakeChart(search, GetChart(maps->FindChartAt(search.point)));
}

// A place is identified by its offset in its chart's file, so another version of the chart has another place there.
bool HasObjectAtPoint(const MapObjectSet& set, const PlaceInfo& search) {
  MapPoint at;
  return set.GetObjectPoint(static_cast<ObjectHandle>(search.nPoiInd), at) &&
         GeoDistanceM(MapToGeo(at), search.point) < 1;
}

}  // namespace

SearchPOIPage::SearchPOIPage(TrDialog* owner, std::u16string_view pageName)
    : PlacePage(owner, pageName, u"search_poi", kDetailLines) {
  AddAction(u"SearchWherePage", [this] { ChooseWhere(); });
  AddAction(u"search_chart", [this] { ChooseChart(); });
  AddAction(u"search_poi_cat", [this] { ChooseCategory(); });
  AddAction(u"search_poi", [this] {
    ReturnToArea();
    TakeCategory(PoiCategoriesDlg::AllPlaces());
    ShowPoiList();
    UpdateItems();
  });
  AddAction(u"SearchRegionPage",
            [this] { EnterRegionPage(u"@SearchPoiRegionPage_title", [this, before = state_] { state_ = before; }); });
}

bool SearchPOIPage::Start() {
  addressAsked_ = false;
  area_.reset();
  state_ = GetApp().GetPoiSearchState();
  const bool isChartGone = !GetSearchedChart(state_).empty() && !FindUsableChart(GetSearchedChart(state_));
  const bool isRouteGone = state_.bSearchByRoute != 0 && !HasPlace() && !GetApp().HasRoutePoints();
  if (state_.res < kNothing || state_.res > kPoi || isChartGone || isRouteGone) state_ = {};
  state_.resName = static_cast<int32_t>(ObjectLayer::kPlaces);
  if (state_.bSearchByWhere) {
    // The car has moved on, so the place that was found near it is dropped.
    state_.res = std::min<int32_t>(state_.res, kNearPoint);
    state_.point = GetViewPoint();
    state_.scale = kNearScale;
  }
  set_ = HasPlace() ? OpenChartLayer(GetSearchedChart(state_), ChartText::kPoi) : nullptr;
  if (HasPlace() && !(set_ && HasObjectAtPoint(*set_, state_))) state_.res = kArea;
  return true;
}

void SearchPOIPage::SaveSearch() { GetApp().SetPoiSearchState(state_); }

// Display

SearchPage::Display SearchPOIPage::GetDisplay() const {
  if (state_.res == kNothing) return {.variant = u"_where"};
  const std::u16string_view variant = HasPlace() ? u"_poi" : state_.res == kCategory ? u"_category" : u"_what";
  return {variant, state_.point, state_.scale, FollowsMap()};
}

void SearchPOIPage::EnableItems() {
  PlacePage::EnableItems();
  EnableItem(u"search_poi_cat", state_.res != kNothing);
  EnableItem(u"search_poi", state_.res != kNothing);
  // The address page shares the region page. Here a chart is chosen together with its country.
  EnableItem(u"search_country", false);
  EnableItem(u"search_chart", true);
}

void SearchPOIPage::PublishTexts() {
  PlacePage::PublishTexts();
  SetText(u"search_country_val", state_.CountryTitle);
  SetText(u"search_chart_val", state_.RegTitle.empty() ? state_.ChartTitle : state_.RegTitle);
  const int32_t radiusM = state_.bSearchByWhere ? state_.iDist : -1;
  SetText(u"search_where_val", state_.res == kNothing ? u"" : FormatDistance(radiusM, state_.Where));
}

void SearchPOIPage::OnPaint() {
  if (const int32_t radiusM = FollowsMap() ? GetSearchRadiusM() : -1; radiusM >= 0 && radiusM != state_.iDist) {
    state_.iDist = radiusM;
    PublishTexts();
  }
  PlacePage::OnPaint();
}

// Choosing the area

void SearchPOIPage::ChooseWhere() {
  const std::optional<SearchWhere> where = AskSearchWhere(this);
  if (!where) return;
  if (where == SearchWhere::kInChart) return ChooseChart();
  TakeWhere(*where);
  addressAsked_ = where == SearchWhere::kNearAddress;
  if (addressAsked_) return EndCancel();
  UpdateItems();
}

void SearchPOIPage::TakeWhere(SearchWhere where) {
  ClearChosenPoi(state_);
  state_ = {};
  state_.Where = GetSearchWhereText(where);
  state_.bSearchByWhere = where == SearchWhere::kNearCar;
  state_.bSearchByRoute = where == SearchWhere::kAlongRoute        ? kAlongRoute
                          : where == SearchWhere::kAlongRouteRight ? kAlongOwnSide
                                                                   : 0;
  state_.res = state_.bSearchByWhere ? kNearPoint : kArea;
  const SavedRoutes* route = GetApp().GetRoutePoints();
  GeoPoint point;
  if (route && where == SearchWhere::kNearFinish) point = route->GetFinish();
  if (route && state_.bSearchByRoute != 0) point = route->GetStart();
  state_.point = state_.nw = state_.se = point.IsSet() ? point : GetViewPoint();
  state_.scale = state_.bSearchByRoute != 0 ? static_cast<int32_t>(Scales().town) : kNearScale;
  state_.iDist = kNearRadiusM;
  TakeChartAtPoint(state_);
}

void SearchPOIPage::ChooseChart() {
  const ChartRecord* chart = GetChart(AskSearchChart(this, GetApp().FindChartByName(GetSearchedChart(state_))));
  if (!chart) return;
  ClearChosenPoi(state_);
  state_ = {};
  TakeChart(state_, chart);
  state_.Where = chart->title;
  state_.point = MapToGeo(chart->centre);
  state_.nw = MapToGeo({chart->rect.left, chart->rect.bottom});
  state_.se = MapToGeo({chart->rect.right, chart->rect.top});
  state_.scale = static_cast<int32_t>(Scales().region);
  state_.res = kChart;
  UpdateItems();
}

// A user who chooses again wants the earlier area, not the surroundings of the rejected place.
void SearchPOIPage::ReturnToArea() {
  // The route may be another one by now, or over.
  const bool isNearFinish = state_.Where == GetSearchWhereText(SearchWhere::kNearFinish);
  if ((isNearFinish || state_.bSearchByRoute != 0) && !GetApp().HasRoutePoints())
    return TakeWhere(SearchWhere::kNearCar);
  if (isNearFinish) return TakeWhere(SearchWhere::kNearFinish);
  if (!HasPlace()) return FixArea();
  ClearChosenPoi(state_);
  if (area_) state_ = *area_;
  state_.res = kCategory;
}

// Takes the area from the small map if it follows that map, and finds the chart of an area that has none yet.
void SearchPOIPage::FixArea() {
  if (FollowsMap() && GetMapCentre().IsSet()) {
    state_.point = GetMapCentre();
    state_.scale = static_cast<int32_t>(GetApp().GetScaleDenominator());
    state_.iDist = GetSearchRadiusM();
  }
  if (FollowsMap() || GetSearchedChart(state_).empty()) TakeChartAtPoint(state_);
}

// Choosing the category

void SearchPOIPage::ChooseCategory() {
  ReturnToArea();
  for (bool isOver = false; !isOver;) {
    state_.res = state_.bSearchByWhere ? kNearPoint : kArea;
    const std::optional<PoiCategoriesDlg::Choice> category = AskCategory();
    if (!category) break;
    TakeCategory(*category);
    isOver = category->showAll ? ShowCategoryOnMap() : ShowPoiList();
  }
  UpdateItems();
}

// Offers the kinds of places that the charts of the area have.
std::optional<PoiCategoriesDlg::Choice> SearchPOIPage::AskCategory() {
  ObjectSearchStore store;
  const bool isReadable = PreparePoiSearch(MakeQuery(), store);
  TrDictionary* dictionary = store.GetObjectSet() ? GetSetDictionary(*store.GetObjectSet()) : nullptr;
  if (dictionary) {
    return PoiCategoriesDlg::Choose(this, PoiCategoriesDlg::Mode::kSearch, *dictionary, store.GetTypeCodes());
  }
  GetApp().ShowMessage(isReadable ? u"@say_no_objects_found" : u"@ERR_incorrect_chart4search");
  return {};
}

void SearchPOIPage::TakeCategory(const PoiCategoriesDlg::Choice& category) {
  state_.nCat = category.node;
  state_.CatName = category.name;
  state_.CatTitle = category.title;
  state_.res = kCategory;
}

PoiQuery SearchPOIPage::MakeQuery() const {
  PoiQuery query;
  PointInfoState& area = query.area;
  area.kind = PointInfoState::kPoint | PointInfoState::kCategoryArea;
  area.point = state_.point;
  area.name = GetSearchedChart(state_);
  area.radiusM = state_.iDist;
  area.index = state_.nCat;
  area.showAddress = true;
  if (state_.bSearchByRoute != 0) {
    // Without a route nothing lies along it.
    query.alongRoute =
        FindPlacesAlongRoute(state_.bSearchByRoute == kAlongOwnSide).value_or(std::vector<RouteObjects>());
  }
  return query;
}

// Choosing the place. Returns false when the user goes back from the list.
bool SearchPOIPage::ShowPoiList() {
  const std::u16string title = Localize(u"@SearchPOI_poi_subtitle") + state_.CatTitle;
  SetText(u"SearchPOI_poi_title", title);
  SearchPoiListDlg list(this, u"SearchPOI_poiDlg", MakeQuery(), title);
  const ListExit exit = list.Run();
  area_ = state_;
  if (TakePlace(list)) {
    TakeChart(state_, GetChart(list.GetChosen()->chart));
    if (exit == ListExit::kAction) Finish();
  }
  return exit != ListExit::kBack;
}

// Returns false when there is nothing to show. Otherwise the page has ended.
bool SearchPOIPage::ShowCategoryOnMap() {
  ObjectSearchStore store;
  std::span<const SearchHit> hits = PreparePoiSearch(MakeQuery(), store) ? store.Begin({}) : store.Hits();
  if (hits.empty()) {
    GetApp().ShowMessage(u"@say_no_objects_found");
    return false;
  }
  WithMainMap([&hits] {
    GetApp().ClearMarkers();
    GeoPoint nw = hits[0].point, se = nw;
    for (const SearchHit& hit : hits.first(std::min(hits.size(), kMaxMarkers))) {
      GetApp().AddMarker(hit.point, hit.name);
      nw = {std::max(nw.lat, hit.point.lat), std::min(nw.lon, hit.point.lon)};
      se = {std::min(se.lat, hit.point.lat), std::max(se.lon, hit.point.lon)};
    }
    GetApp().ShowRect({nw.lat + kMarkersMarginDeg, nw.lon - kMarkersMarginDeg},
                      {se.lat - kMarkersMarginDeg, se.lon + kMarkersMarginDeg});
  });
  EndCancel();
  return true;
}
