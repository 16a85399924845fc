#include "mapdata/AtlasBuilder.h"

#include <algorithm>
#include <bit>
#include <tuple>
#include <unordered_map>

#include "TrUtils/files/Paths.h"
#include "TrUtils/logs/ErrorLog.h"
#include "TrUtils/text/CodePage.h"
#include "geo/lines/PackedPoints.h"
#include "mapdata/chart/ChartDescriptor.h"
#include "mapdata/chart/ChartSheet.h"
#include "platform/Text.h"
#include "style/ParamXml.h"

namespace {

constexpr std::u16string_view kChartFiles = u"*.trmap";
constexpr unsigned kCoverageDroppedBits = 3;  // 8 units are 7 cm

// An archive may give all its files one time, so the size counts too.
uint64_t StampOf(const FileRecord& file) { return std::bit_cast<uint64_t>(file.time) + std::rotl(file.size, 40); }

// False, with a line in the log, when the file is no chart.
bool OpenChartFile(ChartDescriptor& chart, std::u16string_view path) {
  if (chart.Open(path)) return true;
  LogDamagedChart(path);
  return false;
}

uint32_t VersionOf(const ChartRecord& chart) {
  return uint32_t{static_cast<uint16_t>(chart.version)} << 16 | static_cast<uint16_t>(chart.subversion);
}

// Whether they are editions of one map. A chart without an id is an edition only of itself.
bool IsSameMap(const ChartRecord& a, const ChartRecord& b) {
  return a.mapId == b.mapId && (a.mapId != 0 || platform::FoldCase(a.path) == platform::FoldCase(b.path));
}

// Whether the first makes the second needless.
bool Supersedes(const ChartRecord& known, const ChartRecord& chart) {
  return IsSameMap(known, chart) && VersionOf(known) >= VersionOf(chart);
}

ChartRecord ReadRecord(std::u16string_view path, const ChartHeader& header) {
  const auto number = [&header](ChartNumber key, uint32_t absent = 0) { return header.GetValue(key).value_or(absent); };
  ChartRecord chart;
  chart.path = path;
  chart.title = header.GetWideText(ChartText::kLocalTitle);
  chart.copyright = header.GetWideText(ChartText::kCopyright);
  chart.issueDate = header.GetWideText(ChartText::kIssueDate);
  chart.country = header.GetWideText(ChartText::kCountry);
  chart.mapId = number(ChartNumber::kMapId);
  chart.version = static_cast<int16_t>(number(ChartNumber::kVersion));
  chart.subversion = static_cast<int16_t>(number(ChartNumber::kSubversion));
  chart.codePage = header.GetCodePage();
  chart.rect = header.GetBounds();
  chart.centre = header.GetCenter();
  chart.maxScale = number(ChartNumber::kMaxScale, kNoValue);
  chart.displayScale = number(ChartNumber::kDisplayScale, kNoValue);
  chart.roadElements = number(ChartNumber::kRoadElements);
  chart.value30 = number(ChartNumber::kValue30);
  chart.value32 = number(ChartNumber::kValue32);
  chart.flags = ChartRecord::kEnabled | ChartRecord::kBinary | ChartRecord::kFromHeader;
  chart.Set(ChartRecord::kRoadsClassified, number(ChartNumber::kRoadsClassified) == 1);
  chart.Set(ChartRecord::kGeneralMap, number(ChartNumber::kGeneralMap) == 1);
  chart.Set(ChartRecord::kHasYards, !header.GetText(ChartText::kYards).empty());
  chart.Set(ChartRecord::kEmptyRegion, number(ChartNumber::kRegionMap) == 1 && header.GetSubMapName(0).empty());
  return chart;
}

// The outline that the chart's own sheet of it draws. Empty when there is none.
std::vector<uint8_t> ReadCoverage(ChartDescriptor& chart) {
  ChartSheet sheet;
  if (!sheet.Open(chart, ChartText::kCoverage)) return {};
  std::vector<MapPoint> outline;
  ChartCursor object;
  for (uint32_t i = 0; i < sheet.Info().objectCount; ++i) {
    if (!sheet.CursorAt(i, object) || object->kind == SheetObjectKind::kPoint) continue;
    for (uint32_t part = 0; part < object->partCount && object.SelectPart(part); ++part) {
      for (SheetElement element; object.NextElement(element);) {
        const auto first = static_cast<ptrdiff_t>(outline.size());
        for (const PlanePoint point : element.points) outline.push_back(sheet.Camera().ScreenToMapFlat(point));
        if (element.flags & SheetPart::kReversed) std::reverse(outline.begin() + first, outline.end());
      }
    }
  }
  return PackedPoints::Encode(outline, kCoverageDroppedBits);
}

}  // namespace

void LogDamagedChart(std::u16string_view path) { LogPrintf("Map '%s' corrupted, not loaded.", WcsToMb(path).c_str()); }

void AtlasBuilder::AddFolders() {
  for (const std::u16string& folder : folders_) {
    for (const FileRecord& file : ListFiles(folder, kChartFiles)) {
      if (!file.IsFolder()) AddFile(folder + file.name);
    }
  }
}

void AtlasBuilder::KeepSwitchedOff(std::span<const ChartRecord> known) {
  for (const ChartRecord& old : known) {
    if (old.Has(ChartRecord::kEnabled)) continue;
    for (Chart& chart : charts_) {
      if (IsSameMap(old, chart.record)) chart.record.Set(ChartRecord::kEnabled, false);
    }
  }
}

bool AtlasBuilder::AddFile(std::u16string_view path) {
  ChartDescriptor descriptor;
  FileRecord file;
  if (!OpenChartFile(descriptor, path) || !GetFileRecord(path, file)) return false;
  Chart chart;
  chart.record = ReadRecord(path, descriptor.Header());
  chart.record.fileStamp = StampOf(file);

  const auto sameMap = [&chart](const Chart& known) { return IsSameMap(known.record, chart.record); };
  const auto known = std::find_if(charts_.begin(), charts_.end(), sameMap);
  if (known != charts_.end() && Supersedes(known->record, chart.record)) return false;

  chart.record.coverage = ReadCoverage(descriptor);
  if (chart.record.coverage.empty()) {
    chart.record.Set(ChartRecord::kDamaged, true);
    LogDamagedChart(path);
  }
  ReadCountry(descriptor.Header(), chart);
  if (known != charts_.end()) {
    *known = std::move(chart);
  } else {
    charts_.push_back(std::move(chart));
  }
  return true;
}

void AtlasBuilder::AddRecord(const ChartRecord& record) {
  Chart& chart = charts_.emplace_back();
  chart.record = record;
  chart.record.descriptor = nullptr;
  if (record.Has(ChartRecord::kDamaged)) return;
  ChartDescriptor descriptor;
  if (OpenChartFile(descriptor, record.path)) {
    ReadCountry(descriptor.Header(), chart);
  } else {
    chart.record.Set(ChartRecord::kDamaged, true);
  }
}

void AtlasBuilder::ReadCountry(const ChartHeader& header, Chart& chart) {
  const int count = header.GetRegionCount();
  chart.mayBeCountry = count != -1;
  for (int i = 0; i < count; ++i) {
    chart.listed.push_back(MbToWcs(header.GetSubMapName(static_cast<uint32_t>(i)), header.GetCodePage()));
  }
}

std::vector<ChartRecord> AtlasBuilder::Finish(const ParamXml* parameters) {
  std::stable_sort(charts_.begin(), charts_.end(), [](const Chart& a, const Chart& b) {
    return std::tie(a.record.maxScale, a.record.mapId) < std::tie(b.record.maxScale, b.record.mapId);
  });
  LinkCountries();

  std::vector<ChartRecord> charts;
  for (Chart& chart : charts_) charts.push_back(std::move(chart.record));
  for (ChartRecord& chart : charts) {
    if (chart.country.empty() && chart.parent >= 0) chart.country = charts[chart.parent].country;
    const bool longNames = parameters && parameters->ReadParamUInt(chart.country, u"LongStreetBarName", 0, 0, 1) != 0;
    chart.Set(ChartRecord::kLongStreetNames, longNames);
  }
  charts_.clear();
  return charts;
}

// A country's chart shows larger scales than those that it lists, and so comes after them. One that is listed by an
// earlier chart stays a country of its own, and one that the user has switched off keeps its charts.
void AtlasBuilder::LinkCountries() {
  std::unordered_map<std::u16string, int> places;
  for (int i = 0; i < static_cast<int>(charts_.size()); ++i) places[platform::FoldCase(charts_[i].record.path)] = i;
  const auto find = [&](std::u16string_view name) {
    for (const std::u16string& folder : folders_) {
      const std::u16string path = platform::FoldCase(folder + std::u16string(name));
      for (const std::u16string& variant : {path, WithExtension(path, u".trmap")}) {
        if (const auto found = places.find(variant); found != places.end()) return found->second;
      }
    }
    return -1;
  };
  for (int i = 0; i < static_cast<int>(charts_.size()); ++i) {
    Chart& chart = charts_[i];
    const bool isCountry = chart.mayBeCountry && !chart.record.Has(ChartRecord::kDamaged);
    chart.record.parent = isCountry ? ChartRecord::kTopLevel : ChartRecord::kDetached;
    if (!isCountry) continue;
    for (const std::u16string& name : chart.listed) {
      const int listed = find(name);
      if (listed > i) charts_[listed].mayBeCountry = true;
      if (listed != -1 && listed < i) charts_[listed].record.parent = i;
    }
  }
}

bool AreFoldersCurrent(std::span<const std::u16string> folders, const ChartTable& charts) {
  int seen = 0;
  for (const std::u16string& folder : folders) {
    for (const FileRecord& file : ListFiles(folder, kChartFiles)) {
      if (file.IsFolder()) continue;
      const std::u16string path = folder + file.name;
      if (const ChartRecord* chart = charts.GetChart(charts.FindChartByName(path))) {
        if (chart->fileStamp != StampOf(file)) return false;
        ++seen;
        continue;
      }
      // What the atlas left out doesn't make it old.
      ChartDescriptor descriptor;
      if (!OpenChartFile(descriptor, path)) continue;
      const ChartRecord fresh = ReadRecord(path, descriptor.Header());
      const auto known = charts.Charts();
      if (std::none_of(known.begin(), known.end(), [&](const auto& chart) { return Supersedes(chart, fresh); })) {
        return false;
      }
    }
  }
  return seen == charts.GetChartCount();
}
