// The tables of a font set, laid out so that they can be used where they lie.
//
// The font file packs its tables without a gap; an image, which is also the contents of the cache file, begins each on
// a multiple of four bytes. Both are untrusted: every index from one table into another is checked here, once, so that
// the drawing code needs no checks.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "VmJCore/Graphics/text/jFontSet.h"
#include "platform/Files.h"

// Identifies the font file that an image was made from.
struct FontStamp {
  uint32_t version = 1;
  uint32_t fontSize = 0;
  uint32_t created[2] = {};
  uint32_t written[2] = {};
  uint32_t recordSize = sizeof(FontFaceRecord);

  FontStamp() = default;
  explicit FontStamp(const platform::FileEntry& font);
  bool operator==(const FontStamp&) const = default;
};

enum class FontFault { kNone, kVersion, kDamaged };

// Builds an image from a font file's contents.
FontFault BuildFontImage(std::span<const uint8_t> font, const FontStamp& stamp, std::vector<uint8_t>& image);
// The faces point into the image, which must begin at a multiple of four. False when it is cut short or damaged, or has
// another stamp.
bool ReadFontImage(std::span<const uint8_t> image, const FontStamp& stamp, std::vector<jFontFace>& faces);
