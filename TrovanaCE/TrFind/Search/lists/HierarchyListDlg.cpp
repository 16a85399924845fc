#include "TrFind/Search/lists/HierarchyListDlg.h"

#include "poidata/search/ChartLayers.h"
#include "poidata/search/PoiText.h"
#include "skin/TrResources.h"
#include "style/TrDictionary.h"

HierarchyListDlg::HierarchyListDlg(TrDialog* owner, std::u16string_view screenName, const MapObjectSet& places)
    : SearchListDlg(owner, screenName), places_(places) {
  for (const auto* action : {u"HierarchyDown", u"setcheck"}) SetActionHandler(action, [this] { LevelDown(); });
  SetActionHandler(u"HierarchyUp", [this] { LevelUp(); });
  List().SetDoneCommand(u"setcheck");
}

ListExit HierarchyListDlg::Fill() {
  dictionary_ = GetSetDictionary(places_);
  if (!dictionary_) return ReportNoLayer();
  dictionary_->ClearShown();
  dictionary_->SetObjectsVisible(places_.GetTypeCodes());
  levels_ = {{dictionary_->Top(), Localize(u"@POI"), {}}};
  FillLevel();
  return ListExit::kNone;
}

void HierarchyListDlg::FillLevel() {
  List().Reset(SearchResultList::Rows::kTable);
  SEngineListSource& rows = *List().GetSource();
  const auto add = [&](int32_t node, bool isCategory) {
    rows.AddItem({.name = GetDisplayName(*dictionary_, node), .id = static_cast<uint32_t>(node), .extra = isCategory});
  };
  const int32_t parent = levels_.back().node, none = TrDictionary::kNone;
  for (int32_t n = dictionary_->FirstCategory(parent, true); n != none; n = dictionary_->NextCategory(n, true))
    add(n, true);
  for (int32_t n = dictionary_->FirstObj(parent, true); n != none; n = dictionary_->NextObj(n, true)) add(n, false);
  rows.Sort();
  rows.BuildWordIndex();
  SetListTitle(levels_.back().title);
}

void HierarchyListDlg::LevelDown() {
  const SEngineItem* row = List().GetSelectedRecord();
  if (!row || !row->extra) return;
  const Position outer = GetPosition();
  levels_.push_back({static_cast<int32_t>(row->id), levels_.back().title + u" › " + row->name, outer});
  FillLevel();
  RestorePosition({.keyboardHidden = outer.keyboardHidden});
}

void HierarchyListDlg::LevelUp() {
  if (levels_.size() < 2) return;
  const Position outer = levels_.back().outer;
  levels_.pop_back();
  FillLevel();
  RestorePosition(outer);
}
