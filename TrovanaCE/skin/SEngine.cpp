#include "skin/SEngine.h"

#include <algorithm>
#include <cassert>
#include <numeric>

#include "TrUtils/text/WideString.h"
#include "skin/LetterCase.h"

namespace {

constexpr size_t kMaxIndexedLength = 511;
// Among more items than this nearly every letter begins some word.
constexpr size_t kMaxItemsForLetters = 512;
constexpr size_t kHeadLetters = 4;

// Empty pieces count, so there is always at least one.
std::vector<std::u16string_view> SplitWords(std::u16string_view text) {
  std::vector<std::u16string_view> pieces;
  for (size_t blank; (blank = text.find(u' ')) != text.npos; text.remove_prefix(blank + 1)) {
    pieces.push_back(text.substr(0, blank));
  }
  pieces.push_back(text);
  return pieces;
}

// Sets one bit for each of the word's shortest prefixes. A word can begin with another only if it has all the other's
// bits.
uint64_t Signature(std::u16string_view word) {
  uint64_t bits = 0;
  uint32_t hash = 0;
  for (char16_t c : word.substr(0, kHeadLetters)) {
    hash = (hash + c) * 0x9E3779B1u;
    bits |= uint64_t{1} << (hash >> 26);
  }
  return bits;
}

uint64_t Head(std::u16string_view word) {
  uint64_t head = 0;
  for (size_t i = 0; i < std::min(word.size(), kHeadLetters); ++i) head |= uint64_t{word[i]} << (16 * i);
  return head;
}

// It doesn't branch on the test's results, which are unpredictable. The two sets may be the same, and must be equally
// long.
template <class Test>
void KeepIf(std::span<const uint32_t> from, SEngineIndexSet& to, Test test) {
  uint32_t* next = to.data();
  for (const uint32_t index : from) {
    *next = index;
    next += test(index);
  }
  to.resize(static_cast<size_t>(next - to.data()));
}

}  // namespace

int SEngineTable::AddItem(SEngineItem item) {
  items_.push_back(std::move(item));
  records_.emplace_back();
  signatures_.push_back(0);
  ++version_;
  return static_cast<int>(items_.size() - 1);
}

void SEngineTable::Clear() {
  items_.clear();
  records_.clear();
  signatures_.clear();
  words_.clear();
  heads_.clear();
  letters_.clear();
  sets_.clear();
  ++version_;
}

void SEngineTable::BuildWordIndex(std::span<const uint32_t> indices) {
  for (uint32_t index : indices) {
    assert(index < items_.size());
    WordRecord& record = records_[index];
    if (record.count > 0) continue;  // Names never change.
    record.first = static_cast<uint32_t>(words_.size());
    const std::u16string name = ToPlainLetters(std::u16string_view(items_[index].name).substr(0, kMaxIndexedLength));
    for (std::u16string_view word : SplitWords(name)) {
      if (word.empty()) continue;
      heads_.push_back(Head(word));
      words_.push_back({static_cast<uint32_t>(letters_.size()), static_cast<uint16_t>(word.size()),
                        static_cast<uint16_t>(word.data() - name.data())});
      letters_ += word;
      signatures_[index] |= Signature(word);
      ++record.count;
    }
  }
  ++version_;
}

void SEngineTable::Sort(SEngineIndexSet& indices) const {
  std::stable_sort(indices.begin(), indices.end(),
                   [this](uint32_t a, uint32_t b) { return WStringICmp(items_[a].name, items_[b].name) < 0; });
}

SEngineIndexSet* SEngineTable::FindSet(std::u16string_view key) {
  const auto found = sets_.find(key);
  return found == sets_.end() ? nullptr : &found->second;
}

SEngineIndexSet& SEngineTable::FindOrCreateSet(std::u16string_view key) { return sets_[std::u16string(key)]; }

// A typed word.
struct SEngine::Prefix {
  std::u16string_view text;
  uint64_t head = Head(text);
  uint64_t headMask = text.size() < kHeadLetters ? (uint64_t{1} << (16 * text.size())) - 1 : UINT64_MAX;
};

// A query, in lower case.
struct SEngine::Pattern {
  std::vector<Prefix> words;
  std::u16string_view filter;
  size_t unsearchedWords = 0;  // So many words at the end of each name are skipped.
  uint64_t signature = 0;

  Pattern(std::u16string_view text, std::u16string_view filterText) : filter(filterText) {
    if (!filter.empty() && filter[0] != u'*') unsearchedWords = SplitWords(filter).size();
    for (std::u16string_view word : SplitWords(text)) {
      words.push_back({word});
      signature |= Signature(word);
    }
  }

  bool Admits(const std::u16string& name) const {
    return filter[0] == u'*' ? name.find(u'(') == name.npos : ToSmallLetters(name).find(filter) != name.npos;
  }
};

void SEngine::Bind(SEngineTable& table, std::u16string_view key) {
  table_ = &table;
  key_ = key;
  if (!table.FindSet(key)) {
    SEngineIndexSet& all = table.FindOrCreateSet(key);
    all.resize(table.Size());
    std::iota(all.begin(), all.end(), 0);
  }
  ListAll(*table.FindSet(key), nullptr);
}

bool SEngine::Query(std::u16string_view text, const SEngineQueryOptions& options) {
  const SEngineIndexSet* set = table_ ? table_->FindSet(key_) : nullptr;
  if (!set) return false;
  if (text.empty() && options.filter.empty()) {
    ListAll(*set, options.nextLetters);
    return true;
  }
  const std::u16string typed = ToPlainLetters(text);
  const std::u16string filter = ToSmallLetters(options.filter);
  const Pattern pattern(typed, filter);
  const bool narrows =
      typed.starts_with(previousText_) && filter == previousFilter_ && previousVersion_ == table_->version_;
  const SEngineIndexSet& candidates = narrows ? results_ : *set;
  results_.resize(candidates.size());
  const std::span<const uint64_t> signatures = table_->signatures_;
  KeepIf(candidates, results_, [&](uint32_t i) { return (signatures[i] & pattern.signature) == pattern.signature; });
  for (const Prefix& prefix : pattern.words) {
    KeepIf(results_, results_, [&, prefix](uint32_t i) { return Matches(i, pattern, prefix); });
  }
  if (!filter.empty()) KeepIf(results_, results_, [&](uint32_t i) { return pattern.Admits((*table_)[i].name); });
  if (options.nextLetters) AppendNextLetters(pattern, *options.nextLetters);
  if (options.matchAt && !results_.empty()) *options.matchAt = FindMatch(results_[0], pattern);

  previousText_ = typed;
  previousFilter_ = filter;
  previousVersion_ = table_->version_;
  return true;
}

void SEngine::ListAll(const SEngineIndexSet& set, std::u16string* nextLetters) {
  results_ = set;
  previousText_.clear();
  previousFilter_.clear();
  previousVersion_ = table_->version_;
  if (!nextLetters) return;
  if (set.size() > kMaxItemsForLetters) {
    *nextLetters = u"*";
    return;
  }
  AppendNextLetters(Pattern({}, {}), *nextLetters);
}

inline bool SEngine::Begins(const SEngineTable::Word& word, const Prefix& prefix) const {
  const bool hasHead = (table_->HeadOf(word) & prefix.headMask) == prefix.head;
  if (prefix.text.size() <= kHeadLetters) return hasHead;
  return hasHead && word.length > kHeadLetters &&
         table_->TextOf(word).substr(kHeadLetters).starts_with(prefix.text.substr(kHeadLetters));
}

inline std::span<const SEngineTable::Word> SEngine::SearchedWords(uint32_t index, const Pattern& pattern) const {
  const std::span<const SEngineTable::Word> words = table_->WordsOf(index);
  return words.first(words.size() - std::min(words.size(), pattern.unsearchedWords));
}

// True when the name has enough words for the pattern, and one of them begins with this word of it.
inline bool SEngine::Matches(uint32_t index, const Pattern& pattern, const Prefix& prefix) const {
  const std::span<const SEngineTable::Word> words = SearchedWords(index, pattern);
  const auto begins = [&](size_t i) -> int { return Begins(words[std::min(i, words.size() - 1)], prefix); };
  bool isFound = false;
  // Three words at a time are all of most names, so the processor foresees the end of this loop.
  for (size_t i = 0; i < words.size(); i += 3) isFound |= begins(i) | begins(i + 1) | begins(i + 2);
  return isFound & (table_->records_[index].count >= pattern.words.size());
}

// Returns where the last typed word begins in the name of a hit.
int SEngine::FindMatch(uint32_t index, const Pattern& pattern) const {
  const auto isTyped = [&](const SEngineTable::Word& word) { return Begins(word, pattern.words.back()); };
  return std::ranges::find_if(table_->WordsOf(index), isTyped)->nameAt;
}

void SEngine::AppendNextLetters(const Pattern& pattern, std::u16string& letters) const {
  const Prefix& typed = pattern.words.back();
  for (const uint32_t index : results_) {
    const std::span<const SEngineTable::Word> words = SearchedWords(index, pattern);
    for (const SEngineTable::Word& word : words) {
      if (!Begins(word, typed)) continue;
      if (word.length > typed.text.size()) {
        const char16_t plain = table_->TextOf(word)[typed.text.size()];
        letters += plain;
        const char16_t letter = ToSmallLetter((*table_)[index].name[word.nameAt + typed.text.size()]);
        if (letter != plain) letters += letter;
      } else if (pattern.words.size() < words.size()) {
        letters += u' ';
      }
    }
  }
}

SEngineListSource::SEngineListSource() { ShowOwnTable(); }

void SEngineListSource::ShowOwnTable() {
  engine_.Bind(table_, {});
  shown_ = &table_;
  current_ = &AllItems();
}

void SEngineListSource::Clear() {
  table_.Clear();
  ShowOwnTable();
  if (GetListener()) GetListener()->Reset();
}

int SEngineListSource::AddItem(SEngineItem item) {
  const int index = table_.AddItem(std::move(item));
  AllItems().push_back(index);
  if (GetListener() && current_ == &AllItems()) GetListener()->RefreshRange(index, 1);
  return index;
}

void SEngineListSource::Bind(SEngineTable& table, std::u16string_view key) {
  engine_.Bind(table, key);
  shown_ = &table;
  current_ = &engine_.Results();
}

bool SEngineListSource::Query(std::u16string_view text, const SEngineQueryOptions& options, int refreshRows) {
  ListSourceListener* listener = GetListener();
  if (listener) listener->Reset();
  const bool hasRun = engine_.Query(text, options);
  current_ = &engine_.Results();
  if (listener && refreshRows == kRefreshAll) {
    listener->RefreshRange(0, GetCount());
  } else if (listener) {
    listener->RefreshVisible(refreshRows);
  }
  return hasRun;
}

uint32_t SEngineListSource::GetIndex(int row) const {
  assert(row >= 0 && row < GetCount());
  return (*current_)[row];
}

const SEngineItem& SEngineListSource::GetItem(uint32_t index) const {
  assert(index < shown_->Size());
  return (*shown_)[index];
}
