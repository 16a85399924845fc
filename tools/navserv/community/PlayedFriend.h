// A user whom the server plays: everybody's friend, who drives the same round for ever and answers messages.
#pragma once

#include "navserv/community/Visit.h"

namespace navserv {

struct PlayedFriend {
  // login|name|1 for a woman|answer|invitation|name of the meeting place|km/h|latitude|longitude|latitude|longitude...
  explicit PlayedFriend(const Row& row);

  // The round leads from the last point back to the first. Unset without points.
  GeoPoint PositionAt(int64_t unixSeconds) const;

  std::u16string login;
  std::u16string name;
  bool isWoman;
  std::u16string answer;      // to the first of two messages
  std::u16string invitation;  // to the second: it comes with a route to the start of the round
  std::u16string meetingPlace;
  int32_t speedKmh;
  std::vector<GeoPoint> round;
};

}  // namespace navserv
