// Finds names in a table by the beginnings of their words: "len nov" finds "Novaya Lenina".
//
//   SEngineTable table;
//   table.AddItem({.name = u"Novaya Lenina"});
//   SEngine engine;
//   engine.Bind(table, u"");
//   table.BuildWordIndex(engine.Results());
//   engine.Query(u"len nov");
//
// Case is ignored, and only blanks separate words. While the user types on, a query looks only at the hits of the one
// before. Core thread only.
#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "skin/ListDataSource.h"

// Only the name means anything to the engine; the rest is the caller's.
struct SEngineItem {
  std::u16string caption = {};  // This is the row's second text.
  std::u16string name = {};
  uint32_t id = 0;
  uint32_t extra = 0;
  uint8_t flags = 0;
  uint32_t weight = 0;  // Lists shade a row by it, and 0 means no shading.
};

// Indices of a table's items.
using SEngineIndexSet = std::vector<uint32_t>;

class SEngineTable {
public:
  // Returns the item's index. No query finds the item by its words before BuildWordIndex has seen it.
  int AddItem(SEngineItem item);
  // Removes the items and the named sets.
  void Clear();

  size_t Size() const { return items_.size(); }
  const SEngineItem& operator[](size_t index) const { return items_[index]; }

  void BuildWordIndex(std::span<const uint32_t> indices);
  // Sorts by name, ignoring case. Equal names keep their order.
  void Sort(SEngineIndexSet& indices) const;

  // Sets of items that are kept under a key. They stay at their addresses until Clear.
  SEngineIndexSet* FindSet(std::u16string_view key);
  SEngineIndexSet& FindOrCreateSet(std::u16string_view key);

private:
  friend class SEngine;

  // A word of a name, in lower case.
  struct Word {
    uint32_t begin = 0;  // This is an offset into letters_.
    uint16_t length = 0;
    uint16_t nameAt = 0;  // The word begins here in the name.
  };
  struct WordRecord {
    uint32_t first = 0;
    uint32_t count = 0;
  };

  std::span<const Word> WordsOf(uint32_t index) const {
    return {words_.data() + records_[index].first, records_[index].count};
  }
  uint64_t HeadOf(const Word& word) const { return heads_[static_cast<size_t>(&word - words_.data())]; }
  std::u16string_view TextOf(const Word& word) const { return {letters_.data() + word.begin, word.length}; }

  std::vector<SEngineItem> items_;
  std::vector<WordRecord> records_;
  std::vector<uint64_t> signatures_;  // They hash the words' beginnings. Most items fail a query on this alone.
  std::vector<Word> words_;
  std::vector<uint64_t> heads_;  // The first letters of each word lie apart, since most comparisons read nothing else.
  std::u16string letters_;
  std::map<std::u16string, SEngineIndexSet, std::less<>> sets_;
  uint32_t version_ = 0;  // It counts the changes, each of which makes earlier hits incomplete.
};

struct SEngineQueryOptions {
  // With "*" at its beginning, names that contain "(" are left out. Any other text must occur in the name, and as many
  // words at the name's end as the text has are not searched.
  std::u16string_view filter = {};
  // The characters that may be typed next are appended to it, with repetitions. It becomes "*" when any character may.
  std::u16string* nextLetters = nullptr;
  // Receives where the matching word begins in the name of the first hit.
  int* matchAt = nullptr;
};

class SEngine {
public:
  // Searches the table's set of that key from now on; a missing set is made of all items. The results become the whole
  // set. The table must outlive the engine.
  void Bind(SEngineTable& table, std::u16string_view key);
  // Returns false and keeps the results when the engine is unbound or its set has gone.
  bool Query(std::u16string_view text, const SEngineQueryOptions& options = {});
  // The results are in the order of the bound set.
  const SEngineIndexSet& Results() const { return results_; }

private:
  struct Prefix;
  struct Pattern;

  void ListAll(const SEngineIndexSet& set, std::u16string* nextLetters);
  std::span<const SEngineTable::Word> SearchedWords(uint32_t index, const Pattern& pattern) const;
  bool Matches(uint32_t index, const Pattern& pattern, const Prefix& prefix) const;
  bool Begins(const SEngineTable::Word& word, const Prefix& prefix) const;
  int FindMatch(uint32_t index, const Pattern& pattern) const;
  void AppendNextLetters(const Pattern& pattern, std::u16string& letters) const;

  SEngineTable* table_ = nullptr;
  std::u16string key_;
  SEngineIndexSet results_;
  // The results are the hits of this text and filter, in this version of the table.
  std::u16string previousText_;
  std::u16string previousFilter_;
  uint32_t previousVersion_ = 0;
};

// A table and an engine as the rows of a list. The rows are all items, in the order in which they were added, until the
// first query; then they are its hits.
class SEngineListSource : public ListDataSource {
public:
  static constexpr int kRefreshAll = -1;

  SEngineListSource();

  int GetCount() const override { return static_cast<int>(current_->size()); }
  void Clear() override;

  int AddItem(SEngineItem item);
  // Makes all items findable; call it after filling.
  void BuildWordIndex() { table_.BuildWordIndex(AllItems()); }
  // Puts all items in the order of their names.
  void Sort() { table_.Sort(AllItems()); }
  // The rows become a set of another table, which must outlive the binding. Clear ends the binding.
  void Bind(SEngineTable& table, std::u16string_view key);
  // The listener is asked to load `refreshRows` rows afterwards.
  bool Query(std::u16string_view text, const SEngineQueryOptions& options = {}, int refreshRows = kRefreshAll);

  // The row must be below GetCount, the index below GetItemCount.
  uint32_t GetIndex(int row) const;
  const SEngineItem& GetItem(uint32_t index) const;
  const SEngineItem& GetRow(int row) const { return GetItem(GetIndex(row)); }
  size_t GetItemCount() const { return shown_->Size(); }
  const SEngineIndexSet& Rows() const { return *current_; }

private:
  SEngineIndexSet& AllItems() { return table_.FindOrCreateSet({}); }
  void ShowOwnTable();

  SEngineTable table_;
  SEngine engine_;
  const SEngineTable* shown_ = nullptr;
  const SEngineIndexSet* current_ = nullptr;
};
