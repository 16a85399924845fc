// Every message that the client sends, with its fields in the order of the wire.
//
// A periodic request replaces its predecessor or is dropped as a duplicate, so that time offline never fills a channel.
#include "TrUtils/NumCast.h"
#include "TrUtils/TimeUtils.h"
#include "core/TrApp.h"
#include "online/OnlineClient.h"
#include "platform/Clock.h"

using enum FieldId;
using Code = MessageCode;
using Operation = ContactOperation;

namespace {

constexpr int kCategoryCount = 7;

struct AreaRequestEntry {
  uint32_t unused = 0;
  int32_t subKey = -1;
  uint32_t category = 0;
};
static_assert(sizeof(AreaRequestEntry) == 12 && sizeof(AdvPoiCode) == 8);

OutgoingMessage RoadReport(Code code, std::u16string_view chartTitle, GeoPoint position, int32_t kind) {
  return OutgoingMessage(code)
      .Int(kKind, kind)
      .Position(position)
      .TextOrAbsent(kName, chartTitle)
      .Real(kTime, OleNow());
}

}  // namespace

// ---- Text messages

bool TrOnlineClient::SendText(std::u16string_view recipient, std::u16string_view text, GeoPoint position,
                              int32_t kind) {
  OutgoingMessage message(Code::kText);
  message.Text8(kLogin, recipient).TextOrAbsent(kText, text).Int(kKind, kind).Position(position);
  if (!messages_.SendSoon(message)) return false;
  history_.Add({OleNow(), Code::kText, std::u16string(recipient), std::u16string(text), true});
  return true;
}

bool TrOnlineClient::SendTextToUsers(std::span<const int32_t> ids, std::u16string_view text, GeoPoint position,
                                     int32_t kind) {
  OutgoingMessage message(Code::kText);
  message.Array(kUser, sizeof(int32_t), BytesOf(ids)).TextOrAbsent(kText, text).Int(kKind, kind).Position(position);
  if (ids.empty() || !messages_.SendSoon(message)) return false;
  for (const int32_t id : ids) {
    const UserRecord* user = users_.FindById(id);
    if (user) history_.Add({OleNow(), Code::kText, user->nickname, std::u16string(text), true});
  }
  return true;
}

bool TrOnlineClient::AnswerRouteOffer(std::u16string_view sender, bool accepted) {
  return messages_.Send(OutgoingMessage(Code::kAnswer).Text8(kLogin, sender).Int(kKind, accepted));
}

// ---- Contacts

bool TrOnlineClient::RequestContact(std::u16string_view login, std::u16string_view myName, int32_t permissions) {
  return !login.empty() && messages_.Send(OutgoingMessage(Operation::kRequest)
                                              .Text(kLogin, login)
                                              .TextOrAbsent(kName, myName)
                                              .Int(kKind, permissions));
}

bool TrOnlineClient::AnswerContactRequest(std::u16string_view login, std::u16string_view myName, int32_t permissions,
                                          int32_t id, bool accepted) {
  OutgoingMessage message(Operation::kAnswer);
  message.Text(kLogin, login).Int(kKind, permissions).TextOrAbsent(kName, myName);
  return messages_.Send(message.IntIfSet(kUser, id).Int(kVariant, accepted));
}

bool TrOnlineClient::AddContact(std::u16string_view login, std::u16string_view name, int32_t flags, int32_t id) {
  if (name.empty() || (login.empty() && id == UserRecord::kNoId)) return false;
  return messages_.Send(OutgoingMessage(Operation::kAdd)
                            .TextOrAbsent(kLogin, login)
                            .Text(kName, name)
                            .Int(kKind, flags)
                            .IntIfSet(kUser, id));
}

bool TrOnlineClient::RequestContacts(int32_t id) {
  contactsAskedTick_ = platform::TickCount();
  OutgoingMessage message(Code::kContact);
  message.IntIfSet(kUser, id).Int(kOperation, static_cast<int32_t>(Operation::kList));
  return messages_.Send(message, MsgClient::kDropIdentical);
}

bool TrOnlineClient::DeleteContact(int32_t id) {
  return messages_.Send(OutgoingMessage(Operation::kDelete).Int(kUser, id));
}

bool TrOnlineClient::ContactAction(int32_t id, int32_t permissions) {
  return messages_.Send(OutgoingMessage(Operation::kGrant).Int(kUser, id).Int(kKind, permissions));
}

bool TrOnlineClient::UpdateContact(const UserRecord& user, uint32_t changes) {
  if (changes == 0) return false;
  OutgoingMessage message(Operation::kUpdate);
  message.Int(kUser, user.id);
  if (changes & kChangedName) message.Text(kName, user.name);
  if (changes & kChangedFlags) message.Int(kKind, user.flags);
  if (changes & kChangedAvatar) message.Int(kAvatar, user.isWoman);
  return messages_.Send(message);
}

bool TrOnlineClient::SendContactData(ByteSpan data) {
  return messages_.Send(OutgoingMessage(Operation::kForwardData).Int(kVariant, 0).Blob(kData, data));
}

bool TrOnlineClient::RequestOwnId() {
  return messages_.Send(OutgoingMessage(Operation::kOwnId), MsgClient::kDropIdentical);
}

bool TrOnlineClient::RequestOperators() {
  OutgoingMessage message(Operation::kOperators);
  if (serviceMask_ & kChannelMonitoring) message.Int(kKind, kObjectUpdates);
  return messages_.Send(message, MsgClient::kDropIdentical);
}

// ---- The own position and route, and those of others

bool TrOnlineClient::SendPosition(GeoPoint position, uint32_t flags, double speedKmh) {
  OutgoingMessage message(Code::kPosition);
  if (flags & kReportHasFix) message.Position(position).Int(kSpeed, SaturateCast<int32_t>(std::max(speedKmh, 0.0)));
  message.Real(kTime, OleNow()).Int(kKind, static_cast<int32_t>(flags));
  return messages_.Send(message, MsgClient::kReplaceSameCode);
}

bool TrOnlineClient::SendPendingEvents(std::span<const EventRecord> events) {
  constexpr int32_t kValidMinutes = 24 * 60;
  if (events.empty()) return false;
  OutgoingMessage message(Code::kEvents);
  message.Real(kSecondTime, OleNow()).Int(kKind, kUserItems).Int(kDuration, kValidMinutes);
  return messages_.Send(message.Blob(kData, BytesOf(events)).Int(kOperation, 1), MsgClient::kReplaceSameCode);
}

bool TrOnlineClient::RequestEventsByName(std::u16string_view name, double time) {
  return messages_.Send(
      OutgoingMessage(Code::kItemList).Text8(kUser, name).Real(kSecondTime, time).Int(kKind, kObjectUpdates),
      MsgClient::kDropIdentical);
}

bool TrOnlineClient::RequestEventsById(int32_t id, double time) {
  return messages_.Send(
      OutgoingMessage(Code::kItemList).Int(kUser, id).Real(kSecondTime, time).Int(kKind, kObjectUpdates),
      MsgClient::kDropIdentical);
}

// ---- Road reports, advertised places and news

bool TrOnlineClient::SendDPoiReport(std::u16string_view chartTitle, GeoPoint position, int32_t kind) {
  return messages_.SendSoon(RoadReport(Code::kRoadReport, chartTitle, position, kind));
}

bool TrOnlineClient::SendTextDPoi(std::u16string_view chartTitle, GeoPoint position, std::u16string_view text,
                                  int32_t kind) {
  return messages_.SendSoon(RoadReport(Code::kTextReport, chartTitle, position, kind)
                                .TextOrAbsent(kText, text)
                                .Int(kLanguage, app_.GetLanguageId()));
}

bool TrOnlineClient::RequestDPoiCategories(std::u16string_view chartTitle) {
  for (int category = 1; category <= kCategoryCount; ++category) {
    if (!IsSubscribed(category)) continue;
    OutgoingMessage message(Code::kDPoiData);
    message.Int(kKind, category).Real(kSecondTime, 0).TextOrAbsent(kName, chartTitle);
    if (!messages_.Send(message, MsgClient::kDropIdentical)) return false;
  }
  return true;
}

bool TrOnlineClient::RequestAreaPoi(GeoPoint point) {
  std::vector<AreaRequestEntry> categories;
  for (int category = 1; category <= kCategoryCount; ++category) {
    if (IsSubscribed(category)) categories.push_back({.category = static_cast<uint32_t>(category)});
  }
  OutgoingMessage reports(Code::kDPoiLayer);
  reports.Position(point).Array(kRecords, sizeof(AreaRequestEntry), BytesOf<AreaRequestEntry>(categories));
  const bool isQueued = messages_.Send(reports, MsgClient::kReplaceSameCode);

  OutgoingMessage places(Code::kAdvPoiList);
  places.Position(point).Int(kVariant, kAdvertisingFormat).Int(kOperation, 1);
  const std::vector<AdvPoiCode> known = app_.AdvPoiLayerGet();
  if (!known.empty()) places.Array(kPoints, sizeof(AdvPoiCode), BytesOf<AdvPoiCode>(known));
  messages_.Send(places, MsgClient::kReplaceSameCode);
  return isQueued;
}

bool TrOnlineClient::RequestTextDPoi(GeoPoint point) {
  std::vector<uint8_t> knownKeys;
  app_.TextDPoiLayerSet(knownKeys);
  return messages_.Send(
      OutgoingMessage(Code::kTextDPoi).Position(point).Array(kRecords, sizeof(AreaRequestEntry), knownKeys),
      MsgClient::kReplaceSameCode);
}

void TrOnlineClient::SendAdDisplayStats() {
  if (!hooks.takeAdStats) return;
  for (const AdStatsReport& page : hooks.takeAdStats()) {
    OutgoingMessage message(Code::kAdvPoi);
    message.Text(kName, page.key).Real(kTime, AdDisplayStats::LocalNow()).Int(kCode, page.slot);
    messages_.Send(message.Int(kVariant, kAdvertisingFormat)
                       .Int(kDuration, AdDisplayStats::kSlotMinutes)
                       .Blob(kData, page.payload));
  }
}

bool TrOnlineClient::RequestNews(GeoPoint position) {
  return messages_.Send(
      OutgoingMessage(Code::kNews).Real(kSecondTime, lastNewsTime_).Int(kOperation, 1).Position(position),
      MsgClient::kReplaceSameCode);
}

// ---- Backup

bool TrOnlineClient::UploadBackupItem(std::u16string_view name, ByteSpan data) {
  return !data.empty() &&
         messages_.SendSoon(
             OutgoingMessage(Code::kBackupUpload).Text8(kUser, identity_).Text8(kText, name).Blob(kData, data));
}

bool TrOnlineClient::RequestBackupItem(std::u16string_view name) {
  if (!messages_.SendSoon(OutgoingMessage(Code::kBackupItem).Text8(kUser, identity_).Text8(kText, name))) return false;
  askedBackups_.emplace(name);
  return true;
}

// ---- Help and taxi

bool TrOnlineClient::SendSos(int32_t kind, std::u16string_view name, std::u16string_view phone,
                             std::u16string_view comment, GeoPoint position) {
  OutgoingMessage message(Code::kSos);
  message.Int(kOperation, kind).TextOrAbsent(kName, name).TextOrAbsent(kPhone, phone).TextOrAbsent(kText, comment);
  return messages_.Send(message.Position(position));
}

bool TrOnlineClient::SendTaxiOrder(std::u16string_view name, std::u16string_view phone, std::u16string_view comment,
                                   double time, int32_t price, bool sober, ByteSpan route) {
  OutgoingMessage message(Code::kTaxiOrder);
  message.Int(kOperation, sober);
  for (const auto& [field, text] : {std::pair(kName, name), {kPhone, phone}, {kText, comment}}) {
    if (!text.empty()) message.Text(field, text);
  }
  route.empty() ? message.Absent(kData) : message.Blob(kData, route);
  return messages_.Send(message.Real(kSecondTime, time).Int(kPrice, price));
}

// Nothing polls the taxi channel, and the tariff is needed before the first order, so this request forces an exchange.
bool TrOnlineClient::RequestTaxiTariffs() {
  return hooks.isTariffRequestDue && hooks.isTariffRequestDue() &&
         messages_.SendSoon(OutgoingMessage(Code::kTaxiTariff), MsgClient::kDropIdentical);
}
