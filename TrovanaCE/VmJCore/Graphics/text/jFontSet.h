// The outline fonts of the program: one font file with several faces, each with up to eight style variants.
//
// A glyph is a set of closed polygons on a grid of 256 units to the text size. The first start lays the font file out
// anew in trfmem.bin, beside the program, with every table aligned; from then on that file is read and used as it is. It
// isn't mapped: whoever copied a backup over it would end the program. It is made again when the font file's size or time
// has changed, and when it is damaged.
//
// Load and free a set on the core thread. A loaded set never changes, and all graphics contexts share it. Everything a
// face hands out was checked when it was loaded: map entries, variants and point ranges stay inside their tables.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "platform/Files.h"

// A face's header, in the layout of the font file and the cache file.
struct FontFaceRecord {
  char16_t name[32];
  int16_t lineGap;  // The metrics report it, but the layout doesn't use it.
  int16_t ascent;   // from the top of a line to its baseline
  int16_t descent;
  uint8_t variantOfStyle[8];  // The index is the sum of bold 1, italic 2 and halo 4.
  uint8_t variantCount;
  uint8_t reserved1;
  uint16_t glyphCount;  // in each variant
  uint16_t reserved2;
  uint32_t dataWords;
  uint16_t mapSize;
  uint16_t reserved3;
};
static_assert(sizeof(FontFaceRecord) == 92);

struct jFontFace {
  uint32_t serial;  // no two faces that were ever loaded share one
  FontFaceRecord record;
  const uint16_t* map;      // character to glyph; 0 means no glyph, and entry 0 is the glyph that is shown instead
  const int16_t* advances;  // of all variants, one after another
  const uint32_t* offsets;  // glyph i of all variants owns the points offsets[i] to offsets[i + 1] - 1
  const int16_t* x;         // of all points
  const uint16_t* y;        // the low 14 bits, downwards; kFontMoveTo begins a contour

  std::u16string_view Name() const;
  // The glyph of a character; 0 when the face has none, and map[0] is shown.
  uint16_t GlyphOf(char16_t c) const { return c < record.mapSize ? map[c] : 0; }
  size_t GlyphTotal() const { return size_t{record.variantCount} * record.glyphCount; }
  uint32_t PointTotal() const { return offsets[GlyphTotal()]; }
};

constexpr uint16_t kFontMoveTo = 0x4000;
constexpr uint16_t kFontYMask = 0x3FFF;
constexpr int kFontUnits = 256;         // to the height of a line
constexpr int kFontLineTop = 128;       // y of the top of a line; the baseline lies the ascent below it
constexpr size_t kFontNameLength = 31;  // longer names are cut

struct FontStamp;

class jFontSet {
public:
  // A path without a folder, or one that isn't absolute, counts from the program's folder. Null when the file is
  // missing, of another version or damaged; the log says which.
  static std::unique_ptr<jFontSet> Load(std::u16string_view path);
  // Reads a font file's contents from memory, and neither reads nor writes a cache file.
  static std::unique_ptr<jFontSet> Read(std::span<const uint8_t> font);

  std::span<const jFontFace> Faces() const { return faces_; }
  // The first face whose name begins with the given one, in any case; -1 when there is none. The last character of a
  // name that begins with "S52-" doesn't count: charts name the members of that family, the font file has one of them.
  int FindFace(std::u16string_view name) const;

private:
  jFontSet() = default;
  bool ReadCache(std::u16string_view path, const FontStamp& stamp);
  bool ReadFont(std::span<const uint8_t> font, const FontStamp& stamp);

  std::vector<uint8_t> image_;
  std::vector<jFontFace> faces_;
};
