// What a chart tells about itself: its numbered header values, and its sheets by layer and group.
//
// Binary charts store these tables ready-made; the text header of older charts is parsed into the same ones. A place
// that a damaged chart names outside its tables reads as absent or empty.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "TrUtils/DynArray.h"
#include "TrUtils/files/ChartSource.h"
#include "mapdata/chart/ChartFormat.h"

class ChartHeader {
public:
  // Reads the header of a binary chart from the start of the file. Read and Parse leave the header empty when they
  // fail.
  bool Read(ChartSource& source);
  // Parses a text header. Few of them name their list of towns, so the chart's own name stands in for it.
  bool Parse(std::string_view text, std::u16string_view chartPath);

  // The getters return an empty result for a value that the header lacks.
  std::optional<uint32_t> GetValue(ChartNumber number) const;
  std::string_view GetText(ChartText text) const;
  std::u16string GetWideText(ChartText text) const;
  uint32_t GetCodePage() const;
  MapRect GetBounds() const;
  MapPoint GetCenter() const;
  // Returns how many charts a country's chart lists, or -1 for a chart that belongs to no country.
  int32_t GetRegionCount() const;
  std::string_view GetSubMapName(uint32_t i) const { return TextAt(subMaps_, i); }

  std::span<const ChartLayer> Layers() const { return layers_.Span(); }
  std::span<const ChartGroup> GroupsOf(const ChartLayer& layer) const;
  // Sheets are known by their place in this table.
  std::span<const ChartSheetRecord> Sheets() const { return sheets_.Span(); }
  std::span<const ChartSheetRecord> SheetsOf(const ChartGroup& group) const;
  uint32_t IndexOf(const ChartSheetRecord& sheet) const { return static_cast<uint32_t>(&sheet - sheets_.Data()); }
  std::string_view NameOf(const ChartSheetRecord& sheet) const { return TextAtOffset(sheet.name); }
  std::string_view NameOf(const ChartGroup& group) const { return TextAtOffset(group.name); }
  std::u16string_view NameOf(const ChartLayer& layer) const;
  // Finds a sheet by name, without regard to case. Returns null when there is none.
  const ChartSheetRecord* FindSheet(std::string_view name) const;

private:
  friend class TextHeaderParser;

  std::string_view TextAtOffset(uint32_t offset) const;
  std::string_view TextAt(const DynArray<uint32_t>& offsets, uint32_t i) const;

  DynArray<uint32_t> values_;
  DynArray<ChartLayer> layers_;
  DynArray<ChartGroup> groups_;
  DynArray<ChartSheetRecord> sheets_;
  DynArray<uint32_t> sheetOrder_;
  DynArray<char> bytePool_;
  DynArray<char16_t> widePool_;
  DynArray<uint32_t> subMaps_;
};
