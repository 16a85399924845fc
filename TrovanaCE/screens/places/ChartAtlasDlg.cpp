#include "screens/places/ChartAtlasDlg.h"

#include "TrUtils/text/Format.h"
#include "core/TrApp.h"
#include "mapdata/ChartGroups.h"
#include "mapdata/MapsDocument.h"
#include "screens/places/ChartInfoDlg.h"
#include "skin/TrResources.h"

bool ChartAtlasDlg::Show(TrDialog* owner, std::u16string* next) {
  MapsDocument* maps = GetApp().GetMapsDocument();
  while (maps) {
    ChartAtlasDlg atlas(owner, *maps);
    atlas.DoModal();
    atlas.Apply();
    const std::u16string& action = atlas.GetResultText();
    if (action == u"menu_back") return false;
    if (atlas.chosenFile_.empty()) {
      if (next) *next = action;
      return action.empty();
    }
    if (ChartInfoDlg::Show(owner, maps->FindChartByName(atlas.chosenFile_), {}, u"ChartInfo_Dlg")) break;
  }
  return true;
}

ChartAtlasDlg::ChartAtlasDlg(TrDialog* owner, MapsDocument& maps)
    : TrMenuDialog(owner, u"ChartAtlas_Dlg"), maps_(maps) {
  SetActionHandler(u"info", [this] { OnInfo(); });
  const std::u16string version = Localize(u"@chart_version");
  for (const CountryCharts& group : GroupChartsByCountry(maps)) {
    SettingsList& options = items_.AddAdvCheckList(group.title, 0, true);  // Its row computes the group's state.
    for (const int chart : group.charts) {
      const ChartRecord& record = *maps.GetChart(chart);
      SettingsNode& option = options.AddOption(
          record.IsTopChart() ? record.title : ChartDisplayName(record), record.Has(ChartRecord::kEnabled),
          FormatWide(u"%s %d.%d", version, int{record.version}, int{record.subversion}));
      option.layout = u"ChartRow";
      option.index = static_cast<int32_t>(files_.size());
      files_.push_back(record.path);
    }
  }
  SetItems(items_);
}

void ChartAtlasDlg::OnInfo() {
  const Selection selected = GetSelectedItem();
  if (!selected.item || selected.child == -1) return;
  chosenFile_ = files_[static_cast<size_t>(selected.item->children.At(static_cast<size_t>(selected.child)).index)];
  CloseOk();
}

void ChartAtlasDlg::Apply() {
  for (const SettingsNode& group : items_) {
    if (!group.changed) continue;
    for (const SettingsNode& option : group.children) {
      maps_.SetChartEnabled(maps_.FindChartByName(files_[static_cast<size_t>(option.index)]), option.IsChecked());
    }
  }
  if (IsChanged()) GetApp().SaveSettings(true);
}
