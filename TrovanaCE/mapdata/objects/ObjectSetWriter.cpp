#include "mapdata/objects/ObjectSetWriter.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <unordered_map>

#include "TrUtils/text/CodePage.h"
#include "geo/earth/PlaneTransform.h"

namespace {

constexpr size_t kMaxName = 255;
constexpr size_t kMaxRecord = 65534;
constexpr int32_t kMargin = 32212;  // about 300 m: the area's edge isn't part of it
constexpr double kObjectsInCell = 16;
constexpr uint32_t kMaxSide = 128;

template <class T>
void Append(std::vector<uint8_t>& bytes, const T& value) {
  static_assert(std::is_trivially_copyable_v<T>);
  const auto* from = reinterpret_cast<const uint8_t*>(&value);
  bytes.insert(bytes.end(), from, from + sizeof value);
}

// A text or a list behind its length.
template <class Range>
bool AppendCounted(std::vector<uint8_t>& bytes, const Range& values) {
  if (values.size() > kMaxRecord) return false;
  Append(bytes, static_cast<uint16_t>(values.size()));
  for (const auto value : values) Append(bytes, value);
  return true;
}

bool AppendValue(std::vector<uint8_t>& bytes, const AttributeValue::Value& value) {
  const auto append = [&bytes]<class T>(const T& v) {
    if constexpr (std::is_same_v<T, std::monostate>)
      return true;
    else if constexpr (std::is_arithmetic_v<T>) {
      Append(bytes, v);
      return true;
    } else if constexpr (std::is_same_v<T, std::vector<uint16_t>>)
      return AppendCounted(bytes, v);
    else
      return AppendCounted(bytes, v + typename T::value_type());
  };
  return std::visit(append, value);
}

}  // namespace

// --- Layers

bool ObjectSetWriter::AddObject(MapPoint at, const ObjectText& text, int name) {
  const std::u16string* label = nullptr;
  if (name >= 0) {
    if (static_cast<size_t>(name) < text.attributes.size())
      label = std::get_if<std::u16string>(&text.attributes[name].value);
    if (!label || label->size() > kMaxName) return false;
  }
  const size_t start = records_.size();
  LayerRecord head = {.lat = at.y, .lon = at.x, .name = static_cast<uint16_t>(label ? label->size() + 1 : 1)};
  LayerRecordTail tail = {.code = text.code, .nameAttribute = label ? text.attributes[name].code : uint16_t{0}};
  Append(records_, head);
  for (size_t i = 0; label && i < label->size(); ++i) Append(records_, (*label)[i]);
  Append(records_, u'\0');
  const size_t tailAt = records_.size();
  Append(records_, tail);
  bool fits = true;
  for (const AttributeValue& attribute : text.attributes) {
    if (label && &attribute == &text.attributes[name]) continue;
    Append(records_, attribute.code);
    Append(records_, static_cast<uint16_t>(attribute.value.index()));
    fits = AppendValue(records_, attribute.value) && records_.size() - start <= kMaxRecord;
    if (!fits) break;
    ++tail.attributes;
  }
  if (!fits) {
    records_.resize(start);
    return false;
  }
  head.size = static_cast<uint16_t>(records_.size() - start);
  std::memcpy(&records_[start], &head, sizeof head);
  std::memcpy(&records_[tailAt], &tail, sizeof tail);
  objects_.push_back({.place = static_cast<ObjectHandle>(start), .size = head.size, .at = at, .code = text.code});
  return true;
}

uint32_t ObjectSetWriter::CellOf(MapPoint at) const {
  const auto part = [](int32_t value, int32_t low, int32_t high, uint32_t count) {
    // The area has no margin at the date line, so an object can lie on its edge.
    return std::min(static_cast<uint32_t>((int64_t{value} - low) * count / (int64_t{high} - low)), count - 1);
  };
  return part(at.y, area_.top, area_.bottom, header_.rows) * header_.columns +
         part(at.x, area_.left, area_.right, header_.columns);
}

// Objects come cell by cell, and in a cell class by class.
void ObjectSetWriter::SortIntoCells(std::vector<ObjectCell>& cells, std::vector<ObjectGroup>& groups) {
  const double side = std::ceil(std::sqrt(objects_.size() / kObjectsInCell));
  header_.columns = header_.rows = static_cast<uint16_t>(std::clamp<double>(side, 1, kMaxSide));
  cells.resize(size_t{header_.columns} * header_.rows);
  std::ranges::stable_sort(objects_, {},
                           [this](const Record& object) { return std::pair(CellOf(object.at), object.code); });

  std::vector<uint8_t> sorted;
  for (Record& object : objects_) {
    ObjectCell& cell = cells[CellOf(object.at)];
    const auto place = static_cast<ObjectHandle>(sorted.size());
    if (cell.count == 0) {
      cell.offset = place;
      cell.firstGroup = static_cast<uint32_t>(groups.size());
    }
    if (cell.groupCount == 0 || groups.back().code != object.code) {
      groups.push_back({.code = object.code, .offset = place, .first = cell.count});
      ++cell.groupCount;
    }
    ++groups.back().count;
    ++cell.count;
    cell.size += object.size;
    sorted.insert(sorted.end(), records_.begin() + object.place, records_.begin() + object.place + object.size);
    object.place = place;
  }
  records_ = std::move(sorted);
}

// --- Towns and streets

uint32_t ObjectSetWriter::AddText(std::u16string_view text) {
  const auto place = static_cast<uint32_t>(textPool_.size());
  textPool_.append(text) += u'\0';
  return place;
}

uint16_t ObjectSetWriter::AddCategory(std::u16string_view name, std::u16string_view key) {
  categories_.push_back({.key = AddText(key), .name = AddText(name)});
  return static_cast<uint16_t>(categories_.size() - 1);
}

ObjectHandle ObjectSetWriter::AddNamed(MapPoint at, std::u16string_view name, uint16_t category, uint16_t flags,
                                       uint16_t size) {
  const auto place = static_cast<ObjectHandle>(records_.size());
  Append(records_, NamedRecord{at.y, at.x, header_.kind == ObjectSetKind::kTowns ? size : ObjectWord::kNone});
  for (const char16_t c : name) Append(records_, c);
  Append(records_, u'\0');
  const auto length = static_cast<uint32_t>(records_.size() - place);
  objects_.push_back({.place = place, .size = length, .at = at, .category = static_cast<uint16_t>(category | flags)});
  return place;
}

void ObjectSetWriter::SetStreet(ObjectHandle street, const MapRect& rect, std::span<const Crossing> crossings,
                                std::span<const HouseNumber> houses) {
  const auto start = static_cast<uint32_t>(streets_.size());
  Append(streets_, StreetBlock{rect.left, rect.bottom, rect.right, rect.top, static_cast<uint16_t>(crossings.size()),
                               static_cast<uint16_t>(houses.size())});
  for (const Crossing& crossing : crossings) {
    Append(streets_, StreetCrossing{crossing.street | StreetCrossing::kIsRecord, crossing.at.y, crossing.at.x});
  }
  for (const HouseNumber& house : houses) {
    Append(streets_, house.at);
    for (const char c : WcsToMb(house.number)) Append(streets_, c);
    Append(streets_, '\0');
  }
  header_.largestStreet = std::max(header_.largestStreet, static_cast<uint32_t>(streets_.size() - start));
  std::memcpy(&records_[street + offsetof(NamedRecord, detail)], &start, sizeof start);
}

// --- The file

std::vector<ObjectWord> ObjectSetWriter::IndexWords(std::vector<ObjectLetter>& letters) const {
  struct Entry {
    ObjectWord word;
    const char16_t* text;  // in capitals
  };
  std::u16string capitals;
  for (const Record& object : objects_) {
    FileText(std::span(records_).subspan(object.place + sizeof(NamedRecord), object.size - sizeof(NamedRecord)))
        .AppendTo(capitals);
    capitals += u'\0';
  }
  for (char16_t& c : capitals) c = WcharToUpper(c);

  const size_t longest = header_.kind == ObjectSetKind::kLayer ? 0xFFFF : 0xFF;
  std::vector<Entry> entries;
  const char16_t* name = capitals.c_str();
  for (const Record& object : objects_) {
    ForEachWord(name, [&](size_t at) {
      const size_t offset = sizeof(NamedRecord) + 2 * at;
      if (offset > longest) return;
      entries.push_back(
          {{object.place, object.category, name[at] ? name[at + 1] : u'\0', static_cast<uint16_t>(offset), object.code},
           name + at});
    });
    name += std::char_traits<char16_t>::length(name) + 1;
  }
  std::ranges::stable_sort(entries, {}, [](const Entry& entry) { return std::u16string_view(entry.text); });

  std::vector<ObjectWord> words;
  for (const Entry& entry : entries) {
    const char16_t letter = entry.text[0];
    if (letters.size() <= letter) letters.resize(letter + size_t{1});
    if (letters[letter].count++ == 0) letters[letter].first = static_cast<uint32_t>(words.size());
    words.push_back(entry.word);
  }
  return words;
}

// In degrees. Objects on the edge would lie outside.
void ObjectSetWriter::SetHeaderArea() {
  for (const Record& object : objects_) area_.Extend(object.at.x, object.at.y);
  if (area_ == kNoBounds) area_ = {INT32_MIN, -(1 << 30), INT32_MAX, 1 << 30};
  const auto move = [](int32_t value, int32_t by) {
    return static_cast<int32_t>(std::clamp<int64_t>(int64_t{value} + by, INT32_MIN, INT32_MAX));
  };
  area_ = {move(area_.left, -kMargin), move(area_.top, -kMargin), move(area_.right, kMargin),
           move(area_.bottom, kMargin)};
  const GeoPoint low = MapToGeo({area_.left, area_.top}), high = MapToGeo({area_.right, area_.bottom});
  header_.south = low.lat;
  header_.west = low.lon;
  header_.north = high.lat;
  header_.east = high.lon;
}

std::vector<uint8_t> ObjectSetWriter::Finish() {
  const bool isLayer = header_.kind == ObjectSetKind::kLayer;
  std::vector<ObjectCell> cells;
  std::vector<ObjectGroup> groups;
  std::vector<ObjectLetter> letters;
  SetHeaderArea();
  if (isLayer) SortIntoCells(cells, groups);
  const std::vector<ObjectWord> words = IndexWords(letters);

  std::vector<uint8_t> file(sizeof header_);
  const auto append = [&file](const auto& table) {
    file.resize((file.size() + 3) / 4 * 4);
    const ArrayRecord record = {static_cast<uint32_t>(file.size()), static_cast<uint32_t>(table.size())};
    const auto* bytes = reinterpret_cast<const uint8_t*>(table.data());
    file.insert(file.end(), bytes, bytes + table.size() * sizeof(table[0]));
    return record;
  };
  const auto appendSized = [&](const auto& table) {
    const ArrayRecord record = append(table);
    return SizedArrayRecord{record.offset, record.count, sizeof(table[0])};
  };
  std::vector<uint8_t> shortWords;
  std::vector<uint16_t> classes;
  std::unordered_map<ObjectHandle, uint32_t> wordOf;
  for (uint32_t i = 0; i < words.size(); ++i) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(&words[i]);
    if (isLayer)
      classes.push_back(words[i].code);
    else
      shortWords.insert(shortWords.end(), bytes, bytes + ObjectWord::kShortSize);
    if (!roads_.empty()) wordOf.emplace(words[i].record, i);
  }
  std::ranges::sort(classes);
  classes.erase(std::unique(classes.begin(), classes.end()), classes.end());
  for (ObjectHandle& road : roads_) {
    const auto word = wordOf.find(road);
    road = word != wordOf.end() ? word->second : ObjectWord::kNone;
  }
  for (const Record& object : objects_) header_.largestRecord = std::max(header_.largestRecord, object.size + 2);

  header_.categories = append(categories_);
  header_.classes = append(classes);
  header_.textPool = append(textPool_);
  header_.letters = append(letters);
  header_.words = isLayer ? append(words) : ArrayRecord{append(shortWords).offset, static_cast<uint32_t>(words.size())};
  header_.topic = append(topic_);
  header_.records = append(records_);
  header_.streets = append(streets_);
  header_.roads = append(roads_);
  header_.cells = appendSized(cells);
  header_.groups = appendSized(groups);
  std::memcpy(file.data(), &header_, sizeof header_);
  return file;
}
