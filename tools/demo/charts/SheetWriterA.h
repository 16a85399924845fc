// Writes a sheet of map objects in format A (mapdata/SheetFormat.h).
//
// Objects and their lines are numbered in the order in which they come, the lines of all objects through. Lines that meet
// at an end share the point there.
#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "geo/TrCamera.h"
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

class SheetWriterA {
public:
  // Points are kept to a tenth of a metre, or to as many times that as the factor says.
  SheetWriterA(GeoPoint centre, uint32_t coarseness = 1);

  uint32_t ObjectCount() const { return static_cast<uint32_t>(objects_.size()); }

  // Object 0 of a road sheet, with a line of its own: no road.
  void AddPlaceholder();
  void AddPoint(uint16_t objectClass, std::span<const ObjectValue> values, GeoPoint point);
  void AddLine(uint16_t objectClass, std::span<const ObjectValue> values, std::span<const GeoPoint> line);
  // Rings needn't repeat their first point. The first is the outer one, the others are holes.
  void AddArea(uint16_t objectClass, std::span<const ObjectValue> values, std::span<const std::vector<GeoPoint>> rings);

  // The sheet's bytes. It can't be used any more.
  std::vector<uint8_t> Finish();

private:
  struct Geometry {
    uint32_t first;  // in points_
    uint32_t count;
  };
  struct Object {
    uint8_t kind;
    uint32_t first;  // geometry, or the point's place in points_
    uint32_t count;
    uint32_t attributes;
  };

  void AddObject(uint8_t kind, uint32_t first, uint16_t objectClass, std::span<const ObjectValue> values);
  void AddGeometry(std::span<const GeoPoint> line, bool isRing);
  uint32_t AddAttributes(uint16_t objectClass, std::span<const ObjectValue> values);
  uint32_t AddText(std::u16string_view text);
  MapRect BoundsOf(const Object& object) const;

  TrCamera camera_;
  std::vector<PlanePoint> points_;
  std::vector<Geometry> geometries_;
  std::vector<Object> objects_;
  std::vector<uint8_t> attributes_;
  std::vector<uint8_t> texts_;
  std::vector<char16_t> alphabet_;
  uint32_t textUnits_ = 0;
  // Equal attributes and texts are stored once.
  std::unordered_map<std::string, uint32_t> attributePlaces_;
  std::unordered_map<std::u16string, uint32_t> textPlaces_;
  std::map<char16_t, uint8_t> letters_;
};

}  // namespace demo
