// One object of a layer: as its record lies in the file, and as values. Any thread may call these.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "mapdata/objects/ObjectSetFormat.h"
#include "mapdata/objects/ObjectWords.h"

// An attribute of an object. The layer's dictionary defines what its code means. The index of the alternative is the
// type in files and dictionaries: 1 integer, 2 float, 3 double, 4 text, 5 8-bit text, 6 values of a list.
struct AttributeValue {
  using Value =
      std::variant<std::monostate, int32_t, float, double, std::u16string, std::string, std::vector<uint16_t>>;

  uint16_t code = 0;
  Value value = {};

  bool operator==(const AttributeValue&) const = default;
};

struct ObjectText {
  uint16_t code = 0;  // of the object's class
  std::vector<AttributeValue> attributes;

  // Null when there is no such attribute, or it is no text.
  const std::u16string* FindText(uint16_t attribute) const;
  // Returns `byDefault` when there is no such attribute, or it is no integer.
  int32_t FindNumber(uint16_t attribute, int32_t byDefault) const;
};

// A view of an object's record. It points into the file's bytes.
struct ObjectRecord {
  uint16_t size = 0;  // of the whole record; 0 when it is damaged, so that nobody knows where the next one begins
  MapPoint at;
  uint16_t code = 0;
  FileText name;
  uint16_t nameAttribute = 0;  // 0: no name
  uint16_t attributeCount = 0;
  std::span<const uint8_t> attributes;

  // False when the object is damaged or deleted. The bytes may go on after the record.
  bool Parse(std::span<const uint8_t> bytes);
  // Reads all attributes, the name first. Reading stops at a damaged one.
  void ReadText(uint16_t setVersion, ObjectText& text) const;
  // These find one attribute without allocating. They work like their namesakes in ObjectText, but a missing text is
  // empty.
  FileText FindText(uint16_t setVersion, uint16_t attribute) const;
  int32_t FindNumber(uint16_t setVersion, uint16_t attribute, int32_t byDefault) const;
};
