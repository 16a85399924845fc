#include "VmJCore/Graphics/text/FontImage.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>

namespace {

// An image begins with this. Then follow, for each face, its record, map, advances, offsets and data.
struct ImageHeader {
  FontStamp stamp;
  uint32_t faceCount = 0;
};
static_assert(sizeof(ImageHeader) == 32);

// Returns the sizes in bytes of a face's tables, in file order.
std::array<uint64_t, 4> TableSizes(const FontFaceRecord& r) {
  const uint64_t glyphs = uint64_t{r.variantCount} * r.glyphCount;
  return {uint64_t{r.mapSize} * 2, glyphs * 2, (glyphs + 1) * 4, uint64_t{r.dataWords} * 2};
}

uint64_t Aligned(uint64_t size) { return (size + 3) & ~uint64_t{3}; }

// Takes the next bytes off the source, or returns null when too few are left.
const uint8_t* Take(std::span<const uint8_t>& source, uint64_t size) {
  if (source.size() < size) return nullptr;
  const uint8_t* data = source.data();
  source = source.subspan(size);
  return data;
}

bool IsSound(const jFontFace& face) {
  const FontFaceRecord& r = face.record;
  if (r.mapSize == 0 || r.glyphCount == 0) return false;
  for (const uint8_t variant : r.variantOfStyle) {
    if (variant >= r.variantCount) return false;
  }
  if (*std::max_element(face.map, face.map + r.mapSize) >= r.glyphCount) return false;
  return std::is_sorted(face.offsets, face.offsets + face.GlyphTotal() + 1) &&
         uint64_t{face.PointTotal()} * 2 <= r.dataWords;
}

}  // namespace

FontStamp::FontStamp(const platform::FileEntry& font) : fontSize(static_cast<uint32_t>(font.size)) {
  // The device's files know no time of creation: the last write stands for both.
  std::memcpy(created, &font.lastWrite, sizeof created);
  std::memcpy(written, &font.lastWrite, sizeof written);
}

FontFault BuildFontImage(std::span<const uint8_t> font, const FontStamp& stamp, std::vector<uint8_t>& image) {
  uint16_t recordSize = 0;
  const uint8_t* begin = Take(font, 3);
  if (begin) std::memcpy(&recordSize, begin, sizeof recordSize);
  if (recordSize != sizeof(FontFaceRecord)) return FontFault::kVersion;

  const ImageHeader header{stamp, begin[2]};
  image.clear();
  image.reserve(sizeof header + font.size() + header.faceCount * size_t{16});
  const auto append = [&image](const void* data, uint64_t size) {
    const auto* bytes = static_cast<const uint8_t*>(data);
    image.insert(image.end(), bytes, bytes + size);
    image.resize(Aligned(image.size()));
  };
  append(&header, sizeof header);
  for (uint32_t i = 0; i < header.faceCount; ++i) {
    FontFaceRecord record;
    const uint8_t* data = Take(font, sizeof record);
    if (!data) return FontFault::kDamaged;
    std::memcpy(&record, data, sizeof record);
    append(&record, sizeof record);
    for (const uint64_t size : TableSizes(record)) {
      data = Take(font, size);
      if (!data) return FontFault::kDamaged;
      append(data, size);
    }
  }
  return FontFault::kNone;
}

bool ReadFontImage(std::span<const uint8_t> image, const FontStamp& stamp, std::vector<jFontFace>& faces) {
  static std::atomic<uint32_t> serial = 0;
  ImageHeader header;
  const uint8_t* data = Take(image, sizeof header);
  if (!data) return false;
  std::memcpy(&header, data, sizeof header);
  if (header.stamp != stamp) return false;

  faces.assign(header.faceCount & 0xFF, {});
  for (jFontFace& face : faces) {
    data = Take(image, sizeof face.record);
    if (!data) return false;
    face.serial = ++serial;
    std::memcpy(&face.record, data, sizeof face.record);
    std::array<const uint8_t*, 4> tables;
    for (size_t i = 0; i < tables.size(); ++i) {
      tables[i] = Take(image, Aligned(TableSizes(face.record)[i]));
      if (!tables[i]) return false;
    }
    face.map = reinterpret_cast<const uint16_t*>(tables[0]);
    face.advances = reinterpret_cast<const int16_t*>(tables[1]);
    face.offsets = reinterpret_cast<const uint32_t*>(tables[2]);
    face.x = reinterpret_cast<const int16_t*>(tables[3]);
    if (!IsSound(face)) return false;
    face.y = reinterpret_cast<const uint16_t*>(face.x + face.PointTotal());
  }
  return true;
}
