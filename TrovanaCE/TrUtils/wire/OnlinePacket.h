// The wire format of the community's services, for both ends: a packet holds messages, and a message is a code with a list
// of numbered, typed fields.
//
// Nothing that a packet claims is believed: a received message only ever shows bytes that lie inside its packet, and a
// field of another kind than the one asked for counts as missing. Any thread may use these.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "TrUtils/wire/OnlineRecords.h"

enum class MessageCode : uint32_t {
  kPosition = 1,
  kText = 6,
  kRoadReport = 7,
  kCategoryPoints = 8,
  kEvents = 9,
  kItemList = 10,
  kRouteOffer = 11,
  kAnswer = 12,  // The client answers a route offer with it, and the service confirms a login.
  kAdvPoiList = 13,
  kBackupUpload = 14,
  kBackupItem = 15,
  kMapNote = 18,
  kNews = 38,
  kTextReport = 40,
  kReportNotice = 41,
  kTextsAround = 42,
  kCategoryReports = 43,
  kReportsAround = 44,
  kSos = 45,
  kTaxiOrder = 48,
  kAdvPoi = 49,  // The client sends display statistics with it, and the service sends an advertised place.
  kTaxiTariff = 50,
  kContact = 51,
};

// The names give the usual meaning; some messages use a field for something else.
enum class FieldId : uint32_t {
  kLogin = 1,
  kRealLatitude = 2,
  kRealLongitude = 3,
  kTime = 4,
  kDuration = 5,
  kKind = 6,
  kText = 7,
  kOperation = 8,
  kSpeed = 13,
  kRecords = 18,
  kData = 20,
  kCode = 21,
  kSecondTime = 22,
  kGroups = 23,
  kPoints = 24,
  kLatitude = 25,
  kLongitude = 26,
  kUser = 29,
  kName = 30,
  kPhone = 32,
  kPrice = 33,
  kAvatar = 43,
  kMinimumPrice = 44,
  kIncludedKm = 45,
  kPricePerKm = 46,
  kNotice = 64,
  kLanguage = 65,
  kVariant = 66,
  kPicture = 67,
  kMask = 68,
  kShowFrom = 69,
  kShowTo = 70,
  kByteValue = 71,
};

enum class FieldKind : uint32_t {
  kAbsent = 0,
  kInt = 1,
  kReal = 3,
  kText = 4,
  kText8 = 5,
  kArray = 7,
  kBlob = 8,
  kServerInt = 10,
};

// What a contact message is about; it stands in the field kOperation.
enum class ContactOperation : int32_t {
  kRequest = 1,
  kAnswer,
  kAdd,
  kDelete,
  kList,
  kOperators,
  kOwnId,
  kUpdate,
  kGrant,
  kForwardData = 16,
};

constexpr int32_t kUserItems = 1, kObjectUpdates = 3;  // These are the kinds of item lists.
constexpr int32_t kAdvertisingFormat = 3;  // Messages about advertised places name it in the field kVariant.

using ByteSpan = std::span<const uint8_t>;
using ClientIdentity = std::array<char, 16>;

// Returns the bytes of a list of wire records.
template <class Record>
ByteSpan BytesOf(std::span<const Record> records) {
  return {reinterpret_cast<const uint8_t*>(records.data()), records.size_bytes()};
}

// Returns the whole records that the bytes hold, and ignores a partial one at the end.
template <class Record>
std::vector<Record> RecordsOf(ByteSpan bytes) {
  std::vector<Record> records(bytes.size() / sizeof(Record));
  std::copy_n(bytes.begin(), records.size() * sizeof(Record), reinterpret_cast<uint8_t*>(records.data()));
  return records;
}

// Builds a message. Fields travel in the order in which they were added.
class OutgoingMessage {
public:
  static constexpr size_t kLongestText8 = 127;

  explicit OutgoingMessage(MessageCode code) : code_(code) {}
  explicit OutgoingMessage(ContactOperation operation);

  OutgoingMessage& Absent(FieldId id) { return Word(id, FieldKind::kAbsent, 0); }
  OutgoingMessage& Int(FieldId id, int32_t value);       // -1 travels as an absent field.
  OutgoingMessage& IntIfSet(FieldId id, int32_t value);  // -1 adds no field.
  OutgoingMessage& Real(FieldId id, double value);       // DBL_MAX travels as an absent field.
  OutgoingMessage& Word(FieldId id, FieldKind kind, uint64_t value);
  OutgoingMessage& Position(GeoPoint point);  // An unset point adds no fields.
  // Texts end at their first zero. An 8-bit text is cut to kLongestText8 characters.
  OutgoingMessage& Text(FieldId id, std::u16string_view text);
  OutgoingMessage& TextOrAbsent(FieldId id, std::u16string_view text) {
    return text.empty() ? Absent(id) : Text(id, text);
  }
  OutgoingMessage& Text8(FieldId id, std::u16string_view text);
  OutgoingMessage& Array(FieldId id, uint32_t elementSize, ByteSpan elements);
  OutgoingMessage& Blob(FieldId id, ByteSpan bytes);  // The length word is added here.

  MessageCode Code() const { return code_; }
  std::vector<uint8_t> Encode() const;

private:
  struct Field {
    FieldId id;
    FieldKind kind;
    uint64_t value;  // For the kinds that have data, this is their offset in data_.
  };
  OutgoingMessage& Data(FieldId id, FieldKind kind, std::initializer_list<ByteSpan> pieces);

  MessageCode code_;
  std::vector<Field> fields_;
  std::vector<uint8_t> data_;
};

struct OnlineField {
  FieldId id{};
  FieldKind kind{};
  uint64_t value = 0;
  uint32_t elementSize = 0;  // of an array
  ByteSpan data = {};        // without terminator or length words
};

// A received message. It points into its packet. Where a field occurs several times, the last one counts.
struct OnlineMessage {
  MessageCode code{};
  std::vector<OnlineField> fields;
  ByteSpan encoded = {};  // the whole message

  bool Has(FieldId id) const;
  std::optional<int32_t> Int(FieldId id) const;  // of either integer kind
  std::optional<int32_t> Int(FieldId id, FieldKind kind) const;
  std::optional<double> Real(FieldId id) const;
  std::optional<std::u16string> Text(FieldId id) const;  // of either text kind; an 8-bit one is cut to 255 characters
  std::optional<ByteSpan> Blob(FieldId id) const;
  // An array of elements of another size counts as missing.
  std::optional<ByteSpan> Array(FieldId id, uint32_t elementSize) const;
  std::vector<ByteSpan> Arrays(FieldId id, uint32_t elementSize) const;  // every occurrence, in order
  GeoPoint Position() const;                                             // unset unless both coordinates are there
};

// These two are for messages that were encoded here.
MessageCode CodeOfMessage(ByteSpan message);
void RemovePosition(std::vector<uint8_t>& message);
// Builds a packet from encoded messages.
std::vector<uint8_t> MakePacket(const ClientIdentity& identity, std::span<const std::vector<uint8_t>> messages);
// True unless the packet reports an error. An answer may end before its head does, when there is nothing to tell.
bool IsAcceptingPacket(ByteSpan packet);
// Of packets that follow each other. It is all that is there when the packet claims an impossible size.
ByteSpan FirstPacket(ByteSpan packets);
// The identity is all zero when the packet is too short to have one.
ClientIdentity IdentityOfPacket(ByteSpan packet);
// A packet names its sender by the first bytes of the login, without the login's dashes.
ClientIdentity IdentityOfLogin(std::u16string_view login);
std::u16string LoginOf(const ClientIdentity& identity);
// Hands over the messages in their order, up to the first damaged one. False for a packet that reports an error, has no
// messages or has a damaged one.
bool ParsePacket(ByteSpan packet, const std::function<void(const OnlineMessage&)>& handle);
