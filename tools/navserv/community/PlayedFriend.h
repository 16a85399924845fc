// A simulated user, who is everybody's friend, drives the same round for ever and answers messages.
#pragma once

#include "navserv/community/Visit.h"

namespace navserv {

struct PlayedFriend {
  // The row is: login|name|1 for a woman|answer|invitation|meeting place|km/h|latitude|longitude|latitude|longitude...
  explicit PlayedFriend(const Row& row);

  // The round is closed from its last point to its first. The position is unset when the round has no points.
  GeoPoint PositionAt(int64_t unixSeconds) const;

  std::u16string login;
  std::u16string name;
  bool isWoman;
  std::u16string answer;  // This is the reply to every odd message.
  // This is the reply to every even message. It comes with a route to the start of the round.
  std::u16string invitation;
  std::u16string meetingPlace;
  int32_t speedKmh;
  std::vector<GeoPoint> round;
};

}  // namespace navserv
