#include "country/Places.h"

#include <algorithm>
#include <stdexcept>
#include <string_view>

#include "ObjectClasses.h"
#include "country/Names.h"
#include "country/Random.h"
#include "country/roads/Roads.h"

namespace demo {

namespace {

// In a town centre, one house in `oneIn` holds a business of the class. Elsewhere they are three times as rare.
constexpr struct {
  std::string_view acronym;
  uint32_t oneIn;
} kTrades[] = {{"RESTAU", 30},  {"CAFE__", 26},  {"PUB___", 70},  {"BAKERY", 60},  {"FUEL__", 130}, {"CHARGE", 190},
               {"PARKIN", 110}, {"GARAGE", 160}, {"BUSSTN", 900}, {"HOTEL_", 100}, {"HOSTEL", 240}, {"MARKET", 75},
               {"SHOP__", 28},  {"BANK__", 110}, {"POST__", 180}, {"HOSPIT", 800}, {"PHARMA", 90},  {"POLICE", 600},
               {"MUSEUM", 300}, {"CHURCH", 160}, {"THEATR", 500}, {"SCHOOL", 170}, {"SPORTS", 300}};

uint16_t CodeOf(std::string_view acronym) {
  for (const ObjectTopic& topic : kObjectTopics) {
    for (const ObjectCategory& category : topic.categories) {
      for (const ObjectClass& c : category.classes) {
        if (acronym == c.acronym) return c.code;
      }
    }
  }
  throw std::logic_error("No such class: " + std::string(acronym));
}

// At this distance behind a junction, a sign can't be mistaken for one of the crossing road.
constexpr double kBehindJunction = 30;
constexpr double kBeforeJunction = 10;
// The map opens on the capital, so the capital gets more signs and cameras.
constexpr double kCapitalRadius = 1500, kMiddleRadius = 550;

uint16_t BearingOf(Vec way) {
  const int degrees = static_cast<int>(std::lround(std::atan2(way.x, way.y) * 180 / 3.14159265358979));
  return static_cast<uint16_t>((degrees + 360) % 360);
}

// Places a sign at a distance from one end of the road, on the right of the traffic that comes from that end.
Sign SignAt(const Road& road, bool fromEnd, double distance, uint16_t code) {
  Vec way;
  const double length = Length(road.points);
  const Vec at = PointAt(road.points, fromEnd ? length - distance : distance, &way);
  if (fromEnd) way = way * -1;
  Sign sign;
  sign.code = code;
  sign.at = at - LeftOf(way) * 5;
  sign.bearingDeg = BearingOf(way);
  return sign;
}

// The functions below identify a road and a direction by a road end, as EndsAtJunctions numbers them.

bool IsMajor(const Road& road) { return road.grade <= LineKind::kSecondaryRoad; }
bool IsInCapital(const Road& road) { return Length(road.points.front()) < kCapitalRadius; }
bool MayEnter(const Region& region, uint32_t end) {
  const Road& road = region.roads[end / 2];
  return road.kind != Road::kFootpath && !(end % 2 && road.isOneWay);
}

Vec WayInto(const Region& region, uint32_t end) {
  const Line& points = region.roads[end / 2].points;
  return Unit(end % 2 ? points[points.size() - 2] - points.back() : points[1] - points[0]);
}

// Returns how far a driver who enters the road at this end has the same limit along its street. 0 means that he has had it
// before, too.
double LimitLength(const Region& region, uint32_t end) {
  const Road& road = region.roads[end / 2];
  if (road.street == kNone) return Length(road.points);
  const std::vector<Street::Part>& parts = region.streets[road.street].parts;
  ptrdiff_t at = std::ranges::find(parts, end / 2, &Street::Part::road) - parts.begin();
  const int step = parts[at].isReversed == (end % 2 == 1) ? 1 : -1;
  const auto hasLimit = [&](ptrdiff_t part) {
    return part >= 0 && part < std::ssize(parts) && region.roads[parts[part].road].speedKmh == road.speedKmh;
  };
  double length = 0;
  if (hasLimit(at - step)) return length;
  for (; hasLimit(at); at += step) length += Length(region.roads[parts[at].road].points);
  return length;
}

// A limit stands behind a junction with a faster road, and in the capital where some of the other streets begin. The
// program shows how far it holds, and a short stretch would look like a speed.
void AddLimit(Region& region, std::span<const uint32_t> meeting, uint32_t end) {
  const Road& road = region.roads[end / 2];
  // A ramp runs so close beside the motorway that its sign would warn those who drive past.
  if (road.kind == Road::kRamp) return;
  constexpr double kShortestLimit = 300;
  const double length = LimitLength(region, end);
  const auto isFaster = [&](uint32_t other) { return region.roads[other / 2].speedKmh > road.speedKmh; };
  const bool isDue =
      (IsMajor(road) && std::ranges::any_of(meeting, isFaster)) || (IsInCapital(road) && MixBits(end) % 2 == 1);
  if (!isDue || length < kShortestLimit || Length(road.points) < 3 * kBehindJunction) return;
  const uint16_t code = CodeOf("SPD" + std::string(road.speedKmh < 100 ? "0" : "") + std::to_string(road.speedKmh));
  Sign sign = SignAt(road, end % 2, kBehindJunction, code);
  sign.holdsForM = static_cast<uint16_t>(std::min(length - kBehindJunction, 65535.0));
  // Beside a road that leaves the junction at a small angle, the sign would warn those who drive there.
  constexpr double kClear = 25;
  const auto isBeside = [&](uint32_t other) {
    return other != end && DistanceTo(region.roads[other / 2].points, sign.at) < kClear;
  };
  if (std::ranges::none_of(meeting, isBeside)) region.signs.push_back(std::move(sign));
}

void AddCamera(Region& region, uint32_t end) {
  const Road& road = region.roads[end / 2];
  const double length = Length(road.points);
  // Every road out of the centre has a camera, so that a user's first drive passes one.
  const auto isInMiddle = [](Vec place) { return Length(place) < kMiddleRadius; };
  const Vec from = end % 2 ? road.points.back() : road.points.front();
  const Vec to = end % 2 ? road.points.front() : road.points.back();
  const bool leavesMiddle = isInMiddle(from) && !isInMiddle(to);
  const bool hasOne = IsInCapital(road) ? leavesMiddle || (length >= 80 && MixBits(end) % 20 == 0)
                                        : road.grade <= LineKind::kMainRoad && length >= 150 && MixBits(end) % 18 == 0;
  if (!hasOne) return;
  const bool isAtLights = road.street != kNone && end / 2 % 3 == 0;
  region.cameras.push_back(SignAt(road, end % 2, length * 0.6, CodeOf(isAtLights ? "RADAR3" : "RADAR1")));
  region.cameras.back().seenFromM = 400;
  region.cameras.back().speedKmh = road.speedKmh;
}

// Adds a lane sign for traffic that arrives at this end, if a major road branches off there. In the capital any road
// counts.
void AddLanes(Region& region, std::span<const uint32_t> meeting, uint32_t end) {
  constexpr double kAheadRad = 0.45, kSlightRad = 0.9;
  const Road& road = region.roads[end / 2];
  if (meeting.size() < 3 || Length(road.points) < 3 * kBeforeJunction) return;
  const Vec arriving = WayInto(region, end) * -1;
  std::u16string left, ahead, right;
  bool isWorthIt = false;
  for (const uint32_t exit : meeting) {
    const auto forbids = [&](const Ban& ban) { return ban.from == end / 2 && ban.to == exit / 2; };
    if (exit == end || !MayEnter(region, exit) || std::ranges::any_of(region.bans, forbids)) continue;
    const Road& next = region.roads[exit / 2];
    if (next.kind == Road::kRoundabout) return;
    const double turn = std::atan2(Cross(arriving, WayInto(region, exit)), Dot(arriving, WayInto(region, exit)));
    if (std::abs(turn) < kAheadRad && (next.kind != Road::kRamp || road.kind == Road::kRamp)) {
      ahead = u"FF";
      continue;
    }
    const bool isSlight = std::abs(turn) < kSlightRad;
    (turn > 0 ? left : right) = turn > 0 ? (isSlight ? u"LF" : u"LL") : (isSlight ? u"RF" : u"RR");
    isWorthIt |= IsMajor(next) || next.kind == Road::kRamp || IsInCapital(road);
  }
  if (!isWorthIt || (ahead.empty() && (left.empty() || right.empty()))) return;
  Sign sign = SignAt(road, end % 2 == 0, Length(road.points) - kBeforeJunction, CodeOf("TRLMAN"));
  const bool hasLaneToTheLeft = road.grade <= LineKind::kMainRoad && !left.empty() && !ahead.empty();
  sign.text = left + (hasLaneToTheLeft ? u"," : u"") + ahead + u',' + ahead + right;
  sign.seenFromM = road.grade == LineKind::kMotorway ? 800 : 250;
  region.signs.push_back(sign);
}

}  // namespace

void BuildPlaces(Region& region, std::span<const Landmark> landmarks) {
  for (const Landmark& landmark : landmarks) {
    if (!region.box.Contains(landmark.at)) continue;
    const bool isCyrillic = Landscape::IsCyrillic(landmark.at);
    region.places.push_back({CodeOf(landmark.acronym), landmark.at, PlaceName(isCyrillic, landmark.acronym, 0)});
  }
  std::vector<uint16_t> codes;
  for (const auto& trade : kTrades) codes.push_back(CodeOf(trade.acronym));
  const auto add = [&](const Building& house, size_t trade, uint32_t number) {
    const Street& street = region.streets[house.street];
    const bool isCyrillic = region.towns.Towns()[street.town].isCyrillic;
    region.places.push_back({codes[trade], Mix(house.corners[0], house.corners[2], 0.5),
                             PlaceName(isCyrillic, kTrades[trade].acronym, number), house.street, house.number});
  };
  constexpr size_t kFuel = 4;
  static_assert(kTrades[kFuel].acronym == "FUEL__");
  std::vector<bool> hasFuel(region.towns.Towns().size());
  for (uint32_t i = 0; i < region.buildings.size(); ++i) {
    const Building& house = region.buildings[i];
    if (house.street == kNone) continue;
    const uint32_t townNumber = region.streets[house.street].town;
    const Town& town = region.towns.Towns()[townNumber];
    Random random(i);
    double pick = random.Unit() * (Distance(house.corners[0], town.centre) < town.radius * 0.3 ? 1 : 3);
    for (size_t trade = 0; trade < codes.size() && pick >= 0; ++trade) {
      pick -= 1.0 / kTrades[trade].oneIn;
      if (pick >= 0) continue;
      add(house, trade, random.Below(1000));
      if (trade == kFuel) hasFuel[townNumber] = true;
    }
  }
  // No driver runs dry in a town.
  for (const Building& house : region.buildings) {
    if (house.street == kNone) continue;
    const uint32_t town = region.streets[house.street].town;
    if (hasFuel[town] || region.towns.Towns()[town].population < 2000) continue;
    add(house, kFuel, town);
    hasFuel[town] = true;
  }
}

void BuildSigns(Region& region) {
  for (const std::vector<uint32_t>& meeting : EndsAtJunctions(region)) {
    for (const uint32_t end : meeting) {
      const Road& road = region.roads[end / 2];
      const bool hasSigns = IsMajor(road) || (road.grade == LineKind::kStreet && IsInCapital(road));
      if (!hasSigns || road.kind == Road::kRoundabout) continue;
      if (MayEnter(region, end)) AddLimit(region, meeting, end);
      if (MayEnter(region, end)) AddCamera(region, end);
      if (MayEnter(region, end ^ 1)) AddLanes(region, meeting, end);
    }
  }
}

}  // namespace demo
