// The text that a layer of the user's own is kept in, and older lists of bookmarks. Any thread may call these.
//
//   2|GeneralPOI|65001
//   18888|Home|46.51|-14.02|209|Mill Lane|217|3|
//
// After the header, which names the layer's dictionary and the code page, each line is an object: its class, name,
// latitude and longitude, and then the codes and values of its attributes. Nothing can stand for a '|' or a line break
// inside a text, so they are written as blanks. A line that makes no sense is lost alone.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "TrUtils/MapTypes.h"
#include "mapdata/objects/ObjectRecord.h"

class TrDictionary;

struct LayerObject {
  MapPoint at;
  ObjectText text;

  bool operator==(const LayerObject& other) const {
    return at == other.at && text.code == other.text.code && text.attributes == other.text.attributes;
  }
};

// A layer as it was read. The name is each object's first attribute, and every object fits into an object set.
struct LayerText {
  std::vector<LayerObject> objects;
  uint32_t lostLines = 0;
};

// Both readers return false when the text isn't in their format.
bool ReadLayerText(std::string_view text, std::u16string_view topic, const TrDictionary& dictionary, LayerText& layer);
// "1|bookmark", and for each place a line with its name, latitude and longitude.
bool ReadBookmarks(std::string_view text, const TrDictionary& dictionary, LayerText& layer);

// The label is the attribute that holds the objects' names.
std::string WriteLayerText(std::u16string_view topic, uint16_t label, std::span<const LayerObject> objects);
