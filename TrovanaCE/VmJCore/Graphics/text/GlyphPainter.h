// Draws single glyphs, most of them from a cache.
//
// A glyph is an outline that is filled like any other path. What it covers depends only on its font, scale and direction
// and on where inside a pixel it begins, so small glyphs are filled once and kept as coverage, and a label costs little
// more than its pixels. The picture is the same to the pixel, whether a glyph comes from the cache or not.
//
// Each thread has a painter of its own. Its memory is taken at the first glyph and never grows: new glyphs take the
// place of the oldest ones.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "VmJCore/Graphics/raster/Crossings.h"

class jGraphics;
struct jFontFace;

// From font units to the screen: scales in 1024ths of a pixel, the direction of the text in 256ths.
struct GlyphScale {
  int32_t x = 0;
  int32_t y = 0;
  int32_t dirX = 256;
  int32_t dirY = 0;

  bool operator==(const GlyphScale&) const = default;
};

// Where a glyph's origin lies, in 2^18ths of a pixel.
struct GlyphPen {
  int64_t x = 0;
  int64_t y = 0;

  // Returns the pen moved along the text and down from it, both in 1024ths of a pixel.
  GlyphPen Moved(const GlyphScale& scale, int64_t along, int64_t down) const {
    return {x + along * scale.dirX - down * scale.dirY, y + along * scale.dirY + down * scale.dirX};
  }
};
constexpr int kPenShift = 18;

class GlyphPainter {
public:
  static GlyphPainter& OfThread();

  // The glyph's number counts through all variants of the face.
  void Paint(jGraphics& g, const jFontFace& face, uint32_t glyph, const GlyphScale& scale, const GlyphPen& pen,
             uint32_t color);

private:
  struct Key {
    uint32_t face;
    uint32_t glyph;
    GlyphScale scale;
    uint32_t penX;  // This is the pen's position within its pixel.
    uint32_t penY;

    bool operator==(const Key&) const = default;
    uint32_t Hash() const;
  };
  // The header of a cached glyph. Its pixels' coverage follows in 64ths, in rows of whole blocks.
  struct Stamp {
    Key key;
    int16_t left = 0;  // The offset counts from the pen's pixel.
    int16_t top = 0;
    uint8_t width = 0;
    uint8_t rows = 0;
    uint8_t blocks = 0;

    uint8_t* Shares() { return reinterpret_cast<uint8_t*>(this + 1); }
    const uint8_t* Shares() const { return reinterpret_cast<const uint8_t*>(this + 1); }
  };

  GlyphPainter();
  const Stamp* Find(const Key& key) const;
  const Stamp* Make(const Key& key, const jFontFace& face);
  Stamp* Reserve(const Key& key, uint32_t sharesSize);

  // Stamps are stored one after another in a ring buffer. Their positions count up without wrapping, so an overwritten
  // stamp is recognised by its age.
  const std::unique_ptr<uint64_t[]> ring_;  // its memory isn't touched before it is used
  std::vector<uint32_t> places_;            // This hash table holds the stamps' positions.
  uint32_t end_;

  std::vector<PathPoint> path_;
  Crossings crossings_;
};
