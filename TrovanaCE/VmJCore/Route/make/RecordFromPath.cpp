#include "VmJCore/Route/make/RecordFromPath.h"

#include <algorithm>

#include "VmJCore/Route/RouteMath.h"
#include "VmJCore/Route/roads/EdgeProjection.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "VmJCore/Route/search/PathItems.h"

namespace {

ChainLine BuildLine(MapRouter& router, jRouteRecord& record) {
  const auto build = [&] {
    return BuildChainLine(router.Source(), record.ways, record.start.place, record.finish.place);
  };
  ChainLine line = build();
  if (!line.points.empty() || record.ways.size() != 1) return line;
  // The search knows places only to a 255th of an element, so it can take a finish just behind the start for one ahead.
  if (router.IsUsable(-record.ways[0])) {
    record.items[0].way = record.ways[0] = -record.ways[0];
  } else {
    record.finish.place = record.start.place;
    record.finish.matched = record.start.matched;
    record.finish.along = record.start.along;
  }
  return build();
}

void SetBounds(jRouteRecord& record) {
  record.bounds = kNoBounds;
  for (const PlanePoint point : record.points) record.bounds.Extend(point.x, point.y);
  record.geoBounds.ExtendByPoint(record.ToGeo({record.bounds.left, record.bounds.top}));
  record.geoBounds.ExtendByPoint(record.ToGeo({record.bounds.right, record.bounds.bottom}));
}

// A name is stored again unless it is one of the last two: routes often leave a road for a moment and come back to it.
uint16_t AddName(std::vector<std::u16string>& names, std::u16string name) {
  const auto recent = names.end() - std::min<ptrdiff_t>(2, std::ssize(names));
  auto found = std::find(recent, names.end(), name);
  if (found == names.end()) found = names.insert(found, std::move(name));
  return ToU16Index(static_cast<uint32_t>(found - names.begin()));
}

void SetNames(jRouteMapSource& source, jRouteRecord& record) {
  record.itemNames.reserve(record.items.size());
  for (size_t i = 0; i < record.items.size(); ++i) {
    const uint32_t street = record.items[i].street;
    const bool isSameStreet = i > 0 && street == record.items[i - 1].street;
    record.itemNames.push_back(isSameStreet ? record.itemNames.back()
                                            : AddName(record.names, source.GetObjectName(street)));
  }
}

}  // namespace

std::optional<jRouteRecord> BuildRecordFromPath(MapRouter& router, const jSearchResult& path,
                                                const RouteEndMatch& start, const RouteEndMatch& finish) {
  jRouteMapSource& source = router.Source();
  if (path.items.empty() || !source.Sheet()) return std::nullopt;
  jRouteRecord record;
  record.chart = source.GetMapIndex();
  record.layer = source.Kind();
  record.leftTraffic = source.IsLeftTraffic();
  record.SetCameraParameters(source.Sheet()->Info());
  record.start = start;
  record.finish = finish;
  record.items.assign(path.items.rbegin(), path.items.rend());
  record.ways.resize(record.items.size());
  std::ranges::transform(record.items, record.ways.begin(), &jPathItem::way);

  ChainLine line = BuildLine(router, record);
  if (line.points.size() < 2) return std::nullopt;
  record.points = std::move(line.points);
  record.heights = std::move(line.heights);
  record.firstPoints = std::move(line.firstPoints);
  record.lengthM = LineLength(record.points) * source.MetresPerUnit();
  record.RecalcTime();
  SetBounds(record);
  SetNames(source, record);
  return record;
}
