#include "style/PoiTagIndex.h"

#include <algorithm>

#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Strings.h"
#include "style/TrDictionary.h"

namespace {

// What may stand before a keyword in the lists, and ends one in a search.
constexpr std::u16string_view kSeparators = u" \t#$%@^-|/({[.,'\\\"\u00AB\r\n";

}  // namespace

void PoiTagIndex::Reset(TrDictionary* dictionary) {
  dictionary_ = dictionary;
  entries_.clear();
  matched_.clear();
}

bool PoiTagIndex::Add(std::u16string_view acronym, std::u16string_view keywords) {
  if (!dictionary_) return false;
  int32_t node = dictionary_->FindCategoryByAcron(acronym);
  if (node == TrDictionary::kNone) node = dictionary_->FindObjByAcron(acronym);
  if (node == TrDictionary::kNone) return false;
  for (size_t at = 0; at < keywords.size();) {
    const size_t end = std::min(keywords.find(u',', at), keywords.size());
    if (end > at) entries_.push_back({std::u16string(keywords.substr(at, end - at)), node});
    at = keywords.find_first_not_of(kSeparators, end);
  }
  return true;
}

void PoiTagIndex::Sort() {
  matched_.clear();
  std::stable_sort(entries_.begin(), entries_.end(),
                   [](const Entry& a, const Entry& b) { return WcsCmpEx(a.keyword, b.keyword) < 0; });
}

size_t PoiTagIndex::Match(std::u16string_view text) {
  matched_.clear();
  if (!dictionary_) return 0;
  dictionary_->SetGroupAll(TrDictionary::kSearched, false);
  size_t rest = 0;
  for (size_t i = 0; i < entries_.size() && !text.empty(); ++i) {
    const std::u16string_view keyword = entries_[i].keyword;
    const size_t common = std::min(text.size(), keyword.size());
    if (WcsCmpEx(text.substr(0, common), keyword.substr(0, common)) != 0) continue;
    if (common < text.size()) {
      if (kSeparators.find(text[common]) == kSeparators.npos) continue;
      rest = std::min(text.find_first_not_of(kSeparators, common), text.size());
    }
    dictionary_->SetGroupFlag(entries_[i].node, TrDictionary::kSearched, true);
    matched_.emplace(entries_[i].node, i);
  }
  return rest;
}

std::u16string_view PoiTagIndex::GetKeyword(int32_t node) const {
  const auto found = matched_.find(node);
  return found != matched_.end() ? std::u16string_view(entries_[found->second].keyword) : std::u16string_view();
}

void PoiTagIndex::MergeInitials(std::u16string& letters) const {
  for (const Entry& entry : entries_) {
    const char16_t initial = WcharToUpper(entry.keyword.front());
    const auto place = std::lower_bound(letters.begin(), letters.end(), initial);
    if (place == letters.end() || *place != initial) letters.insert(place, initial);
  }
}
