// The list of every search screen: it shows what matches the typed text, leaves only the keys enabled that lead on, and
// takes the keyboard away once few rows are left.
//
// Its rows come from one of two places. Either the owner fills the source with all of them, and a query filters them in
// memory; or each query is a search in map objects, whose hits become rows a batch at a time, as the user scrolls. Core
// thread only.
#pragma once

#include <optional>

#include "controls/lists/ListControl.h"
#include "poidata/search/ObjectSearchStore.h"

class SearchResultList final : public ListControl {
public:
  enum class Rows {
    kTable,    // The owner supplies the rows.
    kTowns,    // Each shows its region.
    kStreets,  // Each shows its town.
    kPlaces,   // Each shows its distance, class and address.
  };

  SearchResultList();

  // Empties the list. For any rows but the owner's, the store must be given its sets afterwards.
  void Reset(Rows rows);
  ObjectSearchStore& Store() { return store_; }
  void SetShowAddressLine(bool show) { showAddressLine_ = show; }

  // Does nothing when the text is that of the last query.
  void Query(std::u16string_view text) override;
  // Tells a keyboard that has just appeared which keys are usable, and the counter how many hits there are.
  void ShowQueryState();
  // Returns null without a selection, and for the owner's rows.
  const SearchHit* GetSelectedHit() const;

  void OnMoreItems() override;
  bool PageBack() override;
  bool PageForward() override;
  void ShowList() override;  // The list takes the place of the keyboard.
  void ShowKeyboard() override;
  // True when the list has come to the front, and the screen needs a repaint.
  bool OnTick();

private:
  void QueryTable(std::u16string_view text);
  void QueryObjects(std::u16string_view text);
  void SelectBestHit(std::u16string_view text);
  int CountHits() const;
  void FetchRows(size_t count);
  SEngineItem MakeRow(const SearchHit& hit) const;
  SEngineItem MakePlaceRow(const SearchHit& hit) const;
  bool HasTwin(const SearchHit& hit) const;

  Rows rows_ = Rows::kTable;
  ObjectSearchStore store_;
  bool showAddressLine_ = false;
  std::optional<std::u16string> query_;
  std::u16string nextLetters_ = u"*";
  int matchAt_ = kNone;                 // This is a position in the first hit's name.
  std::optional<uint32_t> revealTick_;  // when the list is to take the place of the keyboard
};

// Returns a name as rows show it: "Main St^12" becomes "Main St [ 12 ]".
std::u16string GetRowDisplayText(std::u16string_view name);
