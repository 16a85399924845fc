#include "TrFind/Search/SearchLaunchers.h"

#include "TrFind/Search/pages/SearchAddrPage.h"
#include "TrFind/Search/pages/SearchBookmarksPage.h"
#include "TrFind/Search/pages/SearchCoordsPage.h"
#include "TrFind/Search/pages/SearchHistoryPage.h"
#include "TrFind/Search/pages/SearchPOIPage.h"
#include "controls/dialogs/MapSleep.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "mapdata/objects/UserLayer.h"
#include "navi/TrNaviView.h"
#include "navi/TrUserMove.h"
#include "poidata/search/PoiText.h"

namespace {

constexpr int32_t kAroundTownM = 10000;
constexpr int32_t kAroundStreetM = 3000;
constexpr int32_t kAroundHouseM = 1000;
constexpr int32_t kAroundPointM = 3000;

// Returns false when the user went back.
bool Run(SearchPage& page) {
  page.SetMapView(GetCoreContext().view);
  page.DoModal();
  return !page.WasBackedOut();
}

bool Show(SearchPage&& page, PlacesAround around = AroundResult) {
  SearchPOIPage places(page.GetOwner());
  return WithBorrowedMap([&] { return RunWithPlacesAround(page, places, around); });
}

}  // namespace

bool RunPoiPage(SearchPOIPage& places) {
  while (Run(places)) {
    if (!places.IsAddressAsked()) return true;
    SearchAddrPage address(places.GetOwner(), u"SearchSelectAddrPage");
    address.SetAskFinish(false);
    address.SetFinishAllowed(false);
    const auto around = Run(address) ? MakePoiWhereFromAddress(GetApp().GetAddressSearchState()) : std::nullopt;
    GetApp().SetPoiSearchState(around.value_or(PlaceInfo{}));
    if (!around && !address.WasBackedOut()) return true;
  }
  return false;
}

PlaceInfo AroundResult(const SearchPage& page) {
  const PlaceRef place = page.GetRecord()->place;
  PlaceInfo search;
  search.point = search.nw = search.se = place.point;
  search.Where = place.name;
  search.res = PlaceInfo::kArea;
  search.iDist = kAroundPointM;
  return search;
}

PlaceInfo AroundAddress(const SearchPage&) {
  return MakePoiWhereFromAddress(GetApp().GetAddressSearchState()).value_or(PlaceInfo{});
}

bool RunWithPlacesAround(SearchPage& page, SearchPOIPage& places, PlacesAround around) {
  while (Run(page)) {
    if (!page.IsPoiSearchAsked()) return true;
    GetApp().SetPoiSearchState(around(page));
    if (RunPoiPage(places)) return true;
  }
  return false;
}

bool WithBorrowedMap(const std::function<bool()>& search) {
  TrNaviView* view = GetCoreContext().view;
  if (!view) return false;
  const bool isDone = [&] {
    const MapSleep sleep;
    const TrUserMove move(*view);
    return search();
  }();
  GetApp().RedrawMap(true);
  return isDone;
}

bool ShowAddressSearch(TrDialog* owner) { return Show(SearchAddrPage(owner), AroundAddress); }
bool ShowCoordsSearch(TrDialog* owner) { return Show(SearchCoordsPage(owner)); }
bool ShowSearchHistory(TrDialog* owner) { return Show(SearchHistoryPage(owner)); }

bool ShowPoiSearch(TrDialog* owner) {
  SearchPOIPage places(owner);
  return WithBorrowedMap([&] { return RunPoiPage(places); });
}

bool ShowBookmarksSearch(TrDialog* owner) {
  UserLayers* layers = GetCoreContext().ownObjects;
  UserLayer* bookmarks = layers ? &layers->Of(ObjectLayer::kOwnPlaces) : nullptr;
  if (!bookmarks || !bookmarks->GetSet()) return false;
  const bool isDone = Show(SearchBookmarksPage(owner, *bookmarks));
  if (!isDone) GetApp().SetMapScreenFlag(true);
  return isDone;
}

std::optional<PlaceInfo> MakePoiWhereFromAddress(const AddressSearchState& address) {
  if (address.res == AddressSearchState::kNothing) return {};
  PlaceInfo search;
  search.point = address.point;
  search.nw = address.nw;
  search.se = address.se;
  search.scale = address.scale;
  search.ChartFileName = address.ChartFileName;
  search.ChartTitle = address.ChartTitle;
  search.CountryFileName = address.CountryFileName;
  search.res = PlaceInfo::kNearPoint;
  if (address.res == AddressSearchState::kChart) {
    search.Where = address.RegTitle.empty() ? address.CountryTitle : address.RegTitle;
  } else if (address.res == AddressSearchState::kTown) {
    search.Where = address.TownTitle;
    search.iDist = kAroundTownM;
  } else if (address.res == AddressSearchState::kStreet) {
    search.Where = address.StreetTitle;
    search.iDist = kAroundStreetM;
  } else {
    search.Where = JoinWithComma(address.StreetTitle, address.StreetSubitemTitle);
    search.iDist = kAroundHouseM;
  }
  return search;
}
