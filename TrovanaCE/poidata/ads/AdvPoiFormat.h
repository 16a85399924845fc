// The files of the advertising cache, and the block of details that one of them ends with.
#pragma once

#include <cstdint>
#include <string>

#include "TrUtils/files/ByteStream.h"

namespace advpoi {

constexpr uint8_t kCharSize = 2;

// "<id>.inf" begins with this. The label, the text and the details follow.
struct InfoHead {
  static constexpr uint32_t kVersion = 3;

  uint32_t version;
  int32_t id;
  int32_t code;
  uint16_t showFrom;
  uint16_t showTo;
  uint8_t byteValue;
  uint8_t charSize;
  uint16_t labelUnits;  // Both count the closing zero.
  uint16_t textUnits;
  uint16_t attributeCount;  // It isn't read.
  uint32_t detailsSize;
};
static_assert(sizeof(InfoHead) == 28);

// The attributes follow, and then the texts, each behind a u32 count of its units.
struct DetailsHead {
  static constexpr uint16_t kVersion = 2;

  uint16_t version;
  uint16_t charSize;
  uint16_t attributeCount;
  uint16_t textCount;
  uint32_t bodySize;
};
static_assert(sizeof(DetailsHead) == 12);

// Texts are stored with a closing zero, which their counts include.
inline void WriteClosedText(ByteStream& stream, std::u16string_view text) {
  stream.Write(text.data(), text.size() * kCharSize);
  stream.WriteValue(char16_t{0});
}

inline bool ReadClosedText(ByteStream& stream, uint32_t units, std::u16string& text) {
  if (units > stream.Left() / kCharSize) return false;
  text.resize(units);
  if (!stream.Read(text.data(), text.size() * kCharSize)) return false;
  if (units) text.pop_back();
  return true;
}

}  // namespace advpoi
