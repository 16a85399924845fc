#include "country/Blocks.h"

#include <algorithm>
#include <iterator>

#include "country/Names.h"
#include "country/Random.h"
#include "country/roads/Roads.h"

namespace demo {

namespace {

// The sizes and spacing of the houses along a street, in metres.
struct HouseStyle {
  double narrow, wide;
  double shallow, deep;
  double gap;      // This is the largest gap between neighbours.
  double setback;  // This is the largest distance from the pavement.
  uint8_t lowest, highest;
};
constexpr HouseStyle kOldTown = {8, 15, 9, 12, 0, 0.5, 3, 5};
constexpr HouseStyle kTown = {13, 24, 11, 13, 2, 1, 3, 6};
constexpr HouseStyle kSlabs = {34, 60, 12, 13, 22, 8, 5, 9};
constexpr HouseStyle kSuburb = {9, 13, 8, 11, 9, 7, 1, 2};
constexpr HouseStyle kWorks = {28, 55, 22, 38, 14, 5, 2, 3};

// True when two rectangles overlap: none of their edges is a separating axis.
bool Overlap(std::span<const Vec> a, std::span<const Vec> b) {
  for (const std::span<const Vec> shape : {a, b}) {
    for (size_t i = 0; i < 4; ++i) {
      const Vec normal = LeftOf(shape[(i + 1) % 4] - shape[i]);
      const auto reach = [&](std::span<const Vec> corners) {
        double low = 1e18, high = -1e18;
        for (const Vec p : corners) low = std::min(low, Dot(p, normal)), high = std::max(high, Dot(p, normal));
        return std::pair(low, high);
      };
      const auto [lowA, highA] = reach(a);
      const auto [lowB, highB] = reach(b);
      if (highA <= lowB || highB <= lowA) return false;
    }
  }
  return true;
}

class BlockBuilder {
public:
  BlockBuilder(Region& region, const Settlement& settlement, std::span<const uint32_t> roadOf,
               std::span<const Vec> roundabouts)
      : region_(region),
        land_(settlement.land),
        uses_(settlement.uses),
        roadOf_(roadOf),
        roundabouts_(roundabouts),
        random_(3) {}

  void Run() {
    for (uint32_t face = 0; face < land_.FaceCount(); ++face) {
      const LandUse use = uses_[face];
      if (use == LandUse::kOutside || use == LandUse::kSea || use == LandUse::kWater || use == LandUse::kWood) continue;
      FindBlock(face);
      if (ring_.empty()) continue;
      region_.blocks.push_back({use, static_cast<uint8_t>(random_.Below(4)), {ring_}, {}});
      const bool isCyrillic = Landscape::IsCyrillic(ring_[0]);
      if (use == LandUse::kPark) region_.blocks.back().name = ParkName(isCyrillic);
      if (use == LandUse::kSquare) region_.blocks.back().name = SquareName(isCyrillic);
      if (use >= LandUse::kHomes && use <= LandUse::kIndustry) Build(use);
    }
  }

private:
  // Returns how many metres a border takes up on either side of its centre line.
  double RoomFor(uint32_t side) const {
    const LineKind kind = land_.BorderOf(side).kind;
    // The index is the LineKind.
    constexpr double kRoom[] = {26, 11, 10, 8, 6, 4.5, 1.5, 1, 10, 0, 0, 0.3, 0};
    return kRoom[static_cast<size_t>(kind)];
  }

  void FindBlock(uint32_t face) {
    land_.SidesOf(face, sides_);
    spurs_.clear();
    // Dead ends inside the block don't shape its outline, but no house may stand on them.
    for (size_t i = 0; i + 1 < sides_.size();) {
      if (sides_[i + 1] != Partition::Twin(sides_[i])) {
        ++i;
        continue;
      }
      spurs_.push_back({land_.StartOf(sides_[i]), land_.EndOf(sides_[i])});
      sides_.erase(sides_.begin() + static_cast<ptrdiff_t>(i), sides_.begin() + static_cast<ptrdiff_t>(i) + 2);
      if (i > 0) --i;
    }
    outline_.clear();
    rooms_.clear();
    for (const uint32_t side : sides_) {
      outline_.push_back(land_.StartOf(side));
      rooms_.push_back(RoomFor(side));
    }
    ring_ = outline_.size() < 3 ? Line() : Inset(outline_, rooms_, origins_);
  }

  void Build(LandUse use) {
    first_ = region_.buildings.size();
    corners_.clear();
    const Box box = BoxOf(ring_).Grown(kRoundaboutRadius);
    std::ranges::copy_if(roundabouts_, std::back_inserter(corners_), [&](Vec p) { return box.Contains(p); });
    // A front is a run of the block's edge that faces one road and has no sharp corner.
    const size_t count = ring_.size();
    for (size_t start = 0, end; start < count; start = end) {
      Line front = {ring_[start], ring_[(start + 1) % count]};
      const uint32_t road = RoadAt(start);
      for (end = start + 1; end < count && RoadAt(end) == road; ++end) {
        const Vec next = ring_[(end + 1) % count];
        if (Dot(Unit(front.back() - front[front.size() - 2]), Unit(next - front.back())) < 0.88) break;
        front.push_back(next);
      }
      if (road != kNone) BuildFront(front, road, use);
    }
    BuildYards(use);
  }
  uint32_t RoadAt(size_t i) const { return roadOf_[sides_[origins_[i]] / 2]; }

  void BuildFront(const Line& front, uint32_t road, LandUse use) {
    const double length = Length(front);
    const bool isMajor = region_.roads[road].grade <= LineKind::kSecondaryRoad;
    const HouseStyle& style = use == LandUse::kOldTown    ? kOldTown
                              : use == LandUse::kIndustry ? kWorks
                              : isMajor                   ? kTown
                              : random_.OneIn(9)          ? kSlabs
                                                          : kSuburb;
    uint8_t colour = 0;
    for (double at = random_.Between(0.5, 2);;) {
      const double width = random_.Between(style.narrow, style.wide);
      if (at + width > length - 0.5) break;
      Vec way;
      const Vec middle = PointAt(front, at + width / 2, &way);
      const Vec inwards = LeftOf(way);
      const double depth = random_.Between(style.shallow, style.deep);
      const Vec corner = middle - way * (width / 2) + inwards * (0.5 + random_.Between(0, style.setback));
      Building house = {
          .corners = {corner, corner + way * width, corner + way * width + inwards * depth, corner + inwards * depth}};
      house.floors = static_cast<uint8_t>(style.lowest + random_.Below(style.highest - style.lowest + 1u));
      // It differs from the neighbour's.
      house.colour = colour = static_cast<uint8_t>((colour + 1 + random_.Below(3)) % 4);
      house.street = road;  // NumberHouses replaces it by the street.
      if (Fits(house)) region_.buildings.push_back(house);
      at += width + random_.Between(style.gap / 3, style.gap);
    }
  }

  // Adds sheds and garages behind the houses. They have no house number.
  void BuildYards(LandUse use) {
    const Box box = BoxOf(ring_);
    const auto tries = static_cast<int>(std::min(AreaOf(ring_) / (use == LandUse::kOldTown ? 130 : 500), 60.0));
    for (int i = 0; i < tries; ++i) {
      const size_t side = random_.Below(static_cast<uint32_t>(ring_.size()));
      const Vec along = Unit(ring_[(side + 1) % ring_.size()] - ring_[side]), inwards = LeftOf(along);
      const Vec corner = {random_.Between(box.low.x, box.high.x), random_.Between(box.low.y, box.high.y)};
      const double size = use == LandUse::kHomes ? 1 : 1.8;
      const double width = random_.Between(4, 9) * size, depth = random_.Between(4, 7) * size;
      Building shed = {.corners = {corner, corner + along * width, corner + along * width + inwards * depth,
                                   corner + inwards * depth}};
      shed.floors = use == LandUse::kHomes ? 1 : 2;
      if (Fits(shed)) region_.buildings.push_back(shed);
    }
  }

  bool Fits(const Building& house) const {
    const std::span<const Vec> outline = house.corners;
    for (const Vec p : outline) {
      if (!IsInside(ring_, p)) return false;
    }
    for (const Vec p : ring_) {
      if (IsInside(outline, p)) return false;
    }
    const Vec middle = Mix(outline[0], outline[2], 0.5);
    for (const auto& [from, to] : spurs_) {
      if (DistanceToSegment(from, to, middle) < Distance(outline[0], middle) + 5) return false;
    }
    for (const Vec p : corners_) {
      if (Distance(p, middle) < kRoundaboutRadius + 20) return false;
    }
    for (size_t i = first_; i < region_.buildings.size(); ++i) {
      if (Overlap(outline, region_.buildings[i].corners)) return false;
    }
    return true;
  }

  Region& region_;
  const Partition& land_;
  const std::vector<LandUse>& uses_;
  const std::span<const uint32_t> roadOf_;
  const std::span<const Vec> roundabouts_;
  Random random_;

  // These describe the block that is being built.
  std::vector<uint32_t> sides_;
  Line outline_;
  std::vector<double> rooms_;
  Line ring_;
  std::vector<uint32_t> origins_;
  std::vector<std::pair<Vec, Vec>> spurs_;
  std::vector<Vec> corners_;  // These are the centres of the roundabouts near the block.
  size_t first_ = 0;          // This is the index of the block's first building.
};

}  // namespace

void BuildBlocks(Region& region, const Settlement& settlement, std::span<const uint32_t> roadOf,
                 std::span<const Vec> roundabouts) {
  BlockBuilder(region, settlement, roadOf, roundabouts).Run();
}

}  // namespace demo
