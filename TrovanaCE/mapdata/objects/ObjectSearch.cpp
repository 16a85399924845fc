#include "mapdata/objects/ObjectSearch.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/text/Strings.h"
#include "geo/earth/PlaneTransform.h"
#include "style/ParamXml.h"
#include "style/PoiTagIndex.h"
#include "style/TrDictionary.h"

// --- What may be found

bool ObjectSearch::SetSearchArea(GeoPoint centre, double radiusKm) {
  const MapPoint point = GeoToMap(centre);
  centre_ = point;
  cosLat_ = std::cos(centre.lat * kRadPerDeg);
  radiusKm_ = radiusKm;
  return radiusKm <= 0 || !set_.IsLayer() || set_.Grid().Area().HasInside(point);
}

void ObjectSearch::SetDistances(std::vector<ObjectDistance> objects) {
  std::ranges::stable_sort(objects, {}, &ObjectDistance::object);
  along_ = std::move(objects);
}

void ObjectSearch::Reset() {
  centre_.reset();
  along_.reset();
  radiusKm_ = 0;
}

void ObjectSearch::SetSortAttribute(uint16_t attribute, bool ascending) {
  sortAttribute_ = attribute;
  ascending_ = ascending;
}

void ObjectSearch::SetBigTowns(const ParamXml& catalog) {
  bigTowns_.clear();
  for (uint32_t i = 1; i < 100; ++i) {
    const std::u16string_view town = catalog.GetParamText(u"search_big_towns", u"Town" + UIntToWcs(i));
    if (town.empty()) return;
    bigTowns_.emplace_back(town);
  }
}

// --- Searching

std::span<const FoundObject> ObjectSearch::Begin(std::u16string_view text, size_t pageSize) {
  set_.Trim();
  capitals_ = text;
  for (char16_t& c : capitals_) c = WcharToUpper(c);
  candidates_.clear();
  results_.clear();
  texts_.clear();
  hasMore_ = false;
  if (!set_.IsLayer()) {
    FindNamed(pageSize);
  } else if (typeNames_ && dictionary_) {
    FindByTypeName(text, pageSize);
  } else {
    FindObjects(capitals_, pageSize);
  }
  Finish(pageSize);
  return results_;
}

void ObjectSearch::Finish(size_t pageSize) {
  const bool isSorted = !set_.IsLayer() || IsNear() || sortAttribute_ != 0;
  if (set_.IsLayer() && !IsNear() && sortAttribute_ != 0) {
    SortByAttribute();
  } else if (isSorted) {
    std::ranges::stable_sort(candidates_, [](const Candidate& a, const Candidate& b) {
      return a.rank != b.rank ? a.rank > b.rank : a.order < b.order;
    });
  }
  RemoveRepeated();
  if (candidates_.size() > pageSize) {
    candidates_.resize(pageSize);
    hasMore_ = true;
  }
  for (const Candidate& candidate : candidates_) AppendResult(candidate);
  const char16_t* text = texts_.data();
  for (FoundObject& found : results_) {
    found.text = text;
    text += found.text.size() + 1;
  }
  if (!isSorted && capitals_.empty()) {
    std::ranges::stable_sort(results_,
                             [](const FoundObject& a, const FoundObject& b) { return WcsCmpEx(a.text, b.text) < 0; });
  }
}

// An object that was found by two of its words stays where it comes first.
void ObjectSearch::RemoveRepeated() {
  order_.clear();
  for (size_t i = 0; i < candidates_.size(); ++i) order_.push_back(uint64_t{candidates_[i].object} << 32 | i);
  std::ranges::sort(order_);
  for (size_t i = 1; i < order_.size(); ++i) {
    if (order_[i] >> 32 == order_[i - 1] >> 32) candidates_[static_cast<uint32_t>(order_[i])].object = kNoObject;
  }
  std::erase_if(candidates_, [](const Candidate& c) { return c.object == kNoObject; });
}

double ObjectSearch::DistanceKm(MapPoint at) const { return std::sqrt(MapDistanceSqM(*centre_, at, cosLat_)) / 1000; }

void ObjectSearch::AppendResult(const Candidate& candidate) {
  FoundObject& found = results_.emplace_back();
  found.object = candidate.object;
  found.category = candidate.category == ObjectWord::kNoCategory ? -1 : candidate.category;
  const size_t start = texts_.size();
  ObjectRecord record;
  if (set_.IsLayer() && record.Parse(set_.RecordBytes(candidate.object))) {
    found.code = record.code;
    if (typeNames_ && dictionary_) {
      const std::u16string_view keyword = typeNames_->GetKeyword(dictionary_->FindObjByCode(record.code));
      if (!keyword.empty()) texts_.append(keyword) += u' ';
    }
  }
  found.prefixLength = texts_.size() - start;
  set_.GetObjectPoint(candidate.object, found.at, &texts_);
  found.wordAt = std::min(found.prefixLength + candidate.wordAt, texts_.size() - start);
  texts_ += u'\0';
  if (centre_ || along_) found.distanceKm = along_ ? candidate.order : DistanceKm(found.at);
}

bool ObjectSearch::Accepts(const ObjectWord& word) const {
  if (set_.IsLayer()) return !dictionary_ || classes_[word.code];
  return word.Category() == ObjectWord::kNoCategory || set_.Categories().IsEnabled(word.Category());
}

bool ObjectSearch::IsInArea(ObjectHandle object) const {
  if (along_) return std::ranges::binary_search(*along_, object, {}, &ObjectDistance::object);
  MapPoint at;
  return radiusKm_ <= 0 || (set_.GetObjectPoint(object, at) && DistanceKm(at) <= radiusKm_);
}

// --- Towns and streets

// The page takes what comes first in the index, and major objects wherever they are.
void ObjectSearch::FindNamed(size_t pageSize) {
  if (!set_.Categories().IsAnyEnabled()) return;
  const WordRange words = set_.FindWords(capitals_);
  ObjectWord word;
  const auto consider = [&](uint32_t place) {
    if (!set_.ReadWord(place, word) || !Accepts(word)) return;
    const Candidate candidate = Rank(word, place);
    if (candidate.object != kNoObject) candidates_.push_back(candidate);
  };
  const uint32_t next = TakeWords(words, pageSize, consider);
  if (next == words.end) return;
  hasMore_ = true;
  // Of all words with this letter: the next ones typed find them here.
  const WordRange letter = set_.FindWords(std::u16string_view(capitals_).substr(0, 1));
  if (letter != majorsAmong_) majors_ = set_.FindMajorWords(majorsAmong_ = letter);
  const size_t most = candidates_.size() + pageSize;
  auto major = std::ranges::lower_bound(majors_, next);
  for (; major != majors_.end() && *major < words.end && candidates_.size() < most; ++major) consider(*major);
}

// Major ones come first, and those that are called just like the text, which lead their equals. Other equals come in the
// order of the index; the usual ones, however, by their size.
ObjectSearch::Candidate ObjectSearch::Rank(const ObjectWord& word, uint32_t place) const {
  const auto bytes = set_.RecordBytes(word.record);
  if (bytes.size() < sizeof(NamedRecord) || word.offset < sizeof(NamedRecord)) return {};
  const auto record = LoadBytes<NamedRecord>(bytes);
  if (radiusKm_ > 0 && DistanceKm({record.lon, record.lat}) > radiusKm_) return {};

  const bool isMajor = (word.category & ObjectWord::kMajor) != 0, isMinor = (word.category & ObjectWord::kMinor) != 0;
  const FileText name(bytes.subspan(sizeof record));
  Candidate candidate{word.record, (word.offset - uint32_t{sizeof record}) / 2, word.Category()};
  const bool isWhole = !capitals_.empty() && candidate.wordAt == 0 && name[capitals_.size()] == 0;
  int rank = isMajor - isMinor + isWhole;
  if (set_.Kind() != ObjectSetKind::kTowns) {
    rank += set_.Categories().GetParent(word.Category()) == -1;
  } else if (isMajor) {
    std::u16string text;
    name.AppendTo(text);
    rank += std::ranges::any_of(bigTowns_, [&](const auto& town) { return WcsStrFold(text, town) != kNotFound; });
  }
  candidate.rank = static_cast<int16_t>(rank);
  candidate.order = place;
  if (isWhole) candidate.order = -1;
  if (rank == 0) {
    StreetExtent extent;
    const bool isTown = set_.Kind() == ObjectSetKind::kTowns;
    if (!isTown) set_.GetObjectGeometry(word.record, extent);
    candidate.order = isTown ? -1.0 * (record.detail & 0xFFFF) : -1.0 * extent.houses * extent.crossings;
  }
  return candidate;
}

// --- What can be typed next

std::optional<std::u16string> ObjectSearch::GetNextLetters() const {
  if (set_.Kind() == ObjectSetKind::kMoreStreets) return {};
  if (!hasMore_) return LettersOfResults();
  if (typeNames_ && !capitals_.empty()) return {};
  return LettersOfIndex();
}

std::optional<std::u16string> ObjectSearch::LettersOfResults() const {
  std::u16string letters;
  for (const FoundObject& found : results_) {
    const char16_t* text = found.text.data();  // with a zero behind it
    bool isExplained = false;
    ForEachWord(text, [&](size_t at) {
      size_t next = MatchWord(text, at, capitals_);
      if (next == kNoMatch) return;
      isExplained = true;
      while (text[next] == kNumeroSign && set_.IsLayer()) ++next;
      if (text[next] != 0) letters += WcharToUpper(text[next]);
    });
    if (!isExplained) return {};  // found by a word for its class alone
  }
  std::ranges::sort(letters);
  letters.erase(std::unique(letters.begin(), letters.end()), letters.end());
  // Charts may leave a later word of one letter out of their index, such as that of "13-й проезд".
  if (capitals_.empty() && !set_.IsLayer()) {
    std::erase_if(letters, [this](char16_t letter) { return !IsAnyAccepted(set_.GetLetter(letter)); });
  }
  if (typeNames_ && capitals_.empty()) typeNames_->MergeInitials(letters);
  return letters;
}

bool ObjectSearch::IsAnyAccepted(WordRange words) const {
  ObjectWord word;
  for (uint32_t i = words.begin; i < words.end; ++i) {
    if (set_.ReadWord(i, word) && Accepts(word) && IsInArea(word.record)) return true;
  }
  return false;
}

std::optional<std::u16string> ObjectSearch::LettersOfIndex() const {
  std::u16string letters;
  if (capitals_.empty()) {
    for (uint32_t c = 1; c < std::min(set_.LetterCount(), 0x10000u); ++c) {
      if (IsAnyAccepted(set_.GetLetter(static_cast<char16_t>(c)))) letters += static_cast<char16_t>(c);
    }
    if (typeNames_) typeNames_->MergeInitials(letters);
    return letters;
  }
  // From one letter to the next: each is a range of the index.
  WordRange words = set_.FindWords(capitals_);
  std::u16string longer = capitals_ + u'\0';
  ObjectWord word;
  while (words.begin < words.end) {
    if (!set_.ReadWord(words.begin, word)) break;
    const FileText text = set_.GetWordText(word);
    longer.back() = WcharToUpper(text[SkipDelimiters(text) + capitals_.size()]);
    if (longer.back() == kNumeroSign && set_.IsLayer()) return {};  // what stands behind it may be typed, too
    const uint32_t end = std::max(set_.FindWords(longer, words).end, words.begin + 1);
    if (longer.back() != 0 && IsAnyAccepted({words.begin, end})) letters += longer.back();
    words.begin = end;
  }
  return letters;
}
