#include "TrFind/Search/menus/PoiInfoDlg.h"

#include "TrUtils/text/Strings.h"
#include "TrUtils/text/WideString.h"
#include "core/TrApp.h"
#include "geo/earth/PlaneTransform.h"
#include "poidata/search/ChartLayers.h"
#include "poidata/search/CoordinateText.h"
#include "poidata/search/PoiText.h"
#include "skin/TrResources.h"

namespace {

// The values of the lines that do something; they name the lines' icons too.
constexpr std::u16string_view kPhoneLine = u"PHONES_img";
constexpr std::u16string_view kWebLine = u"WEBPGE_img";

// The attributes of an advertised place, by the online service's numbers.
enum AdvAttribute : uint16_t {
  kAdvInform = 102,
  kAdvPhone = 17502,
  kAdvFax = 17503,
  kAdvWebPage = 17504,
  kAdvEmail = 17505,
  kAdvOther = 17519,
  kAdvStreet = 60030,
  kAdvHouse = 60040,
  kAdvTown = 61063,
  kAdvRegion = 61065,
};

void OpenWebPage(std::u16string_view address) {
  address = Trimmed(address);
  const bool hasScheme = WcsHasPrefix(address, u"http://") || WcsHasPrefix(address, u"https://");
  GetApp().OpenUrl(std::u16string(hasScheme ? u"" : u"http://").append(address));
}

}  // namespace

bool ShowPoiInfo(TrDialog* owner, const MapObjectSet& set, ObjectHandle object) {
  if (!GetSetDictionary(set)) return false;
  PoiInfoDlg dialog(owner, set, object);
  dialog.DoModal();
  return dialog.GetResultText() == u"menu_back";
}

PoiInfoDlg::PoiInfoDlg(TrDialog* owner, const MapObjectSet& set, ObjectHandle object)
    : TrMenuDialog(owner, u"SearchPOI_infoDlg") {
  MapPoint at;
  const bool isPlaced = set.GetObjectPoint(object, at, &name_);
  const PoiText text(set, object);
  const std::u16string label = text.Get(u"LABELS"), type = text.GetTypeName(), fullName = text.Get(u"FULNAM");
  const std::u16string& header = !label.empty() ? label : !type.empty() ? type : fullName;
  if (!header.empty()) AddHeader(Words(header));
  for (const std::u16string& line : {fullName, type}) {
    if (!SameWord(line, header)) AddLine(line);
  }
  AddLine(text.Get(u"POITYP"));

  std::u16string area;
  for (const auto* part : {u"TERNAM", u"REGNAM", u"TWNNAM", u"DSTNAM"}) area = JoinWithComma(area, text.Get(part));
  AddContacts(
      {area, text.GetStreetLine(), text.Get(u"PHONES"), text.Get(u"FAXNUM"), text.Get(u"WEBPGE"), text.Get(u"EMAILS")});
  if (isPlaced) AddCoordinates(MapToGeo(at));
  AddInform(text.Get(u"OPTIME"), text.Get(u"INFORM"));
  AddHeader({});
  SetItems(lines_);
}

PoiInfoDlg::PoiInfoDlg(TrDialog* owner, const AdvPoiInfo& place)
    : TrMenuDialog(owner, u"ShowPOI_infoDlg"), name_(place.title) {
  const auto get = [&place](AdvAttribute code) {
    const std::u16string* text = place.details.FindText(code);
    return text ? *text : std::u16string();
  };
  if (!place.picture.empty()) lines_.AddAction(Words(place.title), place.picture, true, u"Action");
  if (!place.infoPicture.empty()) lines_.AddAction({}, place.infoPicture, true, u"ListAdvHeader");
  const std::u16string street = get(kAdvStreet).empty() ? u"" : JoinWithComma(get(kAdvStreet), get(kAdvHouse));
  AddContacts({JoinWithComma(JoinWithComma(get(kAdvRegion), get(kAdvTown)), street),
               {},
               get(kAdvPhone),
               get(kAdvFax),
               get(kAdvWebPage),
               get(kAdvEmail),
               get(kAdvOther)});
  AddInform({}, get(kAdvInform));
  if (place.point.IsSet()) AddCoordinates(place.point);
  AddHeader({});
  SetItems(lines_);
}

void PoiInfoDlg::AddHeader(std::u16string_view text) { lines_.AddAction(text, text, true, u"ListHeader"); }

void PoiInfoDlg::AddLine(std::u16string_view text, std::u16string_view value, std::u16string_view layout) {
  // A line with a value is used as it stands when it is tapped: as a telephone number, or as an address.
  if (!text.empty()) lines_.AddAction(value.empty() ? Words(text) : std::u16string(text), value, true, layout);
}

void PoiInfoDlg::AddContacts(const Contacts& c) {
  const std::u16string phones = JoinWithComma(c.phone, c.fax.empty() ? c.fax : u"fax: " + c.fax);
  if ((c.area + c.street + phones + c.webPage + c.email + c.other).empty()) return;
  AddHeader(u"contacts");
  AddLine(c.area);
  AddLine(c.street);
  AddLine(phones, kPhoneLine);
  AddLine(c.webPage, kWebLine);
  AddLine(c.email);
  AddLine(c.other);
}

void PoiInfoDlg::AddCoordinates(GeoPoint point) {
  lines_.AddAction(u"coords", {}, true, u"ListHeader");
  AddLine(FormatLatitude(point.lat) + u" : " + FormatLongitude(point.lon));
}

void PoiInfoDlg::AddInform(std::u16string_view hours, std::u16string_view text) {
  if (hours.empty() && text.empty()) return;
  AddHeader(u"inform");
  AddLine(hours);
  AddLine(text, {}, u"ListInfoBig");
}

void PoiInfoDlg::PublishTexts() {
  GetSkinResources().SetString(u"SearchPOI_info_title", name_.empty() ? u"@POI" : Words(name_));
}

void PoiInfoDlg::OnEdit() {
  const SettingsNode* line = GetSelectedItem().item;
  if (line && line->Text() == kPhoneLine) GetApp().CallPhone(line->key);
  if (line && line->Text() == kWebLine) OpenWebPage(line->key);
}
