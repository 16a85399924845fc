// Searches among the objects of a layer: around a place or everywhere, by word and by class.
#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "TrUtils/Geo.h"
#include "TrUtils/text/Strings.h"
#include "mapdata/ViewBoxes.h"
#include "mapdata/objects/ObjectSearch.h"
#include "style/PoiTagIndex.h"
#include "style/TrDictionary.h"

namespace {

// When more words begin like the text, the nearest of their objects are found sooner from place to place.
constexpr uint32_t kManyWords = 1000;

// A box of cells; it may reach beyond the grid.
struct Cells {
  int firstRow = 0;
  int firstColumn = 0;
  int endRow = 0;
  int endColumn = 0;

  Cells() = default;
  explicit Cells(const ObjectGrid::Range& range)
      : firstRow(static_cast<int>(range.firstRow)),
        firstColumn(static_cast<int>(range.firstColumn)),
        endRow(static_cast<int>(range.endRow)),
        endColumn(static_cast<int>(range.endColumn)) {}

  Cells Grown(int by) const {
    Cells grown = *this;
    grown.firstRow -= by;
    grown.firstColumn -= by;
    grown.endRow += by;
    grown.endColumn += by;
    return grown;
  }
  Cells Within(const Cells& limits) const {
    Cells common;
    common.firstRow = std::max(firstRow, limits.firstRow);
    common.firstColumn = std::max(firstColumn, limits.firstColumn);
    common.endRow = std::min(endRow, limits.endRow);
    common.endColumn = std::min(endColumn, limits.endColumn);
    return common;
  }
  bool operator==(const Cells&) const = default;
};

// How far everything was seen.
double ReachKm(const ObjectGrid& grid, const Cells& seen, const Cells& all, MapPoint from, double cosLat) {
  constexpr double kRounding = 4;
  const auto cornerCell = [&grid](int row, int column) {
    return grid.GetCellRect(grid.NumberOf(static_cast<uint32_t>(row), static_cast<uint32_t>(column)));
  };
  const MapRect low = cornerCell(seen.firstRow, seen.firstColumn),
                high = cornerCell(seen.endRow - 1, seen.endColumn - 1);
  const double x = from.x, y = from.y;
  double units = std::numeric_limits<double>::max();
  if (seen.firstRow > all.firstRow) units = std::min(units, y - low.top);
  if (seen.endRow < all.endRow) units = std::min(units, high.bottom - y);
  if (seen.firstColumn > all.firstColumn) units = std::min(units, (x - low.left) * cosLat);
  if (seen.endColumn < all.endColumn) units = std::min(units, (high.right - x) * cosLat);
  return (units - kRounding) * kMetersPerMapUnit / 1000;
}

// Values of one type in their order, an absent one before all.
AttributeValue::Value SortKey(const ObjectText& text, uint16_t attribute) {
  AttributeValue::Value key;
  for (const AttributeValue& a : text.attributes) {
    if (a.code == attribute) key = a.value;
  }
  if (auto* words = std::get_if<std::u16string>(&key)) WcsToLowerInPlace(*words);
  if (key != key) key = {};  // not a number
  return key;
}

}  // namespace

// False when no class is searched.
bool ObjectSearch::UpdateClasses() {
  if (dictionary_->IsAllSearched()) {
    classes_.set();
    return true;
  }
  classes_.reset();
  for (const uint16_t code : dictionary_->GetCodes(TrDictionary::kSearched.on)) classes_.set(code);
  return classes_.any();
}

// First the objects of the classes that the text asks for, then those of any class whose name fits.
void ObjectSearch::FindByTypeName(std::u16string_view text, size_t pageSize) {
  if (const size_t rest = typeNames_->Match(text); !text.empty()) {
    FindObjects(rest == 0 ? std::u16string_view() : std::u16string_view(capitals_).substr(rest), pageSize);
  }
  RemoveRepeated();
  dictionary_->SetGroupAll(TrDictionary::kSearched, true);
  if (candidates_.size() <= pageSize) FindObjects(capitals_, pageSize);
}

void ObjectSearch::FindObjects(std::u16string_view capitals, size_t pageSize) {
  if (dictionary_ && !UpdateClasses()) return;
  const WordRange words = set_.FindWords(capitals.substr(0, 2));
  if (along_) {
    ObjectRecord record;
    for (const ObjectDistance& place : *along_) {
      if (record.Parse(set_.RecordBytes(place.object))) Consider(place.object, record, capitals, place.distanceKm);
    }
  } else if (capitals.empty() || (radiusKm_ > 0 && words.Size() > kManyWords)) {
    FindAround(capitals, pageSize);
  } else {
    FindInIndex(words, capitals, pageSize);
  }
}

void ObjectSearch::Consider(ObjectHandle object, const ObjectRecord& record, std::u16string_view capitals,
                            double distanceKm) {
  if (dictionary_ && !classes_[record.code]) return;
  const size_t wordAt = capitals.empty() ? 0 : FindWord(record.name, capitals);
  if (wordAt == kNoMatch) return;
  candidates_.push_back({.object = object, .wordAt = static_cast<uint32_t>(wordAt), .order = distanceKm});
}

// The index tells how the words begin, the names tell the rest, since signs may stand between.
void ObjectSearch::FindInIndex(WordRange words, std::u16string_view capitals, size_t pageSize) {
  const bool isAllNeeded = IsNear() || sortAttribute_ != 0;
  ObjectWord word;
  ObjectRecord record;
  TakeWords(words, isAllNeeded ? SIZE_MAX : candidates_.size() + pageSize, [&](uint32_t i) {
    if (!set_.ReadWord(i, word) || !Accepts(word) || word.offset < sizeof(LayerRecord)) return;
    if (!record.Parse(set_.RecordBytes(word.record))) return;
    const size_t wordAt = (word.offset - sizeof(LayerRecord)) / 2;
    if (MatchWord(record.name, wordAt, capitals) == kNoMatch) return;
    const double distanceKm = radiusKm_ > 0 ? DistanceKm(record.at) : 0;
    if (distanceKm <= radiusKm_) {
      candidates_.push_back({word.record, static_cast<uint32_t>(wordAt), word.category, 0, distanceKm});
    }
  });
}

// Ring by ring of cells outwards, until nothing that is left can be nearer than what was found.
void ObjectSearch::FindAround(std::u16string_view capitals, size_t pageSize) {
  const ObjectGrid& grid = set_.Grid();
  const MapRect& area = grid.Area();
  const bool isNear = radiusKm_ > 0;
  const MapPoint middle =
      isNear ? *centre_ : MapPoint{std::midpoint(area.left, area.right), std::midpoint(area.top, area.bottom)};
  const auto visit = [&](ObjectHandle object, const ObjectRecord& record) {
    const double distanceKm = isNear ? DistanceKm(record.at) : 0;
    if (distanceKm <= radiusKm_) Consider(object, record, capitals, distanceKm);
  };
  const ViewBoxes boxes(isNear ? RegionAround(middle, radiusKm_ * 1000, cosLat_)
                               : MapRegion{area.left, area.top, area.right, area.bottom});
  if (boxes.size() > 1) {
    // Two ends of the grid. Few live there, so all are looked at.
    for (const MapRect& box : boxes) {
      grid.ForEachCell(box, [&](uint32_t cell) { set_.ForEachInCell(cell, visit); });
    }
    return;
  }
  const Cells all(grid.CellRangeOfRect(*boxes.begin()));
  const MapPoint start = {std::clamp(middle.x, area.left, area.right), std::clamp(middle.y, area.top, area.bottom)};
  const Cells own(grid.CellRangeOfRect({start.x, start.y, start.x, start.y}));
  const auto first = static_cast<std::ptrdiff_t>(candidates_.size());  // what was found before stays

  Cells seen;
  for (int ring = 0; !(seen == all); ++ring) {
    const Cells block = own.Grown(ring);
    seen = block.Within(all);
    for (int row = seen.firstRow; row < seen.endRow; ++row) {
      const bool isWhole = row == block.firstRow || row == block.endRow - 1;  // else only its ends are new
      const int step = isWhole ? 1 : block.endColumn - 1 - block.firstColumn;
      for (int column = block.firstColumn; column < block.endColumn; column += step) {
        if (column >= seen.firstColumn && column < seen.endColumn)
          set_.ForEachInCell(grid.NumberOf(row, column), visit);
      }
    }
    const bool isFull = candidates_.size() - first > pageSize;
    if (!isNear && sortAttribute_ == 0 && isFull) return;
    if (!isNear || !isFull) continue;
    // One more than the page tells that there is more.
    const auto last = candidates_.begin() + first + static_cast<std::ptrdiff_t>(pageSize);
    std::nth_element(candidates_.begin() + first, last, candidates_.end(),
                     [](const Candidate& a, const Candidate& b) { return a.order < b.order; });
    candidates_.erase(last + 1, candidates_.end());
    if (candidates_.back().order <= ReachKm(grid, seen, all, middle, cosLat_)) return;
  }
}

void ObjectSearch::SortByAttribute() {
  std::vector<std::pair<AttributeValue::Value, Candidate>> sorted;
  ObjectText text;
  for (const Candidate& candidate : candidates_) {
    if (!set_.GetObjectText(candidate.object, text)) text = {};
    sorted.emplace_back(SortKey(text, sortAttribute_), candidate);
  }
  std::ranges::stable_sort(
      sorted, [this](const auto& a, const auto& b) { return ascending_ ? a.first < b.first : b.first < a.first; });
  for (size_t i = 0; i < sorted.size(); ++i) candidates_[i] = sorted[i].second;
}
