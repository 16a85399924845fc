#include "country/Places.h"

#include <algorithm>
#include <stdexcept>
#include <string_view>

#include "ObjectClasses.h"
#include "country/Chance.h"
#include "country/Names.h"
#include "country/Roads.h"

namespace demo {

namespace {

// In the middle of a town, one house in so many is one; elsewhere one in thrice as many.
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

constexpr double kBehindJunction = 12;

uint16_t BearingOf(Vec way) {
  const int degrees = static_cast<int>(std::lround(std::atan2(way.x, way.y) * 180 / 3.14159265358979));
  return static_cast<uint16_t>((degrees + 360) % 360);
}

// At a distance from that end of the road, for those who come from there, on their right.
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

}  // namespace

void BuildPlaces(Region& region, std::span<const Landmark> landmarks) {
  for (const Landmark& landmark : landmarks) {
    if (!region.box.Contains(landmark.at)) continue;
    const bool isCyrillic = Landscape::IsCyrillic(landmark.at);
    region.places.push_back({CodeOf(landmark.acronym), landmark.at, PlaceName(isCyrillic, landmark.acronym, 0, {})});
  }
  std::vector<uint16_t> codes;
  for (const auto& trade : kTrades) codes.push_back(CodeOf(trade.acronym));
  for (uint32_t i = 0; i < region.buildings.size(); ++i) {
    const Building& house = region.buildings[i];
    if (house.street == kNone) continue;
    const Street& street = region.streets[house.street];
    const Town& town = region.towns.Towns()[street.town];
    Chance chance(i);
    double pick = chance.Unit() * (Distance(house.corners[0], town.centre) < town.radius * 0.3 ? 1 : 3);
    for (size_t trade = 0; trade < codes.size() && pick >= 0; ++trade) {
      pick -= 1.0 / kTrades[trade].oneIn;
      if (pick >= 0) continue;
      region.places.push_back({codes[trade], Mix(house.corners[0], house.corners[2], 0.5),
                               PlaceName(town.isCyrillic, kTrades[trade].acronym, chance.Below(1000), street.name),
                               house.street, house.number});
    }
  }
}

void BuildSigns(Region& region) {
  const uint16_t lanes = CodeOf("TRLMAN"), camera = CodeOf("RADAR1"), lights = CodeOf("RADAR3");
  const std::vector<std::vector<uint32_t>> ends = EndsAtJunctions(region);
  for (const std::vector<uint32_t>& meeting : ends) {
    uint8_t fastest = 0;
    for (const uint32_t end : meeting) fastest = std::max(fastest, region.roads[end / 2].speedKmh);
    for (const uint32_t end : meeting) {
      const Road& road = region.roads[end / 2];
      const bool isGreat = road.grade <= LineKind::kSecondaryRoad && road.kind != Road::kRoundabout;
      if (!isGreat || road.speedKmh == fastest || (road.isOneWay && end % 2) ||
          Length(road.points) < 3 * kBehindJunction) {
        continue;
      }
      const uint16_t limit =
          CodeOf("SPD" + std::string(road.speedKmh < 100 ? "0" : "") + std::to_string(road.speedKmh));
      region.signs.push_back(SignAt(road, end % 2, kBehindJunction, limit));
    }
  }
  for (uint32_t i = 0; i < region.roads.size(); ++i) {
    const Road& road = region.roads[i];
    const double length = Length(road.points);
    if (road.grade == LineKind::kMotorway && length > 1200) {
      region.signs.push_back(SignAt(road, true, 350, lanes));
      Sign& sign = region.signs.back();  // those who drive on see it, not those who come back
      sign.bearingDeg = (sign.bearingDeg + 180) % 360;
      sign.text = u"FF,FR";
    }
    if (road.grade > LineKind::kMainRoad || length < 150 || Scatter(i) % 9 != 0) continue;
    const bool fromEnd = !road.isOneWay && Scatter(i) % 2 == 0;
    region.cameras.push_back(SignAt(road, fromEnd, length * 0.6, road.street != kNone && i % 2 == 0 ? lights : camera));
  }
}

}  // namespace demo
