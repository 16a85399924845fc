#include "country/roads/Estate.h"

#include <algorithm>
#include <map>

#include "country/Random.h"
#include "country/roads/Roads.h"

namespace demo {

namespace {

// The estate begins at these junctions of the capital's ring road and of the road to the north.
constexpr Vec kGates[] = {{206.5, 1657.4}, {240.4, 1918.6}, {373.1, 1196.6}, {528.7, 1135.4}};
constexpr Vec kRoundabout = {400, 1632}, kBehindRoundabout = {469, 1630};
constexpr Vec kOutline[] = {{335, 1215}, {505, 1150}, {570, 1165}, {600, 1280},  {665, 1410}, {730, 1440},
                            {728, 1260}, {735, 1190}, {985, 1700}, {1010, 1790}, {820, 1822}, {550, 1832},
                            {430, 1795}, {368, 1695}, {212, 1695}, {206, 1620},  {360, 1595}, {350, 1330}};

struct Plan {
  enum Use : uint8_t { kStreet, kOneWayStreet, kForResidents, kFastRoad, kRamp, kFootpath };

  const char16_t* name;
  LineKind grade;
  Use use;
  Line points;  // Roads meet where they share a point. Those that reach an older road join it.
};

const Plan kPlans[] = {
    // 50 m behind the roundabout are turns to both sides. Then the road bends to the left where a street goes straight on.
    {u"Nova cesta",
     LineKind::kSecondaryRoad,
     Plan::kStreet,
     {kGates[0], {300, 1640}, kRoundabout, kBehindRoundabout, {640, 1625}, {700, 1623.5}, {760, 1622}, {993, 1706}}},
    {u"Ravna ulica", LineKind::kStreet, Plan::kStreet, {{760, 1622}, {818, 1620}, {949, 1616}}},
    {u"Zrcalna ulica",
     LineKind::kLane,
     Plan::kStreet,
     {{473, 1740}, {471, 1682}, kBehindRoundabout, {467, 1560}, {440, 1533}, {397.8, 1530}}},
    {u"Lastina ulica",
     LineKind::kStreet,
     Plan::kStreet,
     {kGates[2], {385, 1325}, {396, 1450}, {397.8, 1530}, kRoundabout}},
    {u"Trgovačka ulica",
     LineKind::kStreet,
     Plan::kStreet,
     {kRoundabout, {405, 1710}, {460, 1770}, {560, 1795}, {680, 1795}, {800, 1785}, {1024, 1772}}},

    // Side streets leave it at its bends, some of them backwards.
    {u"Vijugava ulica",
     LineKind::kStreet,
     Plan::kStreet,
     {kGates[3], {556, 1290}, {586, 1351}, {620, 1420}, {627.3, 1495}, {640, 1625}}},
    {u"Kosa ulica", LineKind::kLane, Plan::kStreet, {{556, 1290}, {470, 1297}, {385, 1325}}},
    {u"Povratna ulica", LineKind::kLane, Plan::kOneWayStreet, {{586, 1351}, {470, 1297}}},
    {u"Stanarska ulica", LineKind::kLane, Plan::kForResidents, {{620, 1420}, {510, 1440}, {396, 1450}}},

    // The way from the south into the blind street is right, left and right again.
    {u"Skretnička ulica",
     LineKind::kStreet,
     Plan::kStreet,
     {{740, 1174.4}, {765, 1300}, {765, 1500}, {705, 1580}, {700, 1623.5}}},
    {u"Kratka ulica", LineKind::kStreet, Plan::kStreet, {{627.3, 1495}, {765, 1500}, {815, 1500}, {895, 1500}}},
    {u"Uska ulica", LineKind::kStreet, Plan::kStreet, {{815, 1500}, {815, 1540}, {818, 1620}}},
    {u"Slijepa ulica", LineKind::kLane, Plan::kStreet, {{815, 1540}, {868, 1543}}},

    {nullptr, LineKind::kTrack, Plan::kFootpath, {{640, 1625}, {705, 1580}}},
    {nullptr, LineKind::kTrack, Plan::kFootpath, {{471, 1682}, {405, 1710}}},

    {u"Sjeverna obilaznica",
     LineKind::kTrunkRoad,
     Plan::kFastRoad,
     {kGates[1], {290, 1907}, {430, 1904}, {660, 1900}, {950, 1895}, {1040, 1893}, {1085.7, 1900}}},
    {u"Sjeverna obilaznica",
     LineKind::kTrunkRoad,
     Plan::kFastRoad,
     {{1085.7, 1900}, {1040, 1910}, {660, 1917}, {290, 1924}, kGates[1]}},
    {nullptr, LineKind::kSecondaryRoad, Plan::kRamp, {{430, 1904}, {488, 1888}, {540, 1845}, {560, 1795}}},
    {nullptr, LineKind::kSecondaryRoad, Plan::kRamp, {{660, 1900}, {718, 1885}, {780, 1835}, {800, 1785}}},
    {nullptr, LineKind::kSecondaryRoad, Plan::kRamp, {{800, 1785}, {830, 1845}, {885, 1880}, {950, 1895}}},
};

class EstateBuilder {
public:
  explicit EstateBuilder(Region& region)
      : region_(region), town_(static_cast<uint32_t>(&region.MainTown() - region.towns.Towns().data())), random_(9) {}

  void Run() {
    for (const Plan& plan : kPlans) {
      for (const Vec end : {plan.points.front(), plan.points.back()}) JoinOlderRoad(end);
      for (const Vec p : plan.points) ++uses_[{p.x, p.y}];
    }
    const size_t first = region_.roads.size();
    for (const Plan& plan : kPlans) AddStreet(plan);
    const uint32_t middle = JunctionAt(kRoundabout);
    MakeRoundabout(region_, middle, EndsAtJunctions(region_)[middle]);
    for (size_t road = first; road < region_.roads.size(); ++road) BuildHouses(static_cast<uint32_t>(road));
    const Area ground = {LandUse::kHomes, 0, {{std::begin(kOutline), std::end(kOutline)}}, {}};
    region_.areas.push_back(ground);
    region_.blocks.push_back(ground);
  }

private:
  using Key = std::pair<double, double>;

  void JoinOlderRoad(Vec end) {
    constexpr double kReach = 12;
    for (uint32_t i = 0; i < region_.roads.size() && !junctions_.contains({end.x, end.y}); ++i) {
      const Road& road = region_.roads[i];
      double along;
      if (DistanceTo(road.points, end, &along) > kReach) continue;
      const bool isAtEnd = along > Length(road.points) - kReach;
      junctions_[{end.x, end.y}] = along < kReach ? road.from : isAtEnd ? road.to : SplitRoad(region_, i, along);
    }
  }

  uint32_t JunctionAt(Vec p) {
    const auto [found, isNew] = junctions_.try_emplace({p.x, p.y});
    if (isNew) found->second = AddJunction(region_, p);
    return found->second;
  }

  void AddStreet(const Plan& plan) {
    const auto street = static_cast<uint32_t>(region_.streets.size());
    if (plan.name) region_.streets.push_back({plan.name, town_, {}});
    Line piece = {plan.points[0]};
    for (const Vec p : std::span(plan.points).subspan(1)) {
      piece.push_back(p);
      if (p != plan.points.back() && uses_[{p.x, p.y}] < 2) continue;
      Road road = {.grade = plan.grade, .points = piece.size() > 2 ? Smooth(piece, 15) : piece};
      if (plan.use == Plan::kFootpath) road.kind = Road::kFootpath;
      if (plan.use == Plan::kRamp) road.kind = Road::kRamp, road.lanes = 1;
      road.isOneWay = plan.use == Plan::kOneWayStreet || plan.use == Plan::kFastRoad || plan.use == Plan::kRamp;
      road.isForResidents = plan.use == Plan::kForResidents;
      if (plan.name) road.street = street;
      const uint32_t added = AddRoad(region_, std::move(road), JunctionAt(piece[0]), JunctionAt(p));
      if (plan.name) region_.streets.back().parts.push_back({added, false});
      piece = {p};
    }
  }

  // Lines both sides of the road with houses.
  void BuildHouses(uint32_t index) {
    constexpr double kFromCorner = 12, kSetback = 11, kDepth = 10;
    if (region_.roads[index].street == kNone || region_.roads[index].grade == LineKind::kTrunkRoad) return;
    Line line = region_.roads[index].points;
    for (const bool isOtherSide : {false, true}) {
      if (isOtherSide) std::ranges::reverse(line);
      for (double at = kFromCorner, width; at < Length(line) - kFromCorner; at += width + random_.Between(3, 9)) {
        width = random_.Between(10, 15);
        Vec way;
        const Vec onRoad = PointAt(line, at + width / 2, &way), door = onRoad + LeftOf(way) * kSetback;
        const Vec left = door - way * (width / 2), right = door + way * (width / 2), back = LeftOf(way) * kDepth;
        Building house = {.corners = {left, right, right + back, left + back}, .street = index};
        house.floors = static_cast<uint8_t>(1 + random_.Below(3));
        house.colour = static_cast<uint8_t>(random_.Below(4));
        if (HasRoom(house)) region_.buildings.push_back(house);
      }
    }
  }

  bool HasRoom(const Building& house) const {
    constexpr double kToRoad = 8, kToHouse = 17;
    const Vec middle = Mix(house.corners[0], house.corners[2], 0.5);
    return std::ranges::none_of(region_.roads,
                                [&](const Road& road) {
                                  return std::ranges::any_of(house.corners, [&](Vec corner) {
                                    return DistanceTo(road.points, corner) < kToRoad;
                                  });
                                }) &&
           std::ranges::none_of(region_.buildings, [&](const Building& other) {
             return Distance(Mix(other.corners[0], other.corners[2], 0.5), middle) < kToHouse;
           });
  }

  Region& region_;
  const uint32_t town_;
  Random random_;
  std::map<Key, uint32_t> junctions_;  // These are the junctions at the points of the plans.
  std::map<Key, int> uses_;            // A point of several plans is a junction.
};

}  // namespace

void BuildEstate(Region& region) {
  const auto isJunction = [&](Vec gate) {
    return std::ranges::any_of(region.junctions, [&](Vec junction) { return Distance(gate, junction) < 1; });
  };
  if (std::ranges::all_of(kGates, isJunction)) EstateBuilder(region).Run();
}

}  // namespace demo
