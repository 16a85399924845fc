// What the fuzz targets for charts and sheets share.
#pragma once

#include "mapdata/ChartWriter.h"
#include "mapdata/chart/ChartSheet.h"

// The input tells how much is cut, then the place and the new value of each changed word. It has two bytes at least.
inline Bytes Damaged(const Bytes& good, const uint8_t* data, size_t size) {
  Bytes bytes(good.begin(), good.end() - (data[0] << 8 | data[1]) % good.size());
  for (size_t i = 2; i + 6 <= size && bytes.size() > 4; i += 6) {
    std::copy_n(data + i + 2, 4, bytes.begin() + (data[i] << 8 | data[i + 1]) % (bytes.size() - 4));
  }
  return bytes;
}

inline void ReadSheet(std::shared_ptr<const SheetDecoder> decoder) {
  ChartSheet sheet;
  if (!sheet.Open(decoder)) return;
  ChartCursor object;
  SheetElement element;
  std::vector<uint16_t> corners;
  uint64_t sum = 0;
  for (const uint32_t level : {SheetScan::kAllLevels, 10000u, 60000u}) {
    sheet.SetView({-100, -100, 3000, 3000}, level);
    while (sheet.NextVisible(object)) {
      if (object.ReadAttributes()) {
        for (const SheetAttribute& attribute : object.Attributes()) {
          for (const char16_t c : attribute.Text()) sum += c;
          if (attribute.kind == SheetAttribute::kText && attribute.text[attribute.length] != 0) __builtin_trap();
        }
      }
      for (uint32_t part = 0; part < object->partCount && object.SelectPart(part); ++part) {
        while (object.NextElement(element)) {
          for (const PlanePoint& point : element.points) sum += point.x ^ point.y;
          for (const int16_t height : element.heights) sum += height;
        }
      }
      if (decoder->ReadTriangles(object->index, corners) && corners.size() % 3) __builtin_trap();
    }
  }
  for (uint32_t i = 0; i < 10; ++i) sum += sheet.ReadGeometry(i, element);
  static volatile uint64_t result;
  result = sum;
}
