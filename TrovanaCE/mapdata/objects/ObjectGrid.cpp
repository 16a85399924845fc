#include "mapdata/objects/ObjectGrid.h"

#include <algorithm>
#include <cstring>

#include "geo/earth/PlaneTransform.h"

namespace {

// Elements may be shorter or longer than what is known of them.
template <class T>
bool ReadElements(jStream& stream, const SizedArrayRecord& table, size_t minimum, std::vector<T>& out) {
  out.clear();
  if (table.count == 0) return true;
  const uint64_t size = uint64_t{table.count} * table.elementSize;
  std::vector<uint8_t> bytes;
  if (table.elementSize < minimum || table.offset + size > stream.Size() || !stream.Seek(table.offset) ||
      !stream.ReadBytes(bytes, size)) {
    return false;
  }
  out.resize(table.count);
  for (size_t i = 0; i < out.size(); ++i) {
    std::memcpy(&out[i], bytes.data() + i * table.elementSize, std::min<size_t>(table.elementSize, sizeof(T)));
  }
  return true;
}

}  // namespace

bool ObjectGrid::Load(jStream& stream, const ObjectSetHeader& header) {
  *this = {};
  if (!(header.south < header.north && header.west < header.east)) return false;  // nor is anything but a number
  const MapPoint low = GeoToMap({header.south, header.west}), high = GeoToMap({header.north, header.east});
  const bool isOld = header.version < 10;
  const SizedArrayRecord cells =
      isOld ? SizedArrayRecord{header.oldCells.offset, header.oldCells.count, kOldObjectCellSize} : header.cells;
  if (low.x >= high.x || low.y >= high.y || cells.count != uint32_t{header.columns} * header.rows ||
      !ReadElements(stream, cells, kOldObjectCellSize, cells_) ||
      (!isOld && !ReadElements(stream, header.groups, sizeof(ObjectGroup), groups_))) {
    *this = {};
    return false;
  }
  area_ = {low.x, low.y, high.x, high.y};
  columns_ = header.columns;
  rows_ = header.rows;
  return true;
}

MapRect ObjectGrid::GetCellRect(uint32_t cell) const {
  if (cell >= CellCount()) return {};
  const auto border = [](int32_t low, int32_t high, uint32_t i, uint32_t count) {
    return static_cast<int32_t>(low + (int64_t{high} - low) * i / count);
  };
  const uint32_t row = cell / columns_, column = cell % columns_;
  return {border(area_.left, area_.right, column, columns_), border(area_.top, area_.bottom, row, rows_),
          border(area_.left, area_.right, column + 1, columns_), border(area_.top, area_.bottom, row + 1, rows_)};
}

std::span<const ObjectGroup> ObjectGrid::GetCellGroups(uint32_t cell) const {
  const ObjectCell& c = Cell(cell);
  if (c.firstGroup >= groups_.size()) return {};
  return std::span(groups_).subspan(c.firstGroup, std::min<size_t>(c.groupCount, groups_.size() - c.firstGroup));
}

ObjectGrid::Range ObjectGrid::CellRangeOfRect(const MapRect& rect) const {
  if (cells_.empty() || rect.right < area_.left || rect.left > area_.right || rect.bottom < area_.top ||
      rect.top > area_.bottom) {
    return {};
  }
  // Whoever wrote the file may have rounded the borders otherwise.
  constexpr int64_t kRounding = 2;
  const auto cellAt = [](int64_t at, int32_t low, int32_t high, uint32_t count) {
    return static_cast<uint32_t>(std::clamp<int64_t>((at - low) * count / (int64_t{high} - low), 0, count - 1));
  };
  const auto rowAt = [&](int64_t at) { return cellAt(at, area_.top, area_.bottom, rows_); };
  const auto columnAt = [&](int64_t at) { return cellAt(at, area_.left, area_.right, columns_); };
  return {rowAt(rect.top - kRounding), columnAt(rect.left - kRounding), rowAt(rect.bottom + kRounding) + 1,
          columnAt(rect.right + kRounding) + 1};
}
