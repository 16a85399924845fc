#include "geo/camera/DeclutterGrid.h"

#include <algorithm>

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
