#include "mapdata/chart/ChartHeader.h"

#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"

namespace {

template <class T>
bool ReadTable(ChartSource& source, ArrayRecord record, DynArray<T>& table) {
  const uint64_t size = uint64_t{record.count} * sizeof(T);
  if (size == 0) return true;
  if (size > UINT32_MAX) return false;
  const auto stream = source.OpenStream({.offset = record.offset, .size = static_cast<uint32_t>(size)});
  return stream && ReadArray(*stream, {0, record.count}, table);
}

// The part of a table that a record names, cut at the table's end.
template <class T>
std::span<const T> Part(const DynArray<T>& table, uint32_t first, uint32_t count) {
  const std::span<const T> whole = table.Span();
  const auto rest = whole.subspan(std::min<size_t>(first, whole.size()));
  return rest.first(std::min<size_t>(count, rest.size()));
}

// Up to the zero, or the pool's end.
template <class Char>
std::basic_string_view<Char> TextIn(const DynArray<Char>& pool, uint32_t offset) {
  const auto rest = Part(pool, offset, pool.Count());
  const std::basic_string_view<Char> text(rest.data(), rest.size());
  return text.substr(0, text.find(Char{}));
}

}  // namespace

bool ChartHeader::Read(ChartSource& source) {
  *this = {};
  ChartFileHeader file;
  const auto stream = source.OpenStream({.size = sizeof file});
  if (stream && stream->ReadExact(&file, sizeof file) &&  //
      ReadTable(source, file.layers, layers_) &&          //
      ReadTable(source, file.groups, groups_) &&          //
      ReadTable(source, file.sheets, sheets_) &&          //
      ReadTable(source, file.sheetOrder, sheetOrder_) &&  //
      ReadTable(source, file.bytePool, bytePool_) &&      //
      ReadTable(source, file.values, values_) &&          //
      ReadTable(source, file.widePool, widePool_) &&      //
      ReadTable(source, file.subMaps, subMaps_) &&        //
      !values_.Empty()) {
    return true;
  }
  *this = {};
  return false;
}

std::optional<uint32_t> ChartHeader::GetValue(ChartNumber number) const {
  const uint32_t* value = values_.At(static_cast<uint32_t>(number));
  if (!value || *value == kNoValue) return std::nullopt;
  return *value;
}

std::string_view ChartHeader::GetText(ChartText text) const { return TextAt(values_, static_cast<uint32_t>(text)); }

std::u16string ChartHeader::GetWideText(ChartText text) const { return MbToWcs(GetText(text), GetCodePage()); }

uint32_t ChartHeader::GetCodePage() const { return GetValue(ChartNumber::kCodePage).value_or(kCpCyrillic); }

MapRect ChartHeader::GetBounds() const {
  const auto side = [this](ChartNumber number) { return static_cast<int32_t>(GetValue(number).value_or(kNoValue)); };
  return {side(ChartNumber::kWest), side(ChartNumber::kSouth), side(ChartNumber::kEast), side(ChartNumber::kNorth)};
}

MapPoint ChartHeader::GetCenter() const {
  return {static_cast<int32_t>(GetValue(ChartNumber::kCentreLon).value_or(kNoValue)),
          static_cast<int32_t>(GetValue(ChartNumber::kCentreLat).value_or(kNoValue))};
}

int32_t ChartHeader::GetRegionCount() const {
  return GetValue(ChartNumber::kRegionMap) == 0 ? -1 : static_cast<int32_t>(subMaps_.Count());
}

std::span<const ChartGroup> ChartHeader::GroupsOf(const ChartLayer& layer) const {
  return Part(groups_, layer.firstGroup, layer.groupCount);
}

std::span<const ChartSheetRecord> ChartHeader::SheetsOf(const ChartGroup& group) const {
  return Part(sheets_, group.firstSheet, group.sheetCount);
}

std::u16string_view ChartHeader::NameOf(const ChartLayer& layer) const { return TextIn(widePool_, layer.wideName); }

const ChartSheetRecord* ChartHeader::FindSheet(std::string_view name) const {
  uint32_t low = 0, high = sheetOrder_.Count();
  while (low < high) {
    const uint32_t middle = low + (high - low) / 2;
    const ChartSheetRecord* sheet = sheets_.At(sheetOrder_[middle]);
    if (!sheet) return nullptr;
    const int order = StrCmpFold(name, NameOf(*sheet));
    if (order == 0) return sheet;
    (order < 0 ? high : low) = order < 0 ? middle : middle + 1;
  }
  return nullptr;
}

std::string_view ChartHeader::TextAtOffset(uint32_t offset) const { return TextIn(bytePool_, offset); }

std::string_view ChartHeader::TextAt(const DynArray<uint32_t>& offsets, uint32_t i) const {
  const uint32_t* offset = offsets.At(i);
  return offset ? TextAtOffset(*offset) : std::string_view();
}
