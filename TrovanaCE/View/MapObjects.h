// What the charts' objects are and what they carry: classes, and the attributes that tell how an object looks.
//
// Colours are 0x00BBGGRR. Scales are denominators.
#pragma once

#include <cstdint>

#include "TrUtils/NumCast.h"
#include "mapdata/chart/SheetDecoder.h"

enum MapClass : uint16_t {
  kSymbolClass = 1651,
  kLineClass = 1652,
  kAreaClass = 1653,
  kLabelClass = 1654,
};

// The codes of the attributes. Several have a different meaning for each class.
enum MapAttribute : uint16_t {
  kAngle = 117,       // tenths of a degree
  kLineLevel = 1653,  // of a line: 1 is drawn as borders only
  kStyle = 1655,      // see StyleString.h
  kOffset = 1659,     // sideways, of texts downwards
  kLineWidth = 1660,
  kTextSize = 1661,
  kHeight = 1661,       // of a building, metres
  kAlignAcross = 1666,  // 1 left, 2 right, otherwise centred
  kAlignDown = 1667,    // 3 above the point, 4 standing on it, otherwise below
  kText = 1668,
  kFont = 1670,
  kShieldBox = 1671,
  kColor = 16560,
  kRoadClass = 17508,  // number of a road style
  kFloors = 17516,
  kWallColor = 17517,
  kFront = 17522,  // of a building: with a text of more than one letter its walls have no texture
};

// An attribute's number, whatever kind it was stored as. Texts are 0.
inline int32_t IntegerOf(const SheetAttribute& attribute) {
  switch (attribute.kind) {
    case SheetAttribute::kNumber:
      return static_cast<int32_t>(attribute.Number());
    case SheetAttribute::kFloat:
      return SaturateCast<int32_t>(attribute.Float());
    case SheetAttribute::kDouble:
      return SaturateCast<int32_t>(attribute.Double());
    case SheetAttribute::kText:
      return 0;
  }
  return 0;
}

// Returns false when the attribute is a scale limit that hides the object. A sheet scan checks such limits only when
// they are an object's first attributes.
inline bool IsShownAt(const SheetAttribute& attribute, uint32_t scale) {
  if (attribute.code == kShownAbove) return scale > attribute.Number();
  if (attribute.code == kShownUpTo) return scale <= attribute.Number();
  return true;
}
