// Builds the records that the online services send for the map's layers, in their wire format.
#pragma once

#include "TrUtils/files/ByteStream.h"
#include "VmJCore/Graphics/BitmapBytes.h"
#include "overlays/online/AdvDinPoiLayer.h"
#include "overlays/online/DinPoiLayer.h"
#include "overlays/online/TextDPoiLayer.h"

template <class... Values>
std::vector<uint8_t> Packed(const Values&... values) {
  MemoryByteStream stream;
  (stream.WriteValue(values), ...);
  return stream.Bytes();
}

// The two arrays of an answer. Every point makes a group of its own.
struct MapRecords {
  MemoryByteStream groupStream, pointStream;

  WireRecords Groups() const { return groupStream.Bytes(); }
  WireRecords Points() const { return pointStream.Bytes(); }

  MapRecords& Report(uint8_t kind, GeoPoint point, int64_t unixTime = 0) {
    groupStream.WriteValue(ReportGroup{.kind = kind, .count = 1});
    pointStream.WriteValue(ReportRecord{WirePosition::Cut(point), static_cast<uint32_t>(unixTime)});
    return *this;
  }
  MapRecords& Text(std::u16string_view text, GeoPoint point, int64_t unixTime = 0, uint32_t group = 0) {
    groupStream.WriteValue(ReportGroup{.count = 1, .number = group});
    pointStream.WriteValue(ReportRecord{WirePosition::Cut(point), static_cast<uint32_t>(unixTime)});
    pointStream.WriteText(text);
    return *this;
  }
  MapRecords& Place(int32_t id, GeoPoint point) {
    groupStream.WriteValue(PlaceGroup{.id = id, .count = 1});
    pointStream.WriteValue(WirePosition::Cut(point));
    return *this;
  }
};

// An advertised place that is open all day. Its picture is a magenta square, whose mask hides the top row.
struct TestAd {
  static constexpr int kSide = 16;

  TestAd() {
    BmpImage image = {.width = kSide, .height = kSide};
    for (int i = 0; i < kSide * kSide; ++i) image.pixels.insert(image.pixels.end(), {0xFF, 0, 0xFF});
    picture = image.Bytes();
    std::vector<uint8_t> shades(kSide * kSide, 0xFF);
    std::fill_n(shades.begin(), kSide, 0);
    mask = GreyImage(kSide, kSide, shades).Bytes();
  }
  AdvPoiUpdate Record(int32_t id, int32_t code, int scaleClass) const {
    return {id, code, u"Пекарня", u"Fresh bread", 0, 1439, 0, scaleClass, picture, mask, {}, {}};
  }
  void SendWhole(AdvDinPoiLayer& layer, int32_t id, int32_t code) const {
    for (int scaleClass = 0; scaleClass < AdvPoiRecord::kScaleClasses; ++scaleClass) {
      layer.Update(Record(id, code, scaleClass));
    }
  }

  std::vector<uint8_t> picture, mask;
  // Attribute 102 is the text "Hi", written out by hand.
  std::vector<uint8_t> details = Packed(std::array<uint16_t, 4>{2, 2, 1, 1}, 34, std::array{102, 0, 4, 0, 1, 0}, 3,
                                        std::array<char16_t, 3>{'H', 'i', 0});
};
