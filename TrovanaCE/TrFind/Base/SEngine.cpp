#include "TrFind/Base/SEngine.h"

#include <algorithm>
#include <cassert>
#include <numeric>

#include "TrFind/Base/LetterCase.h"
#include "TrUtils/WideString.h"

namespace {

constexpr size_t kMaxIndexedLength = 511;
// Among more items than this nearly every letter begins some word.
constexpr size_t kMaxItemsForLetters = 512;
constexpr size_t kSignedLetters = 4;

// Empty pieces count, so there is always at least one.
std::vector<std::u16string_view> SplitWords(std::u16string_view text) {
  std::vector<std::u16string_view> pieces;
  for (size_t blank; (blank = text.find(u' ')) != text.npos; text.remove_prefix(blank + 1)) {
    pieces.push_back(text.substr(0, blank));
  }
  pieces.push_back(text);
  return pieces;
}

// One bit for each of the word's shortest beginnings. A word can begin with another only if it has all the other's bits.
uint64_t Signature(std::u16string_view word) {
  uint64_t bits = 0;
  uint32_t hash = 0;
  for (char16_t c : word.substr(0, kSignedLetters)) {
    hash = (hash + c) * 0x9E3779B1u;
    bits |= uint64_t{1} << (hash >> 26);
  }
  return bits;
}

// Takes the first word off a record's words.
std::u16string_view TakeWord(std::u16string_view& words) {
  const std::u16string_view word = words.substr(0, words.find(u' '));
  words.remove_prefix(word.size() + 1);
  return word;
}

// The last of so many typed words is the one that goes on.
void AppendNextLetters(std::u16string_view words, size_t searched, std::u16string_view typed, size_t typedWords,
                       std::u16string& letters) {
  for (size_t i = 0; i < searched; ++i) {
    const std::u16string_view word = TakeWord(words);
    if (!word.starts_with(typed)) continue;
    if (word.size() > typed.size()) {
      letters += word[typed.size()];
    } else if (typedWords < searched) {
      letters += u' ';
    }
  }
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
  sets_.clear();
  ++version_;
}

void SEngineTable::BuildWordIndex(std::span<const uint32_t> indices) {
  for (uint32_t index : indices) {
    assert(index < items_.size());
    WordRecord& record = records_[index];
    if (record.count > 0) continue;  // Names never change.
    record.begin = static_cast<uint32_t>(words_.size());
    const std::u16string name = ToSmallLetters(std::u16string_view(items_[index].name).substr(0, kMaxIndexedLength));
    for (std::u16string_view word : SplitWords(name)) {
      if (word.empty()) continue;
      words_.append(word).push_back(u' ');
      signatures_[index] |= Signature(word);
      ++record.count;
    }
    record.length = static_cast<uint16_t>(words_.size() - record.begin);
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

// A query, in lower case.
struct SEngine::Pattern {
  std::vector<std::u16string_view> words;
  std::u16string_view filter;
  size_t unsearchedWords = 0;  // at the end of each name
  uint64_t signature = 0;

  Pattern(std::u16string_view text, std::u16string_view filterText) : words(SplitWords(text)), filter(filterText) {
    if (!filter.empty() && filter[0] != u'*') unsearchedWords = SplitWords(filter).size();
    for (std::u16string_view word : words) signature |= Signature(word);
  }

  bool Admits(const std::u16string& name) const {
    if (filter.empty()) return true;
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
  const std::u16string typed = ToSmallLetters(text);
  const std::u16string filter = ToSmallLetters(options.filter);
  const Pattern pattern(typed, filter);
  const bool narrows =
      typed.starts_with(previousText_) && filter == previousFilter_ && previousVersion_ == table_->version_;
  if (!narrows) results_ = *set;

  const std::span<const uint64_t> signatures = table_->signatures_;
  size_t hits = 0;
  for (const uint32_t index : results_) {
    results_[hits] = index;
    hits += (signatures[index] & pattern.signature) == pattern.signature;
  }
  results_.resize(hits);
  hits = 0;
  for (const uint32_t index : results_) {
    if (Matches(index, pattern, options.nextLetters, hits == 0 ? options.matchAt : nullptr)) results_[hits++] = index;
  }
  results_.resize(hits);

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
  for (uint32_t index : set)
    AppendNextLetters(table_->WordsOf(index), table_->records_[index].count, {}, 1, *nextLetters);
}

bool SEngine::Matches(uint32_t index, const Pattern& pattern, std::u16string* nextLetters, int* matchAt) const {
  const size_t count = table_->records_[index].count;
  if (count < pattern.words.size() || count <= pattern.unsearchedWords) return false;
  const size_t searched = count - pattern.unsearchedWords;
  std::u16string_view matched;
  for (std::u16string_view typed : pattern.words) {
    std::u16string_view words = table_->WordsOf(index);
    for (size_t left = searched; !words.starts_with(typed); TakeWord(words)) {
      if (--left == 0) return false;
    }
    matched = words;
  }
  const std::u16string& name = (*table_)[index].name;
  if (!pattern.Admits(name)) return false;
  if (nextLetters) {
    AppendNextLetters(table_->WordsOf(index), searched, pattern.words.back(), pattern.words.size(), *nextLetters);
  }
  // The blank in front keeps the word from being found inside an earlier one.
  if (matchAt)
    *matchAt = static_cast<int>((u' ' + ToSmallLetters(name)).find(u' ' + std::u16string(TakeWord(matched))));
  return true;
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
