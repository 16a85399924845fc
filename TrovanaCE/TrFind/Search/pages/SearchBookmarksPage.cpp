#include "TrFind/Search/pages/SearchBookmarksPage.h"

#include <algorithm>

#include "TrFind/Search/lists/ObjectListDlg.h"
#include "core/TrApp.h"
#include "mapdata/objects/UserLayer.h"
#include "poidata/search/ChartLayers.h"
#include "poidata/search/PoiText.h"
#include "skin/TrResources.h"
#include "style/TrDictionary.h"

namespace {

constexpr size_t kDetailLines = 3;

}  // namespace

SearchBookmarksPage::SearchBookmarksPage(TrDialog* owner, UserLayer& bookmarks)
    : PlacePage(owner, u"SearchBookmarksPage", u"search_bookmarks", kDetailLines), bookmarks_(bookmarks) {
  state_.resName = static_cast<int32_t>(ObjectLayer::kOwnPlaces);
  AddAction(u"search_bookmarks", [this] {
    if (ShowBookmarkList()) UpdateItems();
  });
}

// Back from the search for places around it, the page shows its bookmark again.
bool SearchBookmarksPage::Start() { return HasPlace() || ShowBookmarkList(); }

void SearchBookmarksPage::SaveSearch() { GetApp().SetBookmarkSearchState(state_); }

SearchPage::Display SearchBookmarksPage::GetDisplay() const {
  return HasPlace() ? Display{.point = state_.point, .scale = state_.scale} : Display{};
}

bool SearchBookmarksPage::ShowBookmarkList() {
  PoiQuery query = {.area = {}, .set = bookmarks_.GetSet()};
  query.area.kind = PointInfoState::kPoint | PointInfoState::kWithUsage;
  query.area.point = GetViewPoint();
  query.area.showAddress = true;
  SearchPoiListDlg list(this, u"SearchBookmarks_bookmarksDlg", query, Localize(u"@search_bookmarks_title"));
  const ListExit exit = list.Run();
  SetAction(exit == ListExit::kBack ? u"menu_back" : u"");
  if (!TakePlace(list)) return false;
  if (exit == ListExit::kAction) Finish();
  return true;
}

bool SearchBookmarksPage::AfterAction(SearchAction action) {
  if (action != SearchAction::kEdit && action != SearchAction::kDelete) {
    IncrementUsage();
    return false;
  }
  state_.res = PlaceInfo::kCategory;
  state_.nPoiInd = -1;
  return ShowBookmarkList();
}

void SearchBookmarksPage::IncrementUsage() {
  const TrDictionary* dictionary = GetSetDictionary(*set_);
  auto handle = static_cast<ObjectHandle>(state_.nPoiInd);
  LayerObject before;
  if (!dictionary || !set_->GetObjectPoint(handle, before.at) || !set_->GetObjectText(handle, before.text)) return;
  const uint16_t code = dictionary->GetCode(dictionary->FindAttrDefByAcron(kUsageAttribute));
  if (code == TrDictionary::kNoCode) return;

  LayerObject after = before;
  std::vector<AttributeValue>& attributes = after.text.attributes;
  const auto found = std::ranges::find(attributes, code, &AttributeValue::code);
  AttributeValue& usage = found == attributes.end() ? attributes.emplace_back() : *found;
  usage.code = code;
  usage.value = std::min(before.text.FindNumber(code, 0), INT32_MAX - 1) + 1;
  if (bookmarks_.Replace(before, after, &handle) == LayerChange::kRefused) return;
  set_ = bookmarks_.GetSet();
  state_.nPoiInd = static_cast<int32_t>(handle);
}
