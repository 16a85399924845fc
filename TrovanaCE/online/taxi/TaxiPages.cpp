#include "online/taxi/TaxiPages.h"

#include "TrFind/Search/SearchLaunchers.h"
#include "TrFind/Search/pages/SearchAddrPage.h"
#include "TrFind/Search/pages/SearchCoordsPage.h"
#include "TrFind/Search/pages/SearchHistoryPage.h"
#include "TrFind/Search/pages/SearchPOIPage.h"
#include "TrUtils/text/Format.h"
#include "core/TrApp.h"

namespace {

void OnlyPick(SearchPage& page) {
  page.SetFinishAllowed(false);
  page.SetAskFinish(false);
}

// Runs the page, and the search for places around its result when the user asks for that. False when they went back, or
// the page has no result.
bool Pick(SearchPage& page, PlacesAround around = AroundResult) {
  SearchPOIPage places(page.GetOwner());
  OnlyPick(page);
  OnlyPick(places);
  return WithBorrowedMap([&] { return RunWithPlacesAround(page, places, around); }) && page.GetRecord();
}

// "Museum (Art)" loses its bracket, and keeps the blank before it.
std::u16string WithoutLastBracket(const std::u16string& name) {
  const size_t open = name.rfind(u'('), close = name.rfind(u')');
  return open != name.npos && close != name.npos && close > open ? name.substr(0, open) : name;
}

}  // namespace

std::optional<TaxiPoint> PickTaxiAddress(TrDialog* parent) {
  SearchAddrPage page(parent, u"Taxi_SearchAddrPage");
  if (!Pick(page, AroundAddress)) return {};
  if (page.IsPoiSearchAsked()) {
    const PlaceInfo place = GetApp().GetPoiSearchState();
    if (place.res != PlaceInfo::kPoi) return {};
    return TaxiPoint{place.point, FormatWide(u"%s,%s", place.ChartTitle, place.PoiTitle)};
  }
  const AddressSearchState address = GetApp().GetAddressSearchState();
  const std::u16string street = address.res >= AddressSearchState::kStreet ? address.StreetTitle : u"";
  const std::u16string house = address.res >= AddressSearchState::kBuilding ? address.StreetSubitemTitle : u"";
  return TaxiPoint{address.point, FormatWide(u"%s,%s,%s", address.TownTitle, street, house)};
}

std::optional<TaxiPoint> PickTaxiPoi(TrDialog* parent) {
  SearchPOIPage page(parent);
  OnlyPick(page);
  if (!WithBorrowedMap([&] { return RunPoiPage(page); }) || !page.GetRecord()) return {};
  const PlaceInfo place = GetApp().GetPoiSearchState();
  const std::u16string address = place.Attr1Img == u"@poi_address" ? place.Attr1Val : u"";
  return TaxiPoint{place.point, WithoutLastBracket(place.PoiTitle) + u',' + address};
}

std::optional<TaxiPoint> PickTaxiCoordinates(TrDialog* parent) {
  SearchCoordsPage page(parent);
  if (!Pick(page)) return {};
  const GeoPoint point = page.GetRecord()->place.point;
  return TaxiPoint{point, FormatWide(u"%7.5f, %7.5f", point.lat, point.lon)};
}

std::optional<TaxiPoint> PickTaxiFromHistory(TrDialog* parent) {
  SearchHistoryPage page(parent);
  if (!Pick(page)) return {};
  const PlaceRef place = page.GetRecord()->place;
  return TaxiPoint{place.point, place.name};
}

std::optional<TaxiPoint> PickTaxiGpsPosition(TrDialog*) {
  const GeoPoint point = GetApp().GetRealPosition();
  if (!point.IsSet()) {
    GetApp().ShowMessage(GetApp().GetReplayState()
                             ? Localize(u"@say_demo_drive", u"This is only a demo drive. Stop it first.")
                             : Localize(u"@taxi_no_gps_signal"));
    return {};
  }
  const std::u16string address = GetApp().FormatPoint(point, kWholeAddress);
  const bool hasAddress = address.find_first_not_of(u", ") != address.npos;
  return TaxiPoint{point, hasAddress ? address : FormatWide(u"%10.7f, %10.7f", point.lat, point.lon)};
}
