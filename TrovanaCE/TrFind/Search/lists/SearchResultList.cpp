#include "TrFind/Search/lists/SearchResultList.h"

#include <algorithm>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "controls/lists/CheckListSource.h"
#include "controls/lists/ScrollListElement.h"
#include "core/InputGuard.h"
#include "core/TrApp.h"
#include "platform/Clock.h"
#include "poidata/search/PoiText.h"

namespace {

constexpr size_t kBatchRows = 20;
// Once so few hits are left, the list takes the place of the keyboard when the user has paused for so long. At once would
// be too soon: the next letter of a quick finger would choose a row.
struct Reveal {
  int mostHits;
  uint32_t pauseMs;
};
constexpr Reveal kReveals[] = {{8, 700}, {20, 5000}};

class RowSource final : public CheckListSource {
  std::u16string GetDisplayText(std::u16string_view text) const override { return GetRowDisplayText(text); }
};

int32_t DistanceM(const SearchHit& hit) { return SaturateCast<int32_t>(hit.distanceKm * 1000); }

}  // namespace

std::u16string GetRowDisplayText(std::u16string_view name) {
  const size_t mark = name.find(u'^');
  if (mark == name.npos) return std::u16string(name);
  return FormatWide(u"%s [ %s ]", name.substr(0, mark), name.substr(mark + 1));
}

SearchResultList::SearchResultList() { SetSource(std::make_shared<RowSource>()); }

void SearchResultList::Reset(Rows rows) {
  rows_ = rows;
  query_.reset();
  SetFixedHint({});
  store_ = {};
  GetSource()->Clear();
}

// Queries

void SearchResultList::Query(std::u16string_view text) {
  if (query_ == text) return;
  query_ = text;
  matchAt_ = kNone;
  if (rows_ == Rows::kTable) {
    QueryTable(text);
  } else {
    QueryObjects(text);
  }
  std::ranges::sort(nextLetters_);
  nextLetters_.erase(std::unique(nextLetters_.begin(), nextLetters_.end()), nextLetters_.end());
  if (!text.empty()) SelectBestHit(text);
  ShowQueryState();

  const int hits = CountHits();
  revealTick_.reset();
  if (text.empty() || hits == 0) return;  // A user who has deleted the text is about to type another.
  const auto* reveal = std::ranges::find_if(kReveals, [hits](const Reveal& row) { return hits <= row.mostHits; });
  if (reveal != std::end(kReveals)) revealTick_ = platform::TickCount() + reveal->pauseMs;
}

void SearchResultList::QueryTable(std::u16string_view text) {
  nextLetters_.clear();
  GetSource()->Query(text, {.nextLetters = &nextLetters_, .matchAt = &matchAt_}, kBatchRows);
}

void SearchResultList::QueryObjects(std::u16string_view text) {
  GetSource()->Clear();
  const std::span<const SearchHit> hits = store_.Begin(text, true);
  nextLetters_ = store_.GetNextLetters().value_or(u"*");
  if (!hits.empty()) matchAt_ = hits[0].matchAt;
  SetFixedHint(hits.empty() ? u"" : hits[0].name);  // A row also tells how far away the place is.
  FetchRows(kBatchRows);
}

// No further letter can single out the house 1 among 10, 12 and 14, so a row whose name equals the text is the best
// hit.
void SearchResultList::SelectBestHit(std::u16string_view text) {
  for (int row = 0; rows_ == Rows::kTable && GetList() && row < HitCount(); ++row) {
    if (SameWord(GetSource()->GetRow(row).name, text)) return GetList()->SelectIndex(row);
  }
  SelectNextHit();
}

int SearchResultList::CountHits() const {
  return rows_ == Rows::kTable ? HitCount() : static_cast<int>(store_.Hits().size());
}

void SearchResultList::ShowQueryState() {
  UpdateKeyboardKeys(nextLetters_, 0);
  SetEditHint(matchAt_, 0);
  SetResultCount(CountHits(), store_.GetResultLimit(), store_.HasMore());
  UpdateNextButton();
}

// Rows of map objects. Their ids are their indices among the store's hits.

void SearchResultList::OnMoreItems() { FetchRows(kBatchRows); }

void SearchResultList::FetchRows(size_t count) {
  const std::span<const SearchHit> hits = store_.Hits();
  const size_t first = GetSource()->GetItemCount();
  // A run of equal names is never split.
  for (size_t i = first; i < hits.size() && (i < first + count || hits[i].name == hits[i - 1].name); ++i) {
    SEngineItem row = MakeRow(hits[i]);
    row.id = static_cast<uint32_t>(i);
    GetSource()->AddItem(std::move(row));
  }
}

SEngineItem SearchResultList::MakeRow(const SearchHit& hit) const {
  if (rows_ == Rows::kPlaces) return MakePlaceRow(hit);
  const ObjectCategories& groups = hit.set->Categories();
  const std::u16string_view group = rows_ == Rows::kTowns ? groups.GetName(hit.category) : groups.GetKey(hit.category);
  // Two hits of the same name in the same town or region can be told apart only by their location.
  const GeoPoint here = HasTwin(hit) ? GetApp().GetCameraState() : GeoPoint{};
  const int32_t distanceM = here.IsSet() ? SaturateCast<int32_t>(GeoDistanceM(here, hit.point)) : -1;
  return {.caption = FormatDistance(distanceM, group), .name = hit.name};
}

bool SearchResultList::HasTwin(const SearchHit& hit) const {
  const ObjectCategories& groups = hit.set->Categories();
  return std::ranges::any_of(store_.Hits(), [&](const SearchHit& other) {
    return &other != &hit && other.name == hit.name && groups.GetName(other.category) == groups.GetName(hit.category);
  });
}

SEngineItem SearchResultList::MakePlaceRow(const SearchHit& hit) const {
  const PoiText text(*hit.set, hit.object);
  const std::u16string type = text.GetTypeName(), street = showAddressLine_ ? text.GetStreetLine() : u"";
  return {.caption = type.empty() || street.empty() ? type + street : FormatWide(u"%s (%s)", type, street),
          .name = FormatDistance(DistanceM(hit), hit.name.empty() ? type : hit.name),
          .weight = static_cast<uint32_t>(std::max(text.GetUsage(), 0))};
}

const SearchHit* SearchResultList::GetSelectedHit() const {
  const SEngineItem* row = GetSelectedRecord();
  return row && row->id < store_.Hits().size() ? &store_.Hits()[row->id] : nullptr;
}

// The pages of map objects don't wrap: their end may not have been fetched yet.

bool SearchResultList::PageBack() {
  return (rows_ == Rows::kTable || GetPagePos() >= kPageStep) && ListControl::PageBack();
}

bool SearchResultList::PageForward() {
  if (rows_ == Rows::kTable) return ListControl::PageForward();
  if (GetPagePos() + 2 * kPageStep >= HitCount()) FetchRows(2 * kPageStep);
  return GetPagePos() + kPageStep < HitCount() && ListControl::PageForward();
}

// The keyboard and the list

void SearchResultList::ShowList() {
  revealTick_.reset();
  HideKeyboard();
  ListControl::ShowList();
  ShowAlternate(false);
}

void SearchResultList::ShowKeyboard() {
  ListControl::ShowKeyboard();
  ShowAlternate(true);
  ShowQueryState();
}

bool SearchResultList::OnTick() {
  if (!revealTick_ || !GetKeyboard() || static_cast<int32_t>(platform::TickCount() - *revealTick_) < 0) return false;
  revealTick_.reset();
  if (GetKeyboard()->IsKeyboardHidden()) return false;  // Real keys were typed on the list itself.
  // The first rows stay where they are, and whoever taps one has seen it. A list that has scrolled may move.
  const bool hasScrolled = GetList() && GetList()->GetFirstVisibleIndex() > 0;
  const CellPtr& keys = GetKeyboard()->GetKeyboardTree();
  GetInputGuard().OnSurprise(keys && !hasScrolled ? keys->GetFullRect() : MapRect{});
  ShowList();
  return true;
}
