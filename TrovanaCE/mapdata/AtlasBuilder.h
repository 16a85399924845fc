// Builds the contents of the atlas: opens the chart files of the map folders, sorts the charts and assigns them to
// their countries.
//
// Of a map that is there in several versions only the newest is taken. A file that is no chart is left out; a chart
// without a sound coverage is kept, but marked as damaged. The log names both. Core thread only.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "mapdata/ChartTable.h"

class ChartHeader;
class ParamXml;

class AtlasBuilder {
public:
  // The folders end with a backslash. Countries list their charts by names that are looked for in them.
  explicit AtlasBuilder(std::span<const std::u16string> folders) : folders_(folders) {}

  // Adds all charts of the folders.
  void AddFolders();
  // Switches off again what was off in the old table, also when the chart is a newer version now.
  void KeepSwitchedOff(std::span<const ChartRecord> known);
  // Returns false when the file is no chart, or when the same map was added before in a version at least as new.
  bool AddFile(std::u16string_view path);
  // Adds a chart from its record in the old table.
  void AddRecord(const ChartRecord& record);

  // The parameters tell how countries name their streets; they may be null.
  std::vector<ChartRecord> Finish(const ParamXml* parameters);

private:
  struct Chart {
    ChartRecord record;
    bool mayBeCountry = false;
    std::vector<std::u16string> listed;  // the charts of the country
  };

  static void ReadCountry(const ChartHeader& header, Chart& chart);
  void LinkCountries();

  std::span<const std::u16string> folders_;
  std::vector<Chart> charts_;
};

// True when the folders hold exactly the charts of the table, all unchanged.
bool AreFoldersCurrent(std::span<const std::u16string> folders, const ChartTable& charts);

void LogDamagedChart(std::u16string_view path);
