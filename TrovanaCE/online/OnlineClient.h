// The program's one client of the community's services.
//
// Each conversation with them has a class, which sends, receives and keeps what belongs to it. The client itself reports the
// own position and route, and has what is too small for a class: news, item lists, calls for help and the taxi.
//
// What is sent waits on its channel and goes with that channel's next exchange. So every sender answers true when its
// message has been queued, and false when the services are switched off or the channel is full: then nobody may say "sent".
// Points are in degrees and may be unset; times are days since 1899-12-30. Core thread only.
#pragma once

#include "online/client/Backup.h"
#include "online/client/Contacts.h"
#include "online/client/MapNotes.h"
#include "online/client/MapReports.h"
#include "online/client/TextMessages.h"
#include "online/client/UserProfile.h"

class NewsService;

struct ServedTariff {
  int32_t kind = 0;
  int32_t minimumPrice = 0;
  int32_t includedKm = 0;
  int32_t pricePerKm = 0;
  std::u16string name;
};

class TrOnlineClient final : private MsgClientOwner {
public:
  // All must outlive it.
  TrOnlineClient(TrApp& app, SrvProtProcessManager& manager, PromptQueue& prompts, NewsService& news);

  // ---- Starting and saving
  // Reads the client's files from the program's folder and begins to poll. Without its dashes the login is the identity.
  void Start(std::u16string_view login);
  // Goes on as another user. The old user's contacts are forgotten. The new user shares no position yet, unless nobody
  // had logged in before. It does nothing before the start, or when the identity stays the same.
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
  bool SharesPosition() const;
  // The options word travels with every position report.
  uint32_t GetOptions(uint32_t mask) const { return options_ & mask; }
  void SetOptions(uint32_t mask, uint32_t value) { options_ = (options_ & ~mask) | value; }
  const UserProfile& GetProfile() const { return profile_; }
  PromptQueue& GetPrompts() { return prompts_; }

  // ---- Help and taxi. An empty text counts as none.
  bool SendSos(int32_t kind, std::u16string_view name, std::u16string_view phone, std::u16string_view comment,
               GeoPoint position);
  // The route is given without its length word.
  bool SendTaxiOrder(std::u16string_view name, std::u16string_view phone, std::u16string_view comment, double time,
                     int32_t price, bool sober, ByteSpan route);
  // Either may be empty.
  std::function<bool()> isTariffRequestDue;
  std::function<void(const ServedTariff&)> setTariff;

  // ---- Receiving
  void Dispatch(const OnlineMessage& message) override;

private:
  void AskAboutAccount(std::u16string_view login);
  void AskUser(std::u16string_view question, const std::function<void(MessageAnswer)>& onAnswer);
  void AskAboutHelp();
  void GiveUp(MessageCode order);
  void GiveUpOrders();

  // These make up the periodic step.
  void PeriodicStep() override;
  void ReportRoute();
  void ReportPosition();
  void RequestNews(GeoPoint position);
  void RequestTaxiTariffs();
  void RequestArea(bool hasNewRoute);
  void RequestItemsOfObject(std::u16string_view name, double since);
  void RequestItemsOfContacts();

  void OnExchanged(std::span<const MessageCode> sent, ExchangeResult result) override;
  void TellAboutHelp(ExchangeResult result);
  void OnItemList(const OnlineMessage& message);
  void OnMapNote(const OnlineMessage& message);
  void OnLoginAnswer(const OnlineMessage& message);
  void OnNews(const OnlineMessage& message);
  void OnTaxiTariff(const OnlineMessage& message);

  TrApp& app_;
  PromptQueue& prompts_;
  NewsService& news_;

  std::u16string identity_;
  bool isStarted_ = false;
  uint32_t serviceMask_ = 0;
  uint32_t options_ = 0;
  uint32_t steps_ = 0;
  std::optional<uint32_t> helpLateSince_;  // The last call for help first failed at this tick.
  double lastNewsTime_ = 0;
  RouteReport report_;
  std::vector<EventRecord> sentRoute_;
  UserProfile profile_;
  std::vector<MonitoredObject> monitored_;
  MapNotes notes_;
  MsgClient messages_;

public:
  // ---- The conversations
  Contacts contacts{app_, messages_, prompts_};
  TextMessages texts{app_, messages_, prompts_, contacts.users};
  Backup backup{app_, messages_, prompts_, identity_};
  MapReports map{app_, messages_, serviceMask_};
};

// Returns the program's client, or null while there is none.
TrOnlineClient* GetOnlineClient();
