// Writes a chart file (mapdata/chart/ChartFormat.h).
//
// Members are written as they are added, so that only one has to be in memory. The sheets that are drawn belong to
// groups, and those of one group must be added together.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/files/UtilFile.h"
#include "mapdata/chart/ChartFormat.h"

namespace demo {

struct ChartGroupStyle {
  uint32_t scaleAbove = 0;
  uint32_t scaleUpTo = kNoValue;
  uint32_t drawOrder = 0;
  uint32_t areaHeight = 0;
};

class ChartWriter {
public:
  // The bounds of the chart; its members may be smaller.
  ChartWriter(std::u16string_view path, const MapRect& bounds, MapPoint centre);

  void Set(ChartNumber value, uint32_t number) { values_[static_cast<size_t>(value)] = number; }
  void Set(ChartText value, std::string_view text) { values_[static_cast<size_t>(value)] = AddText(text); }
  bool HasSheetsB() const { return values_[static_cast<size_t>(ChartNumber::kSheetFormat)] != kSheetFormatA; }
  void AddSubMap(std::string_view file) { subMaps_.push_back(AddText(file)); }

  void BeginGroup(const ChartGroupStyle& style);
  void AddSheet(std::string_view name, const MapRect& rect, const std::vector<uint8_t>& bytes);
  uint32_t SheetCount() const { return static_cast<uint32_t>(sheets_.size()); }
  // Adds a member that is not drawn. The reader finds it by the name in this header value.
  void AddMember(ChartText value, std::string_view name, const std::vector<uint8_t>& bytes);

  // False when anything couldn't be written; then there is no chart.
  [[nodiscard]] bool Finish();

private:
  uint32_t AddText(std::string_view text);
  ChartSheetRecord Write(std::string_view name, const MapRect& rect, const std::vector<uint8_t>& bytes);

  UtilFile file_;
  const MapRect bounds_;
  std::vector<uint32_t> values_;
  std::vector<ChartGroup> groups_;
  uint32_t areaHeight_ = 0;
  std::vector<ChartSheetRecord> sheets_;
  std::vector<ChartSheetRecord> members_;
  std::vector<char> bytePool_;
  std::vector<uint32_t> subMaps_;
};

}  // namespace demo
