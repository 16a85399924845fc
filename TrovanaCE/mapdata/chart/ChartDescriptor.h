// An open chart: its header, and the members of its file.
//
// Streams end before the chart does, sheets needn't. Core thread only.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "mapdata/chart/ChartHeader.h"
#include "mapdata/chart/SheetDecoder.h"

class ChartDescriptor {
public:
  // A chart to be shown: "*.trmap".
  bool Open(std::u16string_view path);
  // Also one with a text header, "*.dcm", to ask what the chart is.
  bool Load(std::u16string_view path);

  const ChartHeader& Header() const { return header_; }

  // Members by name, without regard to case.
  bool FindSheet(std::string_view name, SourceMember& member) const;
  bool ReadSheet(std::string_view name, std::vector<uint8_t>& bytes) const;
  bool ExtractSheetToFile(std::string_view name, std::u16string_view path) const;

  // The data of a sheet are in memory once, as long as anybody holds them. Null when there is no such sheet, or it is
  // damaged. Sheets that the header names are held by the chart too, so that they are quickly there again.
  std::shared_ptr<const SheetDecoder> OpenSheetDecoder(ChartText name);
  std::shared_ptr<const SheetDecoder> LoadSheet(uint32_t sheet) const;

  // An object set, or part of the road graph. A copy may lie in the folder under the member's name, and stands in for a
  // member that the chart lacks. Object sets are updated that way: compareWithCopy answers the newer one.
  std::unique_ptr<jStream> OpenObjectStream(std::u16string_view folder, ChartText name, bool seekable,
                                            bool compareWithCopy) const;

  bool IsRoadSheet(uint32_t sheet) const { return header_.GetValue(ChartNumber::kRoadSheet) == sheet; }

private:
  struct NamedDecoder {
    ChartText name;
    std::shared_ptr<const SheetDecoder> decoder;  // null: it couldn't be opened
  };

  SourceMember MemberOf(const ChartSheetRecord& sheet) const;

  ChartHeader header_;
  bool binary_ = false;
  std::unique_ptr<ChartSource> source_;
  std::vector<NamedDecoder> named_;
  mutable std::vector<std::weak_ptr<const SheetDecoder>> loaded_;  // by sheet
};
