#include "mapview/geo/DeclutterGrid.h"

#include <algorithm>

namespace {

constexpr int64_t kMaxReach = 4096;  // in cells, from a label's anchor; none is longer

}  // namespace

void TrDeclutterGrid::SetRect(const MapRect& rect) {
  rect_ = rect;
  const Cells cells = CellsOf(rect);
  columns_ = std::max<int64_t>(cells.right + 1, 0);
  rows_ = std::max<int64_t>(cells.bottom + 1, 0);
  marks_.assign(columns_ * rows_, false);
}

TrDeclutterGrid::Cells TrDeclutterGrid::CellsOf(const MapRect& rect) const {
  const auto column = [this](int64_t x) { return (x - rect_.left) >> shift_; };
  const auto row = [this](int64_t y) { return (y - rect_.top) >> shift_; };
  return {column(rect.left), row(rect.top), column(rect.right), row(rect.bottom)};
}

template <class Visitor>
bool TrDeclutterGrid::VisitRect(MapRect rect, Visitor visit) const {
  rect.Intersect(rect_);
  if (rect.IsEmpty()) return false;
  const Cells cells = CellsOf(rect);
  for (int64_t row = cells.top; row <= cells.bottom; ++row) {
    for (int64_t column = cells.left; column <= cells.right; ++column) {
      if (visit(row * columns_ + column)) return true;
    }
  }
  return false;
}

// Each cell of the level rectangle lands on one cell, so a turned one can leave single cells between its rows free.
template <class Visitor>
bool TrDeclutterGrid::VisitRotatedRect(const MapRect& rect, ScreenPoint anchor, int64_t rise,
                                       const DirectionD& direction, Visitor visit) const {
  const Cells cells = CellsOf(rect);
  const int64_t anchorColumn = (int64_t{anchor.x} - rect_.left) >> shift_;
  const int64_t anchorRow = (anchor.y - rise - rect_.top) >> shift_;
  const auto offset = [](int64_t cell, int64_t from) {
    return static_cast<int32_t>(std::clamp(cell - from, -kMaxReach, kMaxReach));
  };
  const int32_t left = offset(cells.left, anchorColumn), right = offset(cells.right, anchorColumn);
  const int32_t top = offset(cells.top, anchorRow), bottom = offset(cells.bottom, anchorRow);
  for (int32_t y = top; y <= bottom; ++y) {
    for (int32_t x = left; x <= right; ++x) {
      const ScreenPoint turned = direction.Unrotate({x, y});
      const int64_t column = anchorColumn + turned.x, row = anchorRow + turned.y;
      const bool inGrid = column >= 0 && column < columns_ && row >= 0 && row < rows_;
      if (inGrid && visit(row * columns_ + column)) return true;
    }
  }
  return false;
}

bool TrDeclutterGrid::TestPoint(ScreenPoint p) const {
  if (p.x <= rect_.left || p.x >= rect_.right || p.y <= rect_.top || p.y >= rect_.bottom) return false;
  const Cells cells = CellsOf({p.x, p.y, p.x, p.y});
  return marks_[cells.top * columns_ + cells.left];
}

bool TrDeclutterGrid::TestRect(const MapRect& rect) const {
  return VisitRect(rect, [this](int64_t cell) -> bool { return marks_[cell]; });
}

void TrDeclutterGrid::MarkRect(const MapRect& rect) {
  VisitRect(rect, [this](int64_t cell) {
    marks_[cell] = true;
    return false;
  });
}

bool TrDeclutterGrid::TestRotatedRect(const MapRect& rect, ScreenPoint anchor, const DirectionD& direction) const {
  return VisitRotatedRect(rect, anchor, 0, direction, [this](int64_t cell) -> bool { return marks_[cell]; });
}

void TrDeclutterGrid::MarkRotatedRect(const MapRect& rect, ScreenPoint anchor, const DirectionD& direction) {
  const int64_t halfHeight = (int64_t{rect.bottom} - rect.top) / 2;
  VisitRotatedRect(rect, anchor, halfHeight, direction, [this](int64_t cell) {
    marks_[cell] = true;
    return false;
  });
}
