#include "mapdata/ObjectRecord.h"

#include <cstring>

namespace {

constexpr size_t kMaxName = 256;  // with the zero at its end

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

AttributeValue::Value ReadValue(ValueReader& reader, size_t type) {
  switch (type) {
    case 1:
      return reader.Take<int32_t>();
    case 2:
      return reader.Take<float>();
    case 3:
      return reader.Take<double>();
    case 4: {
      std::u16string text;
      FileText(reader.TakeBytes(2 * size_t{reader.Take<uint16_t>()})).AppendTo(text);
      return text;
    }
    case 5: {
      const auto bytes = reader.TakeBytes(reader.Take<uint16_t>());
      const std::string text(bytes.begin(), bytes.end());
      return text.substr(0, text.find('\0'));
    }
    case 6: {
      const auto bytes = reader.TakeBytes(2 * size_t{reader.Take<uint16_t>()});
      std::vector<uint16_t> list(bytes.size() / 2);
      if (!list.empty()) std::memcpy(list.data(), bytes.data(), bytes.size());
      return list;
    }
    default:
      return {};
  }
}

template <class T>
void Append(std::vector<uint8_t>& bytes, const T& value) {
  const auto* from = reinterpret_cast<const uint8_t*>(&value);
  bytes.insert(bytes.end(), from, from + sizeof value);
}

// A text or list behind its count.
template <class Range>
void AppendCounted(std::vector<uint8_t>& bytes, const Range& values) {
  Append(bytes, static_cast<uint16_t>(values.size()));
  for (const auto value : values) Append(bytes, value);
}

void AppendAttribute(std::vector<uint8_t>& bytes, const AttributeValue& attribute) {
  Append(bytes, attribute.code);
  Append(bytes, static_cast<uint16_t>(attribute.value.index()));
  std::visit(
      [&bytes]<class T>(const T& value) {
        if constexpr (std::is_arithmetic_v<T>) {
          Append(bytes, value);
        } else if constexpr (std::is_same_v<T, std::vector<uint16_t>>) {
          AppendCounted(bytes, value);
        } else if constexpr (!std::is_same_v<T, std::monostate>) {
          AppendCounted(bytes, value + typename T::value_type(0));
        }
      },
      attribute.value);
}

size_t LengthOf(const AttributeValue::Value& value) {
  return std::visit(
      []<class T>(const T& v) -> size_t {
        if constexpr (std::is_arithmetic_v<T> || std::is_same_v<T, std::monostate>)
          return 0;
        else
          return v.size();
      },
      value);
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
    std::u16string& value = text.attributes.emplace_back(nameAttribute).value.emplace<std::u16string>();
    name.AppendTo(value);
  }
  ValueReader reader(attributes);
  for (uint32_t i = 0; i < attributeCount; ++i) {
    const auto attribute = reader.Take<uint16_t>();
    const size_t type = setVersion >= 8 ? reader.Take<uint16_t>() : reader.Take<uint8_t>();
    AttributeValue::Value value = ReadValue(reader, type);
    if (reader.Failed()) return;
    text.attributes.push_back({attribute, std::move(value)});
  }
}

bool AppendObjectRecord(std::vector<uint8_t>& records, MapPoint at, const ObjectText& text, int name) {
  const size_t start = records.size();
  const std::u16string* label = nullptr;
  if (name >= 0 && static_cast<size_t>(name) < text.attributes.size())
    label = std::get_if<std::u16string>(&text.attributes[name].value);
  if (name >= 0 && (!label || label->size() >= kMaxName)) return false;

  LayerRecord head = {at.y, at.x};
  LayerRecordTail tail;
  tail.code = text.code;
  if (label) {
    head.name = static_cast<uint16_t>(label->size() + 1);
    tail.nameAttribute = text.attributes[name].code;
  }
  Append(records, head);
  if (label) {
    for (const char16_t c : *label) Append(records, c);
  }
  Append(records, char16_t(0));
  const size_t tailAt = records.size();
  Append(records, tail);
  bool fits = true;
  for (size_t i = 0; i < text.attributes.size() && fits; ++i) {
    if (static_cast<int>(i) == name) continue;
    fits = LengthOf(text.attributes[i].value) < 0xFFFF;
    if (fits) AppendAttribute(records, text.attributes[i]);
    ++tail.attributes;
    fits = fits && records.size() - start < 0xFFFF;
  }
  if (!fits) {
    records.resize(start);
    return false;
  }
  head.size = static_cast<uint16_t>(records.size() - start);
  std::memcpy(records.data() + start, &head, sizeof head);
  std::memcpy(records.data() + tailAt, &tail, sizeof tail);
  return true;
}
