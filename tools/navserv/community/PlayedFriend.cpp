#include "navserv/community/PlayedFriend.h"

#include <cmath>

#include "TrUtils/Geo.h"

namespace navserv {

PlayedFriend::PlayedFriend(const Row& row)
    : login(row.Text(0)),
      name(row.Text(1)),
      isWoman(row.Int(2) != 0),
      answer(row.Text(3)),
      invitation(row.Text(4)),
      meetingPlace(row.Text(5)),
      speedKmh(row.Int(6)) {
  for (size_t column = 7; column + 1 < row.Size(); column += 2) round.push_back(row.Point(column));
}

GeoPoint PlayedFriend::PositionAt(int64_t unixSeconds) const {
  if (round.empty()) return {};
  const auto next = [&](size_t i) { return round[(i + 1) % round.size()]; };
  double roundM = 0;
  for (size_t i = 0; i < round.size(); ++i) roundM += GeoDistanceM(round[i], next(i));
  double leftM = roundM > 0 ? std::fmod(static_cast<double>(unixSeconds) * speedKmh / 3.6, roundM) : 0;
  for (size_t i = 0; i < round.size(); ++i) {
    const GeoPoint from = round[i], to = next(i);
    const double legM = GeoDistanceM(from, to);
    if (leftM < legM) return {std::lerp(from.lat, to.lat, leftM / legM), std::lerp(from.lon, to.lon, leftM / legM)};
    leftM -= legM;
  }
  return round.front();
}

}  // namespace navserv
