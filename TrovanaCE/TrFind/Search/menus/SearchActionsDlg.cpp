#include "TrFind/Search/menus/SearchActionsDlg.h"

#include <algorithm>

#include "TrFind/Search/menus/PoiInfoDlg.h"
#include "TrUtils/text/Format.h"
#include "controls/keyboard/Keyboard.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "geo/earth/PlaneTransform.h"
#include "mapdata/objects/UserLayer.h"
#include "navi/picking/PointActions.h"
#include "skin/TrResources.h"

using enum SearchAction;

namespace {

struct ActionWord {
  std::u16string_view word;
  SearchAction action;
};
constexpr ActionWord kActionWords[] = {
    {u"SetStart", kSetStart},
    {u"Start", kSetStart},
    {u"SetFinish", kSetFinish},
    {u"Finish", kSetFinish},
    {u"SetPoint", kSetVia},
    {u"Point", kSetVia},
    {u"AddToBookmark", kAddToBookmark},
    {u"2bookmarks", kAddToBookmark},
    {u"Show", kShow},
    {u"Hide", kHide},
    {u"ShowAll", kShowAll},
    {u"ShowInfo", kShowInfo},
    {u"SearchPoiAtPoint", kSearchPoiAtPoint},
    {u"Edit", kEdit},
    {u"Delete", kDelete},
};

bool Fits(SearchAction action, const SearchActionRecord& record) {
  const bool isObject = record.set && record.place.object != -1;
  const bool isOwn = isObject && IsOwnLayer(record.layer) && GetCoreContext().ownObjects;
  if (action == kShowInfo) return isObject;
  if (action == kEdit) return isOwn && PointActions::EditPoiHook();
  return action != kDelete || isOwn;
}

void ShowAll(const SearchActionRecord& record) {
  if (!record.set || record.objects.empty()) return PointActions::DoShow(record.place);
  GetApp().ClearMarkers();
  for (const ObjectHandle object : record.objects) {
    MapPoint at;
    std::u16string name;
    if (record.set->GetObjectPoint(object, at, &name)) GetApp().AddMarker(MapToGeo(at), name);
  }
}

bool AskDelete(const SearchActionRecord& record) {
  const std::u16string question = FillName(Localize(u"@ask_delete"), record.place.name);
  if (GetApp().ShowMessage(question, MessageButtons::kYesNo) != MessageAnswer::kYes) return false;
  const auto handle = static_cast<ObjectHandle>(record.place.object);
  LayerObject object;
  if (!record.set->GetObjectPoint(handle, object.at) || !record.set->GetObjectText(handle, object.text)) return false;
  UserLayer& layer = GetCoreContext().ownObjects->Of(record.layer);
  const LayerChange change = layer.Delete(object);
  // The file still has the object, and a restart would bring it back, so the list keeps it too.
  if (change == LayerChange::kUnsaved) layer.Add(object);
  if (change != LayerChange::kSaved)
    GetApp().ShowMessage(Localize(u"@say_bookmarks_not_saved", u"The favourites could not be saved."));
  return change != LayerChange::kRefused;
}

}  // namespace

std::optional<SearchAction> FindSearchAction(std::u16string_view word) {
  const ActionWord* found = std::ranges::find(kActionWords, word, &ActionWord::word);
  return found == std::end(kActionWords) ? std::nullopt : std::optional(found->action);
}

bool RunSearchAction(TrDialog* owner, SearchAction action, const SearchActionRecord& record) {
  if (!Fits(action, record)) return false;
  const PlaceRef& place = record.place;
  const auto object = static_cast<ObjectHandle>(place.object);
  switch (action) {
    case kSetStart:
      PointActions::DoSetStart(place);
      return true;
    case kSetFinish:
      PointActions::DoSetFinish(place);
      return true;
    case kSetVia:
      PointActions::DoSetVia(place);
      return true;
    case kAddToBookmark:
      return PointActions::AskAddBookmark(place, record.set.get());
    case kShow:
      PointActions::DoShow(place);
      return true;
    case kHide:
      PointActions::DoHide();
      return true;
    case kShowAll:
      ShowAll(record);
      return true;
    case kShowInfo:
      ShowPoiInfo(owner, *record.set, object);
      return false;
    case kSearchPoiAtPoint:
      return true;
    case kEdit:
      PointActions::EditPoiHook()(owner, record.layer, object, false);
      return true;
    case kDelete:
      return AskDelete(record);
  }
  return false;
}

std::optional<SearchAction> SearchActionsDlg::Run() {
  const std::optional<SearchAction> action = DoModal() == kDialogOk ? FindSearchAction(GetAction()) : std::nullopt;
  return action && RunSearchAction(GetOwner(), *action, record_) ? action : std::nullopt;
}

void SearchActionsDlg::PublishTexts() {
  GetSkinResources().SetString(u"SearchActions_title", Words(record_.place.name));
}

void SearchActionsDlg::OnLayoutBound() {
  for (const auto& [word, action] : kActionWords) GetKeyboard()->SetItemEnabled(word, Fits(action, record_));
}
