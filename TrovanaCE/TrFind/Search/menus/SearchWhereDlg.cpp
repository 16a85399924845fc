#include "TrFind/Search/menus/SearchWhereDlg.h"

#include "VmJCore/Route/saved/SavedRoutes.h"
#include "controls/dialogs/TrMenuDialog.h"
#include "core/TrApp.h"
#include "mapdata/ChartGroups.h"
#include "mapdata/MapsDocument.h"
#include "skin/TrResources.h"

namespace {

// The names of the skin's texts and icons end in these suffixes, which are in the order of SearchWhere.
constexpr std::u16string_view kChoices[] = {u"near", u"finish", u"chart", u"route", u"route_right", u"addr"};

bool IsOffered(SearchWhere where) {
  TrApp& app = GetApp();
  if (where == SearchWhere::kNearCar) return app.GetCameraState().IsSet();
  if (where == SearchWhere::kNearFinish) return app.GetRoutePoints() && app.GetRoutePoints()->GetFinish().IsSet();
  return (where != SearchWhere::kAlongRoute && where != SearchWhere::kAlongRouteRight) || app.HasRoutePoints();
}

// Only a chart can be chosen, not its country.
class SearchPoiRegionDlg final : public TrMenuDialog {
public:
  explicit SearchPoiRegionDlg(TrDialog* owner) : TrMenuDialog(owner, u"SearchPOI_regionDlg") {}

private:
  void OnEdit() override { OnNext(); }
  void OnNext() override {
    if (GetSelectedItem().child != -1) CloseOk();
  }
};

}  // namespace

std::u16string GetSearchWhereText(SearchWhere where) {
  return Localize(std::u16string(u"@search_by_").append(kChoices[static_cast<size_t>(where)]));
}

std::optional<SearchWhere> AskSearchWhere(TrDialog* owner) {
  SettingsList items;
  for (int32_t i = 0; i < std::ssize(kChoices); ++i) {
    if (!IsOffered(static_cast<SearchWhere>(i))) continue;
    const std::u16string choice(kChoices[i]), icon = u"search_where_" + choice;
    // Some skins have the words only under the name of the icon.
    const std::u16string words = Localize(u"@search_by_" + choice, Localize(u"@" + icon));
    items.AddAction(Words(words), icon, true, u"SearchWhereElement").index = i;
  }
  TrMenuDialog menu(owner, u"SearchWhereDlg");
  menu.SetItems(items);
  menu.DoModal();
  const SettingsNode* chosen = menu.WasLeft() ? nullptr : menu.GetSelectedItem().item;
  return chosen ? std::optional(static_cast<SearchWhere>(chosen->index)) : std::nullopt;
}

int AskSearchChart(TrDialog* owner, int presentChart) {
  const MapsDocument* maps = GetApp().GetMapsDocument();
  if (!maps) return -1;
  SettingsList items;
  SearchPoiRegionDlg menu(owner);
  // A chart that is installed while the menu is open renumbers the others, so they are found again by their files.
  std::vector<std::u16string> paths;
  for (CountryCharts& country : GroupChartsByCountry(*maps)) {
    std::erase_if(country.charts, [maps](int chart) { return !maps->GetChart(chart)->IsUsable(); });
    if (country.charts.empty()) continue;
    SettingsList& charts = items.AddImageList(country.title, {}, true);
    for (const int chart : country.charts) {
      charts.AddOption(ChartDisplayName(*maps->GetChart(chart)), false).index = static_cast<int>(paths.size());
      paths.push_back(maps->GetChart(chart)->path);
      if (chart == presentChart) menu.SetOpenGroup(static_cast<int>(items.Count()) - 1);
    }
  }
  menu.SetItems(items);
  menu.DoModal();
  const TrMenuDialog::Selection chosen = menu.GetSelectedItem();
  if (menu.WasLeft() || chosen.child == -1) return -1;
  return maps->FindChartByName(paths[chosen.item->children.At(static_cast<size_t>(chosen.child)).index]);
}
