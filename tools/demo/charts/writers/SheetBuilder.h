// Collects the objects of a chart sheet; the writer of a format turns them into its bytes.
//
// Objects are numbered in the order in which they are added. So are their lines, in one sequence over all objects.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "geo/camera/TrCamera.h"
#include "mapdata/chart/SheetFormat.h"

namespace demo {

struct ObjectValue {
  ObjectValue(uint16_t code, uint32_t number) : code(code), number(number) {}
  ObjectValue(uint16_t code, double real) : code(code), type(SheetValueType::kFloat), real(static_cast<float>(real)) {}
  ObjectValue(uint16_t code, std::u16string_view text) : code(code), type(SheetValueType::kText), text(text) {}

  uint16_t code;
  SheetValueType type = SheetValueType::kUint32;
  uint32_t number = 0;
  float real = 0;
  std::u16string_view text = {};
};

class SheetBuilder {
public:
  // Points are rounded to `coarseness` tenths of a metre.
  explicit SheetBuilder(GeoPoint centre, uint32_t coarseness = 1);
  virtual ~SheetBuilder() = default;

  uint32_t ObjectCount() const { return static_cast<uint32_t>(objects_.size()); }

  // Adds the unused object 0 and its line, with which a road sheet must begin. In format B every sheet has them
  // already.
  void AddPlaceholder();
  void AddPoint(uint16_t objectClass, std::span<const ObjectValue> values, GeoPoint point);
  // The heights, if there are any, are tenths of a metre, one for each point.
  void AddLine(uint16_t objectClass, std::span<const ObjectValue> values, std::span<const GeoPoint> line,
               std::span<const int16_t> heights = {});
  // Rings needn't repeat their first point. The first is the outer one, the others are holes.
  void AddArea(uint16_t objectClass, std::span<const ObjectValue> values, std::span<const std::vector<GeoPoint>> rings);

  // Returns a line in the sheet's coordinates.
  std::span<const PlanePoint> PointsOf(uint32_t geometry) const;
  // So many units of those lines make one unit as the program reads them. It holds once everything has been added.
  virtual int32_t ReadersUnit() const { return 1; }
  double MetresPerUnit() const { return camera_.Plane().scale / camera_.Plane().unitsPerMetre; }

  // Returns the sheet's bytes. Nothing may be added afterwards.
  virtual std::vector<uint8_t> Finish() = 0;

protected:
  static constexpr uint32_t kUnitsPerMm = 100;

  struct Geometry {
    uint32_t first;  // This is an index into points_.
    uint32_t count;
    std::vector<int16_t> heights;
  };
  struct Object {
    uint8_t kind;    // This is a kind of SheetObjectRecord.
    uint32_t first;  // This is the index of its first geometry, or of its point in points_.
    uint32_t count;
    uint32_t attributes;
  };

  // Stores the attributes, and returns the number by which an object refers to them.
  virtual uint32_t AddAttributes(uint16_t objectClass, std::span<const ObjectValue> values) = 0;
  MapRect Extent() const;

  TrCamera camera_;
  int32_t unitMask_ = -1;  // The format keeps these bits of a coordinate.
  std::vector<PlanePoint> points_;
  std::vector<Geometry> geometries_;
  std::vector<Object> objects_;

private:
  PlanePoint ToPlane(GeoPoint point) const;
  void AddObject(uint8_t kind, uint32_t first, uint16_t objectClass, std::span<const ObjectValue> values);
  void AddGeometry(std::span<const GeoPoint> line, std::span<const int16_t> heights, bool isRing);
};

template <class T>
void AppendRecord(std::vector<uint8_t>& bytes, const T& value) {
  const auto* first = reinterpret_cast<const uint8_t*>(&value);
  bytes.insert(bytes.end(), first, first + sizeof value);
}

template <class T>
void AppendRecords(std::vector<uint8_t>& bytes, const std::vector<T>& values) {
  const auto* first = reinterpret_cast<const uint8_t*>(values.data());
  bytes.insert(bytes.end(), first, first + values.size() * sizeof(T));
}

}  // namespace demo
