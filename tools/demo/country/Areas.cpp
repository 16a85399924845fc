#include "country/Areas.h"

#include <algorithm>

namespace demo {

namespace {

constexpr double kStraight = 0.35;  // A simplified outline may be off by this many metres.

// Maps the use of a face to the kind of area that it is merged into. Fields are the background and make no areas.
LandUse MergedUse(LandUse use) {
  switch (use) {
    case LandUse::kOldTown:
    case LandUse::kIndustry:
    case LandUse::kSquare:
    case LandUse::kPark:
      return LandUse::kHomes;
    case LandUse::kOutside:
    case LandUse::kMeadow:
      return LandUse::kField;
    default:
      return use;
  }
}

class Joiner {
public:
  Joiner(const Partition& land, std::span<const LandUse> uses)
      : land_(land), uses_(uses), area_(land.FaceCount(), kNone) {}

  std::vector<Area> Run() {
    for (uint32_t face = 0; face < land_.FaceCount(); ++face) {
      if (area_[face] != kNone || MergedUse(uses_[face]) == LandUse::kField) continue;
      Spread(face);
    }
    std::vector<bool> done(land_.SideCount());
    for (uint32_t side = 0; side < land_.SideCount(); ++side) {
      if (done[side] || !IsEdge(side)) continue;
      Line ring;
      for (uint32_t at = side; !done[at]; at = NextEdge(at)) {
        done[at] = true;
        ring.push_back(land_.StartOf(at));
      }
      ring.push_back(ring.front());
      ring = Simplified(ring, kStraight);
      ring.pop_back();
      if (ring.size() < 3) continue;
      std::vector<Line>& rings = areas_[area_[land_[side].face]].rings;
      // Only the outer ring runs counter-clockwise.
      rings.insert(AreaOf(ring) > 0 ? rings.begin() : rings.end(), std::move(ring));
    }
    std::erase_if(areas_, [](const Area& area) { return area.rings.empty(); });
    return std::move(areas_);
  }

private:
  // Starts an area at this face, and flood-fills it over the neighbours of the same kind.
  void Spread(uint32_t first) {
    areas_.push_back({MergedUse(uses_[first]), 0, {}, {}});
    std::vector<uint32_t> open = {first}, sides;
    area_[first] = static_cast<uint32_t>(areas_.size() - 1);
    while (!open.empty()) {
      land_.SidesOf(open.back(), sides);
      open.pop_back();
      for (const uint32_t side : sides) {
        const uint32_t face = land_[Partition::Twin(side)].face;
        if (area_[face] != kNone || MergedUse(uses_[face]) != areas_.back().use) continue;
        area_[face] = area_[first];
        open.push_back(face);
      }
    }
  }
  bool IsEdge(uint32_t side) const {
    const uint32_t area = area_[land_[side].face];
    return area != kNone && area != area_[land_[Partition::Twin(side)].face];
  }
  uint32_t NextEdge(uint32_t side) const {
    side = land_[side].next;
    while (!IsEdge(side)) side = land_[Partition::Twin(side)].next;
    return side;
  }

  const Partition& land_;
  std::span<const LandUse> uses_;
  std::vector<uint32_t> area_;  // This is the area of each face.
  std::vector<Area> areas_;
};

}  // namespace

void BuildAreas(Region& region, const Settlement& settlement) {
  region.areas = Joiner(settlement.land, settlement.uses).Run();
}

}  // namespace demo
