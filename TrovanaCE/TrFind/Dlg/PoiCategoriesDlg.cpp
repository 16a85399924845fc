#include "TrFind/Dlg/PoiCategoriesDlg.h"

#include <algorithm>

#include "controls/keyboard/Keyboard.h"
#include "core/TrApp.h"
#include "mapdata/MapsDocument.h"
#include "mapdata/objects/MapObjectSet.h"
#include "poidata/search/ChartLayers.h"
#include "poidata/search/PoiIcons.h"
#include "poidata/search/PoiText.h"
#include "skin/TrResources.h"
#include "style/TrDictionary.h"

namespace {

constexpr std::u16string_view kAllKey = u"@search_poi_cat_all";
constexpr std::u16string_view kAllTitle = u"@search_poi_cat_all_info";
constexpr std::u16string_view kShowAll = u"ShowAll";
// The screens are indexed by the mode.
constexpr std::u16string_view kScreens[] = {u"SearchPOI_catDlg", u"EditPOI_catDlg", u"POI_catDlg"};

// The value of a category's row, which tells how many of its classes are checked.
enum Checked : int32_t { kNone, kAll, kSome };

Checked CheckedOnMap(uint32_t flags) {
  return flags & TrDictionary::kOnMap.partly ? kSome : flags & TrDictionary::kOnMap.on ? kAll : kNone;
}

}  // namespace

PoiCategoriesDlg::PoiCategoriesDlg(TrDialog* owner, Mode mode, TrDictionary& dictionary)
    : TrMenuDialog(owner, kScreens[static_cast<size_t>(mode)]), mode_(mode), dictionary_(dictionary) {
  SetActionHandler(std::u16string(u"set_changed_").append(kAllKey), [this] { OnAllChanged(); });
}

bool PoiCategoriesDlg::BuildItems(std::span<const uint16_t> codes) {
  dictionary_.ClearShown();
  dictionary_.SetObjectsVisible(codes);
  const bool onlyPresent = mode_ != Mode::kEdit;
  int32_t category = dictionary_.FirstCategory(dictionary_.Top(), onlyPresent);
  if (category == TrDictionary::kNone) return false;
  if (mode_ == Mode::kLayers) items_.AddBool(kAllKey, false, true).layout = u"Boolean_leftcheckbox";
  if (mode_ == Mode::kSearch) items_.AddAction(kAllKey, kAllKey, true, u"Action_info_rightimage", kAllTitle);
  for (; category != TrDictionary::kNone; category = dictionary_.NextCategory(category, onlyPresent)) {
    AddCategory(category);
  }
  if (mode_ == Mode::kLayers) {
    items_.At(0).value = std::all_of(items_.begin() + 1, items_.end(), [](auto& item) { return item.Int() == kAll; });
  }
  SetItems(items_);
  return true;
}

void PoiCategoriesDlg::AddCategory(int32_t category) {
  const bool onlyPresent = mode_ != Mode::kEdit, isLayers = mode_ == Mode::kLayers;
  const auto icon = [&](int32_t node) { return isLayers ? u"" : GetPoiIconKey(dictionary_.GetAcron(node)); };
  const std::u16string name = GetDisplayName(dictionary_, category);
  SettingsList& classes = isLayers
                              ? items_.AddAdvCheckList(name, CheckedOnMap(dictionary_.GetFlags(category)), true)
                              : items_.AddImageList(name, icon(category), true, onlyPresent ? u"ImageListSel" : u"");
  items_.At(items_.Count() - 1).index = category;
  for (int32_t node = dictionary_.FirstObj(category, onlyPresent); node != TrDictionary::kNone;
       node = dictionary_.NextObj(node, onlyPresent)) {
    const bool isOnMap = CheckedOnMap(dictionary_.GetFlags(node)) == kAll;
    classes.AddOption(GetDisplayName(dictionary_, node), isLayers && isOnMap, icon(node)).index = node;
  }
}

// Choosing

PoiCategoriesDlg::Choice PoiCategoriesDlg::AllPlaces() { return {.name = u"ALLOBJ", .title = Localize(kAllTitle)}; }

std::optional<PoiCategoriesDlg::Choice> PoiCategoriesDlg::Choose(TrDialog* owner, Mode mode, TrDictionary& dictionary,
                                                                 std::span<const uint16_t> codes) {
  PoiCategoriesDlg dialog(owner, mode, dictionary);
  if (!dialog.BuildItems(codes)) return {};
  dialog.DoModal();
  return dialog.GetChoice();
}

std::optional<PoiCategoriesDlg::Choice> PoiCategoriesDlg::GetChoice() const {
  const Selection selected = GetSelectedItem();
  if (WasLeft() || !selected.item) return {};
  if (selected.item->kind == SettingsKind::kAction) return AllPlaces();
  const SettingsNode& item =
      selected.child == -1 ? *selected.item : selected.item->children.At(static_cast<size_t>(selected.child));
  return Choice{item.index, std::u16string(dictionary_.GetAcron(item.index)), item.key, GetResultText() == kShowAll};
}

void PoiCategoriesDlg::EnableButtons() {
  EnableButton(kShowAll, GetSelectedItem().child != -1);
  EnableButton(u"StdButtonNext", mode_ == Mode::kLayers || GetSelectedItem().item);
}

// The map's layers

bool PoiCategoriesDlg::Show(TrDialog* owner, std::u16string* next) {
  TrApp& app = GetApp();
  const MapsDocument* maps = app.GetMapsDocument();
  const GeoPoint centre = app.GetCameraState();
  const ChartRecord* chart = maps && centre.IsSet() ? maps->GetChart(maps->FindChartAt(centre)) : nullptr;
  const std::shared_ptr<const MapObjectSet> places = chart ? OpenChartLayer(chart->path, ChartText::kPoi) : nullptr;
  TrDictionary* dictionary = places ? GetSetDictionary(*places) : nullptr;
  if (!dictionary) return true;

  PoiCategoriesDlg dialog(owner, Mode::kLayers, *dictionary);
  if (!dialog.BuildItems(places->GetTypeCodes())) return true;
  dialog.DoModal();
  dialog.ApplyLayers();
  if (dialog.IsChanged()) app.SaveSettings(true);
  app.RedrawMap(true);
  if (next && dialog.GetResultText() != u"menu_back") *next = dialog.GetResultText();
  return dialog.GetResultText().empty();
}

void PoiCategoriesDlg::OnAllChanged() {
  const bool isOn = items_.At(0).IsChecked();
  std::for_each(items_.begin() + 1, items_.end(), [isOn](SettingsNode& category) {
    category.value = isOn ? kAll : kNone;
    category.changed = true;
    for (SettingsNode& option : category.children) option.value = isOn;
  });
  RefreshRows();
}

void PoiCategoriesDlg::ApplyLayers() {
  std::for_each(items_.begin() + 1, items_.end(), [this](const SettingsNode& category) {
    if (!category.changed) return;
    const SettingsList& classes = category.children;
    const auto checked = static_cast<size_t>(std::ranges::count_if(classes, &SettingsNode::IsChecked));
    // All or none also holds for the classes that this chart has no objects of.
    if (checked == 0 || checked == classes.Count()) {
      dictionary_.SetGroupFlag(category.index, TrDictionary::kOnMap, classes.IsEmpty() ? category.Int() : checked != 0);
      return;
    }
    for (const SettingsNode& option : classes) {
      dictionary_.SetGroupFlag(option.index, TrDictionary::kOnMap, option.IsChecked());
    }
  });
}
