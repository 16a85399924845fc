#include "country/Blocks.h"

#include <algorithm>
#include <iterator>

#include "country/Chance.h"
#include "country/Names.h"
#include "country/roads/Roads.h"

namespace demo {

namespace {

// How houses stand along a street.
struct Manner {
  double narrow, wide;
  double shallow, deep;
  double gap;      // between neighbours, at most
  double setback;  // from the pavement, at most
  uint8_t lowest, highest;
};
constexpr Manner kOldTown = {8, 15, 9, 12, 0, 0.5, 3, 5};
constexpr Manner kTown = {13, 24, 11, 13, 2, 1, 3, 6};
constexpr Manner kSlabs = {34, 60, 12, 13, 22, 8, 5, 9};
constexpr Manner kSuburb = {9, 13, 8, 11, 9, 7, 1, 2};
constexpr Manner kWorks = {28, 55, 22, 38, 14, 5, 2, 3};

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
        chance_(3) {}

  void Run() {
    for (uint32_t face = 0; face < land_.FaceCount(); ++face) {
      const LandUse use = uses_[face];
      if (use == LandUse::kOutside || use == LandUse::kSea || use == LandUse::kWater || use == LandUse::kWood) continue;
      FindBlock(face);
      if (ring_.empty()) continue;
      region_.blocks.push_back({use, static_cast<uint8_t>(chance_.Below(4)), {ring_}, {}});
      const bool isCyrillic = Landscape::IsCyrillic(ring_[0]);
      if (use == LandUse::kPark) region_.blocks.back().name = ParkName(isCyrillic);
      if (use == LandUse::kSquare) region_.blocks.back().name = SquareName(isCyrillic);
      if (use >= LandUse::kHomes && use <= LandUse::kIndustry) Build(use);
    }
  }

private:
  // How much of the ground beside its middle a border takes.
  double RoomFor(uint32_t side) const {
    const LineKind kind = land_.BorderOf(side).kind;
    // As LineKind has them, from the motorway to the edge of the region.
    constexpr double kRoom[] = {26, 11, 10, 8, 6, 4.5, 1.5, 1, 10, 0, 0, 0.3, 0};
    return kRoom[static_cast<size_t>(kind)];
  }

  void FindBlock(uint32_t face) {
    land_.SidesOf(face, sides_);
    spurs_.clear();
    // Ways that end within the block don't shape it, but nobody builds on them.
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
    // A front is what the block shows to one road without a corner.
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
    const bool isGreat = region_.roads[road].grade <= LineKind::kSecondaryRoad;
    const Manner& manner = use == LandUse::kOldTown    ? kOldTown
                           : use == LandUse::kIndustry ? kWorks
                           : isGreat                   ? kTown
                           : chance_.OneIn(9)          ? kSlabs
                                                       : kSuburb;
    uint8_t colour = 0;
    for (double at = chance_.Between(0.5, 2);;) {
      const double width = chance_.Between(manner.narrow, manner.wide);
      if (at + width > length - 0.5) break;
      Vec way;
      const Vec middle = PointAt(front, at + width / 2, &way);
      const Vec inwards = LeftOf(way);
      const double depth = chance_.Between(manner.shallow, manner.deep);
      const Vec corner = middle - way * (width / 2) + inwards * (0.5 + chance_.Between(0, manner.setback));
      Building house = {
          .corners = {corner, corner + way * width, corner + way * width + inwards * depth, corner + inwards * depth}};
      house.floors = static_cast<uint8_t>(manner.lowest + chance_.Below(manner.highest - manner.lowest + 1u));
      house.colour = colour = static_cast<uint8_t>((colour + 1 + chance_.Below(3)) % 4);  // never its neighbour's
      house.street = road;                                                                // until streets give numbers
      if (Fits(house)) region_.buildings.push_back(house);
      at += width + chance_.Between(manner.gap / 3, manner.gap);
    }
  }

  // Sheds, garages and what else stands behind the houses. They have no number.
  void BuildYards(LandUse use) {
    const Box box = BoxOf(ring_);
    const auto tries = static_cast<int>(std::min(AreaOf(ring_) / (use == LandUse::kOldTown ? 130 : 500), 60.0));
    for (int i = 0; i < tries; ++i) {
      const size_t side = chance_.Below(static_cast<uint32_t>(ring_.size()));
      const Vec along = Unit(ring_[(side + 1) % ring_.size()] - ring_[side]), inwards = LeftOf(along);
      const Vec corner = {chance_.Between(box.low.x, box.high.x), chance_.Between(box.low.y, box.high.y)};
      const double size = use == LandUse::kHomes ? 1 : 1.8;
      const double width = chance_.Between(4, 9) * size, depth = chance_.Between(4, 7) * size;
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
  Chance chance_;

  // Of the block at hand.
  std::vector<uint32_t> sides_;
  Line outline_;
  std::vector<double> rooms_;
  Line ring_;
  std::vector<uint32_t> origins_;
  std::vector<std::pair<Vec, Vec>> spurs_;
  std::vector<Vec> corners_;  // that a roundabout has taken
  size_t first_ = 0;          // building
};

}  // namespace

void BuildBlocks(Region& region, const Settlement& settlement, std::span<const uint32_t> roadOf,
                 std::span<const Vec> roundabouts) {
  BlockBuilder(region, settlement, roadOf, roundabouts).Run();
}

}  // namespace demo
