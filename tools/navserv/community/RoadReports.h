// Keeps the events that drivers report from the road. A report is sent for an hour to all who ask about its area. Only
// one thread at a time may call it.
#pragma once

#include "navserv/community/Visit.h"

namespace navserv {

class RoadReports {
public:
  // The table lists reports that are always there: kind|latitude|longitude|age in minutes|text, if it is a text.
  explicit RoadReports(std::filesystem::path table) : table_(std::move(table)) {}

  void Handle(Visit& visit, const OnlineMessage& message);

private:
  struct Report {
    int32_t kind;
    GeoPoint point;
    int64_t time;  // Unix seconds
    std::u16string text;
  };
  std::vector<Report> Around(GeoPoint centre);
  OutgoingMessage Signs(const OnlineMessage& request);
  OutgoingMessage Texts(const OnlineMessage& request);

  const std::filesystem::path table_;
  std::vector<Report> reported_;
};

}  // namespace navserv
