#include "TrFind/Search/pages/SearchHistoryPage.h"

#include "controls/dialogs/TrMenuDialog.h"
#include "core/TrApp.h"
#include "mapview/TrScaleTable.h"
#include "overlays/MarkersLayer.h"
#include "skin/TrResources.h"

SearchHistoryPage::SearchHistoryPage(TrDialog* owner) : SearchPage(owner, u"SearchHistoryPage") {
  AddAction(u"search_history", [this] {
    if (ChooseEntry()) UpdateItems();
  });
}

// Back from the search for places around it, the page shows its entry again.
bool SearchHistoryPage::Start() { return entry_ || ChooseEntry(); }

bool SearchHistoryPage::ChooseEntry() {
  TrMarkersLayer* history = GetApp().GetHistoryLayer();
  SetAction(u"menu_back");
  if (!history || history->Items().empty()) {
    GetApp().ShowMessage(u"@say_no_objects_found");
    return false;
  }
  SettingsList items;
  const std::vector<MarkerItem> places(history->Items().begin(), history->Items().end());
  for (const MarkerItem& place : places) {
    items.AddAction(Words(place.title), {}, true, u"SearchListElement_action", Words(place.detail));
  }
  TrMenuDialog list(this, u"SearchHistoryDlg");
  list.SetItems(items);
  list.DoModal();
  if (list.GetResultText() == u"clear") {
    history->Clear();
    (void)history->Save();  // What was forgotten must not come back when the power goes.
    return false;
  }
  if (list.GetResultText() != u"menu_back") SetAction({});
  if (list.WasLeft() || list.GetSelectedIndex() < 0) return false;
  const MarkerItem& chosen = places[static_cast<size_t>(list.GetSelectedIndex())];
  PlaceRef& place = entry_.emplace().place;
  place.point = chosen.point;
  place.name = chosen.title;
  place.description = chosen.detail;
  if (list.GetResultText() == u"action") Finish();
  return true;
}

SearchPage::Display SearchHistoryPage::GetDisplay() const {
  return {.point = entry_ ? entry_->place.point : GeoPoint{}, .scale = static_cast<int32_t>(Scales().street)};
}

void SearchHistoryPage::PublishTexts() {
  SearchPage::PublishTexts();
  SetText(u"search_history_txt", entry_ ? entry_->place.description : u"");
  SetText(u"search_history_val", entry_ ? Words(entry_->place.name) : u"");
}
