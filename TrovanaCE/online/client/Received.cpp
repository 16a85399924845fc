// Dispatches each received message, and handles positions, item lists, backups, news and tariffs.
#include "TrUtils/files/ByteStream.h"
#include "core/TrApp.h"
#include "online/OnlineClient.h"
#include "online/client/PromptQueue.h"
#include "poidata/NewsService.h"
#include "poidata/users/VersionedFile.h"

using enum FieldId;

namespace {

std::optional<MapNote> ReadMapNote(ByteSpan bytes) {
  MemoryReader stream(bytes.data(), bytes.size());
  MapNote note;
  stream.ReadValue(note.id);
  stream.ReadValue(note.point);
  if (!stream.ReadValue(note.expiry)) return std::nullopt;
  stream.ReadText(note.text);
  return note;
}

NewsItem ReadNewsItem(ByteStream& stream) {
  NewsItem item;
  stream.ReadValue(item.id);
  stream.ReadValue(item.time);
  for (std::u16string* text : {&item.caption, &item.text, &item.address}) stream.ReadText(*text);
  uint32_t length = 0;
  stream.ReadCount(length, 1);
  item.bytes.resize(length);
  stream.Read(item.bytes.data(), length);
  return item;
}

}  // namespace

void TrOnlineClient::Dispatch(const OnlineMessage& message) {
  using Code = MessageCode;
  using Client = TrOnlineClient;
  static constexpr struct {
    Code code;
    void (Client::*handle)(const OnlineMessage&);
  } kHandlers[] = {
      {Code::kPosition, &Client::OnPositions},
      {Code::kText, &Client::OnTextMessage},
      {Code::kCategoryPoints, &Client::OnCategoryPoints},
      {Code::kItemList, &Client::OnItemList},
      {Code::kRouteOffer, &Client::OnRouteOffer},
      {Code::kAnswer, &Client::OnLoginAnswer},
      {Code::kAdvPoiList, &Client::OnAdvPoiList},
      {Code::kBackupItem, &Client::OnBackupItem},
      {Code::kMapNote, &Client::OnMapNote},
      {Code::kNews, &Client::OnNews},
      {Code::kDPoiNotice, &Client::OnDPoiNotice},
      {Code::kTextDPoi, &Client::OnTextDPoi},
      {Code::kDPoiData, &Client::OnDPoiData},
      {Code::kDPoiLayer, &Client::OnDPoiLayer},
      {Code::kAdvPoi, &Client::OnAdvPoi},
      {Code::kTaxiTariff, &Client::OnTaxiTariff},
      {Code::kContact, &Client::OnContactMessage},
  };
  for (const auto& row : kHandlers) {
    if (row.code == message.code) (this->*row.handle)(message);
  }
}

void TrOnlineClient::OnPositions(const OnlineMessage& message) {
  const PositionReport report{.flags = static_cast<uint32_t>(message.Int(kKind).value_or(0)),
                              .time = message.Real(kTime).value_or(0),
                              .shownTime = message.Real(kSecondTime).value_or(0),
                              .point = {message.Int(kLatitude).value_or(0) / kWireUnitsPerDegree,
                                        message.Int(kLongitude).value_or(0) / kWireUnitsPerDegree}};
  const int32_t id = message.Int(kUser, FieldKind::kInt).value_or(UserRecord::kNoId);
  if (const auto key = message.Text(kUser)) {
    users_.UpdatePositionByKey(*key, report);
  } else if (id != UserRecord::kNoId) {
    users_.UpdatePositionById(id, report);
  }
}

void TrOnlineClient::OnItemList(const OnlineMessage& message) {
  const auto name = message.Text(kUser);
  const int32_t kind = message.Int(kKind).value_or(0);
  if (!name || kind == -1) return;
  const double time = message.Real(kTime).value_or(0);
  const auto blob = message.Blob(kData);
  if (UserRecord* user = users_.FindByKey(*name)) user->itemsTime = time;
  if (kind == kUserItems && blob) users_.SetUserItems(*name, RecordsOf<EventRecord>(*blob));
  if (kind != kObjectUpdates) return;
  for (MonitoredObject& object : monitored_) {
    if (object.name == *name) object.itemsTime = time;
  }
  if (auto note = blob ? ReadMapNote(*blob) : std::nullopt) notes_.Add(std::move(*note));
}

void TrOnlineClient::OnMapNote(const OnlineMessage& message) {
  constexpr int32_t kLongAgo = 5;
  notes_.Add({.id = static_cast<uint32_t>(message.Int(kKind).value_or(0)),
              .point = {message.Real(kRealLatitude).value_or(0), message.Real(kRealLongitude).value_or(0)},
              .expiry = static_cast<double>(message.Int(kDuration).value_or(kLongAgo)),
              .text = message.Text(kText).value_or(u"")});
}

void TrOnlineClient::OnLoginAnswer(const OnlineMessage& message) {
  const auto login = message.Text(kUser);
  if (login && message.Int(kKind).value_or(0) != 0) users_.SetOwnLogin(*login);
}

void TrOnlineClient::OnBackupItem(const OnlineMessage& message) {
  const std::u16string name = message.Text(kText).value_or(u"");
  const auto asked = askedBackups_.find(name);
  if (asked == askedBackups_.end() || message.Text(kUser).value_or(identity_) != identity_) return;
  askedBackups_.erase(asked);
  app_.SaveBackupItem(name, message.Blob(kData).value_or(ByteSpan()));
}

void TrOnlineClient::OnTransferDone(std::span<const MessageCode> sent, bool isAccepted) {
  const auto carried = [&](MessageCode code) { return std::ranges::count(sent, code) > 0; };
  // A refused packet isn't sent again, and whoever has called for help or for a taxi must not wait in vain.
  if (!isAccepted &&
      std::ranges::any_of(std::array{MessageCode::kSos, MessageCode::kTaxiOrder, MessageCode::kText}, carried)) {
    prompts_.Add({u"@say_server_refused"});
  }
  if (!carried(MessageCode::kBackupUpload) && (isAccepted || !carried(MessageCode::kBackupItem))) return;
  if (!isAccepted) askedBackups_.clear();
  const std::u16string text = isAccepted ? u"@say_data_send_succes" : u"@say_server_connection_off";
  if (prompts_.IsShowing()) return prompts_.Add({text});
  app_.ShowMessage(text);
}

void TrOnlineClient::OnNews(const OnlineMessage& message) {
  const auto blob = message.Blob(kData);
  if (!blob || !(serviceMask_ & kChannelNews)) return;
  MemoryReader stream(blob->data(), blob->size());
  stream.Get<uint32_t>();  // The first word has no meaning.
  for (NewsItem& item : ReadCounted<std::vector<NewsItem>>(stream, ReadNewsItem)) {
    lastNewsTime_ = item.time;
    news_.items.push_back(std::move(item));
  }
}

void TrOnlineClient::OnTaxiTariff(const OnlineMessage& message) {
  const auto number = [&](FieldId id) { return message.Int(id).value_or(0); };
  if (!hooks.setTariff) return;
  hooks.setTariff({number(kVariant), number(kMinimumPrice), number(kIncludedKm), number(kPricePerKm),
                   message.Text(kName).value_or(u"")});
}
