// What a driver must hear on a route through the demo country. It is worked out from the country's model, of which the
// program knows nothing.
#pragma once

#include <gtest/gtest.h>

#include <limits>

#include "country/roads/Roads.h"
#include "support/Navigator.h"

// The model of both regions.
inline const demo::Country& DemoCountry() {
  static const demo::Country country = [] {
    demo::Country made = demo::MakeCountry({});
    demo::AddSecondRegion(made);
    return made;
  }();
  return country;
}

struct Duty {
  double alongM;      // of the junction, from the route's start
  std::string words;  // A phrase for this junction must hold them.
  // So far in front of a turn another road leads to the same side. A phrase without a distance would mean that one there.
  double otherRoadM = std::numeric_limits<double>::infinity();
};

class TripDuties {
public:
  TripDuties(const demo::Region& region, const jRouteRecord& record, const std::vector<double>& wayEndsM)
      : region_(region), record_(record), wayEndsM_(wayEndsM) {}

  // Lists the roundabouts, the turns, and the forks where the other road lies straighter ahead. It also expects that the
  // record breaks no rule of the road.
  std::vector<Duty> List() const {
    std::vector<Duty> duties;
    for (size_t way = 0; way + 1 < record_.ways.size(); ++way) {
      if (record_.ways[way + 1] == -record_.ways[way])
        continue;  // A route that is made for a standing car may turn round.
      const std::vector<Exit> exits = ExitsBehind(way);
      const auto chosen = std::ranges::find(exits, RoadOf(way + 1), &Exit::road);
      EXPECT_TRUE(chosen != exits.end()) << "The car may not go there, at " << wayEndsM_[way];
      if (chosen == exits.end() || IsOnRing(way)) continue;
      if (IsOnRing(way + 1)) {
        AddRoundabout(way, duties);
      } else if (const std::string side = SideToTell(exits, *chosen); !side.empty()) {
        duties.push_back({wayEndsM_[way], side, MetresToOtherRoad(way, side == "left" ? -1 : 1)});
      }
    }
    return duties;
  }

private:
  struct Exit {
    uint32_t road;
    double toTheRightDeg;
    bool keepsName;
  };

  uint32_t RoadOf(size_t way) const { return static_cast<uint32_t>(std::abs(record_.ways[way]) - 1); }
  bool IsOnRing(size_t way) const { return region_.roads[RoadOf(way)].kind == demo::Road::kRoundabout; }

  // The roads that a car on this way may enter at its end.
  std::vector<Exit> ExitsBehind(size_t way) const {
    const uint32_t from = RoadOf(way), arrivingEnd = 2 * from + (record_.ways[way] > 0);
    const demo::Road& road = region_.roads[from];
    std::vector<Exit> exits;
    for (const uint32_t end : ends_[record_.ways[way] > 0 ? road.to : road.from]) {
      const demo::Road& next = region_.roads[end / 2];
      const auto isBan = [&](const demo::Ban& ban) { return ban.from == from && ban.to == end / 2; };
      if (end == arrivingEnd || next.speedKmh == 0 || (end % 2 && next.isOneWay)) continue;
      if (std::ranges::any_of(region_.bans, isBan)) continue;
      const double turned = std::remainder(BearingInto(end) - BearingInto(arrivingEnd) - 180, 360);
      exits.push_back({end / 2, turned, next.street != demo::kNone && next.street == road.street});
    }
    return exits;
  }
  double BearingInto(uint32_t end) const {
    constexpr double kArmM = 30;
    const demo::Line& line = region_.roads[end / 2].points;
    const double inside = std::min(kArmM, Length(line));
    const demo::Vec arm =
        demo::PointAt(line, end % 2 ? Length(line) - inside : inside) - (end % 2 ? line.back() : line[0]);
    return std::atan2(arm.x, arm.y) * 180 / std::numbers::pi;
  }

  void AddRoundabout(size_t entry, std::vector<Duty>& duties) const {
    size_t way = entry + 1;
    ptrdiff_t count = 0;
    const auto leaves = [&](const Exit& exit) { return region_.roads[exit.road].kind != demo::Road::kRoundabout; };
    for (; way + 1 < record_.ways.size() && IsOnRing(way); ++way)
      count += std::ranges::count_if(ExitsBehind(way), leaves);
    if (!IsOnRing(way)) duties.push_back({wayEndsM_[entry], "cycle " + std::to_string(count) + " exit"});
  }

  static std::string SideToTell(const std::vector<Exit>& exits, const Exit& chosen) {
    constexpr double kTurnDeg = 60, kBackDeg = 150, kStraighterDeg = 8;
    const double turned = chosen.toTheRightDeg;
    if (exits.size() < 2 || std::abs(turned) > kBackDeg) return {};  // Turning round has no side.
    if (std::abs(turned) > kTurnDeg) return turned < 0 ? "left" : "right";
    for (const Exit& other : exits) {
      if (!chosen.keepsName && std::abs(other.toTheRightDeg) + kStraighterDeg < std::abs(turned))
        return turned < other.toTheRightDeg ? "left" : "right";
    }
    return {};
  }

  double MetresToOtherRoad(size_t turn, int side) const {
    for (size_t way = turn; way-- > 0 && wayEndsM_[turn] - wayEndsM_[way] < 200;) {
      for (const Exit& exit : ExitsBehind(way)) {
        const double toSide = side * exit.toTheRightDeg;
        if (exit.road != RoadOf(way + 1) && toSide > 45 && toSide < 135) return wayEndsM_[turn] - wayEndsM_[way];
      }
    }
    return std::numeric_limits<double>::infinity();
  }

  const demo::Region& region_;
  const jRouteRecord& record_;
  const std::vector<double>& wayEndsM_;
  const std::vector<std::vector<uint32_t>> ends_ = demo::EndsAtJunctions(region_);
};
