#include "fonts/FontFile.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <utility>

#include "VmJCore/Graphics/text/jFontSet.h"

namespace {

template <class T>
void Append(std::vector<uint8_t>& bytes, const T* values, size_t count) {
  const auto* begin = reinterpret_cast<const uint8_t*>(values);
  bytes.insert(bytes.end(), begin, begin + count * sizeof(T));
}

template <class T>
T Checked(int64_t value) {
  if (!std::in_range<T>(value)) throw std::runtime_error("a font has more than its file can hold");
  return static_cast<T>(value);
}

void AppendFace(std::vector<uint8_t>& bytes, const FontFace& face) {
  std::vector<uint16_t> map(std::ranges::max(face.characters) + 1);
  for (size_t i = 0; i < face.characters.size(); ++i) map[face.characters[i]] = Checked<uint16_t>(i + 1);

  std::vector<int16_t> advances, x;
  std::vector<uint16_t> y;
  std::vector<uint32_t> offsets;
  for (const std::vector<FontGlyph>& variant : face.variants) {
    for (const FontGlyph& glyph : variant) {
      advances.push_back(Checked<int16_t>(std::llround(glyph.advance)));
      offsets.push_back(static_cast<uint32_t>(x.size()));
      for (const auto& ring : glyph.outline.GridRings()) {
        for (size_t i = 0; i <= ring.size(); ++i) {  // A ring ends with its first point.
          const Outline::GridPoint p = ring[i % ring.size()];
          const int down = p.y + kFontLineTop + face.ascent;
          if (down < 0 || down > kFontYMask) throw std::runtime_error("a letter leaves the font's grid");
          x.push_back(Checked<int16_t>(p.x));
          y.push_back(static_cast<uint16_t>(down | (i == 0 ? kFontMoveTo : 0)));
        }
      }
    }
  }
  offsets.push_back(static_cast<uint32_t>(x.size()));

  FontFaceRecord record{};
  face.name.copy(record.name, kFontNameLength);
  record.ascent = Checked<int16_t>(face.ascent);
  record.descent = Checked<int16_t>(face.descent);
  std::ranges::copy(face.variantOfStyle, record.variantOfStyle);
  record.variantCount = Checked<uint8_t>(face.variants.size());
  record.glyphCount = Checked<uint16_t>(face.variants[0].size());
  record.dataWords = static_cast<uint32_t>(x.size() * 2);
  record.mapSize = Checked<uint16_t>(map.size());
  Append(bytes, &record, 1);
  Append(bytes, map.data(), map.size());
  Append(bytes, advances.data(), advances.size());
  Append(bytes, offsets.data(), offsets.size());
  Append(bytes, x.data(), x.size());
  Append(bytes, y.data(), y.size());
}

}  // namespace

std::vector<uint8_t> FontFileBytes(const std::vector<FontFace>& faces) {
  std::vector<uint8_t> bytes;
  const uint16_t recordSize = sizeof(FontFaceRecord);
  Append(bytes, &recordSize, 1);
  bytes.push_back(Checked<uint8_t>(faces.size()));
  for (const FontFace& face : faces) AppendFace(bytes, face);
  return bytes;
}
