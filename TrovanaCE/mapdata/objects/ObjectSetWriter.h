// Writes an object set (ObjectSetFormat.h): the layers that users edit, and the charts of the demo device. Each thread may
// use one of its own.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "mapdata/objects/MapObjectSet.h"

class ObjectSetWriter {
public:
  explicit ObjectSetWriter(ObjectSetKind kind) { header_.kind = kind; }

  // Sets the area in which searches expect the set's objects. It grows as objects are added.
  void SetArea(const MapRect& area) { area_ = area; }

  // --- Layers

  void SetTopic(std::u16string_view dictionary) { topic_ = u"topic:" + std::u16string(dictionary); }
  // `name` is the index of the attribute that is the object's name, or -1. The object is refused, with false, when the
  // name is no text of at most 255 characters or the record would be too large.
  bool AddObject(MapPoint at, const ObjectText& text, int name = 0);

  // --- Towns and streets. The handles are final.

  // Returns the new category's number. Lists show the name of a street's town, and the key of a town's region.
  uint16_t AddCategory(std::u16string_view name, std::u16string_view key);
  // The flags are those of ObjectWord. Towns have a size.
  ObjectHandle AddNamed(MapPoint at, std::u16string_view name, uint16_t category = ObjectWord::kNoCategory,
                        uint16_t flags = 0, uint16_t size = 0);
  // A house may be a range, as StreetBlock has it.
  void SetStreet(ObjectHandle street, const MapRect& rect, std::span<const Crossing> crossings,
                 std::span<const HouseNumber> houses);
  // The streets of the chart's roads, by the road's number; kNoObject for those without a name.
  void SetRoads(std::vector<ObjectHandle> streets) { roads_ = std::move(streets); }

  // Returns the set's bytes. The writer can't be used afterwards.
  std::vector<uint8_t> Finish();

private:
  struct Record {
    ObjectHandle place = 0;
    uint32_t size = 0;
    MapPoint at;
    uint16_t category = ObjectWord::kNoCategory;
    uint16_t code = 0;
  };

  void SetHeaderArea();
  void SortIntoCells(std::vector<ObjectCell>& cells, std::vector<ObjectGroup>& groups);
  uint32_t CellOf(MapPoint at) const;
  std::vector<ObjectWord> IndexWords(std::vector<ObjectLetter>& letters) const;
  uint32_t AddText(std::u16string_view text);

  ObjectSetHeader header_;
  MapRect area_ = kNoBounds;
  std::u16string topic_;
  std::vector<Record> objects_;
  std::vector<uint8_t> records_;
  std::vector<uint8_t> streets_;
  std::vector<ObjectHandle> roads_;
  std::vector<ObjectCategoryRecord> categories_;
  std::u16string textPool_;
};
