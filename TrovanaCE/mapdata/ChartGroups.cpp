#include "mapdata/ChartGroups.h"

std::vector<CountryCharts> GroupChartsByCountry(const ChartTable& table) {
  std::vector<CountryCharts> groups;
  const auto addGroup = [&groups](CountryCharts group, auto findNext) {
    for (int chart = findNext(-1); chart != -1; chart = findNext(chart)) group.charts.push_back(chart);
    if (!group.charts.empty()) groups.push_back(std::move(group));
  };
  addGroup({u"@search_chart_global", {}}, [&](int after) { return table.FindNextGeneralMap(after); });
  for (int top = table.FindNextTopChart(); top != -1; top = table.FindNextTopChart(top)) {
    addGroup({table.GetChart(top)->title, {top}}, [&](int after) { return table.FindNextChild(top, after); });
  }
  addGroup({u"@search_chart_nocountry", {}}, [&](int after) { return table.FindNextDetached(after); });
  return groups;
}

std::u16string ChartDisplayName(const ChartRecord& chart) {
  const size_t folderEnd = chart.path.rfind(u'\\');
  if (chart.title.empty() || folderEnd == chart.path.npos) return chart.title;
  const std::u16string file = chart.path.substr(folderEnd + 1);
  const std::u16string number = file.substr(0, file.find_first_not_of(u"0123456789"));
  return number.empty() ? chart.title : number + u' ' + chart.title;
}
