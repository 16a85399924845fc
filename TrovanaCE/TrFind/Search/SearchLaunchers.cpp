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
#include "navi/PointActions.h"
#include "navi/TrNaviView.h"
#include "navi/TrUserMove.h"
#include "poidata/search/PoiText.h"

namespace {

constexpr int32_t kAroundTownM = 10000;
constexpr int32_t kAroundStreetM = 3000;
constexpr int32_t kAroundHouseM = 1000;
constexpr int32_t kAroundPointM = 3000;

// False when the user went back.
bool Run(SearchPage& page) {
  page.SetMapView(GetCoreContext().view);
  page.DoModal();
  return !page.WasBackedOut();
}

// The page may send the user to pick an address to search around, and comes back afterwards.
bool RunPoiPage(TrDialog* owner) {
  for (SearchPOIPage places(owner); Run(places);) {
    if (!places.IsAddressAsked()) return true;
    SearchAddrPage address(owner, u"SearchSelectAddrPage");
    address.SetAskFinish(false);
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
  search.Where = PointActions::StripParenSuffix(place.name);
  search.res = PlaceInfo::kArea;
  search.iDist = kAroundPointM;
  return search;
}

PlaceInfo AroundAddress(const SearchPage&) {
  return MakePoiWhereFromAddress(GetApp().GetAddressSearchState()).value_or(PlaceInfo{});
}

// Going back from the places around its result shows the page again.
bool RunWithPlacesAround(SearchPage& page, PlaceInfo (*around)(const SearchPage&)) {
  while (Run(page)) {
    if (!page.IsPoiSearchAsked()) return true;
    GetApp().SetPoiSearchState(around(page));
    if (RunPoiPage(page.GetOwner())) return true;
  }
  return false;
}

template <class Search>
bool WithBorrowedMap(Search search) {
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

bool Show(SearchPage&& page, PlaceInfo (*around)(const SearchPage&) = AroundResult) {
  return WithBorrowedMap([&] { return RunWithPlacesAround(page, around); });
}

}  // namespace

bool ShowAddressSearch(TrDialog* owner) { return Show(SearchAddrPage(owner), AroundAddress); }
bool ShowCoordsSearch(TrDialog* owner) { return Show(SearchCoordsPage(owner)); }
bool ShowSearchHistory(TrDialog* owner) { return Show(SearchHistoryPage(owner)); }

bool ShowPoiSearch(TrDialog* owner) {
  return WithBorrowedMap([owner] { return RunPoiPage(owner); });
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
