// An online client without a program around it: its application answers what the test has set, and notes what it is told.
#pragma once

#include "online/OnlineClient.h"
#include "online/client/PromptQueue.h"
#include "poidata/NewsService.h"
#include "support/FakeApp.h"

class Driver : public FakeApp {
public:
  using Bytes = std::vector<uint8_t>;
  static constexpr uint32_t kUsualMask = kChannelRoadEvents | kChannelOwnPosition | kChannelContacts;

  Driver(SrvProtProcessManager& manager, std::u16string_view login, GeoPoint at = {})
      : manager_(manager), client(*this, manager, prompts, news) {
    car.position = at;
    car.isFix = at.IsSet();
    client.contacts.askPermission = [this](std::u16string_view) { return grant; };
    client.contacts.askName = [](std::u16string_view, std::u16string_view proposal) {
      return std::u16string(proposal);
    };
    client.SetServiceMask(kUsualMask);
    client.Start(login);
    manager.AddTask(TaskScheduler::kRepeat, 1000, &prompts);
  }
  ~Driver() override { manager_.RemoveTask(&prompts); }

  void Receive(const OutgoingMessage& message) {
    const Bytes encoded[] = {message.Encode()};
    ParsePacket(MakePacket({}, encoded), [this](const OnlineMessage& received) { client.Dispatch(received); });
  }
  UserRecord* Friend(std::u16string_view login) { return client.contacts.users.FindByNickname(login); }

  bool GetRouteWaypoints(RouteReport& report) override { return report = car, true; }
  GeoPoint GetCameraState() const override { return mapCentre; }
  bool GetReplayState() const override { return isReplaying; }
  MessageAnswer ShowMessage(std::u16string_view text, MessageButtons) override {
    shown.emplace_back(text);
    return MessageAnswer::kOk;
  }
  MessageAnswer AskCustom(TrDialog*, std::u16string_view text, int, std::u16string_view, std::u16string_view) override {
    shown.emplace_back(text);
    return answer;
  }
  bool SendMessage(TrDialog*, std::u16string_view recipient, bool, std::u16string*) override {
    return client.texts.Send(recipient, reply);
  }
  void SetRouteFromPoints(std::span<const GeoPoint> points) override { route.assign(points.begin(), points.end()); }
  void SaveBackupItem(std::u16string_view, WireRecords data) override {
    restored.emplace_back(data.begin(), data.end());
  }
  void DinPoiLayerUpdate(WireRecords, WireRecords points) override { reportCount = points.size() / 12; }
  void TextDPoiLayerAdd(WireRecords, WireRecords texts) override { textRecords.assign(texts.begin(), texts.end()); }
  void AdvPoiLayerUpdate(const AdvPoiUpdate& update) override {
    pictures.emplace_back(update.picture.begin(), update.picture.end());
    knownPlaces = {{update.id, update.code}};
  }
  std::vector<AdvPoiCode> AdvPoiLayerGet() const override { return knownPlaces; }
  void ClearMapNotes() override { notes.clear(); }
  void AddMapNote(int, GeoPoint, std::u16string_view text) override { notes.emplace_back(text); }

  // What the test sets.
  RouteReport car;
  GeoPoint mapCentre;
  bool isReplaying = false;
  MessageAnswer answer = MessageAnswer::kYes;
  std::optional<ContactGrant> grant;
  std::u16string reply;

  // What came of it.
  std::vector<std::u16string> shown;
  std::vector<GeoPoint> route;
  std::vector<Bytes> restored;
  size_t reportCount = 0;
  Bytes textRecords;
  std::vector<Bytes> pictures;
  std::vector<AdvPoiCode> knownPlaces;
  std::vector<std::u16string> notes;

private:
  SrvProtProcessManager& manager_;

public:
  PromptQueue prompts{*this};
  NewsService news{*this};
  TrOnlineClient client;
};
