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
  virtual uint32_t GetOnlineChannels() const { return 0; }  // OnlineChannel's bits
  virtual void SetOnlineChannels(uint32_t) {}
  virtual int GetViewDpoiTime() const { return 0; }  // how road events are labelled with their age
  virtual void SetViewDpoiTime(int) {}

  // Requests and screens.
  virtual void SendRoadEvent(RoadEvent) {}  // at the car
  virtual void SendEventText(TrDialog* /*owner*/) {}
  // Without recipients the user picks them, or with `typed` writes their names.
  virtual bool SendMessage(TrDialog* /*owner*/, std::u16string_view /*recipients*/, bool /*typed*/,
                           std::u16string* /*next*/) {
    return false;
  }
  virtual bool SendToGroup(TrDialog* /*owner*/, std::u16string_view /*recipients*/, std::u16string* /*next*/) {
    return false;
  }
  virtual bool SendToOperator(TrDialog* /*owner*/, std::u16string* /*next*/) { return false; }
  virtual bool ShowMessageHistory(TrDialog* /*owner*/, bool /*sent*/, std::u16string* /*next*/) { return false; }
  virtual bool ShowCustomPoi(TrDialog* /*owner*/, std::u16string* /*next*/) { return false; }
  virtual bool ShowOnlineLayers(TrDialog* /*owner*/) { return false; }
  virtual bool EditUsers(TrDialog* /*owner*/, std::u16string* /*next*/) { return false; }
  // The backup's kinds are "Bookmark", "Setting" and "QMenu".
  virtual void UploadBackup(std::u16string_view /*kind*/) {}
  virtual void DownloadBackup(std::u16string_view /*kind*/) {}
  virtual void SaveBackupItem(std::u16string_view /*kind*/, WireRecords) {}  // it has arrived

  // What the services sent for the map.
  virtual void DinPoiLayerAdd(int /*category*/, WireRecords, size_t /*count*/, bool /*replace*/) {}
  virtual void DinPoiLayerUpdate(WireRecords /*groups*/, WireRecords /*points*/) {}
  virtual void TextDPoiLayerAdd(WireRecords /*groups*/, WireRecords /*texts*/) {}
  virtual void TextDPoiLayerSet(std::vector<uint8_t>& /*request*/) {}  // appends the keys that the layer has already
  virtual void AdvPoiLayerAdd(WireRecords /*groups*/, WireRecords /*points*/) {}
  virtual void AdvPoiLayerUpdate(const AdvPoiUpdate&) {}
  virtual std::vector<AdvPoiCode> AdvPoiLayerGet() const { return {}; }  // those that the layer has
  virtual void SetDPoiCategoryPoints(int /*category*/, std::span<const GeoPoint>) {}
  virtual void ClearMapNotes() {}
  virtual void AddMapNote(int /*id*/, GeoPoint, std::u16string_view /*text*/) {}
  virtual void ShowTextNotice(std::u16string_view) {}
};
