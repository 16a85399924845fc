#include "mapdata/objects/ObjectRecord.h"

#include <cstring>

namespace {

// Reads values one after another; past the end they are zero, and Failed tells.
class ValueReader {
public:
  explicit ValueReader(std::span<const uint8_t> bytes) : bytes_(bytes) {}

  template <class T>
  T Take() {
    T value = {};
    if (const auto bytes = TakeBytes(sizeof value); !failed_) std::memcpy(&value, bytes.data(), sizeof value);
    return value;
  }
  std::span<const uint8_t> TakeBytes(size_t size) {
    failed_ = failed_ || size > bytes_.size();
    if (failed_) return {};
    const auto taken = bytes_.first(size);
    bytes_ = bytes_.subspan(size);
    return taken;
  }
  bool Failed() const { return failed_; }

private:
  std::span<const uint8_t> bytes_;
  bool failed_ = false;
};

// An attribute as it lies in the file.
struct StoredAttribute {
  uint16_t code = 0;
  size_t type = 0;
  std::span<const uint8_t> bytes = {};
};
constexpr size_t kIntegerType = 1, kTextType = 4;

StoredAttribute TakeAttribute(ValueReader& reader, uint16_t setVersion) {
  // The bytes of a value by its type. From texts on they are those of one unit, and a count comes first.
  constexpr size_t kSizes[] = {0, 4, 4, 8, 2, 1, 2};
  const auto code = reader.Take<uint16_t>();
  const size_t type = setVersion >= 8 ? reader.Take<uint16_t>() : reader.Take<uint8_t>();
  if (type >= std::size(kSizes)) return {code, type};
  return {code, type, reader.TakeBytes(kSizes[type] * (type >= kTextType ? reader.Take<uint16_t>() : 1))};
}

StoredAttribute FindAttribute(const ObjectRecord& record, uint16_t setVersion, uint16_t code) {
  ValueReader reader(record.attributes);
  for (uint32_t i = 0; i < record.attributeCount; ++i) {
    const StoredAttribute attribute = TakeAttribute(reader, setVersion);
    if (reader.Failed()) break;
    if (attribute.code == code) return attribute;
  }
  return {};
}

AttributeValue::Value ValueOf(const StoredAttribute& attribute) {
  const std::span<const uint8_t> bytes = attribute.bytes;
  switch (attribute.type) {
    case kIntegerType:
      return ValueReader(bytes).Take<int32_t>();
    case 2:
      return ValueReader(bytes).Take<float>();
    case 3:
      return ValueReader(bytes).Take<double>();
    case kTextType: {
      std::u16string text;
      FileText(bytes).AppendTo(text);
      return text;
    }
    case 5: {
      const std::string text(bytes.begin(), bytes.end());
      return text.substr(0, text.find('\0'));
    }
    case 6: {
      std::vector<uint16_t> list(bytes.size() / 2);
      if (!list.empty()) std::memcpy(list.data(), bytes.data(), bytes.size());
      return list;
    }
    default:
      return {};
  }
}

}  // namespace

const std::u16string* ObjectText::FindText(uint16_t attribute) const {
  for (const AttributeValue& a : attributes) {
    if (a.code == attribute) return std::get_if<std::u16string>(&a.value);
  }
  return nullptr;
}

int32_t ObjectText::FindNumber(uint16_t attribute, int32_t byDefault) const {
  for (const AttributeValue& a : attributes) {
    if (a.code != attribute) continue;
    const int32_t* number = std::get_if<int32_t>(&a.value);
    return number ? *number : byDefault;
  }
  return byDefault;
}

bool ObjectRecord::Parse(std::span<const uint8_t> bytes) {
  LayerRecord head;
  LayerRecordTail tail;
  size = 0;
  if (bytes.size() < sizeof head) return false;
  std::memcpy(&head, bytes.data(), sizeof head);
  if (head.size < sizeof head + sizeof tail || head.size > bytes.size()) return false;
  size = head.size;
  const size_t nameSize = 2 * size_t{static_cast<uint16_t>(head.name & LayerRecord::kNameMask)};
  const size_t tailAt = sizeof head + nameSize;
  if ((head.name & LayerRecord::kDeleted) != 0 || tailAt + sizeof tail > size) return false;
  std::memcpy(&tail, bytes.data() + tailAt, sizeof tail);
  at = {head.lon, head.lat};
  code = tail.code;
  name = FileText(bytes.subspan(sizeof head, nameSize));
  nameAttribute = tail.nameAttribute;
  attributeCount = tail.attributes;
  attributes = bytes.subspan(tailAt + sizeof tail, size - tailAt - sizeof tail);
  return true;
}

void ObjectRecord::ReadText(uint16_t setVersion, ObjectText& text) const {
  text.code = code;
  text.attributes.clear();
  if (nameAttribute != 0) {
    std::u16string label;
    name.AppendTo(label);
    text.attributes.push_back({nameAttribute, std::move(label)});
  }
  ValueReader reader(attributes);
  for (uint32_t i = 0; i < attributeCount; ++i) {
    const StoredAttribute attribute = TakeAttribute(reader, setVersion);
    if (reader.Failed()) return;
    text.attributes.push_back({attribute.code, ValueOf(attribute)});
  }
}

FileText ObjectRecord::FindText(uint16_t setVersion, uint16_t attribute) const {
  if (nameAttribute != 0 && attribute == nameAttribute) return name;
  const StoredAttribute found = FindAttribute(*this, setVersion, attribute);
  return found.type == kTextType ? FileText(found.bytes) : FileText();
}

int32_t ObjectRecord::FindNumber(uint16_t setVersion, uint16_t attribute, int32_t byDefault) const {
  const StoredAttribute found = FindAttribute(*this, setVersion, attribute);
  return found.type == kIntegerType ? ValueReader(found.bytes).Take<int32_t>() : byDefault;
}
