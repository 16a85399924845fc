// Formats the attributes of a place as texts for the user. Core thread only.
#pragma once

#include <string>
#include <string_view>

#include "mapdata/objects/MapObjectSet.h"

class TrDictionary;

// The attribute that counts how often a bookmark was used.
constexpr std::u16string_view kUsageAttribute = u"OBJUSG";

class PoiText {
public:
  // Every text is empty for an object that can't be read, or whose set has no dictionary.
  PoiText(const MapObjectSet& set, ObjectHandle object);

  // The value of the attribute with this acronym, of whatever type, as a text.
  std::u16string Get(std::u16string_view acronym) const;
  std::u16string GetTypeName() const;
  // A place without a name goes by its type.
  std::u16string GetName() const;
  // "Mill Lane, 12"; empty without a street.
  std::u16string GetStreetLine() const;
  int32_t GetUsage() const;

private:
  uint16_t CodeOf(std::u16string_view acronym) const;
  const AttributeValue::Value* Find(int32_t code) const;

  const TrDictionary* dictionary_;
  ObjectText text_;
};

// The skin's text for the acronym of a category or class, or else the dictionary's name for it.
std::u16string GetDisplayName(const TrDictionary& dictionary, int32_t node);
// Joins two texts with ", " when neither is empty.
std::u16string JoinWithComma(std::u16string_view first, std::u16string_view second);
// "Bakery (450 m)", "Bakery (1.9 km)", or only the distance when the text is empty. It never rounds up. A distance below 0
// leaves the text alone.
std::u16string FormatDistance(int32_t distanceM, std::u16string_view text);
