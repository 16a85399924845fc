// How the objects of one topic look: for each class and range of scales the styles to draw it with, in their order.
//
// Everything is read and resolved once. After that, finding an object's styles is one binary search and a walk over its
// few variants, and allocates nothing:
//
//   TrPresentation::Variant* variant = presentation.SelectByScale(presentation.FindObj(scale, code), scale);
//   if (variant) for (TrPresentation::Style& style : variant->styles) ...
//
// Styles and the texts they refer to stay where they are as long as the presentation lives, which is as long as the
// catalogue. What the output device finds out about bitmaps is kept in the style itself; whoever wants to change
// anything else takes a copy. Scales are denominators. Core thread only.
#pragma once

#include <cstdint>
#include <string_view>
#include <variant>
#include <vector>

#include "TrUtils/xml/XmlTree.h"
#include "VmJCore/Graphics/StyleRecords.h"

class TrPresentation {
public:
  static constexpr int32_t kNone = -1;
  static constexpr uint32_t kAnyScale = 0xFFFFFFFF;  // for those who want the styles of no certain scale

  using Style = std::variant<SymbolStyle, IconStyle, TextStyle, LineStyle, FillStyle>;

  struct Variant {
    uint32_t scaleMin = 1;  // both inclusive; without them the variant is for no scale at all
    uint32_t scaleMax = 0;
    int32_t condition = -1;  // which of the class's objects it is for: with roads, their road class
    bool hasGroup = false;   // an empty group of styles says to draw nothing, which is not the same as no styles
    std::vector<Style> styles;
  };

  struct Object {
    uint32_t code = 0;
    int32_t priority = 0;
    uint32_t scaleMax = 0;  // of all variants
    std::vector<Variant> variants;
  };

  // The text of a presentation file. One without defaults or without variants is refused.
  bool ParseText(std::u16string_view text);

  // Above the smallest scale of all variants and up to the largest.
  bool ScaleInRange(uint32_t scale) const { return scaleMin_ < scale && scale <= scaleMax_; }

  // The number of a class's object; kNone when there is none, or when nothing at all is drawn at the scale.
  int32_t FindObj(uint32_t scale, uint32_t code) const;
  // The object that stands in for classes without one.
  int32_t FindObjCurrent(uint32_t scale) const { return FindObj(scale, defaultCode_); }
  // Null for kNone.
  const Object* GetObj(int32_t object) const {
    return static_cast<uint32_t>(object) < objects_.size() ? &objects_[object] : nullptr;
  }
  // The first variant for the scale; null when there is none, or it has no group of styles.
  Variant* SelectByScale(int32_t object, uint32_t scale);

  // Forgets what the output device found out about bitmaps.
  void ResetStyles();

private:
  struct Defaults;

  Object ReadObject(int32_t element, Defaults defaults);
  Variant ReadVariant(int32_t element, const Defaults& defaults);

  XmlTree tree_;                 // holds the texts
  std::vector<Object> objects_;  // by code
  uint32_t defaultCode_ = 0;
  uint32_t scaleMin_ = 0xFFFFFFFF;
  uint32_t scaleMax_ = 0;
};
