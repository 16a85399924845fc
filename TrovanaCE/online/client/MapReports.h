// The conversation about the map: reports from the road, their texts, and advertised places.
//
// The layers get whole elements of the right size, and check the counts that those hold. Each sender answers true when the
// message has been queued. Points are in degrees. Core thread only.
#pragma once

#include "online/client/MsgClient.h"
#include "poidata/ads/AdDisplayStats.h"

class TrApp;

class MapReports {
public:
  // All must outlive it. The mask holds a bit for each category that the user wants, and may change.
  MapReports(TrApp& app, MsgClient& messages, const uint32_t& categories)
      : app_(app), messages_(messages), categories_(categories) {}

  bool Send(std::u16string_view chartTitle, GeoPoint position, int32_t kind);
  bool SendText(std::u16string_view chartTitle, GeoPoint position, std::u16string_view text, int32_t kind);
  // Asks for what lies around the point.
  void Request(GeoPoint point);
  bool RequestCategories(std::u16string_view chartTitle);
  void SendAdStats();

  void OnCategoryPoints(const OnlineMessage& message);
  void OnReports(const OnlineMessage& message);
  void OnNotice(const OnlineMessage& message);
  void OnSnapshot(const OnlineMessage& message);
  void OnTexts(const OnlineMessage& message);
  void OnPlaces(const OnlineMessage& message);
  void OnPlace(const OnlineMessage& message);

  // The display statistics of a half hour that has just ended; none at any other time.
  std::function<std::vector<AdStatsReport>()> takeAdStats;

private:
  bool IsSubscribed(int32_t category) const;
  void RequestReports(GeoPoint point);
  void RequestPlaces(GeoPoint point);
  void RequestTexts(GeoPoint point);

  TrApp& app_;
  MsgClient& messages_;
  const uint32_t& categories_;
};
