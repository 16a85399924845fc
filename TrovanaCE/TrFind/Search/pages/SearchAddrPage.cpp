#include "TrFind/Search/pages/SearchAddrPage.h"

#include "core/TrApp.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/MapsDocument.h"
#include "mapview/TrScaleTable.h"
#include "poidata/search/ChartLayers.h"
#include "poidata/search/PoiText.h"
#include "skin/TrResources.h"

using enum AddressSearchState::Step;

namespace {

// The titles are indexed by the step.
constexpr std::u16string_view kStepTitles[] = {u"@coords",          u"@search_region_txt",
                                               u"@search_town_txt", u"@search_street_txt",
                                               u"@address",         u"@search_crossroad_txt"};
// This is the value of TownFlags when bit 0 of the flags of the town's set is set.
constexpr int32_t kFlaggedTown = 2;

const ChartRecord* GetChart(int chart) { return GetApp().GetMapsDocument()->GetChart(chart); }

void SetBounds(AddressSearchState& state, const MapRect& rect) {
  state.nw = MapToGeo({rect.left, std::max(rect.top, rect.bottom)});
  state.se = MapToGeo({rect.right, std::min(rect.top, rect.bottom)});
}

// A street is identified by its offset in its chart's file, so another version of the chart has another street there.
bool HasStreet(const AddressSearchState& state) {
  const std::shared_ptr<const MapObjectSet> streets = OpenStreets(state);
  MapPoint at;
  std::u16string name;
  return streets && streets->GetObjectPoint(static_cast<ObjectHandle>(state.StreetNdx), at, &name) &&
         name == state.StreetTitle;
}

}  // namespace

SearchAddrPage::SearchAddrPage(TrDialog* owner, std::u16string_view pageName) : SearchPage(owner, pageName) {
  AddAction(u"search_country", [this] { ChooseCountry(); });
  AddAction(u"search_chart", [this] { ChooseRegion(state_); });
  AddAction(u"search_town", [this] { ChooseTown(); });
  AddAction(u"search_street", [this] { ChooseStreet(); });
  AddAction(u"search_building", [this] { ChooseStreetPoint(AddrItemListDlg::Items::kHouses); });
  AddAction(u"search_crossroad", [this] { ChooseStreetPoint(AddrItemListDlg::Items::kCrossings); });
  AddAction(u"SearchRegionPage", [this] {
    EnterRegionPage(u"@SearchAddrRegionPage_title", [this, before = state_] {
      state_ = before;
      FindOffer();
    });
  });
}

bool SearchAddrPage::Start() {
  state_ = GetApp().GetAddressSearchState();
  DropWhatTheMapsLack();
  FindOffer();
  return true;
}

void SearchAddrPage::SaveSearch() { GetApp().SetAddressSearchState(state_); }

// Since the last search a chart may have been switched off, deleted or replaced.
void SearchAddrPage::DropWhatTheMapsLack() {
  const auto isGone = [](const std::u16string& file) { return !file.empty() && !FindUsableChart(file); };
  const bool isKnownStep = state_.res > kNothing && state_.res <= kCrossroad;
  if (!isKnownStep || isGone(state_.CountryFileName) || isGone(state_.ChartFileName)) state_ = {};
  if (state_.res >= kStreet && !HasStreet(state_)) state_.res = state_.TownTitle.empty() ? kChart : kTown;
}

void SearchAddrPage::FindOffer() {
  offer_ = {};
  if (state_.res == kNothing) return;
  offer_.towns = OpenTowns(state_) != nullptr;
  const std::shared_ptr<const MapObjectSet> streets =
      state_.res >= kTown || IsCountryWithoutRegions(state_) ? OpenStreets(state_) : nullptr;
  offer_.streets = streets != nullptr;
  StreetExtent street;
  if (streets && state_.res >= kStreet) streets->GetObjectGeometry(static_cast<ObjectHandle>(state_.StreetNdx), street);
  offer_.houses = street.houses != 0;
  offer_.crossings = street.crossings != 0;
}

// Display

SearchPage::Display SearchAddrPage::GetDisplay() const {
  if (state_.res == kNothing) return {.variant = u"_country"};
  const std::u16string_view variant = offer_.houses || offer_.crossings ? u"_addr"
                                      : offer_.streets                  ? u"_street"
                                      : offer_.towns                    ? u"_town"
                                                                        : u"_country";
  return {variant, state_.point, state_.scale, false, state_.res != kChart};
}

void SearchAddrPage::EnableItems() {
  const bool hasRegions = state_.CountryFileName.empty() ? state_.res != kNothing : !IsCountryWithoutRegions(state_);
  EnableItem(u"search_chart", hasRegions);
  EnableItem(u"search_town", offer_.towns);
  EnableItem(u"search_street", offer_.streets);
  EnableItem(u"search_building", offer_.houses);
  EnableItem(u"search_crossroad", offer_.crossings);
}

void SearchAddrPage::PublishTexts() {
  SearchPage::PublishTexts();
  const auto setWhen = [](bool isKnown, std::u16string_view key, std::u16string_view text) {
    SetText(key, isKnown ? text : u"");
  };
  const int32_t step = state_.res;
  setWhen(step >= kChart, u"search_country_val", state_.CountryTitle);
  setWhen(step >= kChart, u"search_chart_val", state_.RegTitle);
  setWhen(step >= kChart, u"search_region_val", JoinWithComma(state_.CountryTitle, state_.RegTitle));
  setWhen(step >= kTown, u"search_town_val", state_.TownTitle);
  setWhen(step >= kStreet, u"search_street_val", state_.StreetTitle);
  setWhen(step == kBuilding, u"search_building_val", state_.StreetSubitemTitle);
  setWhen(step == kCrossroad, u"search_crossroad_val", state_.StreetSubitemTitle);
  SetText(u"search_town_type_val",
          step >= kTown && !state_.ChartTitle.empty() ? state_.ChartTitle : u"@search_town_txt");
}

std::optional<SearchActionRecord> SearchAddrPage::GetRecord() const {
  if (state_.res < kTown) return {};
  const std::u16string street = state_.res >= kStreet ? state_.StreetTitle : u"";
  const std::u16string subitem = state_.res >= kBuilding ? state_.StreetSubitemTitle : u"";
  SearchActionRecord record;
  record.place.point = state_.point;
  record.place.name = JoinWithComma(JoinWithComma(state_.TownTitle, street), subitem);
  record.place.description = Localize(kStepTitles[state_.res]);
  record.place.address = {state_.CountryTitle, state_.RegTitle, state_.TownTitle, street,
                          state_.res == kBuilding ? subitem : u""};
  return record;
}

// The steps

void SearchAddrPage::ChooseCountry() {
  ChartListDlg list(this, ChartListDlg::Mode::kCountries);
  const ListExit exit = list.Run();
  const std::optional<int> chosen = list.GetChosenChart();
  if (chosen == ChartListDlg::kNoCountry) return ChooseRegion({});
  const ChartRecord* chart = chosen ? GetChart(*chosen) : nullptr;
  if (!chart) return;
  state_ = {};
  state_.CountryFileName = chart->path;
  state_.CountryTitle = chart->title;
  TakeChart(*chart, Scales().country);
  EndStep(exit);
}

void SearchAddrPage::ChooseRegion(const AddressSearchState& country) {
  ChartListDlg list(this, ChartListDlg::Mode::kRegions, country.CountryFileName);
  const ListExit exit = list.Run();
  const ChartRecord* chart = list.GetChosenChart() ? GetChart(*list.GetChosenChart()) : nullptr;
  if (!chart) return;
  state_ = country;
  state_.ChartFileName = chart->path;
  state_.ChartTitle = chart->title;
  state_.RegTitle = list.GetChosenRow()->name;
  state_.TownTitle.clear();
  TakeChart(*chart, Scales().region);
  EndStep(exit);
}

void SearchAddrPage::ChooseTown() {
  TownListDlg list(this, state_);
  const ListExit exit = list.Run();
  if (!IsAccepted(exit)) return;
  const std::optional<SearchHit>& town = list.GetChosen();
  state_.TownTitle = town ? town->name : u"";
  state_.TownFlags = town && (town->set->Flags() & 1) ? kFlaggedTown : 0;
  state_.res = kChart;
  if (town && state_.RegTitle.empty()) {
    // The country's list of towns tells which chart has the town's streets.
    state_.ChartTitle = town->set->Categories().GetName(town->category);
    const int chart = GetApp().FindChartByTitle(state_.ChartTitle);
    state_.ChartFileName = chart == -1 ? u"" : GetChart(chart)->path;
  }
  if (town) TakePoint(town->point, Scales().town, kTown);
  EndStep(exit);
}

void SearchAddrPage::ChooseStreet() {
  StreetListDlg list(this, state_);
  const ListExit exit = list.Run();
  if (!IsAccepted(exit)) return;
  const std::optional<SearchHit>& street = list.GetChosen();
  state_.StreetTitle = street ? street->name : u"";
  state_.StreetNdx = street ? static_cast<int32_t>(street->object) : -1;
  state_.res = state_.TownTitle.empty() ? kChart : kTown;
  if (street) {
    TakePoint(street->point, Scales().street, kStreet);
    StreetExtent extent;
    if (street->set->GetObjectGeometry(street->object, extent)) SetBounds(state_, extent.rect);
  }
  EndStep(exit);
}

void SearchAddrPage::ChooseStreetPoint(AddrItemListDlg::Items items) {
  AddrItemListDlg list(this, items, state_);
  const ListExit exit = list.Run();
  if (!IsAccepted(exit)) return;
  const std::optional<SEngineItem>& row = list.GetChosenRow();
  state_.StreetSubitemTitle = row ? row->name : u"";
  state_.res = kStreet;
  const bool isHouse = items == AddrItemListDlg::Items::kHouses;
  if (row) TakePoint(list.GetChosenPoint(), Scales().build, isHouse ? kBuilding : kCrossroad);
  EndStep(exit);
}

void SearchAddrPage::TakeChart(const ChartRecord& chart, uint32_t scale) {
  TakePoint(MapToGeo(chart.centre), scale, kChart);
  SetBounds(state_, chart.rect);
}

void SearchAddrPage::TakePoint(GeoPoint point, uint32_t scale, AddressSearchState::Step step) {
  state_.point = state_.nw = state_.se = point;
  state_.scale = static_cast<int32_t>(scale);
  state_.res = step;
}

void SearchAddrPage::EndStep(ListExit exit) {
  FindOffer();
  if (exit == ListExit::kAction) Finish();
  UpdateItems();
}
