#include "charts/writers/ChartWriter.h"

#include <algorithm>
#include <numeric>

#include "TrUtils/files/jStream.h"
#include "TrUtils/text/Strings.h"

namespace demo {

namespace {

void Extend(MapRect& rect, const MapRect& by) {
  rect.Extend(by.left, by.top);
  rect.Extend(by.right, by.bottom);
}

}  // namespace

ChartWriter::ChartWriter(std::u16string_view path, const MapRect& bounds, MapPoint centre)
    : file_(path), bounds_(bounds), values_(kChartValueCount, kNoValue) {
  AddText("");  // Text 0 is the layer's name.
  Set(ChartNumber::kWest, static_cast<uint32_t>(bounds.left));
  Set(ChartNumber::kSouth, static_cast<uint32_t>(bounds.top));
  Set(ChartNumber::kEast, static_cast<uint32_t>(bounds.right));
  Set(ChartNumber::kNorth, static_cast<uint32_t>(bounds.bottom));
  Set(ChartNumber::kCentreLat, static_cast<uint32_t>(centre.y));
  Set(ChartNumber::kCentreLon, static_cast<uint32_t>(centre.x));
  const ChartFileHeader header;
  if (file_.OpenWrite()) file_.Write(&header, sizeof header);
}

uint32_t ChartWriter::AddText(std::string_view text) {
  const auto place = static_cast<uint32_t>(bytePool_.size());
  bytePool_.insert(bytePool_.end(), text.begin(), text.end());
  bytePool_.push_back(0);
  return place;
}

ChartSheetRecord ChartWriter::Write(std::string_view name, const MapRect& rect, const std::vector<uint8_t>& bytes) {
  ChartSheetRecord record;
  record.name = AddText(name);
  record.rect = rect;
  record.offset = file_.Tell();
  record.size = static_cast<uint32_t>(bytes.size());
  file_.Write(bytes.data(), bytes.size());
  return record;
}

void ChartWriter::BeginGroup(const ChartGroupStyle& style) {
  groups_.push_back({.scaleAbove = style.scaleAbove,
                     .scaleUpTo = style.scaleUpTo,
                     .drawOrder = style.drawOrder,
                     .rect = kNoBounds,
                     .firstSheet = static_cast<uint16_t>(sheets_.size())});
  areaHeight_ = style.areaHeight;
}

void ChartWriter::AddSheet(std::string_view name, const MapRect& rect, const std::vector<uint8_t>& bytes) {
  ChartSheetRecord record = Write(name, rect, bytes);
  ChartGroup& group = groups_.back();
  record.drawOrder = group.drawOrder;
  record.areaHeight = areaHeight_;
  Extend(group.rect, rect);
  ++group.sheetCount;
  sheets_.push_back(record);
}

void ChartWriter::AddMember(ChartText value, std::string_view name, const std::vector<uint8_t>& bytes) {
  Set(value, name);
  members_.push_back(Write(name, bounds_, bytes));
}

bool ChartWriter::Finish() {
  if (!file_.IsOpen()) return false;
  sheets_.insert(sheets_.end(), members_.begin(), members_.end());
  std::vector<uint32_t> order(sheets_.size());
  std::iota(order.begin(), order.end(), 0);
  const auto nameOf = [&](uint32_t sheet) { return std::string_view(bytePool_.data() + sheets_[sheet].name); };
  std::ranges::sort(order, [&](uint32_t a, uint32_t b) { return StrCmpFold(nameOf(a), nameOf(b)) < 0; });

  const std::vector<char16_t> wideNames = {u'\0'};
  std::vector<ChartLayer> layers(1);
  layers[0].rect = bounds_;
  layers[0].groupCount = static_cast<uint16_t>(groups_.size());

  ChartFileHeader header;
  WriteArray(file_, std::span<const ChartLayer>(layers), header.layers);
  WriteArray(file_, std::span<const ChartGroup>(groups_), header.groups);
  WriteArray(file_, std::span<const ChartSheetRecord>(sheets_), header.sheets);
  WriteArray(file_, std::span<const uint32_t>(order), header.sheetOrder);
  WriteArray(file_, std::span<const char>(bytePool_), header.bytePool);
  WriteArray(file_, std::span<const char16_t>(wideNames), header.widePool);
  WriteArray(file_, std::span<const uint32_t>(values_), header.values);
  WriteArray(file_, std::span<const uint32_t>(subMaps_), header.subMaps);
  return file_.Seek(0) && file_.Write(&header, sizeof header) && file_.Close();
}

}  // namespace demo
