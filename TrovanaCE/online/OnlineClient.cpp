#include "online/OnlineClient.h"

#include "TrUtils/Geo.h"
#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/text/Cp1251.h"
#include "core/CoreContext.h"
#include "core/TrApp.h"
#include "platform/Clock.h"
#include "poidata/NewsService.h"

namespace {

// The services fix these lists; they also name codes that this program never sends.
const ChannelInfo kChannels[] = {
    {2010, "DPOI", {7, 8, 13, 43, 44, 40, 41, 42, 46}, 120'000},
    {2011, "ADDP", {8, 13, 49}, 240'000},
    {2012, "MESS", {9, 10, 11, 12, 5, 4, 6, 14, 15}, 60'000, 10'000, 180'000},
    {2013, "MONI", {1, 2, 9, 10, 51}, 55'000},
    {2014, "NEWS", {38}, 300'000},
    {2015, "SOSA", {45}},
    {2016, "TAXI", {1, 48, 50, 21, 20, 31, 23, 26}, 0, 20'000, 180'000},
};
constexpr std::initializer_list<uint32_t> kUrgentCodes = {51, 45, 48, 23, 21, 31, 39, 26, 35, 36};

constexpr std::u16string_view kHistoryFile = u"messhistory.txt", kLoginsFile = u"logins.txt",
                              kProfileFile = u"profile.dat", kZonesFile = u"zones.dat", kObjectsFile = u"operators.txt";

constexpr size_t kLongestLogin = 255;
constexpr int kCategoryCount = 8;
constexpr uint32_t kStepsPerAreaRequest = 4;
constexpr uint32_t kContactsRetryMs = 600'000;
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

ClientIdentity WireIdentity(std::u16string_view identity) {
  ClientIdentity bytes = {};
  WcsToCp1251(identity).copy(bytes.data(), bytes.size());
  return bytes;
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
  history_.Load(ProgramPath(kHistoryFile));
  profile_.Load(ProgramPath(kProfileFile));
  zones_.Load(ProgramPath(kZonesFile));
  monitored_ = LoadMonitoredObjects(ProgramPath(kObjectsFile));
  isStarted_ = true;

  identity_ = IdentityOf(login);
  messages_.Start(WireIdentity(identity_));
  AskAboutAccount(login);
}

void TrOnlineClient::ChangeLogin(std::u16string_view login) {
  using Code = MessageCode;
  if (!isStarted_ || IdentityOf(login) == identity_) return;
  identity_ = IdentityOf(login);
  messages_.ChangeIdentity(WireIdentity(identity_));
  for (const Code code : {Code::kContact, Code::kItemList, Code::kBackupUpload, Code::kBackupItem}) {
    messages_.Withdraw(code);
  }
  users_.Clear();
  ownId_ = UserRecord::kNoId;
  askedBackups_.clear();
  sentRoute_.clear();
  AskAboutAccount(login);
}

void TrOnlineClient::AskAboutAccount(std::u16string_view login) {
  RequestEventsByName(login, 0);
  RequestOwnId();
  RequestContacts();
}

bool TrOnlineClient::SaveFiles() {
  if (!isStarted_) return true;
  bool saved = history_.Save(ProgramPath(kHistoryFile));
  saved &= SaveLogins(users_, ProgramPath(kLoginsFile));
  saved &= profile_.Save(ProgramPath(kProfileFile));
  saved &= zones_.Save(ProgramPath(kZonesFile));
  return saved;
}

void TrOnlineClient::ApplyPagingSetting(bool on) {
  const bool comesOnline = on && isStarted_ && !messages_.IsEnabled();
  messages_.SetEnabled(on);
  // A program that started offline could not ask for its contacts, and the next periodic request is ten minutes away.
  if (comesOnline && users_.IsEmpty()) RequestContacts();
  if (on) return;
  for (int category = 0; category < kCategoryCount; ++category) app_.SetDPoiCategoryPoints(category, {});
}

// A position that waits on a slow channel must not go out after the user has stopped sharing.
void TrOnlineClient::SetServiceMask(uint32_t mask) {
  serviceMask_ = mask;
  if (!(mask & kChannelNews)) {
    messages_.Withdraw(MessageCode::kNews);
    news_.Clear();
    lastNewsTime_ = 0;
  }
  if (!SharesPosition()) {
    messages_.Withdraw(MessageCode::kPosition);
    messages_.Withdraw(MessageCode::kEvents);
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

// What can't be queued now is built again by a later step.
void TrOnlineClient::PeriodicStep() {
  app_.GetRouteWaypoints(report_);
  std::vector<EventRecord> route = EventsOf(report_);
  const bool hasNewRoute = !std::ranges::equal(route, sentRoute_, EventRecordsMatch);

  if (ownId_ == UserRecord::kNoId) RequestOwnId();
  if (SharesPosition()) {
    if (hasNewRoute) SendPendingEvents(sentRoute_ = std::move(route));
    ReportOwnPosition();
  }
  if (serviceMask_ & kChannelNews) RequestNews(hasNewRoute && !app_.GetReplayState() ? report_.position : GeoPoint{});
  SendAdDisplayStats();
  RequestTaxiTariffs();
  if (steps_++ % kStepsPerAreaRequest == 0) RequestArea(hasNewRoute);
  if (serviceMask_ & kChannelMonitoring) {
    for (const MonitoredObject& object : monitored_) RequestEventsByName(object.name, object.itemsTime);
  }
  if (serviceMask_ & kChannelContacts) PollContacts();
  notes_.RemoveExpired();
}

void TrOnlineClient::ReportOwnPosition() {
  if (app_.GetReplayState()) return;
  uint32_t flags = options_ & ~kReportHasFix;
  if (report_.isFix) flags |= kReportHasFix;
  if (report_.hasRoute) flags |= kReportHasRoute;
  SendPosition(report_.position, flags, report_.speedKmh);
}

// The services are asked about the area on the screen. With a new route they are asked about the car's position, unless
// the map shows another place.
void TrOnlineClient::RequestArea(bool hasNewRoute) {
  const GeoPoint centre = app_.GetCameraState(), position = report_.position;
  const bool takesPosition =
      !centre.IsSet() || (hasNewRoute && position.IsSet() && GeoDistanceM(centre, position) <= kLookingElsewhereM);
  const GeoPoint point = takesPosition ? position : centre;
  if (!point.IsSet()) return;
  RequestAreaPoi(point);
  RequestTextDPoi(point);
}

void TrOnlineClient::PollContacts() {
  if (users_.IsEmpty() && platform::TickCount() - contactsAskedTick_ > kContactsRetryMs) RequestContacts();
  RequestOperators();
  if (!(serviceMask_ & kChannelMonitoring)) return;
  const TimeParts now = NowLocal();
  for (const UserRecord& user : users_.Users()) {
    if (user.IsPollDue(DayTime{now.hour, now.minute}.Minutes())) RequestEventsById(user.id, user.itemsTime);
  }
}
