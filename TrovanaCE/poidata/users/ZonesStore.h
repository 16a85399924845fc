// Named polygons that the positions of other users are checked against. The file zones.dat is their only source. Core
// thread only.
#pragma once

#include <map>
#include <span>
#include <string>
#include <vector>

#include "TrUtils/files/UserFile.h"

// In radians.
struct ZoneVertex {
  double lon = 0;
  double lat = 0;

  bool operator==(const ZoneVertex&) const = default;
};
static_assert(sizeof(ZoneVertex) == 16);

// By the winding number; the ring closes itself. The northern border lies outside, and the other borders lie inside.
bool PointInPolygon(std::span<const ZoneVertex> ring, ZoneVertex point);

struct Zone {
  std::u16string name;
  std::vector<ZoneVertex> vertices;

  bool Contains(ZoneVertex point) const { return PointInPolygon(vertices, point); }
};

class ZonesStore {
public:
  const Zone* Find(std::u16string_view name) const;
  size_t Count() const { return zones_.size(); }

  // False when the file is missing or of another format. Of a damaged file the zones before the damage are taken.
  bool Load(std::u16string_view path);
  [[nodiscard]] bool Save(std::u16string_view path);

private:
  std::map<std::u16string, Zone, std::less<>> zones_;
  UserFile file_;
};
