#include "mapdata/InstalledMaps.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <optional>

#include "TrUtils/files/Paths.h"
#include "core/TrApp.h"
#include "mapdata/AtlasBuilder.h"
#include "mapdata/chart/ChartDescriptor.h"
#include "platform/Text.h"

namespace {

std::vector<std::u16string> FindChartFiles() {
  const auto find = [](std::u16string_view folder) {
    return FindFilesRecursive(folder, u"*.trmap", FindKind::kFiles, true);
  };
  const std::u16string chosen = WithSeparator(GetApp().GetMapsFolder()), own = WithSeparator(MapsPath());
  std::vector<std::u16string> files = find(chosen);
  if (platform::FoldCase(chosen) == platform::FoldCase(own)) return files;
  for (std::u16string& path : find(own)) files.push_back(std::move(path));
  return files;
}

std::optional<MapFileInfo> ReadMapFile(const std::u16string& path) {
  ChartDescriptor chart;
  if (!chart.Load(path)) return {};
  const auto number = [&chart](ChartNumber key, int32_t absent) {
    return static_cast<int32_t>(chart.Header().GetValue(key).value_or(absent));
  };
  return MapFileInfo{number(ChartNumber::kVersion, 0), number(ChartNumber::kSubversion, 0),
                     number(ChartNumber::kMapId, -1), path, chart.Header().GetWideText(ChartText::kLocalTitle)};
}

bool IsNewer(const MapFileInfo& a, const MapFileInfo& b) {
  const auto age = [](const MapFileInfo& file) { return file.version * int64_t{100} + file.subversion; };
  return age(a) > age(b);
}

}  // namespace

std::vector<MapFileInfo> ListMapFiles() {
  std::map<int32_t, MapFileInfo> newest;
  std::vector<MapFileInfo> withoutId;
  for (const std::u16string& path : FindChartFiles()) {
    std::optional<MapFileInfo> file = ReadMapFile(path);
    if (!file) {
      LogDamagedChart(path);
    } else if (file->mapId == -1) {
      withoutId.push_back(std::move(*file));
    } else {
      const auto known = newest.find(file->mapId);
      if (known == newest.end() || IsNewer(*file, known->second)) newest[file->mapId] = std::move(*file);
    }
  }
  std::vector<MapFileInfo> files;
  for (auto& [id, file] : newest) files.push_back(std::move(file));
  std::move(withoutId.rbegin(), withoutId.rend(), std::back_inserter(files));
  return files;
}
