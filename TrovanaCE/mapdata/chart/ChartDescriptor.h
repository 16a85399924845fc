// An open chart: its header, and the members of its file.
//
// Streams must be destroyed before their chart; sheets may outlive it. Core thread only.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "mapdata/chart/ChartHeader.h"
#include "mapdata/chart/SheetDecoder.h"

class ChartDescriptor {
public:
  // Opens a binary chart ("*.trmap") for display.
  bool Open(std::u16string_view path);
  // Loads a chart in order to read its header. This also accepts a chart with a text header ("*.dcm").
  bool Load(std::u16string_view path);

  const ChartHeader& Header() const { return header_; }

  // Members are looked up by name, without regard to case.
  bool FindSheet(std::string_view name, SourceMember& member) const;
  bool ReadSheet(std::string_view name, std::vector<uint8_t>& bytes) const;
  bool ExtractSheetToFile(std::string_view name, std::u16string_view path) const;

  // All holders of a sheet share one copy of its data. Returns null for a missing or damaged sheet. The chart also
  // keeps the sheets that its header names, so that reopening them is quick.
  std::shared_ptr<const SheetDecoder> OpenSheetDecoder(ChartText name);
  std::shared_ptr<const SheetDecoder> LoadSheet(uint32_t sheet) const;

  // Opens an object set or a part of the road graph. A file of the member's name in the folder stands in for a member
  // that the chart lacks. Object sets are updated that way: with compareWithCopy the newer of the two is opened.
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
