#include "screens/places/TapInfo.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "TrFind/Search/menus/PoiInfoDlg.h"
#include "TrUtils/text/WideString.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "core/CoreUtils.h"
#include "core/TrApp.h"
#include "navi/NaviOnlineLayers.h"
#include "navi/TrNaviView.h"
#include "navi/picking/ObjInfo.h"
#include "navi/picking/PointActions.h"
#include "navi/picking/RoutePointQuestions.h"
#include "poidata/search/ChartLayers.h"
#include "poidata/search/CoordinateText.h"
#include "poidata/search/PoiIcons.h"
#include "poidata/search/PoiText.h"
#include "skin/TrResources.h"
#include "style/TrDictionary.h"

namespace {

constexpr double kFingerMm = 7;
// On the closest maps a finger covers less ground than a house.
constexpr uint32_t kLeastHouseRadiusM = 10;
constexpr size_t kMaxOnline = 16, kMaxPlaces = 32;
constexpr std::u16string_view kActionsScreen = u"PointActionsDlg", kRowLayout = u"Action_info_list";

// How the screen of a place was left.
enum class Left { kBack, kClosed, kActed };

Left PointActionsLoop(TrMenuDialog& screen, const PlaceRef& place, const MapObjectSet* set) {
  while (screen.DoModal() == kDialogOk) {
    const std::u16string action = screen.GetResultText();
    if (PointActions::Execute(action, place, set)) return Left::kActed;
    if (action == u"menu_back") return Left::kBack;
    if (action != u"more") break;
    if (!PointActions::ContextMenu(place, set, kActionsScreen)) return Left::kActed;
  }
  return Left::kClosed;
}

void AskSetFinish(const PlaceRef& place) {
  if (GetApp().ShowMessage(u"@ask_set_finish_program", MessageButtons::kYesNo) == MessageAnswer::kYes) {
    PointActions::DoSetFinish(place);
  }
}

int32_t ClassOf(const PoiHit& hit) {
  const TrDictionary* dictionary = GetSetDictionary(*hit.set);
  return dictionary ? dictionary->FindObjByCode(hit.code) : TrDictionary::kNone;
}

std::u16string KindOf(const PoiHit& hit) { return GetDisplayName(*GetSetDictionary(*hit.set), ClassOf(hit)); }

std::u16string CaptionOf(const ObjectInfoEntry& entry) {
  return entry.text.empty() ? FormatDateTime(entry.time, false) : entry.text;
}

AdvPoiInfo DescribeAdvert(const AdvPoiRecord& record, const ObjectInfoEntry& entry) {
  AdvPoiInfo info = {record.label, entry.iconKey, PublishAdvertPicture(record.GetInfoPicture()), {}, entry.position};
  for (const AdvPoiDetails::Attribute& attribute : record.details.attributes) {
    AttributeValue& value = info.details.attributes.emplace_back();
    value.code = static_cast<uint16_t>(attribute.code);
    value.value.emplace<std::u16string>(record.details.GetText(value.code));
  }
  return info;
}

// Collects and shows everything that lies under one tap.
class TapInfo {
public:
  TapInfo(TrNaviView& view, ScreenPoint tap, GeoPoint point);

  // False when there is nothing.
  bool Show();

private:
  PlaceRef PlaceAt(GeoPoint point, std::u16string name, std::u16string description) const;
  PlaceRef AddressPlace() const;
  Left ShowPlace(const PoiHit& hit, std::u16string_view screenName) const;
  void ShowOnline(const ObjectInfoEntry& entry) const;
  void SelectFirstText() const;
  SettingsList ListItems() const;
  void RunList() const;
  bool OnRowChosen(size_t row) const;

  TrNaviView& view_;
  const ScreenPoint tap_;
  const GeoPoint point_;
  // The list shows these three in this order.
  std::vector<ObjectInfoEntry> online_;
  std::optional<PlaceInfoShort> address_;
  std::vector<PoiHit> places_;
};

TapInfo::TapInfo(TrNaviView& view, ScreenPoint tap, GeoPoint point) : view_(view), tap_(tap), point_(point) {
  const int half = static_cast<int>(view.GetDevice()->MmToPixels(kFingerMm)) / 2;
  const auto radiusM = static_cast<uint32_t>(GetApp().GetScreenDistance({tap.x - half, tap.y}, {tap.x + half, tap.y}));
  // An icon stands above its place, and on a tilted map the ground between is long.
  const auto missedBy = [&](const auto& found) {
    ScreenPoint at;
    return view.GetCamera().GeoToScreenEx(found.position, at) ? std::hypot(at.x - tap.x, at.y - half - tap.y) : DBL_MAX;
  };
  const auto isMissed = [&](const auto& found) { return missedBy(found) > 2 * half; };
  const double reachM = std::max<double>(radiusM, GetApp().GetScreenDistance(tap, {tap.x, tap.y + 3 * half}));
  for (std::vector<ObjectInfoEntry> found :
       {ObjInfo::FindDynPoi(view.OnlineLayers(), point, reachM), ObjInfo::FindUsers(point, reachM)}) {
    std::erase_if(found, isMissed);
    online_.insert(online_.end(), found.begin(), found.begin() + std::min(found.size(), kMaxOnline));
  }
  const ObjInfo info;
  for (const ObjectLayer layer : {ObjectLayer::kOwnPlaces, ObjectLayer::kPlaces}) {
    std::vector<PoiHit> found = info.FindPoi(point, reachM, layer);
    std::erase_if(found, isMissed);
    std::ranges::stable_sort(found, {}, missedBy);
    for (PoiHit& hit : found) {
      if (places_.size() < kMaxPlaces && ClassOf(hit) != TrDictionary::kNone) places_.push_back(std::move(hit));
    }
  }
  address_ = info.FindNearest(point, ObjInfo::kStreetRadiusM, std::max(radiusM, kLeastHouseRadiusM));
}

bool TapInfo::Show() {
  if (online_.empty() && !address_ && places_.empty()) return false;
  SelectFirstText();
  FlashMapPoint(view_, tap_);
  if (online_.empty() && places_.size() == 1) {
    ShowPlace(places_[0], u"ClickPOI_infoDlg");
  } else {
    RunList();
  }
  GetApp().RedrawMap(true);
  return true;
}

void TapInfo::SelectFirstText() const {
  const auto text = std::ranges::find(online_, ObjectInfoEntry::kText, &ObjectInfoEntry::kind);
  if (text == online_.end()) return;
  view_.OnlineLayers().Texts().SelectHit({text->position, 0, static_cast<uint32_t>(text->id), text->time, text->text});
}

PlaceRef TapInfo::PlaceAt(GeoPoint point, std::u16string name, std::u16string description) const {
  if (name.empty()) name = FormatPointText(point);
  return {point, point_, -1, std::move(name), std::move(description), {}};
}

// A house is a place of its own. Without one the driver means the point that they tapped.
PlaceRef TapInfo::AddressPlace() const {
  if (!address_) return PlaceAt(point_, {}, {});
  const std::u16string name = JoinWithComma(JoinWithComma(address_->town, address_->street), address_->house);
  PlaceRef place = PlaceAt(address_->house.empty() ? point_ : address_->point, name, Localize(u"@address"));
  place.address = {address_->country, address_->chartTitle, address_->town, address_->street, address_->house};
  return place;
}

Left TapInfo::ShowPlace(const PoiHit& hit, std::u16string_view screenName) const {
  PlaceRef place = PlaceAt(hit.position, hit.name.empty() ? KindOf(hit) : hit.name, KindOf(hit));
  place.object = static_cast<int32_t>(hit.object);
  PoiInfoDlg screen(nullptr, *hit.set, hit.object);
  screen.SetScreenName(screenName);
  return PointActionsLoop(screen, place, hit.set.get());
}

void TapInfo::ShowOnline(const ObjectInfoEntry& entry) const {
  const PlaceRef place = PlaceAt(entry.position, CaptionOf(entry), Localize(u"@" + entry.title));
  const bool isAdvert = entry.kind == ObjectInfoEntry::kAdvert;
  if (const AdvPoiRecord* record = isAdvert ? view_.OnlineLayers().Ads().FindInfo(entry.id) : nullptr) {
    PoiInfoDlg screen(nullptr, DescribeAdvert(*record, entry));
    if (PointActionsLoop(screen, place, nullptr) == Left::kActed) return;
  }
  AskSetFinish(place);
}

SettingsList TapInfo::ListItems() const {
  SettingsList items;
  for (const ObjectInfoEntry& entry : online_) {
    items.AddAction(Words(CaptionOf(entry)), entry.iconKey, true, kRowLayout, entry.title);
  }
  if (address_) {
    const std::u16string caption = JoinWithComma(address_->street, address_->house);
    items.AddAction(Words(caption.empty() ? FormatPointText(point_) : caption), u"search_address", true, kRowLayout,
                    u"@address");
  }
  for (const PoiHit& hit : places_) {
    const std::u16string icon = GetPoiIconKey(GetSetDictionary(*hit.set)->GetAcron(ClassOf(hit)));
    items.AddAction(Words(hit.name), icon, true, kRowLayout, KindOf(hit));
  }
  return items;
}

// True when the list is to be shown again.
bool TapInfo::OnRowChosen(size_t row) const {
  if (row < online_.size()) {
    ShowOnline(online_[row]);
    return false;
  }
  row -= online_.size();
  if (address_ && row-- == 0) {
    AskSetFinish(AddressPlace());
    return false;
  }
  return row < places_.size() && ShowPlace(places_[row], u"ShowPOI_infoDlg") == Left::kBack;
}

void TapInfo::RunList() const {
  SettingsList items = ListItems();
  TrMenuDialog list(nullptr, u"PointInfoDlg");
  list.SetTitle(u"@point_info");
  list.SetItems(items);
  const PlaceRef place = AddressPlace();
  for (bool again = true; again;) {
    list.DoModal();
    const std::u16string action = list.GetResultText();
    if (list.WasLeft() || PointActions::Execute(action, place, nullptr)) return;
    if (SameWord(action, u"more")) {
      again = PointActions::ContextMenu(place, nullptr, kActionsScreen);
    } else if (action != u"AddToBookmark") {  // A declined bookmark leads back to the list, not to its selected row.
      again = list.GetSelectedIndex() >= 0 && OnRowChosen(static_cast<size_t>(list.GetSelectedIndex()));
    }
  }
}

}  // namespace

bool OnMapTap(TrNaviView& view, ScreenPoint tap) {
  const GeoPoint point = view.GetCamera().ScreenToGeoPoint(tap);
  if (!point.IsSet() || !view.GetDevice()) return true;  // The sky has no menu.
  GetApp().SetSelectedPoint(point);
  GetSkinResources().SetString(u"tapped_point_val", FormatPointText(point));
  if (IsRouteEditScale() && AskDeleteRoutePointAt(view, tap)) return true;
  return IsPointInfoScale() && TapInfo(view, tap, point).Show();
}
