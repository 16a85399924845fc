#include "mapdata/chart/SheetDecoderA.h"

#include <algorithm>
#include <cstring>

#include "mapdata/chart/ListedPoints.h"

namespace {

// Readers load whole words, and check where a record ends when they have its head. So the block has zeroes behind it.
constexpr size_t kPadding = 32;

constexpr uint32_t kLow24 = 0xFFFFFF;
constexpr uint32_t kMaxPoints = 0x7FFF + 2;      // what the count of a geometry can tell
constexpr uint32_t kMaxTextUnits = 1024 * 1024;  // of one object; no name comes near
constexpr uint32_t kObjectsInGroup = 32;
constexpr uint8_t kTriangles = 0xFF;
constexpr uint32_t kGroupsInBlock = 32;

template <class T>
T Load(const uint8_t* place) {
  T value;
  std::memcpy(&value, place, sizeof value);
  return value;
}

MapRect BoundsOf(std::span<const PlanePoint> points) {
  MapRect bounds = kNoBounds;
  for (const PlanePoint& point : points) bounds.Extend(point.x, point.y);
  return bounds;
}

bool IsShownAt(uint32_t from, uint32_t upTo, uint32_t level) {
  return level == SheetScan::kAllLevels || (level >= from && level <= upTo);
}

// Points count only inside the view, the others also on its edge.
bool IsInView(const SheetObject& object, const MapRect& view) {
  const MapRect& rect = object.part.rect;
  if (object.kind != SheetObjectKind::kPoint) return rect.Touches(view);
  return rect.left > view.left && rect.left < view.right && rect.top > view.top && rect.top < view.bottom;
}

// A step as its first byte tells it: the value, and which bits of the second byte to add. Which steps are long can't be
// foretold, hence a table and no branch.
struct StepForm {
  int16_t value = 0;
  uint16_t secondByte = 0;
};
constexpr std::array<StepForm, 256> kSteps = [] {
  std::array<StepForm, 256> forms;
  for (int i = 0; i < 128; ++i) {
    forms[i] = {static_cast<int16_t>(i < 64 ? i : i - 128), 0};
    forms[128 + i] = {static_cast<int16_t>((i % 64 < 32 ? i % 64 : i % 64 - 64) * 256), 0xFF};
  }
  return forms;
}();

// One coordinate, of any kind of step.
uint32_t NextStep(const uint8_t*& step, uint32_t value) {
  const uint32_t first = step[0];
  if (first == kFullStep) {
    value = (value & ~kLow24) | Load<uint32_t>(step) >> 8;
    step += 4;
    return value;
  }
  const StepForm& form = kSteps[first];
  value += static_cast<uint32_t>(form.value + (step[1] & form.secondByte));
  step += 1 + (first >> 7);
  return value;
}

// Ends a text that lies at the start of the room.
void FinishText(size_t length, SheetAttribute& attribute, std::span<char16_t>& room) {
  room[length] = 0;
  attribute.length = static_cast<uint32_t>(length);
  attribute.text = room.data();
  room = room.subspan(length + 1);
}

// How the values of the attribute types are stored; texts are read apart.
struct ValueForm {
  uint8_t size = 0;  // 0: no such type
  SheetAttribute::Kind kind = SheetAttribute::kNumber;
  bool isSigned = false;
  uint8_t unused = 0;  // bits of a word of eight bytes
};
constexpr std::array<ValueForm, 15> kForms = [] {
  std::array<ValueForm, 15> forms;
  const auto set = [&](SheetValueType type, ValueForm form) {
    form.unused = static_cast<uint8_t>(64 - 8 * form.size);
    forms[static_cast<size_t>(type)] = form;
  };
  set(SheetValueType::kUint32, {4});
  set(SheetValueType::kFloat, {4, SheetAttribute::kFloat});
  set(SheetValueType::kDouble, {8, SheetAttribute::kDouble});
  set(SheetValueType::kText, {3, SheetAttribute::kText});
  set(SheetValueType::kWideText, {2, SheetAttribute::kText});
  set(SheetValueType::kUint32Too, {4});
  set(SheetValueType::kUint16, {2});
  set(SheetValueType::kInt16, {2, SheetAttribute::kNumber, true});
  set(SheetValueType::kUint8, {1});
  set(SheetValueType::kInt8, {1, SheetAttribute::kNumber, true});
  return forms;
}();

}  // namespace

// An object's record, taken apart.
struct SheetDecoderA::Object {
  uint8_t kind;  // with its flags
  uint32_t partCount;
  uint32_t place;
  uint32_t attributes;

  uint8_t Kind() const { return kind & 0xF; }
  uint32_t RectUnits() const {
    if (!(kind & SheetObjectRecord::kHasRect)) return 0;
    return kind & SheetObjectRecord::kShortRect ? 3 : 4;
  }
};

// Where a geometry's points are found.
struct SheetDecoderA::Geometry {
  uint32_t start = 0;  // in the points table
  uint32_t end = 0;
  uint32_t count = 2;
  const uint8_t* steps = nullptr;  // to the points between the ends
  const uint8_t* rect = nullptr;   // null: it isn't stored
  bool hasShortRect = false;
  const uint8_t* heights = nullptr;
};

bool SheetDecoderA::Open(ChartSource& source, const SourceMember& member) {
  const auto stream = source.OpenStream(member);
  if (!stream) return false;
  if (stream->IsSeekable()) block_.reserve(stream->Size() + kPadding);
  if (!stream->ReadBytes(block_, stream->Size())) return false;
  const size_t size = block_.size();
  block_.resize(size + kPadding);

  SheetBlockHeader header;
  SheetTables tables;
  if (size < sizeof header + sizeof tables) return false;
  std::memcpy(&header, block_.data(), sizeof header);
  std::memcpy(&tables, block_.data() + sizeof header, sizeof tables);
  info_ = header.info;
  info_.objectCount = tables.objects.count;
  info_.geometryCount = tables.geometries.count;
  if (!std::ranges::equal(header.magic, SheetBlockHeader::kMagic) || header.version != SheetBlockHeader::kVersion ||
      info_.shift > 31) {
    return false;
  }

  const bool isOrdered = info_.flags & SheetInfo::kOrderedObjects;
  Table alphabet;
  const struct {
    Table& table;
    ArrayRecord record;
    size_t elementSize;
  } places[] = {
      {objects_, tables.objects, sizeof(SheetObjectRecord)},
      {parts_, tables.parts, sizeof(Uint24)},
      {geometries_, tables.geometries, sizeof(SheetGeometryRecord)},
      {points_, tables.points, info_.shortPoints ? sizeof(SheetPoint16) : sizeof(SheetPoint24)},
      {streams_, tables.streams, 1},
      {attributes_, tables.attributes, 1},
      {geometryAttributes_, tables.geometryAttributes, sizeof(Uint16)},
      {alphabet, tables.alphabet, sizeof(char16_t)},
      {texts_, tables.texts, 1},
      {coarse_, tables.coarseObjects, sizeof(Uint24)},
      {order_, isOrdered ? tables.objectOrder : ArrayRecord(), sizeof(Uint24)},
  };
  for (const auto& [table, record, elementSize] : places) {
    if (record.offset > size || record.count > (size - record.offset) / elementSize) return false;
    table = {block_.data() + record.offset, record.count};
  }

  alphabet_.fill(u'\uFFFD');
  std::memcpy(alphabet_.data(), alphabet.data, std::min<size_t>(alphabet.count, kTextEnd) * sizeof(char16_t));
  if (ListsTooManyPoints()) return false;
  GroupObjects();
  return true;
}

uint32_t SheetDecoderA::MaxPoints() const { return std::min(info_.maxPoints, kMaxPoints); }

void SheetDecoderA::Prepare(SheetBuffers& buffers) const {
  buffers.points.resize(std::max<size_t>(buffers.points.size(), MaxPoints()));
  buffers.heights.resize(buffers.points.size());
  buffers.attributes.resize(255);
  buffers.text.resize(std::min(info_.textUnits, kMaxTextUnits) + 16);
}

uint32_t SheetDecoderA::Entry(const Table& list, uint32_t i) {
  return Load<uint32_t>(list.data + size_t{i} * sizeof(Uint24)) & kLow24;
}

SheetDecoderA::Object SheetDecoderA::ObjectAt(uint32_t index) const {
  const uint8_t* record = objects_.data + size_t{index} * sizeof(SheetObjectRecord);
  const uint64_t head = Load<uint64_t>(record);
  return {.kind = static_cast<uint8_t>(head),
          .partCount = static_cast<uint32_t>(head >> 8 & 0xFFFF),
          .place = static_cast<uint32_t>(head >> 24 & kLow24),
          .attributes = static_cast<uint32_t>(head >> 48) | uint32_t{record[8]} << 16};
}

// In unsigned numbers, since the sums of a damaged sheet may run over.
PlanePoint SheetDecoderA::ToPlane(uint32_t x, uint32_t y) const {
  return {static_cast<int32_t>((x + static_cast<uint32_t>(info_.originX)) << info_.shift),
          static_cast<int32_t>((y + static_cast<uint32_t>(info_.originY)) << info_.shift)};
}

MapRect SheetDecoderA::RectAt(const uint8_t* place, bool isShort) const {
  const uint64_t low = Load<uint64_t>(place);
  const uint64_t high = Load<uint64_t>(place + 6);
  const PlanePoint a = isShort ? ToPlane(low & 0xFFFF, low >> 16 & 0xFFFF) : ToPlane(low & kLow24, low >> 24 & kLow24);
  const PlanePoint b = isShort ? ToPlane(low >> 32 & 0xFFFF, low >> 48) : ToPlane(high & kLow24, high >> 24 & kLow24);
  return {a.x, a.y, b.x, b.y};
}

bool SheetDecoderA::FindPoint(uint32_t index, uint32_t& x, uint32_t& y) const {
  if (index >= points_.count) return false;
  if (info_.shortPoints) {
    const uint32_t point = Load<uint32_t>(points_.data + size_t{index} * sizeof(SheetPoint16));
    x = point & 0xFFFF;
    y = point >> 16;
  } else {
    const uint64_t point = Load<uint64_t>(points_.data + size_t{index} * sizeof(SheetPoint24));
    x = point & kLow24;
    y = point >> 24 & kLow24;
  }
  return true;
}

bool SheetDecoderA::GetObject(uint32_t index, SheetObject& object) const {
  if (index >= objects_.count) return false;
  const Object record = ObjectAt(index);
  object.index = index;
  object.hasHeights = (record.kind & SheetObjectRecord::kHasHeights) != 0;
  object.partCount = 1;
  if (record.Kind() == SheetObjectRecord::kPoint) {
    uint32_t x, y;
    if (!FindPoint(record.place, x, y)) return false;
    const PlanePoint point = ToPlane(x, y);
    object.kind = SheetObjectKind::kPoint;
    object.part = {{point.x, point.y, point.x, point.y}};
    return true;
  }
  if (record.Kind() != SheetObjectRecord::kLine && record.Kind() != SheetObjectRecord::kArea) return false;
  object.kind = record.Kind() == SheetObjectRecord::kLine ? SheetObjectKind::kLine : SheetObjectKind::kArea;

  const uint32_t rectUnits = record.RectUnits();
  SheetPartRange& part = object.part;
  part.first = record.place + rectUnits;
  part.count = record.partCount;
  if (part.first + part.count > parts_.count) return false;
  if (rectUnits != 0) {
    part.rect = RectAt(parts_.data + size_t{record.place} * sizeof(Uint24), rectUnits == 3);
    return true;
  }
  part.rect = kNoBounds;
  SheetElement element;
  for (uint32_t i = 0; i < part.count; ++i) {
    if (!ReadGeometry(SheetPart::Geometry(Entry(parts_, part.first + i)), element, nullptr)) continue;
    part.rect.Extend(element.rect.left, element.rect.top);
    part.rect.Extend(element.rect.right, element.rect.bottom);
  }
  return part.rect.left <= part.rect.right;
}

bool SheetDecoderA::ReadElement(const SheetPartRange& part, uint32_t i, SheetElement& element,
                                SheetBuffers* buffers) const {
  if (i >= part.count || part.first + i >= parts_.count) return false;
  const uint32_t entry = Entry(parts_, part.first + i);
  element.flags = SheetPart::Flags(entry);
  // Most objects are made of one element, which then has their rectangle.
  return Read(SheetPart::Geometry(entry), element, buffers, part.count == 1 ? &part.rect : nullptr);
}

bool SheetDecoderA::ReadGeometry(uint32_t geometry, SheetElement& element, SheetBuffers* buffers) const {
  element.flags = 0;
  return Read(geometry, element, buffers, nullptr);
}

bool SheetDecoderA::Read(uint32_t number, SheetElement& element, SheetBuffers* buffers, const MapRect* rect) const {
  Geometry geometry;
  if (!FindGeometry(number, geometry)) return false;
  element.geometry = number;
  element.points = {};
  element.heights = {};
  if (rect) {
    element.rect = *rect;
  } else if (geometry.rect) {
    element.rect = RectAt(geometry.rect, geometry.hasShortRect);
  }
  const bool needsRect = !rect && !geometry.rect;
  if (!buffers && !needsRect) return true;

  if (!buffers && scratch_.empty()) scratch_.resize(MaxPoints());
  const std::span<PlanePoint> room = buffers ? buffers->points : scratch_;
  if (geometry.count > room.size()) return false;
  const std::span<PlanePoint> points = room.first(geometry.count);
  if (!ReadPoints(geometry, points)) return false;
  if (needsRect) element.rect = BoundsOf(points);
  if (!buffers) return true;

  element.points = points;
  return !geometry.heights || ReadHeights(geometry, element, *buffers);
}

bool SheetDecoderA::FindGeometry(uint32_t number, Geometry& geometry) const {
  if (number >= geometries_.count) return false;
  const uint64_t record = Load<uint64_t>(geometries_.data + size_t{number} * sizeof(SheetGeometryRecord));
  geometry.start = record & SheetGeometryRecord::kIndexMask;
  geometry.end = record >> 24 & kLow24;
  if (record & SheetGeometryRecord::kHasHeights) {
    if (geometry.start + 2 > geometryAttributes_.count) return false;
    const uint8_t* const attributes = geometryAttributes_.data + size_t{geometry.start} * sizeof(Uint16);
    geometry.start = Load<uint32_t>(attributes) & kLow24;
    geometry.heights = attributes + 4;
  }
  if (!(record & SheetGeometryRecord::kHasStream)) return true;

  if (geometry.end >= streams_.count) return false;
  const uint8_t* next = streams_.data + geometry.end;
  if (record & SheetGeometryRecord::kHasRect) {
    geometry.rect = next;
    geometry.hasShortRect = (record & SheetGeometryRecord::kShortRect) != 0;
    next += geometry.hasShortRect ? 8 : 12;
  }
  const uint64_t head = Load<uint64_t>(next);
  const uint32_t isLong = head >> 24 & 1;
  geometry.end = head & kLow24;
  geometry.count += (head >> 24 & (isLong ? 0xFFFF : 0xFF)) >> 1;
  geometry.steps = next + 4 + isLong;
  return geometry.steps <= streams_.data + streams_.count;
}

// A step that ends behind the streams is noticed afterwards: by then one word was loaded too much.
bool SheetDecoderA::ReadPoints(const Geometry& geometry, std::span<PlanePoint> points) const {
  uint32_t x, y, endX, endY;
  if (!FindPoint(geometry.start, x, y) || !FindPoint(geometry.end, endX, endY)) return false;
  points.front() = ToPlane(x, y);
  points.back() = ToPlane(endX, endY);

  const uint8_t* step = geometry.steps;
  const uint8_t* const end = streams_.data + streams_.count;
  const uint32_t originX = info_.originX, originY = info_.originY, shift = info_.shift;
  for (PlanePoint& point : points.subspan(1, points.size() - 2)) {
    x = NextStep(step, x);
    y = NextStep(step, y);
    if (step > end) return false;
    point = {static_cast<int32_t>((x + originX) << shift), static_cast<int32_t>((y + originY) << shift)};
  }
  return true;
}

bool SheetDecoderA::ReadHeights(const Geometry& geometry, SheetElement& element, SheetBuffers& buffers) const {
  const uint8_t* const end = geometryAttributes_.data + size_t{geometryAttributes_.count} * sizeof(Uint16);
  const size_t size = geometry.count * sizeof(int16_t);
  if (size > static_cast<size_t>(end - geometry.heights)) return false;
  std::memcpy(buffers.heights.data(), geometry.heights, size);
  element.heights = std::span(buffers.heights).first(geometry.count);
  return true;
}

bool SheetDecoderA::ReadAttributes(uint32_t object, uint16_t& objectClass, std::span<const SheetAttribute>& attributes,
                                   SheetBuffers& buffers) const {
  if (object >= objects_.count) return false;
  const uint32_t offset = ObjectAt(object).attributes;
  if (offset >= attributes_.count) return false;
  const uint8_t* next = attributes_.data + offset;
  const uint8_t* const end = attributes_.data + attributes_.count;
  objectClass = Load<uint16_t>(next);
  const uint32_t count = next[2];
  next += 3;

  std::span<char16_t> room = buffers.text;
  for (uint32_t i = 0; i < count; ++i) {
    if (next >= end || next[2] >= kForms.size()) return false;
    const ValueForm& form = kForms[next[2]];
    SheetAttribute& attribute = buffers.attributes[i];
    attribute.code = Load<uint16_t>(next);
    attribute.kind = form.kind;
    const uint64_t value = Load<uint64_t>(next + 3) << form.unused;
    next += 3 + form.size;
    if (form.kind != SheetAttribute::kText) {
      if (form.size == 0) return false;
      attribute.bits = form.isSigned ? static_cast<uint64_t>(static_cast<int64_t>(value) >> form.unused)  //
                                     : value >> form.unused;
    } else if (form.size == 3) {
      if (!ReadText(static_cast<uint32_t>(value >> form.unused), attribute, room)) return false;
    } else {
      const size_t length = value >> form.unused;
      if (next > end || length > static_cast<size_t>(end - next) / sizeof(char16_t) || length >= room.size())
        return false;
      std::memcpy(room.data(), next, length * sizeof(char16_t));
      next += length * sizeof(char16_t);
      FinishText(length, attribute, room);
    }
  }
  attributes = std::span(buffers.attributes).first(count);
  return next <= end;
}

// A text that is too long for the room is cut.
bool SheetDecoderA::ReadText(uint32_t offset, SheetAttribute& attribute, std::span<char16_t>& room) const {
  if (offset >= texts_.count || room.empty()) return false;
  const uint8_t* const text = texts_.data + offset;
  const void* const end = std::memchr(text, kTextEnd, texts_.count - offset);
  const size_t whole = end ? static_cast<const uint8_t*>(end) - text : texts_.count - offset;
  size_t length = 0;
  // An alphabet may have a zero, too.
  for (const size_t most = std::min(whole, room.size() - 1); length < most; ++length) {
    if ((room[length] = alphabet_[text[length]]) == 0) break;
  }
  FinishText(length, attribute, room);
  return true;
}

bool SheetDecoderA::ReadTriangles(uint32_t object, std::vector<uint16_t>& corners) const {
  corners.clear();
  if (!(info_.flags & SheetInfo::kHasTriangles) || object >= objects_.count) return false;
  const Object record = ObjectAt(object);
  if (record.Kind() != SheetObjectRecord::kArea) return false;
  const uint64_t unit = uint64_t{record.place} + record.RectUnits() + record.partCount;
  if (unit + 2 > parts_.count) return false;
  const uint8_t* next = parts_.data + unit * sizeof(Uint24);
  const uint8_t* const end = parts_.data + size_t{parts_.count} * sizeof(Uint24);
  if (*next != kTriangles) return false;

  const size_t count = size_t{Load<uint16_t>(next + 1)} * 3;
  uint16_t corner = Load<uint16_t>(next + 3);
  next += 5;
  while (corners.size() < count) {
    corners.push_back(corner);
    if (corners.size() == count) break;
    if (next >= end) return false;
    if (*next & 1) {
      corner = static_cast<uint16_t>(corner + (static_cast<int8_t>(*next) >> 1));
      next += 1;
    } else {
      corner = Load<uint16_t>(next) >> 1;
      next += 2;
    }
  }
  return true;
}

SheetDecoderA::Levels SheetDecoderA::LevelsOf(uint32_t object) const {
  Levels levels;
  const uint32_t offset = ObjectAt(object).attributes;
  if (offset >= attributes_.count) return levels;
  const uint8_t* next = attributes_.data + offset;
  const uint8_t* const end = attributes_.data + attributes_.count;
  const uint32_t count = std::min<uint32_t>(next[2], 2);
  next += 3;
  for (uint32_t i = 0; i < count && next < end; ++i) {
    const uint32_t code = Load<uint16_t>(next);
    if (code != kShownAbove && code != kShownUpTo) break;
    uint32_t limit = code == kShownAbove ? 0 : SheetInfo::kNoLevel;
    const auto type = static_cast<SheetValueType>(next[2]);
    if (type == SheetValueType::kUint32) limit = Load<uint32_t>(next + 3);
    if (type == SheetValueType::kInt16) limit = static_cast<uint32_t>(Load<int16_t>(next + 3));
    if (type == SheetValueType::kInt8) limit = static_cast<uint32_t>(Load<int8_t>(next + 3));
    if (code == kShownUpTo) {
      levels.upTo = std::min(levels.upTo, limit);
    } else {
      levels.from = std::max(levels.from, limit + (limit != SheetInfo::kNoLevel));
    }
    next += 3 + (next[2] < kForms.size() ? kForms[next[2]].size : 0);
  }
  return levels;
}

void SheetDecoderA::Group::Extend(const MapRect& by, const Levels& byLevels) {
  bounds.left = std::min(bounds.left, by.left);
  bounds.top = std::min(bounds.top, by.top);
  bounds.right = std::max(bounds.right, by.right);
  bounds.bottom = std::max(bounds.bottom, by.bottom);
  levels.from = std::min(levels.from, byLevels.from);
  levels.upTo = std::max(levels.upTo, byLevels.upTo);
}

bool SheetDecoderA::Group::IsIn(const SheetScan& scan) const {
  return bounds.Touches(scan.view) && IsShownAt(levels.from, levels.upTo, scan.level);
}

uint32_t SheetDecoderA::ScannedCount() const {
  return info_.flags & SheetInfo::kOrderedObjects ? order_.count : objects_.count;
}

uint32_t SheetDecoderA::ScannedObject(uint32_t i) const {
  return info_.flags & SheetInfo::kOrderedObjects ? Entry(order_, i) : i;
}

// Views walk the objects in one of two lists, and either may name an object more than once.
bool SheetDecoderA::ListsTooManyPoints() const {
  ListedPoints listed(block_.size());
  const auto isFine = [&](uint32_t index) {
    if (index >= objects_.count) return true;
    const Object object = ObjectAt(index);
    const uint32_t first = object.place + object.RectUnits(), end = first + object.partCount;
    if (object.Kind() == SheetObjectRecord::kPoint || end > parts_.count) return true;
    for (uint32_t i = first; i < end; ++i) {
      Geometry geometry;
      const bool isThere = FindGeometry(SheetPart::Geometry(Entry(parts_, i)), geometry);
      if (!listed.Add(isThere ? geometry.count : 0)) return false;
    }
    return true;
  };
  for (uint32_t i = 0; i < ScannedCount(); ++i) {
    if (!isFine(ScannedObject(i))) return true;
  }
  for (uint32_t i = 0; i < coarse_.count; ++i) {
    if (!isFine(Entry(coarse_, i))) return true;
  }
  return false;
}

void SheetDecoderA::GroupObjects() {
  const uint32_t count = ScannedCount();
  groups_.resize((count + kObjectsInGroup - 1) / kObjectsInGroup);
  blocks_.resize((groups_.size() + kGroupsInBlock - 1) / kGroupsInBlock);
  SheetObject object;
  for (uint32_t i = 0; i < count; ++i) {
    if (!GetObject(ScannedObject(i), object)) continue;
    groups_[i / kObjectsInGroup].Extend(object.part.rect, LevelsOf(object.index));
  }
  for (size_t i = 0; i < groups_.size(); ++i) {
    blocks_[i / kGroupsInBlock].Extend(groups_[i].bounds, groups_[i].levels);
  }
}

void SheetDecoderA::BeginScan(SheetScan& scan) const {
  scan.next = 0;
  scan.coarse = scan.level != SheetScan::kAllLevels && scan.level > info_.coarseAbove;
  scan.end = scan.coarse ? coarse_.count : ScannedCount();
  if (!IsShownAt(info_.lowestLevel, info_.highestLevel, scan.level)) scan.end = 0;
}

bool SheetDecoderA::NextVisible(SheetScan& scan, SheetObject& object) const {
  while (scan.next < scan.end) {
    if (!scan.coarse && scan.next % kObjectsInGroup == 0 && !SkipToGroup(scan)) return false;
    const uint32_t i = scan.next++;
    if (!GetObject(scan.coarse ? Entry(coarse_, i) : ScannedObject(i), object)) continue;
    if (!IsInView(object, scan.view)) continue;
    if (scan.level == SheetScan::kAllLevels) return true;
    const Levels levels = LevelsOf(object.index);
    if (IsShownAt(levels.from, levels.upTo, scan.level)) return true;
  }
  return false;
}

// From the start of a group to the next one that may hold something of the view.
bool SheetDecoderA::SkipToGroup(SheetScan& scan) const {
  uint32_t group = scan.next / kObjectsInGroup;
  while (group < groups_.size()) {
    if (group % kGroupsInBlock == 0 && !blocks_[group / kGroupsInBlock].IsIn(scan)) {
      group += kGroupsInBlock;
    } else if (!groups_[group].IsIn(scan)) {
      ++group;
    } else {
      scan.next = group * kObjectsInGroup;
      return true;
    }
  }
  scan.next = scan.end;
  return false;
}
