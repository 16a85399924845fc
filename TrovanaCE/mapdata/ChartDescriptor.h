// An open chart: its header, and the members of its file.
//
// Sheets that are opened by name are kept, so that all who ask for one share its data; the renderer's sheets are kept by
// the sheet cache. Streams end before the chart does, sheets needn't. Core thread only.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "mapdata/ChartHeader.h"
#include "mapdata/SheetDecoder.h"

class ChartDescriptor {
public:
  // A chart to be shown: "*.trmap".
  bool Open(std::u16string_view path);
  // Also one with a text header, "*.dcm", of which only the header is used.
  bool Load(std::u16string_view path);
  // Closes the file; the header stays.
  void CloseSource();

  const ChartHeader& Header() const { return header_; }

  // Members by name, without regard to case.
  bool FindSheet(std::string_view name, SourceMember& member) const;
  bool ReadSheet(std::string_view name, std::vector<uint8_t>& bytes) const;
  bool ExtractSheetToFile(std::string_view name, std::u16string_view path) const;

  // Null when there is none, or it is damaged.
  std::shared_ptr<const SheetDecoder> OpenSheetDecoder(ChartText name);
  void CloseSheetDecoders() { decoders_.clear(); }
  // A decoder that the chart doesn't keep.
  std::shared_ptr<const SheetDecoder> LoadSheet(uint32_t sheet) const;

  // An object set, or part of the road graph. A copy may lie in the folder under the member's name, and stands in for a
  // member that the chart lacks. Object sets are updated that way: compareWithCopy answers the newer one.
  std::unique_ptr<jStream> OpenObjectStream(std::u16string_view folder, ChartText name, bool seekable,
                                            bool compareWithCopy) const;

  // How many views show the sheet at the moment, and its place in the sheet cache, -1 for none.
  struct SheetUse {
    uint32_t users = 0;
    int32_t cacheSlot = -1;
  };
  // Null when there is no such sheet.
  SheetUse* UseOf(uint32_t sheet) { return sheet < uses_.size() ? &uses_[sheet] : nullptr; }
  bool IsRoadSheet(uint32_t sheet) const { return header_.GetValue(ChartNumber::kRoadSheet) == sheet; }

private:
  struct NamedDecoder {
    ChartText name;
    std::shared_ptr<const SheetDecoder> decoder;  // null: it couldn't be opened
  };

  SourceMember MemberOf(const ChartSheetRecord& sheet) const;
  std::shared_ptr<const SheetDecoder> LoadSheet(const SourceMember& member) const;

  ChartHeader header_;
  bool binary_ = false;
  std::unique_ptr<ChartSource> source_;
  std::vector<NamedDecoder> decoders_;
  std::vector<SheetUse> uses_;
};
