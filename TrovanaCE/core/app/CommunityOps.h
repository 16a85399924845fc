// The online community: messages, road reports, backups, and what the services send for the map.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class TrDialog;

class CommunityOps {
public:
  virtual ~CommunityOps() = default;

  // Settings.
  virtual uint32_t GetOnlineChannels() const = 0;  // OnlineChannel's bits
  virtual void SetOnlineChannels(uint32_t) = 0;
  virtual int GetViewDpoiTime() const = 0;  // how road events are labelled with their age
  virtual void SetViewDpoiTime(int) = 0;

  // Requests and screens.
  virtual void SendRoadEvent(RoadEvent) = 0;  // at the car
  virtual void SendEventText(TrDialog* owner) = 0;
  // When no recipients are given, the user picks them from a list, or types their names if `typed` is set.
  virtual bool SendMessage(TrDialog* owner, std::u16string_view recipients, bool typed, std::u16string* next) = 0;
  virtual bool SendToGroup(TrDialog* owner, std::u16string_view recipients, std::u16string* next) = 0;
  virtual bool SendToOperator(TrDialog* owner, std::u16string* next) = 0;
  virtual bool ShowMessageHistory(TrDialog* owner, bool sent, std::u16string* next) = 0;
  virtual bool ShowCustomPoi(TrDialog* owner, std::u16string* next) = 0;
  virtual bool ShowOnlineLayers(TrDialog* owner) = 0;
  virtual bool EditUsers(TrDialog* owner, std::u16string* next) = 0;
  // The backup's kinds are "Bookmark", "Setting" and "QMenu".
  virtual void UploadBackup(std::u16string_view kind) = 0;
  virtual void DownloadBackup(std::u16string_view kind) = 0;
  virtual void SaveBackupItem(std::u16string_view kind, WireRecords) = 0;  // it has arrived

  // What the services sent for the map.
  virtual void DinPoiLayerAdd(int category, WireRecords, size_t count, bool replace) = 0;
  virtual void DinPoiLayerUpdate(WireRecords groups, WireRecords points) = 0;
  virtual void TextDPoiLayerAdd(WireRecords groups, WireRecords texts) = 0;
  virtual void TextDPoiLayerSet(std::vector<uint8_t>& request) = 0;  // appends the keys that the layer has already
  virtual void AdvPoiLayerAdd(WireRecords groups, WireRecords points) = 0;
  virtual void AdvPoiLayerUpdate(const AdvPoiUpdate&) = 0;
  virtual std::vector<AdvPoiCode> AdvPoiLayerGet() const = 0;  // those that the layer has
};
