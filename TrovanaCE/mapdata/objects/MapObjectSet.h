// The objects of one table of a chart, or of a layer of the user's own: towns, streets, or what is shown on the map, such
// as places, traffic signs and speed cameras. ObjectSearch finds them by word, area and class.
//
// Opening reads little; objects are read when somebody asks for them, and kept as they lie in the file. An object is known
// by its handle as long as the set's file stays the same. What is damaged is as if it weren't there. Core thread only.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "mapdata/objects/ObjectCategories.h"
#include "mapdata/objects/ObjectGrid.h"
#include "mapdata/objects/ObjectRecord.h"
#include "mapdata/objects/ObjectSetFormat.h"
#include "mapdata/objects/TablePages.h"

// A handle is the offset of the object's record.
using ObjectHandle = uint32_t;
constexpr ObjectHandle kNoObject = 0xFFFFFFFF;

struct StreetExtent {
  MapRect rect;
  uint16_t houses = 0;  // as they are stored: a range counts as two
  uint16_t crossings = 0;
};

struct HouseNumber {
  std::u16string number;
  MapPoint at;
};

struct Crossing {
  ObjectHandle street = kNoObject;  // the other one
  MapPoint at;
};

// The street that a road belongs to.
struct RoadName {
  ObjectHandle street = kNoObject;
  std::u16string name;
  int category = -1;  // its town
};

// A range of entries in the word index.
struct WordRange {
  uint32_t begin = 0;
  uint32_t end = 0;

  uint32_t Size() const { return end - begin; }
  bool operator==(const WordRange&) const = default;
};

class MapObjectSet {
public:
  // Takes over the stream. The set keeps `owner`, which is what the stream reads from, alive. Code page 0 means 1251.
  // On failure the set is empty.
  bool Open(std::unique_ptr<jStream> stream, uint32_t codePage = 0, std::shared_ptr<const void> owner = {});
  void Clear() { *this = {}; }

  ObjectSetKind Kind() const { return header_.kind; }
  bool IsLayer() const { return Kind() == ObjectSetKind::kLayer; }
  uint32_t Flags() const { return header_.flags; }
  // The name of the dictionary that knows the layer's classes; empty when the set doesn't say.
  std::u16string_view GetTopic() const { return topic_; }
  // The codes of the classes that the layer has objects of, sorted.
  std::span<const uint16_t> GetTypeCodes() const { return codes_; }
  ObjectCategories& Categories() { return categories_; }
  const ObjectCategories& Categories() const { return categories_; }
  const ObjectGrid& Grid() const { return grid_; }

  // --- Objects. The name is appended.
  bool GetObjectPoint(ObjectHandle object, MapPoint& point, std::u16string* name = nullptr) const;
  // Reads the attributes of an object. Only the objects of layers have them.
  bool GetObjectText(ObjectHandle object, ObjectText& text) const;
  // Appends one attribute of a layer's object to the text, without decoding the others.
  void AppendObjectText(ObjectHandle object, uint16_t attribute, std::u16string& text) const;
  int32_t GetObjectNumber(ObjectHandle object, uint16_t attribute, int32_t byDefault) const;
  // Calls visit(handle, record) for the objects of a cell.
  template <class Visit>
  void ForEachInCell(uint32_t cell, Visit visit) const;

  // --- Streets
  bool GetObjectGeometry(ObjectHandle street, StreetExtent& extent) const;
  std::vector<HouseNumber> GetHouseNumbers(ObjectHandle street) const;
  std::vector<Crossing> GetCrossings(ObjectHandle street) const;
  // Looks a name up by the road's number in the chart's road sheet. Returns false for a road without a name.
  bool GetRoadName(uint32_t road, RoadName& name) const;

  // --- For searches
  uint32_t WordCount() const { return header_.words.count; }
  bool ReadWord(uint32_t number, ObjectWord& word) const;
  // The word and what follows it in its object's name.
  FileText GetWordText(const ObjectWord& word) const;
  // The words that begin with a letter, or a text, in capitals.
  WordRange GetLetter(char16_t capital) const;
  uint32_t LetterCount() const { return header_.letters.count; }
  WordRange FindWords(std::u16string_view capitals) const;
  WordRange FindWords(std::u16string_view capitals, WordRange among) const;
  // Returns the words of the range that are marked ObjectWord::kMajor.
  std::vector<uint32_t> FindMajorWords(WordRange among) const;
  // Returns the bytes from the start of a record. They may go on past its end.
  std::span<const uint8_t> RecordBytes(ObjectHandle object) const;
  // Frees cached pages. Call it only between searches.
  void Trim() const;

private:
  bool OpenTables();
  uint32_t WordSize() const { return IsLayer() ? sizeof(ObjectWord) : ObjectWord::kShortSize; }
  std::span<const uint8_t> StreetBytes(ObjectHandle street) const;

  std::shared_ptr<jStream> stream_;
  ObjectSetHeader header_;
  uint32_t codePage_ = 0;
  std::u16string topic_;
  std::vector<uint16_t> codes_;
  ObjectCategories categories_;
  ObjectGrid grid_;
  TablePages letters_;
  TablePages words_;
  TablePages records_;
  TablePages streets_;
  TablePages roads_;
};

template <class Visit>
void MapObjectSet::ForEachInCell(uint32_t cell, Visit visit) const {
  const ObjectCell& stretch = grid_.Cell(cell);
  uint64_t at = stretch.offset;
  ObjectRecord record;
  for (uint32_t i = 0; i < stretch.count && at < records_.Size(); ++i, at += record.size) {
    const auto object = static_cast<ObjectHandle>(at);
    if (record.Parse(RecordBytes(object))) visit(object, record);
    if (record.size == 0) return;
  }
}
