#include "mapdata/chart/SheetDecoderB.h"

#include <algorithm>
#include <string>

namespace {

using sheetb::ValueType;

// What an attribute holds itself, widened to 32 bits.
uint32_t NumberOf(const sheetb::Attribute& attribute) {
  switch (attribute.type) {
    case ValueType::kUint8:
    case ValueType::kUint8Too:
      return attribute.value & 0xFF;
    case ValueType::kInt8:
      return static_cast<uint32_t>(static_cast<int8_t>(attribute.value));
    case ValueType::kUint16:
      return attribute.value & 0xFFFF;
    case ValueType::kInt16:
      return static_cast<uint32_t>(static_cast<int16_t>(attribute.value));
    case ValueType::kInt32:
    case ValueType::kUint32:
    case ValueType::kUint32Too:
    case ValueType::kCode:
    case ValueType::kFloat:
      return attribute.value;
    default:
      return 0;
  }
}

template <class... T>
size_t BytesOf(const std::vector<T>&... tables) {
  return (... + (tables.size() * sizeof(T)));
}

}  // namespace

size_t SheetDecoderB::GetDataSize() const {
  return points_.GetDataSize() + BytesOf(heights_, geometries_, references_, parts_, objects_, records_, attributes_,
                                         doubles_, wideTexts_, byteTexts_);
}

void SheetDecoderB::Prepare(SheetBuffers& buffers) const {
  buffers.points.resize(std::max<size_t>(buffers.points.size(), info_.maxPoints));
  buffers.attributes.resize(sheetb::kMaxAttributes);
  buffers.text.resize(std::max<size_t>(buffers.text.size(), info_.textUnits));
}

bool SheetDecoderB::GetObject(uint32_t index, SheetObject& object) const {
  if (index >= objects_.size() || objects_[index].kind == SheetObjectKind::kNone) return false;
  const Object& known = objects_[index];
  object = {index, known.kind, known.hasHeights, known.partCount, known.part};
  return true;
}

bool SheetDecoderB::SelectPart(SheetObject& object, uint32_t number) const {
  const Object& known = objects_[object.index];
  if (number >= known.partCount) return false;
  object.part = number == 0 ? known.part : parts_[known.firstPart + number];
  return true;
}

bool SheetDecoderB::ReadElement(const SheetPartRange& part, uint32_t i, SheetElement& element,
                                SheetBuffers* buffers) const {
  if (i >= part.count) return false;
  const uint32_t reference = references_[(part.first & ~kHolePart) + i];
  if (!ReadGeometry(reference >> 8, element, buffers)) return false;
  if (reference & sheetb::kReversed) element.flags |= SheetPart::kReversed;
  if (i == 0) element.flags |= SheetPart::kBeginsRing | (part.first & kHolePart ? SheetPart::kBeginsHole : 0);
  return true;
}

bool SheetDecoderB::ReadGeometry(uint32_t number, SheetElement& element, SheetBuffers* buffers) const {
  if (number == 0 || number >= geometries_.size()) return false;
  const Geometry& geometry = geometries_[number];
  // Readers rely on a first and a last point.
  if (geometry.count == 0) return false;
  element = {.geometry = number, .rect = geometry.rect, .points = {}, .heights = {}};
  if (!buffers) return true;
  const std::span<PlanePoint> points = std::span(buffers->points).first(geometry.count);
  points_.Read(geometry.points, points);
  element.points = points;
  if (geometry.heights != kAbsent) element.heights = std::span(heights_).subspan(geometry.heights, geometry.count);
  return true;
}

std::span<const sheetb::Attribute> SheetDecoderB::AttributesOf(const Record& record) const {
  return std::span(attributes_).subspan(record.first, record.count);
}

bool SheetDecoderB::ReadAttributes(uint32_t object, uint16_t& objectClass, std::span<const SheetAttribute>& attributes,
                                   SheetBuffers& buffers) const {
  if (object >= objects_.size() || objects_[object].record == kAbsent) return false;
  const Record& record = records_[objects_[object].record];
  objectClass = record.objectClass;
  std::span<char16_t> room = buffers.text;
  SheetAttribute* next = buffers.attributes.data();
  for (const sheetb::Attribute& stored : AttributesOf(record)) {
    if (!ReadValue(stored, *next++, room)) return false;
  }
  attributes = std::span(buffers.attributes).first(record.count);
  return true;
}

bool SheetDecoderB::ReadValue(const sheetb::Attribute& stored, SheetAttribute& attribute,
                              std::span<char16_t>& room) const {
  const uint32_t place = stored.value;
  attribute.code = stored.code;
  switch (stored.type) {
    case ValueType::kDouble:
      attribute.kind = SheetAttribute::kDouble;
      attribute.bits = place < doubles_.size() ? doubles_[place] : 0;
      return true;
    case ValueType::kWideText:
      if (place >= wideTexts_.size()) return false;
      attribute.text = &wideTexts_[place];
      break;
    case ValueType::kByteText:
    case ValueType::kByteTextToo: {
      if (place >= byteTexts_.size() || byteTexts_[place] >= byteTexts_.size() - place) return false;
      const size_t length = byteTexts_[place];
      *std::copy_n(byteTexts_.begin() + place + 1, length, room.begin()) = 0;
      attribute.text = room.data();
      room = room.subspan(length + 1);
      break;
    }
    default:
      attribute.kind = stored.type == ValueType::kFloat ? SheetAttribute::kFloat : SheetAttribute::kNumber;
      attribute.bits = NumberOf(stored);
      return true;
  }
  attribute.kind = SheetAttribute::kText;
  attribute.length = static_cast<uint32_t>(std::char_traits<char16_t>::length(attribute.text));
  return true;
}

bool SheetDecoderB::ReadTriangles(uint32_t, std::vector<uint16_t>& corners) const {
  corners.clear();
  return false;
}

void SheetDecoderB::BeginScan(SheetScan& scan) const {
  scan.next = 0;
  scan.end = static_cast<uint32_t>(objects_.size());
}

bool SheetDecoderB::IsShownAt(const Object& object, uint32_t level) const {
  if (object.record == kAbsent) return true;
  const std::span<const sheetb::Attribute> attributes = AttributesOf(records_[object.record]);
  for (const sheetb::Attribute& limit : attributes.first(std::min<size_t>(attributes.size(), 2))) {
    if (limit.code != kShownAbove && limit.code != kShownUpTo) break;
    if ((level > NumberOf(limit)) != (limit.code == kShownAbove)) return false;
  }
  return true;
}

bool SheetDecoderB::NextVisible(SheetScan& scan, SheetObject& object) const {
  const MapRect& view = scan.view;
  while (scan.next < scan.end) {
    const uint32_t index = scan.next++;
    const MapRect& rect = objects_[index].part.rect;
    if (rect.left > view.right || rect.right < view.left || rect.top > view.bottom || rect.bottom < view.top) continue;
    if (IsShownAt(objects_[index], scan.level) && GetObject(index, object)) return true;
  }
  return false;
}
