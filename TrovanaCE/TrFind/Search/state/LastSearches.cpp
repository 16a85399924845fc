#include "TrFind/Search/state/LastSearches.h"

#include <span>
#include <variant>

#include "TrUtils/files/IniStore.h"
#include "core/TrApp.h"

namespace {

constexpr std::u16string_view kAddressPrefix = u"ADDR";
constexpr std::u16string_view kPoiPrefix = u"POI";
constexpr std::u16string_view kBookmarkPrefix = u"BKM";
constexpr char16_t kCoordinatesKey[] = u"COO_point";

template <class Search>
struct Field {
  std::u16string_view suffix;
  std::variant<GeoPoint Search::*, int32_t Search::*, bool Search::*, std::u16string Search::*> member;
};

constexpr Field<AddressSearchState> kAddressFields[] = {
    {u"_point", &AddressSearchState::point},
    {u"_nw", &AddressSearchState::nw},
    {u"_se", &AddressSearchState::se},
    {u"_scale", &AddressSearchState::scale},
    {u"_TownFlags", &AddressSearchState::TownFlags},
    {u"_StreetNdx", &AddressSearchState::StreetNdx},
    {u"_res", &AddressSearchState::res},
    {u"_CountryFileName", &AddressSearchState::CountryFileName},
    {u"_CountryTitle", &AddressSearchState::CountryTitle},
    {u"_ChartFileName", &AddressSearchState::ChartFileName},
    {u"_ChartTitle", &AddressSearchState::ChartTitle},
    {u"_RegTitle", &AddressSearchState::RegTitle},
    {u"_TownTitle", &AddressSearchState::TownTitle},
    {u"_StreetTitle", &AddressSearchState::StreetTitle},
    {u"_StreetSubitemTitle", &AddressSearchState::StreetSubitemTitle},
};

constexpr Field<PlaceInfo> kPoiFields[] = {
    {u"_point", &PlaceInfo::point},
    {u"_nw", &PlaceInfo::nw},
    {u"_se", &PlaceInfo::se},
    {u"_scale", &PlaceInfo::scale},
    {u"_resName", &PlaceInfo::resName},
    {u"_nCat", &PlaceInfo::nCat},
    {u"_nPoiInd", &PlaceInfo::nPoiInd},
    {u"_res", &PlaceInfo::res},
    {u"_iDist", &PlaceInfo::iDist},
    {u"_bSearchByWhere", &PlaceInfo::bSearchByWhere},
    {u"_bSearchByRoute", &PlaceInfo::bSearchByRoute},
    {u"_CountryFileName", &PlaceInfo::CountryFileName},
    {u"_CountryTitle", &PlaceInfo::CountryTitle},
    {u"_ChartFileName", &PlaceInfo::ChartFileName},
    {u"_ChartTitle", &PlaceInfo::ChartTitle},
    {u"_RegTitle", &PlaceInfo::RegTitle},
    {u"_Where", &PlaceInfo::Where},
    {u"_CatName", &PlaceInfo::CatName},
    {u"_CatTitle", &PlaceInfo::CatTitle},
    {u"_PoiTitle", &PlaceInfo::PoiTitle},
    {u"_Attr1Val", &PlaceInfo::Attr1Val},
    {u"_Attr1Img", &PlaceInfo::Attr1Img},
    {u"_Attr2Val", &PlaceInfo::Attr2Val},
    {u"_Attr2Img", &PlaceInfo::Attr2Img},
    {u"_Attr3Val", &PlaceInfo::Attr3Val},
    {u"_Attr3Img", &PlaceInfo::Attr3Img},
    {u"_Attr4Val", &PlaceInfo::Attr4Val},
    {u"_Attr4Img", &PlaceInfo::Attr4Img},
};

void Write(const std::u16string& key, GeoPoint value) { IniSetPoint(key, value); }
void Write(const std::u16string& key, int32_t value) { IniSetInt(key, value); }
void Write(const std::u16string& key, const std::u16string& value) { IniSetString(key, value); }

void Read(const std::u16string& key, GeoPoint& value) { value = IniGetPoint(key, value); }
void Read(const std::u16string& key, int32_t& value) { value = static_cast<int32_t>(IniGetInt(key, value)); }
void Read(const std::u16string& key, bool& value) { value = IniGetBool(key, value); }
void Read(const std::u16string& key, std::u16string& value) { value = IniGetString(key, value); }

template <class Search>
void Save(const Search& search, std::u16string_view prefix, std::span<const Field<Search>> fields) {
  for (const Field<Search>& field : fields) {
    std::visit([&](auto member) { Write(std::u16string(prefix).append(field.suffix), search.*member); }, field.member);
  }
}

template <class Search>
Search Load(Search search, std::u16string_view prefix, std::span<const Field<Search>> fields) {
  for (const Field<Search>& field : fields) {
    std::visit([&](auto member) { Read(std::u16string(prefix).append(field.suffix), search.*member); }, field.member);
  }
  return search;
}

}  // namespace

void SaveLastSearches(const TrApp& app) {
  Save(app.GetAddressSearchState(), kAddressPrefix, {kAddressFields});
  Save(app.GetPoiSearchState(), kPoiPrefix, {kPoiFields});
  Save(app.GetBookmarkSearchState(), kBookmarkPrefix, {kPoiFields});
  IniSetPoint(kCoordinatesKey, app.GetCoordSearchState());
}

void LoadLastSearches(TrApp& app) {
  if (!app.IsAtlasRebuilt()) {
    app.SetAddressSearchState(Load(app.GetAddressSearchState(), kAddressPrefix, {kAddressFields}));
    app.SetPoiSearchState(Load(app.GetPoiSearchState(), kPoiPrefix, {kPoiFields}));
  }
  app.SetBookmarkSearchState(Load(app.GetBookmarkSearchState(), kBookmarkPrefix, {kPoiFields}));
  app.SetCoordSearchState(IniGetPoint(kCoordinatesKey, app.GetCoordSearchState()));
}
