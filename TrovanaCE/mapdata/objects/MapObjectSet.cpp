#include "mapdata/objects/MapObjectSet.h"

#include <cstring>

#include "TrUtils/text/CodePage.h"
#include "TrUtils/wire/WireKeys.h"

namespace {

constexpr uint16_t kOldestVersions[] = {6, 5, 7, 5};  // that are read, by the set's kind from kTowns on
constexpr uint16_t kTopicVersion = 6;
constexpr std::u16string_view kTopicPrefix = u"topic:";

// Scrambled records are what they were: they would have to be restored one by one.
static_assert(kMapDataKey == MapKey());

template <class T>
bool ReadTable(jStream& stream, const ArrayRecord& table, std::vector<T>& out) {
  DynArray<T> array;
  if (!ReadArray(stream, table, array)) return false;
  out.assign(array.begin(), array.end());
  return true;
}

}  // namespace

bool MapObjectSet::Open(std::unique_ptr<jStream> stream, uint32_t codePage, std::shared_ptr<const void> owner) {
  Clear();
  // The owner goes with the deleter, so after the stream.
  stream_ = {stream.release(), [owner = std::move(owner)](jStream* s) { delete s; }};
  codePage_ = codePage ? codePage : kCpCyrillic;
  if (stream_ && stream_->Rewind() && stream_->ReadExact(&header_, sizeof header_) && OpenTables()) return true;
  Clear();
  return false;
}

bool MapObjectSet::OpenTables() {
  const bool isKnown = header_.kind >= ObjectSetKind::kTowns && header_.kind <= ObjectSetKind::kMoreStreets;
  if (header_.magic != ObjectSetHeader::kMagic || !isKnown) return false;
  if (header_.version < kOldestVersions[static_cast<size_t>(Kind()) - static_cast<size_t>(ObjectSetKind::kTowns)]) {
    return false;
  }

  std::vector<ObjectCategoryRecord> categories;
  std::vector<char16_t> text;
  if (!ReadTable(*stream_, header_.categories, categories) || !ReadTable(*stream_, header_.textPool, text))
    return false;
  categories_.Assign(categories, {text.data(), text.size()});

  if (header_.version >= kTopicVersion) {
    if (!ReadTable(*stream_, header_.topic, text)) return false;
    topic_.assign(text.begin(), std::ranges::find(text, u'\0'));
    topic_ = topic_.starts_with(kTopicPrefix) ? topic_.substr(kTopicPrefix.size()) : u"";
  }
  if (IsLayer() && (!ReadTable(*stream_, header_.classes, codes_) || !grid_.Load(*stream_, header_))) return false;

  const auto attach = [this](TablePages& pages, const ArrayRecord& table, size_t elementSize) {
    return pages.Attach(*stream_, table.offset, uint64_t{table.count} * elementSize);
  };
  return attach(letters_, header_.letters, sizeof(ObjectLetter)) && attach(words_, header_.words, WordSize()) &&
         attach(records_, header_.records, 1) && attach(streets_, header_.streets, 1) &&
         attach(roads_, header_.roads, sizeof(uint32_t));
}

void MapObjectSet::Trim() const {
  for (const TablePages* pages : {&letters_, &words_, &records_, &streets_, &roads_}) pages->Trim();
}

// --- Words

WordRange MapObjectSet::GetLetter(char16_t capital) const {
  const auto bytes = letters_.At(capital * uint32_t{sizeof(ObjectLetter)}, sizeof(ObjectLetter));
  if (bytes.size() < sizeof(ObjectLetter)) return {};
  const auto letter = LoadBytes<ObjectLetter>(bytes);
  if (letter.first >= WordCount()) return {};
  return {letter.first, letter.first + std::min(letter.count, WordCount() - letter.first)};
}

WordRange MapObjectSet::FindWords(std::u16string_view capitals) const {
  if (capitals.empty()) return {0, WordCount()};
  const WordRange letter = GetLetter(capitals[0]);
  return capitals.size() == 1 ? letter : FindWords(capitals, letter);
}

WordRange MapObjectSet::FindWords(std::u16string_view capitals, WordRange among) const {
  const auto compare = [&](uint32_t number) {
    ObjectWord word;
    return ReadWord(number, word) ? CompareWord(GetWordText(word), 0, capitals) : -1;
  };
  // The first word that isn't on one side of the text.
  const auto findBorder = [&](uint32_t begin, uint32_t end, int last) {
    while (begin < end) {
      const uint32_t middle = begin + (end - begin) / 2;
      if (compare(middle) <= last) {
        begin = middle + 1;
      } else {
        end = middle;
      }
    }
    return begin;
  };
  const uint32_t begin = findBorder(among.begin, among.end, -1);
  return {begin, findBorder(begin, among.end, 0)};
}

bool MapObjectSet::ReadWord(uint32_t number, ObjectWord& word) const {
  if (number >= WordCount()) return false;
  const auto bytes = words_.At(number * WordSize(), WordSize());
  if (bytes.size() < WordSize()) return false;
  word = {};
  std::memcpy(&word, bytes.data(), WordSize());
  return true;
}

std::vector<uint32_t> MapObjectSet::FindMajorWords(WordRange among) const {
  static_assert(ObjectWord::kMajor == 0x8000);  // the highest bit of the category's second byte
  constexpr size_t kFlagsAt = offsetof(ObjectWord, category) + 1;
  std::vector<uint32_t> found;
  const uint32_t size = WordSize();
  for (uint32_t i = among.begin, count = 0; i < among.end; i += count) {
    const auto bytes = words_.At(i * size, size);
    count = std::min(static_cast<uint32_t>(bytes.size() / size), among.end - i);
    if (count == 0) break;
    for (uint32_t k = 0; k < count; ++k) {
      if (bytes[k * size + kFlagsAt] & 0x80) found.push_back(i + k);
    }
  }
  return found;
}

FileText MapObjectSet::GetWordText(const ObjectWord& word) const {
  const auto bytes = RecordBytes(word.record);
  return FileText(bytes.subspan(std::min<size_t>(word.offset, bytes.size())));
}

// --- Objects

std::span<const uint8_t> MapObjectSet::RecordBytes(ObjectHandle object) const {
  const auto bytes = records_.At(object, TablePages::kJoined);
  if (!IsLayer() || bytes.size() < sizeof(LayerRecord)) return bytes;
  const size_t size = LoadBytes<LayerRecord>(bytes).size;
  return size <= bytes.size() ? bytes : records_.At(object, size);
}

bool MapObjectSet::GetObjectPoint(ObjectHandle object, MapPoint& point, std::u16string* name) const {
  const auto bytes = RecordBytes(object);
  if (bytes.size() < sizeof(NamedRecord)) return false;
  FileText text(bytes.subspan(sizeof(NamedRecord)));
  if (IsLayer()) {
    ObjectRecord record;
    if (!record.Parse(bytes)) return false;
    text = record.name;
  }
  const auto place = LoadBytes<NamedRecord>(bytes);  // all records begin alike
  point = {place.lon, place.lat};
  if (name) text.AppendTo(*name);
  return true;
}

void MapObjectSet::AppendObjectText(ObjectHandle object, uint16_t attribute, std::u16string& text) const {
  ObjectRecord record;
  if (IsLayer() && record.Parse(RecordBytes(object))) record.FindText(header_.version, attribute).AppendTo(text);
}

int32_t MapObjectSet::GetObjectNumber(ObjectHandle object, uint16_t attribute, int32_t byDefault) const {
  ObjectRecord record;
  if (!IsLayer() || !record.Parse(RecordBytes(object))) return byDefault;
  return record.FindNumber(header_.version, attribute, byDefault);
}

bool MapObjectSet::GetObjectText(ObjectHandle object, ObjectText& text) const {
  ObjectRecord record;
  if (!IsLayer() || !record.Parse(RecordBytes(object))) return false;
  record.ReadText(header_.version, text);
  return true;
}
