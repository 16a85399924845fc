// The program's one client of the community's services: positions, messages and contacts, road reports, advertised places,
// news, backups, SOS and taxi orders.
//
// What is sent waits on its channel and goes with that channel's next exchange. So every sender answers true when its
// message has been queued, and false when the services are switched off or the channel is full: then nobody may say "sent".
// What arrives goes to the users list, the history, the news service and the application's layers, and questions go to the
// prompt queue. Points are in degrees and may be unset; times are days since 1899-12-30. Core thread only.
//
// The sources: OnlineClient.cpp (life and periodic step), client/Outgoing.cpp, client/Received.cpp, client/ReceivedForMap.cpp
// and TrMessaging/PagingService.cpp (messages, offers and contact requests, with their prompts).
#pragma once

#include "core/AppTypes.h"
#include "online/client/MapNotes.h"
#include "online/client/MessageHistory.h"
#include "online/client/MsgClient.h"
#include "online/client/UserProfile.h"
#include "poidata/ads/AdDisplayStats.h"
#include "poidata/users/UsersList.h"

class NewsService;
class PromptQueue;
class TrApp;

// The user's consent to a contact request.
struct ContactGrant {
  uint8_t permissions = 0;
  std::u16string myName;
};

struct ServedTariff {
  int32_t kind = 0;
  int32_t minimumPrice = 0;
  int32_t includedKm = 0;
  int32_t pricePerKm = 0;
  std::u16string name;
};

// What the client needs of screens and of other services. Each may be empty, which counts as the answer "nothing".
struct OnlineHooks {
  // Empty unless the user confirmed.
  std::function<std::optional<ContactGrant>(std::u16string_view requester)> askPermission;
  std::function<std::optional<std::u16string>(std::u16string_view login, std::u16string_view proposal)> askContactName;
  std::function<bool()> isTariffRequestDue;
  std::function<void(const ServedTariff&)> setTariff;
  // The reports of a half hour that has just ended; none at any other time.
  std::function<std::vector<AdStatsReport>()> takeAdStats;
};

class TrOnlineClient final : private MsgClientOwner {
public:
  static constexpr int32_t kPlainText = 20;  // This is the kind of an ordinary text message.
  enum ContactChange : uint32_t { kChangedFlags = 1, kChangedName = 2, kChangedAvatar = 4 };

  // All must outlive it.
  TrOnlineClient(TrApp& app, SrvProtProcessManager& manager, PromptQueue& prompts, NewsService& news);

  // ---- Starting and saving
  // Reads the client's files from the program's folder and begins to poll. Without its dashes the login is the identity.
  void Start(std::u16string_view login);
  // Goes on as another user. The old user's contacts are forgotten, and what was queued about them or about their backups
  // is dropped. It does nothing before the start, or when the identity stays the same.
  void ChangeLogin(std::u16string_view login);
  // Writes nothing before the start.
  [[nodiscard]] bool SaveFiles();
  void ApplyPagingSetting(bool on);
  bool IsEnabled() const { return messages_.IsEnabled(); }

  // ---- State
  uint32_t GetServiceMask() const { return serviceMask_; }  // It is made of OnlineChannel's bits.
  // The own position and route are reported only while kChannelOwnPosition and kChannelContacts are both set.
  void SetServiceMask(uint32_t mask);
  void SetServiceBit(int number, bool on);  // The bits count from 1.
  // The options word travels with every position report.
  uint32_t GetOptions(uint32_t mask) const { return options_ & mask; }
  void SetOptions(uint32_t mask, uint32_t value) { options_ = (options_ & ~mask) | value; }
  int32_t GetOwnId() const { return ownId_; }  // It is -1 until the service has sent it.
  UsersList& GetUsers() { return users_; }
  const MessageHistory& GetHistory() const { return history_; }
  const UserProfile& GetProfile() const { return profile_; }
  PromptQueue& GetPrompts() { return prompts_; }

  // ---- Text messages. Those that were queued enter the history.
  bool SendText(std::u16string_view recipient, std::u16string_view text, GeoPoint position = {},
                int32_t kind = kPlainText);
  bool SendTextToUsers(std::span<const int32_t> ids, std::u16string_view text, GeoPoint position = {},
                       int32_t kind = kPlainText);
  bool AnswerRouteOffer(std::u16string_view sender, bool accepted);

  // ---- Contacts. Permissions are ContactPermission's bits, and an id may be -1.
  bool RequestContact(std::u16string_view login, std::u16string_view myName, int32_t permissions);
  bool AnswerContactRequest(std::u16string_view login, std::u16string_view myName, int32_t permissions, int32_t id,
                            bool accepted);
  bool AddContact(std::u16string_view login, std::u16string_view name, int32_t flags, int32_t id);
  bool RequestContacts(int32_t id = UserRecord::kNoId);
  bool DeleteContact(int32_t id);
  bool ContactAction(int32_t id, int32_t permissions);  // Sets what the contact is granted.
  bool UpdateContact(const UserRecord& user, uint32_t changes);
  bool SendContactData(ByteSpan data);
  void ShowContactRequestPrompt(std::u16string_view login, std::u16string_view name, int32_t id, uint32_t flags);

  // ---- Reports from the road
  bool SendDPoiReport(std::u16string_view chartTitle, GeoPoint position, int32_t kind);
  bool SendTextDPoi(std::u16string_view chartTitle, GeoPoint position, std::u16string_view text, int32_t kind);
  bool RequestDPoiCategories(std::u16string_view chartTitle);

  // ---- Backup
  // When the service has taken the item, the application stops waiting and the user is told.
  bool UploadBackupItem(std::u16string_view name, ByteSpan data);
  // The answer goes to TrApp::SaveBackupItem, once. Items that weren't asked for, or are somebody else's, never do.
  bool RequestBackupItem(std::u16string_view name);
  bool IsBackupUnderWay() const { return !askedBackups_.empty() || messages_.IsWaiting(MessageCode::kBackupUpload); }

  // ---- Help and taxi. An empty text counts as none.
  bool SendSos(int32_t kind, std::u16string_view name, std::u16string_view phone, std::u16string_view comment,
               GeoPoint position);
  // The route is given without its length word.
  bool SendTaxiOrder(std::u16string_view name, std::u16string_view phone, std::u16string_view comment, double time,
                     int32_t price, bool sober, ByteSpan route);

  // ---- Receiving
  void Dispatch(const OnlineMessage& message) override;

  OnlineHooks hooks;

private:
  void AskAboutAccount(std::u16string_view login);

  // These make up the periodic step.
  void PeriodicStep() override;
  bool SharesPosition() const;
  void ReportOwnPosition();
  void RequestArea(bool hasNewRoute);
  void PollContacts();
  bool SendPosition(GeoPoint position, uint32_t flags, double speedKmh);
  bool SendPendingEvents(std::span<const EventRecord> events);
  bool RequestAreaPoi(GeoPoint point);
  bool RequestTextDPoi(GeoPoint point);
  bool RequestEventsByName(std::u16string_view name, double time);
  bool RequestEventsById(int32_t id, double time);
  bool RequestNews(GeoPoint position);
  bool RequestOwnId();
  bool RequestOperators();
  bool RequestTaxiTariffs();
  void SendAdDisplayStats();

  // These handle the received messages.
  void OnTransferDone(std::span<const MessageCode> sent, bool isAccepted) override;
  void OnPositions(const OnlineMessage& message);
  void OnItemList(const OnlineMessage& message);
  void OnMapNote(const OnlineMessage& message);
  void OnLoginAnswer(const OnlineMessage& message);
  void OnBackupItem(const OnlineMessage& message);
  void OnNews(const OnlineMessage& message);
  void OnTaxiTariff(const OnlineMessage& message);
  bool IsSubscribed(int32_t category) const;
  void OnCategoryPoints(const OnlineMessage& message);
  void OnDPoiData(const OnlineMessage& message);
  void OnDPoiNotice(const OnlineMessage& message);
  void OnDPoiLayer(const OnlineMessage& message);
  void OnTextDPoi(const OnlineMessage& message);
  void OnAdvPoiList(const OnlineMessage& message);
  void OnAdvPoi(const OnlineMessage& message);

  // These belong to the paging service.
  struct Contact {
    std::u16string login;
    std::u16string name;
    int32_t id;
  };
  void OnTextMessage(const OnlineMessage& message);
  void OnRouteOffer(const OnlineMessage& message);
  void OnContactMessage(const OnlineMessage& message);
  void OnContactRecord(const Contact& contact, const OnlineMessage& message);
  void OnDeletedByUser(int32_t id);
  void ShowTextMessagePrompt(const std::u16string& sender, std::u16string_view text, int32_t kind);
  void ShowRouteOfferPrompt(const std::u16string& sender, std::span<const EventRecord> points,
                            std::u16string_view text);
  void ShowContactAnswerPrompt(const Contact& contact, std::u16string_view text, bool accepted);
  void OnRouteOfferAnswered(MessageAnswer answer, const std::u16string& sender, std::span<const GeoPoint> points);
  void OnContactRequestAnswered(MessageAnswer answer, const Contact& contact);
  void NameNewContact(const Contact& contact);

  TrApp& app_;
  PromptQueue& prompts_;
  NewsService& news_;

  std::u16string identity_;
  bool isStarted_ = false;
  int32_t ownId_ = UserRecord::kNoId;
  uint32_t serviceMask_ = 0;
  uint32_t options_ = 0;
  uint32_t steps_ = 0;
  uint32_t contactsAskedTick_ = 0;
  double lastNewsTime_ = 0;
  RouteReport report_;
  std::vector<EventRecord> sentRoute_;
  std::multiset<std::u16string> askedBackups_;

  ZonesStore zones_;
  UsersList users_{zones_};
  MessageHistory history_;
  UserProfile profile_;
  std::vector<MonitoredObject> monitored_;
  MapNotes notes_;
  MsgClient messages_;
};

// Returns the program's client, or null while there is none.
TrOnlineClient* GetOnlineClient();
