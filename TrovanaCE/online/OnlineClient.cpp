#include "online/OnlineClient.h"

#include <utility>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/text/Cp1251.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "online/client/PromptQueue.h"
#include "platform/Clock.h"
#include "poidata/NewsService.h"
#include "poidata/users/VersionedFile.h"
#include "skin/TrResources.h"

using enum FieldId;
using Code = MessageCode;

namespace {

// The services fix these lists; they also name codes that this program never sends.
const ChannelInfo kChannels[] = {
    {2010, "DPOI", {7, 8, 13, 43, 44, 40, 41, 42, 46}, 120'000},
    {2011, "ADDP", {8, 13, 49}, 240'000},
    {2012, "MESS", {9, 10, 11, 12, 5, 4, 6, 14, 15}, 60'000, 10'000, 180'000},
    {2013, "MONI", {1, 2, 9, 10, 51}, 55'000},
    {2014, "NEWS", {38}, 300'000},
    {2015, "SOSA", {45}, 0, 30'000, 180'000, true},
    {2016, "TAXI", {1, 48, 50, 21, 20, 31, 23, 26}, 0, 20'000, 180'000},
};
constexpr std::initializer_list<uint32_t> kUrgentCodes = {51, 45, 48, 23, 21, 31, 39, 26, 35, 36};

constexpr std::u16string_view kHistoryFile = u"messhistory.txt", kLoginsFile = u"logins.txt",
                              kProfileFile = u"profile.dat", kZonesFile = u"zones.dat", kObjectsFile = u"operators.txt",
                              kUnsentFile = u"unsent.dat", kQuestionsFile = u"questions.dat";

constexpr size_t kLongestLogin = 255;
constexpr int kCategoryCount = 8;
constexpr uint32_t kStepsPerAreaRequest = 4;
constexpr double kLookingElsewhereM = 1000;

std::vector<EventRecord> EventsOf(const RouteReport& report) {
  std::vector<EventRecord> events;
  for (const RouteReport::Waypoint& waypoint : report.waypoints) {
    events.emplace_back(waypoint.point, waypoint.arrival).SetName(waypoint.name);
  }
  return events;
}

std::u16string IdentityOf(std::u16string_view login) {
  std::string bytes = WcsToCp1251(login.substr(0, kLongestLogin));
  std::erase(bytes, '-');
  return Cp1251ToWcs(bytes);
}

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

std::u16string CallAgainQuestion() {
  return Localize(u"@ask_sos_again", u"Your call for help may not have got through. Call again?");
}

}  // namespace

TrOnlineClient* GetOnlineClient() {
  const WorkSpace* workSpace = GetCoreContext().workSpace;
  return workSpace ? workSpace->GetOnlineClient() : nullptr;
}

// ---- Starting and saving

TrOnlineClient::TrOnlineClient(TrApp& app, SrvProtProcessManager& manager, PromptQueue& prompts, NewsService& news)
    : app_(app), prompts_(prompts), news_(news), notes_(app), messages_(*this, manager) {
  for (const ChannelInfo& channel : kChannels) messages_.AddChannel(channel);
  messages_.AddUrgentCodes(kUrgentCodes);
}

void TrOnlineClient::Start(std::u16string_view login) {
  texts.history.Load(ProgramPath(kHistoryFile));
  profile_.Load(ProgramPath(kProfileFile));
  contacts.questions.Load(ProgramPath(kQuestionsFile));
  contacts.zones.Load(ProgramPath(kZonesFile));
  monitored_ = LoadMonitoredObjects(ProgramPath(kObjectsFile));
  isStarted_ = true;

  identity_ = IdentityOf(login);
  messages_.KeepUnsent(ProgramPath(kUnsentFile), {Code::kContact, Code::kText, Code::kSos, Code::kTaxiOrder});
  messages_.Start(IdentityOfLogin(login));
  AskAboutAccount(login);
}

void TrOnlineClient::AskUser(std::u16string_view question, const std::function<void(MessageAnswer)>& onAnswer) {
  prompts_.Add({.text = std::u16string(question),
                .button1 = Localize(u"@g_yes", u"Yes"),
                .button2 = Localize(u"@g_no", u"No"),
                .onAnswer = onAnswer});
}

// A call for help that waits may still arrive, so only a "No" takes it back. With the services off nobody keeps trying: the
// form tells which switch to turn on.
void TrOnlineClient::AskAboutHelp() {
  if (!messages_.IsWaiting(Code::kSos)) return;
  const auto question =
      messages_.IsEnabled()
          ? Localize(u"@ask_still_in_need", u"Your call for help may not have got through. Do you still need help?")
          : CallAgainQuestion();
  AskUser(question, [this](MessageAnswer answer) {
    if (answer != MessageAnswer::kNo && messages_.IsEnabled()) return helpLateSince_.reset();
    const bool hasArrived = !messages_.IsWaiting(Code::kSos);
    messages_.Withdraw(Code::kSos);
    if (answer == MessageAnswer::kYes && !hasArrived) app_.ExecuteCommand(nullptr, u"sos_cartug", nullptr);
  });
}

// Nobody wants two taxis, or help that comes hours later. So an order that may not have arrived doesn't go out again by itself:
// the user is asked, and its form still has their name and number. The car's power may go before anybody has read this, so the
// order is kept until the answer.
void TrOnlineClient::GiveUp(MessageCode order) {
  if (!messages_.IsWaiting(order)) return;
  messages_.GiveUp(order);
  const auto question = order == Code::kTaxiOrder
                            ? Localize(u"@ask_taxi_again", u"Your taxi order may not have got through. Order again?")
                            : CallAgainQuestion();
  AskUser(question, [this, order](MessageAnswer answer) {
    messages_.Forget(order);
    const std::u16string_view form = order == Code::kTaxiOrder ? u"taxi_user" : u"sos_cartug";
    if (answer == MessageAnswer::kYes) app_.ExecuteCommand(nullptr, form, nullptr);
  });
}

void TrOnlineClient::GiveUpOrders() {
  for (const Code order : {Code::kSos, Code::kTaxiOrder}) GiveUp(order);
}

void TrOnlineClient::ChangeLogin(std::u16string_view login) {
  if (!isStarted_ || IdentityOf(login) == identity_) return;
  // Somebody else's friends are others, and they must not see the car because this user's did.
  if (!identity_.empty() && SharesPosition()) {
    SetServiceMask(serviceMask_ & ~kChannelContacts);
    app_.SetSettingsChanged();
    prompts_.Add({Localize(u"@say_sharing_ended",
                           u"Your friends see you only when you switch on \"Friends on the map\" again.")});
  }
  if (!identity_.empty() && messages_.HasUnsent(Code::kText)) {
    prompts_.Add(
        {Localize(u"@say_texts_wait", u"Messages that haven't been sent yet wait until their writer logs in again.")});
  }
  identity_ = IdentityOf(login);
  GiveUpOrders();
  messages_.ChangeIdentity(IdentityOfLogin(login));
  contacts.Forget();
  backup.Forget();
  sentRoute_.clear();
  AskAboutAccount(login);
}

void TrOnlineClient::AskAboutAccount(std::u16string_view login) {
  GiveUpOrders();
  contacts.isOutdated = messages_.HasUnsent(Code::kContact);
  contacts.PutQuestions(IdentityOfLogin(login));
  RequestItemsOfObject(login, 0);
  contacts.FetchOwnId();
  contacts.Fetch();
}

bool TrOnlineClient::SaveFiles() {
  if (!isStarted_) return true;
  bool saved = texts.history.SaveNew();
  saved &= messages_.Save();
  saved &= contacts.questions.Save();
  saved &= SaveLogins(contacts.users, ProgramPath(kLoginsFile));
  saved &= profile_.Save(ProgramPath(kProfileFile));
  saved &= contacts.zones.Save(ProgramPath(kZonesFile));
  return saved;
}

void TrOnlineClient::ApplyPagingSetting(bool on) {
  const bool wasOn = messages_.IsEnabled(), comesOnline = on && isStarted_ && !wasOn;
  messages_.SetEnabled(on);
  if (wasOn && !on) {
    AskAboutHelp();
    GiveUp(Code::kTaxiOrder);
  }
  // A program that started offline could not ask for its contacts, and the next periodic request is ten minutes away.
  if (comesOnline && contacts.users.IsEmpty()) contacts.Fetch();
  if (on) return;
  for (int category = 0; category < kCategoryCount; ++category) app_.SetDPoiCategoryPoints(category, {});
}

void TrOnlineClient::SetServiceMask(uint32_t mask) {
  const bool wasSharing = SharesPosition();
  serviceMask_ = mask;
  if (!(mask & kChannelNews)) {
    messages_.Withdraw(Code::kNews);
    news_.Clear();
    lastNewsTime_ = 0;
  }
  if (wasSharing && !SharesPosition()) {
    messages_.WithdrawPosition();
    sentRoute_.clear();
  }
}

void TrOnlineClient::SetServiceBit(int number, bool on) {
  if (number < 1 || number > 32) return;
  const uint32_t bit = 1u << (number - 1);
  SetServiceMask(on ? serviceMask_ | bit : serviceMask_ & ~bit);
}

// ---- The periodic step

bool TrOnlineClient::SharesPosition() const {
  return (serviceMask_ & kChannelOwnPosition) && (serviceMask_ & kChannelContacts);
}

// A periodic request replaces its predecessor or is dropped as a duplicate, so that time offline never fills a channel.
// What can't be queued now is built again by a later step.
void TrOnlineClient::PeriodicStep() {
  app_.GetRouteWaypoints(report_);
  std::vector<EventRecord> route = EventsOf(report_);
  const bool hasNewRoute = !std::ranges::equal(route, sentRoute_, EventRecordsMatch);
  const bool monitors = serviceMask_ & kChannelMonitoring;

  if (contacts.ownId == UserRecord::kNoId) contacts.FetchOwnId();
  if (contacts.isOutdated) contacts.Fetch();
  // The service hears first who may no longer see the car, and only then where it is and goes.
  if (!SharesPosition() || contacts.isOutdated) {
    sentRoute_.clear();
  } else {
    if (hasNewRoute) {
      sentRoute_ = std::move(route);
      ReportRoute();
    }
    ReportPosition();
  }
  if (serviceMask_ & kChannelNews) RequestNews(hasNewRoute && !app_.GetReplayState() ? report_.position : GeoPoint{});
  map.SendAdStats();
  RequestTaxiTariffs();
  if (steps_++ % kStepsPerAreaRequest == 0) RequestArea(hasNewRoute);
  for (const MonitoredObject& object : monitored_) {
    if (monitors) RequestItemsOfObject(object.name, object.itemsTime);
  }
  if (serviceMask_ & kChannelContacts) {
    contacts.Poll(monitors);
    if (monitors) RequestItemsOfContacts();
  }
  notes_.RemoveExpired();
}

void TrOnlineClient::ReportRoute() {
  constexpr int32_t kValidMinutes = 24 * 60;
  if (sentRoute_.empty()) return;
  OutgoingMessage message(Code::kEvents);
  message.Real(kSecondTime, OleNow()).Int(kKind, kUserItems).Int(kDuration, kValidMinutes);
  messages_.Send(message.Blob(kData, BytesOf<EventRecord>(sentRoute_)).Int(kOperation, 1), MsgClient::kReplaceSameCode);
}

void TrOnlineClient::ReportPosition() {
  if (app_.GetReplayState()) return;
  uint32_t flags = options_ & ~kReportHasFix;
  if (report_.isFix) flags |= kReportHasFix;
  if (report_.hasRoute) flags |= kReportHasRoute;
  OutgoingMessage message(Code::kPosition);
  if (report_.isFix) {
    message.Position(report_.position).Int(kSpeed, SaturateCast<int32_t>(std::max(report_.speedKmh, 0.0)));
  }
  message.Real(kTime, OleNow()).Int(kKind, static_cast<int32_t>(flags));
  messages_.Send(message, MsgClient::kReplaceSameCode);
}

void TrOnlineClient::RequestNews(GeoPoint position) {
  messages_.Send(OutgoingMessage(Code::kNews).Real(kSecondTime, lastNewsTime_).Int(kOperation, 1).Position(position),
                 MsgClient::kReplaceSameCode);
}

// Nothing polls the taxi channel, and the tariff is needed before the first order, so this request forces an exchange.
void TrOnlineClient::RequestTaxiTariffs() {
  if (isTariffRequestDue && isTariffRequestDue()) {
    messages_.SendSoon(OutgoingMessage(Code::kTaxiTariff), MsgClient::kDropIdentical);
  }
}

// The services are asked about the area on the screen. With a new route they are asked about the car's position, unless
// the map shows another place.
void TrOnlineClient::RequestArea(bool hasNewRoute) {
  const GeoPoint centre = app_.GetCameraState(), position = report_.position;
  const bool takesPosition =
      !centre.IsSet() || (hasNewRoute && position.IsSet() && GeoDistanceM(centre, position) <= kLookingElsewhereM);
  if (const GeoPoint point = takesPosition ? position : centre; point.IsSet()) map.Request(point);
}

void TrOnlineClient::RequestItemsOfObject(std::u16string_view name, double since) {
  messages_.Send(
      OutgoingMessage(Code::kItemList).Text8(kUser, name).Real(kSecondTime, since).Int(kKind, kObjectUpdates),
      MsgClient::kDropIdentical);
}

void TrOnlineClient::RequestItemsOfContacts() {
  const TimeParts now = NowLocal();
  for (const UserRecord& user : contacts.users.Users()) {
    if (!user.IsPollDue(DayTime{now.hour, now.minute}.Minutes())) continue;
    OutgoingMessage request(Code::kItemList);
    request.Int(kUser, user.id).Real(kSecondTime, user.itemsTime).Int(kKind, kObjectUpdates);
    messages_.Send(request, MsgClient::kDropIdentical);
  }
}

// ---- Help and taxi

bool TrOnlineClient::SendSos(int32_t kind, std::u16string_view name, std::u16string_view phone,
                             std::u16string_view comment, GeoPoint position) {
  OutgoingMessage message(Code::kSos);
  message.Int(kOperation, kind).TextOrAbsent(kName, name).TextOrAbsent(kPhone, phone).TextOrAbsent(kText, comment);
  if (!messages_.Send(message.Position(position))) return false;
  helpLateSince_.reset();  // Whoever calls again wants to hear about this call, too.
  return true;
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

// ---- Receiving

void TrOnlineClient::Dispatch(const OnlineMessage& message) {
  switch (message.code) {
    case Code::kContact:
      return contacts.OnMessage(message);
    case Code::kPosition:
      return contacts.OnPosition(message);
    case Code::kText:
      return texts.OnText(message);
    case Code::kRouteOffer:
      return texts.OnRouteOffer(message);
    case Code::kBackupItem:
      return backup.OnItem(message);
    case Code::kCategoryPoints:
      return map.OnCategoryPoints(message);
    case Code::kCategoryReports:
      return map.OnReports(message);
    case Code::kReportNotice:
      return map.OnNotice(message);
    case Code::kReportsAround:
      return map.OnSnapshot(message);
    case Code::kTextsAround:
      return map.OnTexts(message);
    case Code::kAdvPoiList:
      return map.OnPlaces(message);
    case Code::kAdvPoi:
      return map.OnPlace(message);
    case Code::kItemList:
      return OnItemList(message);
    case Code::kMapNote:
      return OnMapNote(message);
    case Code::kAnswer:
      return OnLoginAnswer(message);
    case Code::kNews:
      return OnNews(message);
    case Code::kTaxiTariff:
      return OnTaxiTariff(message);
    default:
      return;
  }
}

// A refused packet isn't sent again, and whoever has sent a message must not wait in vain.
void TrOnlineClient::OnExchanged(std::span<const MessageCode> sent, ExchangeResult result) {
  (void)texts.history.SaveNew();  // once for all that an answer has brought
  const auto carried = [&](Code code) { return std::ranges::count(sent, code) > 0; };
  constexpr std::array kTold = {Code::kSos, Code::kTaxiOrder, Code::kText, Code::kRoadReport, Code::kTextReport};
  if (result == ExchangeResult::kRefused) {
    if (std::ranges::any_of(kTold, carried))
      prompts_.Add(
          {Localize(u"@say_server_refused", u"The server has refused what you sent. It has not been delivered.")});
    if (carried(Code::kContact)) {
      prompts_.Add(
          {Localize(u"@say_contact_refused", u"The server has refused the change to your friends. It doesn't hold.")});
      contacts.OnChangeRefused();
    }
  }
  // The list has been asked for before each exchange, so it has come when nothing about contacts waits any more.
  if (result == ExchangeResult::kAccepted && !messages_.IsWaiting(Code::kContact)) contacts.isOutdated = false;
  if (carried(Code::kSos)) TellAboutHelp(result);
  if (result == ExchangeResult::kFailed && carried(Code::kTaxiOrder)) GiveUp(Code::kTaxiOrder);
  backup.OnExchanged(sent, result);
}

// A call for help goes out again until it arrives. The user is told the first time that it fails, and when it has arrived.
// After half an hour they are asked whether they still need it. Whoever has switched the services off was asked then.
void TrOnlineClient::TellAboutHelp(ExchangeResult result) {
  constexpr uint32_t kHalfAnHourMs = 1'800'000;
  if (result == ExchangeResult::kAccepted)
    prompts_.Add({Localize(u"@say_sos_delivered", u"Your call for help has got through.")});
  if (result != ExchangeResult::kFailed || !messages_.IsEnabled()) return;
  const uint32_t now = platform::TickCount();
  if (!helpLateSince_) {
    helpLateSince_ = now;
    prompts_.Add(
        {Localize(u"@say_sos_delayed", u"Your call for help hasn't got through yet. The program keeps trying.")});
  } else if (now - *helpLateSince_ > kHalfAnHourMs && !prompts_.IsShowing()) {
    AskAboutHelp();
  }
}

void TrOnlineClient::OnItemList(const OnlineMessage& message) {
  const auto name = message.Text(kUser);
  const int32_t kind = message.Int(kKind).value_or(0);
  if (!name || kind == -1) return;
  const double time = message.Real(kTime).value_or(0);
  const auto blob = message.Blob(kData);
  if (UserRecord* user = contacts.users.FindByKey(*name)) user->itemsTime = time;
  if (kind == kUserItems && blob) contacts.users.SetUserItems(*name, RecordsOf<EventRecord>(*blob));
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
  if (login && message.Int(kKind).value_or(0) != 0) contacts.users.SetOwnLogin(*login);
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
  if (!setTariff) return;
  setTariff({number(kVariant), number(kMinimumPrice), number(kIncludedKm), number(kPricePerKm),
             message.Text(kName).value_or(u"")});
}
