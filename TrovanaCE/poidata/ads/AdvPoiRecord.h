// The record of an advertised place: its texts, its hours, its pictures and its details. All are plain values.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "VmJCore/Graphics/jBitmap.h"

// A place's contact details, in the form in which the service sends them and the cache keeps them.
struct AdvPoiDetails {
  static constexpr uint32_t kText = 4;
  struct Attribute {
    uint32_t code;
    uint32_t second;
    uint32_t kind;
    uint32_t fourth;
    uint32_t value;  // For kText it is the number of a text, from 1, and 0 for none.
    uint32_t sixth;
  };
  static_assert(sizeof(Attribute) == 24);

  std::vector<Attribute> attributes;
  std::vector<std::u16string> texts;

  // The text of the first attribute with this code; empty when it has none.
  std::u16string_view GetText(uint16_t code) const;
  // False for a damaged block, and the details are then empty.
  bool Parse(std::span<const uint8_t> block);
  std::vector<uint8_t> Serialize() const;
};

struct AdvPoiRecord {
  static constexpr int kScaleClasses = 4;  // The service has a picture for each size of the map's icons.
  static constexpr int32_t kNoCode = -1;
  static constexpr uint16_t kNoMinute = 0xFFFF;
  static constexpr uint8_t kNoByte = 0xFF;

  int32_t code = kNoCode;  // The service gives another one whenever the record changes.
  bool codeChanged = false;
  std::u16string label;
  std::u16string text;
  uint16_t showFrom = kNoMinute;  // Minutes of the day in UTC, both included.
  uint16_t showTo = kNoMinute;
  uint8_t byteValue = kNoByte;  // Only its presence matters.
  // They have their masks already. The name of a picture is the path of its file in the cache.
  std::array<jBitmap, kScaleClasses> pictures;
  jBitmap infoPicture;
  AdvPoiDetails details;

  bool IsValid() const {
    return code != kNoCode && showFrom != kNoMinute && showTo != kNoMinute && byteValue != kNoByte;
  }
  // The time is a day count. A window that runs past midnight is never open.
  bool IsShownAt(double time) const;
  // Screens refer to pictures by name, so a picture without one gives null. An invalid class gives the largest picture.
  const jBitmap* GetPicture(int scaleClass) const;
  const jBitmap* GetInfoPicture() const;
};
