// Font files for tests: a few letters of plain polygons.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "TrUtils/files/UtilFile.h"
#include "VmJCore/Graphics/text/jFontSet.h"

struct FontBuilder {
  struct Point {
    int x;
    int y;  // below the top of the line
  };
  struct Glyph {
    int advance = 0;
    std::vector<std::vector<Point>> rings;
  };
  struct Face {
    std::u16string name;
    int ascent = 192;
    int descent = 64;
    // By character; character 0 has the glyph of all others.
    std::vector<std::map<char16_t, Glyph>> variants;
    std::array<uint8_t, 8> variantOfStyle{};
  };
  std::vector<Face> faces;

  static Glyph Box(int advance, int left, int top, int right, int bottom) {
    return {advance, {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}}};
  }

  std::vector<uint8_t> Bytes() const {
    std::vector<uint8_t> bytes{sizeof(FontFaceRecord), 0, static_cast<uint8_t>(faces.size())};
    for (const Face& face : faces) AppendFace(bytes, face);
    return bytes;
  }
  bool Save(std::u16string_view path) const {
    const std::vector<uint8_t> bytes = Bytes();
    return WriteWholeFile(path, bytes.data(), bytes.size());
  }

private:
  template <class T>
  static void Append(std::vector<uint8_t>& bytes, const std::vector<T>& values) {
    const auto* begin = reinterpret_cast<const uint8_t*>(values.data());
    bytes.insert(bytes.end(), begin, begin + values.size() * sizeof(T));
  }

  static void AppendFace(std::vector<uint8_t>& bytes, const Face& face) {
    std::vector<uint16_t> map(face.variants[0].rbegin()->first + 1u), y;
    std::vector<int16_t> advances, x;
    std::vector<uint32_t> offsets{0};
    uint16_t number = 0;
    for (const auto& [c, glyph] : face.variants[0]) map[c] = number++;
    for (const auto& variant : face.variants) {
      for (const auto& [c, glyph] : variant) {
        advances.push_back(static_cast<int16_t>(glyph.advance));
        for (const auto& ring : glyph.rings) {
          for (size_t i = 0; i <= ring.size(); ++i) {
            const Point p = ring[i % ring.size()];
            x.push_back(static_cast<int16_t>(p.x));
            y.push_back(static_cast<uint16_t>((p.y + kFontLineTop) | (i == 0 ? kFontMoveTo : 0)));
          }
        }
        offsets.push_back(static_cast<uint32_t>(x.size()));
      }
    }
    FontFaceRecord record{};
    face.name.copy(record.name, kFontNameLength);
    record.ascent = static_cast<int16_t>(face.ascent);
    record.descent = static_cast<int16_t>(face.descent);
    std::copy(face.variantOfStyle.begin(), face.variantOfStyle.end(), record.variantOfStyle);
    record.variantCount = static_cast<uint8_t>(face.variants.size());
    record.glyphCount = number;
    record.dataWords = static_cast<uint32_t>(x.size() * 2);
    record.mapSize = static_cast<uint16_t>(map.size());
    Append(bytes, std::vector<FontFaceRecord>{record});
    Append(bytes, map);
    Append(bytes, advances);
    Append(bytes, offsets);
    Append(bytes, x);
    Append(bytes, y);
  }
};
