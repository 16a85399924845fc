#include "TrUtils/wire/OnlinePacket.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Cp1251.h"

namespace {

struct PacketHead {
  uint32_t size = 0;
  char tag[4] = {'S', 'M', 'r', 'T'};
  uint32_t error = 0;
  uint32_t firstMessage = sizeof(PacketHead);
  uint32_t version = 2;
  uint32_t reserved[2] = {};
  uint32_t count = 0;
  uint32_t clientValue = 4096;
  ClientIdentity identity = {};
};
static_assert(sizeof(PacketHead) == 52);
constexpr size_t kShortestHead = offsetof(PacketHead, identity);  // An answer may leave the identity out.

struct MessageHead {
  uint32_t length;
  MessageCode code;
  uint32_t fieldCount;
};
static_assert(sizeof(MessageHead) == 12);

struct FieldRecord {
  FieldId id;
  uint32_t unused1 = 0;
  FieldKind kind;
  uint32_t unused2 = 0;
  uint64_t value;
};
static_assert(sizeof(FieldRecord) == 24);

constexpr size_t kLongestReceivedName = 255;
// Fields may share their data, but a packet whose fields all point at one long block must not cost its size squared.
constexpr size_t kMostDataPerPacketByte = 8;

bool HasData(FieldKind kind) {
  return kind == FieldKind::kText || kind == FieldKind::kText8 || kind == FieldKind::kArray || kind == FieldKind::kBlob;
}

template <class T>
ByteSpan BytesOfValue(const T& value) {
  return BytesOf(std::span<const T>(&value, 1));
}

void Append(std::vector<uint8_t>& to, ByteSpan bytes) { to.insert(to.end(), bytes.begin(), bytes.end()); }

// The caller has checked that the bytes are long enough for a T.
template <class T>
T ValueAt(ByteSpan bytes, size_t offset = 0) {
  T value;
  std::memcpy(&value, bytes.data() + offset, sizeof value);
  return value;
}

PacketHead HeadOf(ByteSpan packet) {
  std::array<uint8_t, sizeof(PacketHead)> bytes = {};
  std::ranges::copy(packet.first(std::min(packet.size(), bytes.size())), bytes.begin());
  return std::bit_cast<PacketHead>(bytes);
}

template <class Unit>
std::optional<ByteSpan> UpToTerminator(ByteSpan rest) {
  for (size_t at = 0; at + sizeof(Unit) <= rest.size(); at += sizeof(Unit)) {
    if (ValueAt<Unit>(rest, at) == 0) return rest.first(at);
  }
  return std::nullopt;
}

// Finds the field's data at the start of `rest`. The result is empty when the data reach beyond it.
std::optional<ByteSpan> FindData(OnlineField& field, ByteSpan rest) {
  constexpr size_t kWord = sizeof(uint32_t);
  if (field.kind == FieldKind::kText) return UpToTerminator<char16_t>(rest);
  if (field.kind == FieldKind::kText8) return UpToTerminator<char>(rest);
  const size_t head = field.kind == FieldKind::kArray ? 2 * kWord : kWord;
  if (rest.size() < head) return std::nullopt;
  uint64_t length = ValueAt<uint32_t>(rest);
  if (field.kind == FieldKind::kArray) {
    field.elementSize = ValueAt<uint32_t>(rest);
    length = head + length * ValueAt<uint32_t>(rest, kWord);
  }
  if (length < head || length > rest.size()) return std::nullopt;
  return rest.subspan(head, length - head);
}

// The bytes reach from the message's start to the packet's end, and hold the field records.
bool ReadFields(ByteSpan bytes, uint32_t count, std::vector<OnlineField>& fields, size_t& dataLeft) {
  for (size_t i = 0; i < count; ++i) {
    const auto record = ValueAt<FieldRecord>(bytes, sizeof(MessageHead) + i * sizeof(FieldRecord));
    OnlineField& field = fields.emplace_back(record.id, record.kind, record.value);
    if (!HasData(field.kind)) continue;
    const auto offset = static_cast<uint32_t>(record.value);
    const auto data = offset < bytes.size() ? FindData(field, bytes.subspan(offset)) : std::nullopt;
    if (!data || data->size() > dataLeft) return false;
    dataLeft -= data->size();
    field.data = *data;
  }
  return true;
}

const OnlineField* FindLast(const OnlineMessage& message, FieldId id, std::initializer_list<FieldKind> kinds) {
  const auto found = std::find_if(message.fields.rbegin(), message.fields.rend(), [&](const OnlineField& field) {
    return field.id == id && std::ranges::count(kinds, field.kind) > 0;
  });
  return found == message.fields.rend() ? nullptr : &*found;
}

std::optional<int32_t> IntOf(const OnlineField* field) {
  return field ? std::optional(static_cast<int32_t>(field->value)) : std::nullopt;
}

}  // namespace

// ---- Building

OutgoingMessage::OutgoingMessage(ContactOperation operation) : code_(MessageCode::kContact) {
  Int(FieldId::kOperation, static_cast<int32_t>(operation));
}

OutgoingMessage& OutgoingMessage::Word(FieldId id, FieldKind kind, uint64_t value) {
  fields_.push_back({id, kind, value});
  return *this;
}

OutgoingMessage& OutgoingMessage::Int(FieldId id, int32_t value) {
  return value == -1 ? Absent(id) : Word(id, FieldKind::kInt, static_cast<uint32_t>(value));
}

OutgoingMessage& OutgoingMessage::IntIfSet(FieldId id, int32_t value) { return value == -1 ? *this : Int(id, value); }

OutgoingMessage& OutgoingMessage::Real(FieldId id, double value) {
  return value == DBL_MAX ? Absent(id) : Word(id, FieldKind::kReal, std::bit_cast<uint64_t>(value));
}

OutgoingMessage& OutgoingMessage::Position(GeoPoint point) {
  if (!point.IsSet()) return *this;
  const WirePosition position = WirePosition::Cut(point);
  return Int(FieldId::kLatitude, position.lat).Int(FieldId::kLongitude, position.lon);
}

OutgoingMessage& OutgoingMessage::Text(FieldId id, std::u16string_view text) {
  text = text.substr(0, text.find(u'\0'));
  return Data(id, FieldKind::kText, {BytesOf<char16_t>(text), BytesOfValue(u'\0')});
}

OutgoingMessage& OutgoingMessage::Text8(FieldId id, std::u16string_view text) {
  const std::string bytes = WcsToCp1251(text.substr(0, kLongestText8));
  return Data(id, FieldKind::kText8, {BytesOf<char>(std::string_view(bytes.c_str())), BytesOfValue('\0')});
}

OutgoingMessage& OutgoingMessage::Array(FieldId id, uint32_t elementSize, ByteSpan elements) {
  const auto count = static_cast<uint32_t>(elementSize ? elements.size() / elementSize : 0);
  return Data(id, FieldKind::kArray,
              {BytesOfValue(elementSize), BytesOfValue(count), elements.first(size_t{count} * elementSize)});
}

OutgoingMessage& OutgoingMessage::Blob(FieldId id, ByteSpan bytes) {
  const auto length = static_cast<uint32_t>(sizeof(uint32_t) + bytes.size());
  return Data(id, FieldKind::kBlob, {BytesOfValue(length), bytes});
}

OutgoingMessage& OutgoingMessage::Data(FieldId id, FieldKind kind, std::initializer_list<ByteSpan> pieces) {
  Word(id, kind, data_.size());
  for (const ByteSpan piece : pieces) Append(data_, piece);
  return *this;
}

std::vector<uint8_t> OutgoingMessage::Encode() const {
  const size_t dataStart = sizeof(MessageHead) + fields_.size() * sizeof(FieldRecord);
  const MessageHead head{static_cast<uint32_t>(dataStart + data_.size()), code_, static_cast<uint32_t>(fields_.size())};
  std::vector<uint8_t> bytes;
  bytes.reserve(head.length);
  Append(bytes, BytesOfValue(head));
  for (const Field& field : fields_) {
    const uint64_t value = HasData(field.kind) ? dataStart + field.value : field.value;
    Append(bytes, BytesOfValue(FieldRecord{.id = field.id, .kind = field.kind, .value = value}));
  }
  Append(bytes, data_);
  return bytes;
}

MessageCode CodeOfMessage(ByteSpan message) { return ValueAt<MessageHead>(message).code; }

void RemovePosition(std::vector<uint8_t>& message) {
  const auto count = ValueAt<MessageHead>(message).fieldCount;
  for (size_t i = 0; i < count; ++i) {
    const size_t at = sizeof(MessageHead) + i * sizeof(FieldRecord);
    const FieldId id = ValueAt<FieldRecord>(message, at).id;
    if (id != FieldId::kLatitude && id != FieldId::kLongitude) continue;
    const FieldRecord absent{.id = id, .kind = FieldKind::kAbsent, .value = 0};
    std::memcpy(message.data() + at, &absent, sizeof absent);
  }
}

std::vector<uint8_t> MakePacket(const ClientIdentity& identity, std::span<const std::vector<uint8_t>> messages) {
  std::vector<uint8_t> packet(sizeof(PacketHead));
  for (const auto& message : messages) Append(packet, message);
  const PacketHead head{.size = static_cast<uint32_t>(packet.size()),
                        .count = static_cast<uint32_t>(messages.size()),
                        .identity = identity};
  std::memcpy(packet.data(), &head, sizeof head);
  return packet;
}

// ---- Reading

bool OnlineMessage::Has(FieldId id) const { return std::ranges::count(fields, id, &OnlineField::id) > 0; }

std::optional<int32_t> OnlineMessage::Int(FieldId id) const {
  return IntOf(FindLast(*this, id, {FieldKind::kInt, FieldKind::kServerInt}));
}

std::optional<int32_t> OnlineMessage::Int(FieldId id, FieldKind kind) const {
  return IntOf(FindLast(*this, id, {kind}));
}

std::optional<double> OnlineMessage::Real(FieldId id) const {
  const OnlineField* field = FindLast(*this, id, {FieldKind::kReal});
  return field ? std::optional(std::bit_cast<double>(field->value)) : std::nullopt;
}

std::optional<std::u16string> OnlineMessage::Text(FieldId id) const {
  const OnlineField* field = FindLast(*this, id, {FieldKind::kText, FieldKind::kText8});
  if (!field) return std::nullopt;
  const ByteSpan data = field->data;
  if (field->kind == FieldKind::kText8) {
    return Cp1251ToWcs({reinterpret_cast<const char*>(data.data()), std::min(data.size(), kLongestReceivedName)});
  }
  return Utf16Text(data);
}

std::optional<ByteSpan> OnlineMessage::Blob(FieldId id) const {
  const OnlineField* field = FindLast(*this, id, {FieldKind::kBlob});
  return field ? std::optional(field->data) : std::nullopt;
}

std::optional<ByteSpan> OnlineMessage::Array(FieldId id, uint32_t elementSize) const {
  const std::vector<ByteSpan> arrays = Arrays(id, elementSize);
  return arrays.empty() ? std::nullopt : std::optional(arrays.back());
}

std::vector<ByteSpan> OnlineMessage::Arrays(FieldId id, uint32_t elementSize) const {
  std::vector<ByteSpan> arrays;
  for (const OnlineField& field : fields) {
    if (field.id == id && field.kind == FieldKind::kArray && field.elementSize == elementSize)
      arrays.push_back(field.data);
  }
  return arrays;
}

GeoPoint OnlineMessage::Position() const {
  const auto lat = Int(FieldId::kLatitude), lon = Int(FieldId::kLongitude);
  return lat && lon ? WirePosition{*lat, *lon}.ToGeo() : GeoPoint{};
}

bool IsAcceptingPacket(ByteSpan packet) { return HeadOf(packet).error == 0; }

ByteSpan FirstPacket(ByteSpan packets) {
  const size_t size = HeadOf(packets).size;
  return packets.first(size >= sizeof(PacketHead) ? std::min(size, packets.size()) : packets.size());
}

ClientIdentity IdentityOfPacket(ByteSpan packet) {
  return packet.size() >= sizeof(PacketHead) ? HeadOf(packet).identity : ClientIdentity{};
}

ClientIdentity IdentityOfLogin(std::u16string_view login) {
  ClientIdentity identity = {};
  std::string bytes = WcsToCp1251(login);
  std::erase(bytes, '-');
  bytes.copy(identity.data(), identity.size());
  return identity;
}

std::u16string LoginOf(const ClientIdentity& identity) {
  return Cp1251ToWcs({identity.begin(), std::ranges::find(identity, '\0')});
}

bool ParsePacket(ByteSpan packet, const std::function<void(const OnlineMessage&)>& handle) {
  const PacketHead packetHead = HeadOf(packet);
  if (packet.size() < kShortestHead || packetHead.error != 0 || packetHead.count == 0) return false;
  size_t dataLeft = packet.size() * kMostDataPerPacketByte;
  uint64_t total = 0;
  for (uint32_t i = 0; i < packetHead.count; ++i) {
    const uint64_t start = packetHead.firstMessage + total;
    if (start + sizeof(MessageHead) > packet.size()) return false;
    const ByteSpan rest = packet.subspan(start);
    const auto head = ValueAt<MessageHead>(rest);
    total += head.length;
    if (total >= packet.size()) return true;
    const uint64_t recordsEnd = sizeof head + uint64_t{head.fieldCount} * sizeof(FieldRecord);
    if (recordsEnd > head.length || recordsEnd > rest.size()) return false;
    OnlineMessage message{head.code, {}, rest.first(std::min<size_t>(head.length, rest.size()))};
    if (!ReadFields(rest, head.fieldCount, message.fields, dataLeft)) return false;
    handle(message);
  }
  return true;
}
