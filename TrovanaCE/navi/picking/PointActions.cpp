#include "navi/picking/PointActions.h"

#include "TrUtils/text/Format.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/objects/UserLayer.h"
#include "poidata/search/ChartLayers.h"
#include "skin/TrResources.h"
#include "style/TrDictionary.h"

namespace PointActions {

namespace {

constexpr uint16_t kBookmarkClass = 18888;
constexpr size_t kMaxNameLength = 255;

void MoveMapTo(const PlaceRef& place, FollowPause pause) {
  GetApp().ShowPointAt(place.point);
  GetApp().SetRouteMode(pause);
}

void Remember(const PlaceRef& place) { GetApp().AddHistoryPoint(place.point, place.name, place.description); }

ObjectText DescribeAddress(const PlaceRef& place, const TrDictionary& dictionary) {
  ObjectText text;
  text.code = kBookmarkClass;
  const auto add = [&text](uint16_t code, std::u16string_view value) {
    text.attributes.emplace_back().code = code;
    text.attributes.back().value.emplace<std::u16string>(value);
  };
  add(static_cast<uint16_t>(dictionary.GetHeaderLabel()), place.name.substr(0, kMaxNameLength));
  const PlaceAddress& address = place.address;
  const std::pair<std::u16string_view, std::u16string_view> parts[] = {{u"TERNAM", address.territory},
                                                                       {u"REGNAM", address.region},
                                                                       {u"TWNNAM", address.town},
                                                                       {u"STRNAM", address.street},
                                                                       {u"NUMBER", address.house}};
  for (const auto& [acronym, value] : parts) {
    const uint16_t code = dictionary.GetCode(dictionary.FindAttrDefByAcron(acronym));
    if (!value.empty() && code != TrDictionary::kNoCode) add(code, value);
  }
  return text;
}

}  // namespace

void DoSetStart(const PlaceRef& place) {
  GetApp().SetRouteStart(place.point);
  MoveMapTo(place, FollowPause::kShort);
}

void DoSetFinish(const PlaceRef& place) {
  GetApp().SetRouteFinish(place.point);
  Remember(place);
  MoveMapTo(place, FollowPause::kShort);
}

void DoSetVia(const PlaceRef& place) {
  GetApp().AddRouteVia(place.point);
  Remember(place);
  MoveMapTo(place, FollowPause::kShort);
}

void DoShow(const PlaceRef& place) {
  GetApp().AddMarker(place.point, place.name);
  MoveMapTo(place, FollowPause::kNormal);
}

void DoHide() { GetApp().ClearMarkers(); }

bool AskAddBookmark(const PlaceRef& place, const MapObjectSet* set) {
  const std::u16string question = FillName(Localize(u"@ask_add_bookmark"), place.name);
  if (GetApp().ShowMessage(question, MessageButtons::kYesNo) != MessageAnswer::kYes) return false;
  AddBookmark(place, set);
  return true;
}

void AddBookmark(const PlaceRef& place, const MapObjectSet* set) {
  UserLayers* layers = GetCoreContext().ownObjects;
  UserLayer* bookmarks = layers ? &layers->Of(ObjectLayer::kOwnPlaces) : nullptr;
  const TrDictionary* dictionary = bookmarks && bookmarks->GetSet() ? GetSetDictionary(*bookmarks->GetSet()) : nullptr;
  if (!dictionary) return;
  LayerObject object = {GeoToMap(place.point), {}};
  if (place.object == -1) {
    object.text = DescribeAddress(place, *dictionary);
  } else if (!set || !set->GetObjectText(static_cast<ObjectHandle>(place.object), object.text)) {
    return;
  }
  ObjectHandle added = kNoObject;
  const LayerChange change = bookmarks->Add(object, &added);
  if (change != LayerChange::kSaved)
    GetApp().ShowMessage(Localize(u"@say_bookmarks_not_saved", u"The favourites could not be saved."));
  if (change != LayerChange::kRefused && EditPoiHook()) EditPoiHook()(nullptr, ObjectLayer::kOwnPlaces, added, true);
}

bool Execute(std::u16string_view action, const PlaceRef& place, const MapObjectSet* set) {
  using Run = void (*)(const PlaceRef&);
  static constexpr std::pair<std::u16string_view, Run> kActions[] = {
      {u"SetFinish", DoSetFinish},
      {u"SetPoint", DoSetVia},
      {u"SetStart", DoSetStart},
      {u"Show", DoShow},
      {u"Hide", [](const PlaceRef&) { DoHide(); }},
      {u"cm_info", [](const PlaceRef&) { GetApp().ShowChartInfo(nullptr, true); }}};
  for (const auto& [name, run] : kActions) {
    if (name != action) continue;
    run(place);
    return true;
  }
  if (action != u"AddToBookmark") return false;
  const bool isAdded = AskAddBookmark(place, set);
  if (!isAdded) GetApp().RedrawMap(true);
  return isAdded;
}

PoiEditor& EditPoiHook() {
  static PoiEditor editor;
  return editor;
}

}  // namespace PointActions
