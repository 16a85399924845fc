#include "poidata/search/ObjectSearchStore.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <tuple>
#include <utility>

#include "TrUtils/text/Strings.h"
#include "TrUtils/text/WideString.h"
#include "geo/earth/PlaneTransform.h"
#include "poidata/search/SearchState.h"
#include "skin/LetterCase.h"
#include "style/PoiTagIndex.h"

namespace {

// Enough for a long name with accents.
constexpr int kMaxSpellings = 1000;

// What names may have for what is typed, first of all the same: many keyboards lack accents and ß, and many people leave
// out the apostrophe of "King's". A word index tells some accented capitals from their small letters, so either stands
// for both.
const std::vector<SearchState::Key>& SpellingKeys() {
  static const std::vector<SearchState::Key> keys = [] {
    std::vector<SearchState::Key> all;
    const auto add = [&all](char16_t typed, std::u16string_view letters) {
      SearchState::Key& key = all.emplace_back(SearchState::Key{{typed}, {}});
      for (const char16_t letter : letters) {
        const char16_t capital = ToCapitalLetter(letter);
        key.texts.push_back({letter});
        if (capital != letter && WcharToUpper(letter) != capital) key.texts.push_back({capital});
      }
      if (typed == u's') key.texts.push_back(u"'s");
    };
    for (const std::u16string_view group : kAccentedLetters) {
      add(group[0], group);
      for (size_t i = 1; i < group.size(); ++i) add(group[i], group.substr(i, 1));
    }
    all.push_back({u"ss", {u"ß"}});
    return all;
  }();
  return keys;
}

// What a name and a text that may be typed for it have in common.
std::u16string InPlainCapitals(std::u16string_view text) {
  std::u16string plain = ToSmallLetters(text);
  WStringReplaceAll(plain, u"ß", u"ss");
  WStringReplaceAll(plain, u"'s", u"s");
  plain = ToPlainLetters(plain);
  for (char16_t& c : plain) c = WcharToUpper(c);
  return plain;
}

// The text's words, whatever parts them.
std::vector<std::u16string> TypedWords(std::u16string_view text) {
  const std::u16string capitals = InPlainCapitals(text);
  std::vector<std::u16string> words;
  ForEachWord(capitals, [&](size_t begin) {
    size_t end = begin;
    while (end < capitals.size() && !IsWordDelimiter(capitals[end])) ++end;
    words.push_back(capitals.substr(begin, end - begin));
  });
  return words;
}

}  // namespace

void ObjectSearchStore::SetObjectSet(std::shared_ptr<const MapObjectSet> set, int chart) {
  *this = {};
  if (set) sources_.push_back({set, chart, ObjectSearch(*set)});
}

void ObjectSearchStore::SetObjectSets(std::span<const ChartObjects> charts) {
  *this = {};
  for (const auto& [set, chart] : charts) sources_.push_back({set, chart, ObjectSearch(*set)});
}

void ObjectSearchStore::SetRouteObjects(std::vector<RouteObjects> charts) {
  *this = {};
  isByDistance_ = true;
  for (RouteObjects& found : charts) {
    sources_.push_back({found.set, found.chart, ObjectSearch(*found.set)});
    sources_.back().search.SetDistances(std::move(found.objects));
  }
}

std::vector<uint16_t> ObjectSearchStore::GetTypeCodes() const {
  std::set<uint16_t> codes;
  for (const Source& source : sources_) {
    const std::span<const uint16_t> own = source.set->GetTypeCodes();
    codes.insert(own.begin(), own.end());
  }
  return {codes.begin(), codes.end()};
}

void ObjectSearchStore::SetDictionary(TrDictionary* dictionary, PoiTagIndex* typeNames) {
  typeNames_ = dictionary ? typeNames : nullptr;
  for (Source& source : sources_) {
    source.search.SetTypeFilter(dictionary);
    source.search.SetTypeNames(typeNames);
  }
}

void ObjectSearchStore::SetSearchArea(GeoPoint centre, double radiusKm) {
  isByDistance_ = radiusKm > 0;
  for (Source& source : sources_) source.search.SetSearchArea(centre, radiusKm);
}

void ObjectSearchStore::SetSortAttribute(uint16_t attribute, bool ascending) {
  for (Source& source : sources_) source.search.SetSortAttribute(attribute, ascending);
}

void ObjectSearchStore::SetBigTowns(const ParamXml& catalog) {
  for (Source& source : sources_) source.search.SetBigTowns(catalog);
}

int ObjectSearchStore::GetResultLimit() const {
  return sources_.empty() ? -1 : static_cast<int>(sources_[0].search.GetPageSize());
}

std::span<const SearchHit> ObjectSearchStore::Begin(std::u16string_view text, bool findNextLetters) {
  FindAsTyped(text, findNextLetters);
  if (hits_.empty() && GetObjectSet() && !GetObjectSet()->IsLayer()) FindByItsWords(text);
  return hits_;
}

void ObjectSearchStore::FindByItsWords(std::u16string_view text) {
  const std::vector<std::u16string> words = TypedWords(text);
  if (words[0].empty()) return;
  const std::optional<std::u16string> nextLetters = nextLetters_;
  std::vector<SearchHit> most;
  for (const std::u16string& word : words) {
    FindAsTyped(word, false);
    std::erase_if(hits_, [&words](const SearchHit& hit) {
      const std::u16string name = InPlainCapitals(hit.name);
      return std::ranges::any_of(words, [&name](const auto& typed) { return FindWord(name, typed) == kNoMatch; });
    });
    if (hits_.size() > most.size()) most = hits_;
    // A page has room for all names with "2nd", but not for those with "Street". Charts may lack the 1 of "улица 1 Мая".
    if (!hasMore_ && word.size() > 1) break;
  }
  hits_ = std::move(most);
  if (!hits_.empty()) return;
  nextLetters_ = nextLetters;
  hasMore_ = false;
}

void ObjectSearchStore::FindAsTyped(std::u16string_view text, bool findNextLetters) {
  hits_.clear();
  hasMore_ = false;
  nextLetters_ = findNextLetters ? std::optional(std::u16string()) : std::nullopt;
  // Behind a word for a class, which no index has, the name begins.
  const size_t nameAt = typeNames_ && !sources_.empty() ? typeNames_->Match(text) : 0;
  int fruitfulSearches = SearchSpellings(text, 0);
  if (nameAt != 0) fruitfulSearches += SearchSpellings(text, nameAt);
  if (fruitfulSearches > 1) Merge(text.empty());
  if (GetObjectSet() && !GetObjectSet()->IsLayer()) PutNearerNamesakesFirst();
}

// Tries what the letters of the name may stand for. Returns how many searches had hits.
int ObjectSearchStore::SearchSpellings(std::u16string_view text, size_t nameAt) {
  const std::u16string typed = ToSmallLetters(text);
  int fruitfulSearches = 0;
  SearchState spellings(SpellingKeys(), typed.substr(nameAt));
  for (int i = 0; i < kMaxSpellings; ++i) {
    const std::optional<std::u16string> spelling = spellings.CurrentCombination();
    if (!spelling) break;
    const size_t known = CountKnownLetters(*spelling);
    // What was typed may also be only a word for a class.
    if ((i == 0 && nameAt == 0) || known == spelling->size()) {
      for (Source& source : sources_) fruitfulSearches += Search(source, typed, typed.substr(0, nameAt) + *spelling);
    }
    spellings.Next(known + 1);
  }
  return fruitfulSearches;
}

// Returns how many of the letters begin a word of any set.
size_t ObjectSearchStore::CountKnownLetters(std::u16string_view spelling) const {
  std::u16string capitals(spelling);
  for (char16_t& c : capitals) c = WcharToUpper(c);
  size_t known = 0;
  for (const Source& source : sources_) {
    WordRange words = source.set->FindWords({});
    for (size_t count = 1; count <= capitals.size(); ++count) {
      const std::u16string_view start = std::u16string_view(capitals).substr(0, count);
      words = count == 1 ? source.set->FindWords(start) : source.set->FindWords(start, words);
      if (words.Size() == 0) break;
      known = std::max(known, count);
    }
  }
  return known;
}

// Appends the hits and their next letters; false when there is no hit.
bool ObjectSearchStore::Search(Source& source, std::u16string_view typed, const std::u16string& spelling) {
  const std::span<const FoundObject> results = source.search.Begin(spelling);
  for (const FoundObject& found : results) {
    hits_.push_back({source.set, source.chart, found.object, found.code, MapToGeo(found.at), found.category,
                     found.distanceKm, std::u16string(found.text.substr(found.prefixLength)),
                     found.prefixLength == 0 ? static_cast<int>(found.wordAt) : -1});
  }
  hasMore_ = hasMore_ || source.search.HasMore();
  if (nextLetters_) {
    const std::optional<std::u16string> letters = source.search.GetNextLetters();
    if (!letters) {
      nextLetters_.reset();
    } else {
      // What people type in place of a letter leads on, too: also the second s for ß, and the s of "'s".
      for (const char16_t letter : ToSmallLetters(*letters)) *nextLetters_ += {letter, WithoutAccent(letter)};
      const bool isHalfOfTwo = spelling.ends_with(u'ß') && typed.ends_with(u's') && !typed.ends_with(u"ss");
      const bool hasApostrophe = letters->find(u'\'') != letters->npos;
      if (isHalfOfTwo || (hasApostrophe && !source.search.Begin(spelling + u"'s", 1).empty())) *nextLetters_ += u's';
    }
  }
  return !results.empty();
}

// Charts may share the places along their border. Each is left to the first chart that has it.
void ObjectSearchStore::RemoveTwins() {
  constexpr double kUnitsPerDegree = 1e4;  // 11 metres
  std::map<std::tuple<uint16_t, std::u16string, long, long>, const MapObjectSet*> owners;
  std::erase_if(hits_, [&owners](const SearchHit& hit) {
    const auto rounded = [](double degrees) { return std::lround(degrees * kUnitsPerDegree); };
    const auto key = std::tuple(hit.code, hit.name, rounded(hit.point.lat), rounded(hit.point.lon));
    return owners.try_emplace(key, hit.set.get()).first->second != hit.set.get();
  });
}

// Two towns of one name may each have a street of the same name, with other streets listed between the two. Without a
// centre all distances are equal.
void ObjectSearchStore::PutNearerNamesakesFirst() {
  const auto townOf = [](const SearchHit& street) { return street.set->Categories().GetName(street.category); };
  for (size_t i = 0; i < hits_.size(); ++i) {
    for (size_t j = i + 1; j < hits_.size(); ++j) {
      SearchHit &first = hits_[i], &second = hits_[j];
      if (second.distanceKm < first.distanceKm && second.name == first.name && townOf(second) == townOf(first)) {
        std::swap(first, second);
      }
    }
  }
}

// Makes one page of the hits of several searches.
void ObjectSearchStore::Merge(bool isWholeList) {
  std::set<std::pair<const MapObjectSet*, ObjectHandle>> seen;
  std::erase_if(hits_, [&seen](const SearchHit& hit) { return !seen.emplace(hit.set.get(), hit.object).second; });
  if (sources_.size() > 1) RemoveTwins();
  if (isByDistance_) {
    std::ranges::stable_sort(hits_, {}, &SearchHit::distanceKm);
  } else if (isWholeList) {
    std::ranges::stable_sort(hits_, [](const auto& a, const auto& b) { return WcsCmpEx(a.name, b.name) < 0; });
  }
  const auto limit = static_cast<size_t>(GetResultLimit());
  hasMore_ = hasMore_ || hits_.size() > limit;
  hits_.resize(std::min(hits_.size(), limit));
}
