#include "poidata/search/ChartLayers.h"

#include <algorithm>

#include "TrUtils/text/WideString.h"
#include "core/CoreContext.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/objects/ObjectLayers.h"
#include "mapdata/objects/ObjectSearch.h"
#include "style/TrResCatalog.h"

namespace {

// The flags of a town that tell how its streets are found.
constexpr int32_t kTownNamesFreeCategory = 3;
constexpr int32_t kTownHasAllStreets = 7;

int FindChart(std::u16string_view chartFile) {
  const MapsDocument* maps = GetCoreContext().maps;
  return maps ? maps->FindChartByName(chartFile) : -1;
}

std::shared_ptr<MapObjectSet> UnlessEmpty(std::shared_ptr<MapObjectSet> set) {
  return set && !ObjectSearch(*set).Begin({}, 1).empty() ? set : nullptr;
}

void SelectObject(const PlaceInfo& search, ObjectHandle object) {
  const auto layer = static_cast<ObjectLayer>(search.resName);
  if (ObjectLayers* layers = GetCoreContext().objects) {
    layers->SelectLayerObject({layer, IsOwnLayer(layer) ? -1 : FindChart(GetSearchedChart(search)), object});
  }
}

}  // namespace

const ChartRecord* FindUsableChart(std::u16string_view chartFile) {
  const int chart = FindChart(chartFile);
  const ChartRecord* record = chart == -1 ? nullptr : GetCoreContext().maps->GetChart(chart);
  return record && record->IsUsable() ? record : nullptr;
}

std::shared_ptr<MapObjectSet> OpenChartLayer(std::u16string_view chartFile, ChartText table) {
  const CoreContext& context = GetCoreContext();
  if (!context.maps || !context.objects || chartFile.empty()) return nullptr;
  const int chart = FindChart(chartFile);
  return context.objects->OpenSet(chart != -1 ? chart : context.maps->AddChart(chartFile), table);
}

TrDictionary* GetSetDictionary(const MapObjectSet& set) {
  const WorkSpace* workSpace = GetCoreContext().workSpace;
  TrResCatalog* catalog = workSpace ? workSpace->GetResCatalog() : nullptr;
  return catalog && !set.GetTopic().empty() ? catalog->GetDictionary(set.GetTopic()) : nullptr;
}

int CountChildCharts(std::u16string_view chartFile) {
  const int chart = FindChart(chartFile);
  if (chart == -1) return 0;
  return static_cast<int>(std::ranges::count(GetCoreContext().maps->Charts(), chart, &ChartRecord::parent));
}

bool IsCountryWithoutRegions(const AddressSearchState& address) {
  if (address.CountryFileName.empty()) return !address.ChartFileName.empty();
  return CountChildCharts(address.CountryFileName) == 0;
}

std::shared_ptr<MapObjectSet> OpenTowns(const AddressSearchState& address) {
  if (!address.RegTitle.empty()) return UnlessEmpty(OpenChartLayer(address.ChartFileName, ChartText::kTowns));
  const std::shared_ptr<MapObjectSet> all = OpenChartLayer(address.CountryFileName, ChartText::kCountryTowns);
  // A lone chart counts as a country, but has its towns where a region has them.
  return UnlessEmpty(all ? all : OpenChartLayer(address.CountryFileName, ChartText::kTowns));
}

std::shared_ptr<MapObjectSet> OpenStreets(const AddressSearchState& address) {
  const std::u16string& chartFile = address.ChartFileName.empty() ? address.CountryFileName : address.ChartFileName;
  const std::shared_ptr<MapObjectSet> streets = OpenChartLayer(chartFile, ChartText::kStreets);
  return streets && SetTownFilter(*streets, address.TownTitle, address.TownFlags) ? UnlessEmpty(streets) : nullptr;
}

bool SetTownFilter(MapObjectSet& streets, std::u16string_view town, int32_t townFlags) {
  ObjectCategories& towns = streets.Categories();
  const bool isAll = town.empty() || townFlags == kTownHasAllStreets;
  towns.SetAllEnabled(isAll);
  if (isAll) return true;
  if (townFlags == kTownNamesFreeCategory) towns.FindOrAssign(town);
  // Streets know their town only by its name, which several towns may have.
  for (int category = 0; category < towns.Count(); ++category) {
    if (SameWord(towns.GetName(category), town)) towns.SetEnabled(category, true);
  }
  return towns.IsAnyEnabled();
}

const std::u16string& GetSearchedChart(const PlaceInfo& search) {
  return search.ChartFileName.empty() ? search.CountryFileName : search.ChartFileName;
}

void MarkChosenPoi(const PlaceInfo& search) { SelectObject(search, static_cast<ObjectHandle>(search.nPoiInd)); }
void ClearChosenPoi(const PlaceInfo& search) { SelectObject(search, kNoObject); }
