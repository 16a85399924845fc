#include "TrFind/Search/lists/ObjectListDlg.h"

#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/objects/ObjectLayers.h"
#include "poidata/search/ChartLayers.h"
#include "poidata/search/PoiText.h"
#include "style/TrDictionary.h"

namespace {

// A circle may touch several charts, and none of them has to have its centre. The places of a country are in the charts of
// its regions.
std::vector<int> FindCharts(const PointInfoState& area, const MapsDocument& maps) {
  if (area.radiusM > 0 && area.point.IsSet()) return maps.FindChartsAround(area.point, area.radiusM);
  const int whole = maps.FindChartByName(area.name);
  if (whole == -1) return {};
  std::vector<int> charts = {whole};
  for (int part = maps.FindNextChild(whole); part != -1; part = maps.FindNextChild(whole, part)) charts.push_back(part);
  return charts;
}

std::vector<ChartObjects> OpenSets(const PoiQuery& query) {
  if (query.set) return {{query.set}};
  const CoreContext& context = GetCoreContext();
  std::vector<ChartObjects> sets;
  if (!context.maps || !context.objects) return sets;
  for (const int chart : FindCharts(query.area, *context.maps)) {
    if (auto set = context.objects->OpenSet(chart, ChartText::kPoi)) sets.push_back({std::move(set), chart});
  }
  return sets;
}

void ChooseClasses(const PoiQuery& query, TrDictionary& dictionary, ObjectSearchStore& store) {
  const PointInfoState& area = query.area;
  const bool isAll = !(area.kind & PointInfoState::kCategoryArea) || area.index == -1;
  dictionary.SetGroupAll(TrDictionary::kSearched, isAll);
  if (!isAll) dictionary.SetGroupFlag(area.index, TrDictionary::kSearched, true);
  // In a search among all places, the user may also type the kind of place. Bookmarks are known by their names.
  const bool hasKinds = isAll && !query.set;
  store.SetDictionary(&dictionary, hasKinds ? GetCoreContext().workSpace->GetPoiTags() : nullptr);
  const uint16_t usage = dictionary.GetCode(dictionary.FindAttrDefByAcron(kUsageAttribute));
  if ((area.kind & PointInfoState::kWithUsage) && usage != TrDictionary::kNoCode) store.SetSortAttribute(usage, false);
}

}  // namespace

ObjectListDlg::ObjectListDlg(TrDialog* owner, std::u16string_view screenName) : SearchListDlg(owner, screenName) {
  SetItemTemplate(u"SearchListElement_action");
}

ListExit ObjectListDlg::Bind(SearchResultList::Rows rows, std::shared_ptr<const MapObjectSet> set, int chart) {
  if (!set) return ReportNoLayer();
  List().Reset(rows);
  List().Store().SetObjectSet(std::move(set), chart);
  return ListExit::kNone;
}

void ObjectListDlg::BuildResult() {
  if (const SearchHit* hit = List().GetSelectedHit()) chosen_ = *hit;
}

bool PreparePoiSearch(const PoiQuery& query, ObjectSearchStore& store) {
  const PointInfoState& area = query.area;
  if (query.alongRoute) {
    store.SetRouteObjects(*query.alongRoute);
  } else {
    store.SetObjectSets(OpenSets(query));
    if (!store.GetObjectSet()) return false;
    // A whole chart has no centre to measure from.
    const bool isWholeChart = area.radiusM <= 0 && (area.kind & PointInfoState::kCategoryArea);
    if (!isWholeChart && area.point.IsSet()) store.SetSearchArea(area.point, std::max(area.radiusM, 0) / 1000.0);
  }
  TrDictionary* dictionary = store.GetObjectSet() ? GetSetDictionary(*store.GetObjectSet()) : nullptr;
  if (dictionary) ChooseClasses(query, *dictionary, store);
  return true;
}

SearchPoiListDlg::SearchPoiListDlg(TrDialog* owner, std::u16string_view screenName, PoiQuery query,
                                   std::u16string_view title)
    : ObjectListDlg(owner, screenName), query_(std::move(query)) {
  SetListTitle(title);
}

ListExit SearchPoiListDlg::Fill() {
  List().Reset(SearchResultList::Rows::kPlaces);
  List().SetShowAddressLine(query_.area.showAddress);
  if (!PreparePoiSearch(query_, List().Store())) return ReportNoLayer();
  if (List().Store().Begin({}).empty()) {
    GetApp().ShowMessage(u"@say_no_objects_found");
    return ListExit::kBack;
  }
  if (query_.alongRoute || query_.area.radiusM > 0 || (query_.area.kind & PointInfoState::kWithUsage)) StartWithList();
  return ListExit::kNone;
}
