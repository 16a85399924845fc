#include "VmJCore/Route/roads/NearestEdge.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "TrUtils/NumCast.h"
#include "TrUtils/logs/ErrorLog.h"
#include "VmJCore/Route/roads/MapRouter.h"
#include "geo/Directions.h"

namespace {

// Roads have a mark from 1 to 3. The one that only road graphs look for goes before the one that all do.
bool IsRoad(std::span<const SheetAttribute> attributes) {
  constexpr uint16_t kRoadMark = 1651, kGraphRoadMark = 1698;
  uint32_t mark = 0, graphMark = 0;
  for (const SheetAttribute& attribute : attributes) {
    if (attribute.code == kRoadMark) mark = attribute.Number();
    if (attribute.code == kGraphRoadMark) graphMark = attribute.Number();
  }
  const uint32_t counts = graphMark != 0 ? graphMark : mark;
  return counts >= 1 && counts <= 3;
}

MapRect BoxAround(PointD centre, double radius) {
  return {RoundCast<int32_t>(centre.x - radius), RoundCast<int32_t>(centre.y - radius),
          RoundCast<int32_t>(centre.x + radius), RoundCast<int32_t>(centre.y + radius)};
}

// Half a sheet beyond its edges: farther away the plane is no use.
bool IsNearSheet(const MapRect& extent, PointD p) {
  const double marginX = (double(extent.right) - extent.left) / 2, marginY = (double(extent.bottom) - extent.top) / 2;
  return p.x >= extent.left - marginX && p.x <= extent.right + marginX &&  //
         p.y >= extent.top - marginY && p.y <= extent.bottom + marginY;
}

// One search. Elements are scored by their distance, and with a heading also by how well they agree with it.
class NearestEdgeSearch {
public:
  NearestEdgeSearch(MapRouter& router, const NearestEdgeQuery& query) : router_(router), query_(query) {}

  void TakeUsable(std::span<const uint32_t> elements);
  size_t UsableCount() const { return usable_.size(); }
  bool HasWithin(double distance);
  // Misses of the heading weigh more, the larger the radius.
  void Choose(std::optional<double> headingDeg, double radius, NearestEdge& best);

private:
  bool IsUsable(uint32_t element);

  MapRouter& router_;
  const NearestEdgeQuery& query_;
  std::vector<uint32_t> usable_;
};

void NearestEdgeSearch::TakeUsable(std::span<const uint32_t> elements) {
  usable_.clear();
  std::ranges::copy_if(elements, std::back_inserter(usable_), [this](uint32_t e) { return IsUsable(e); });
}

bool NearestEdgeSearch::IsUsable(uint32_t element) {
  const int32_t way = static_cast<int32_t>(element);
  if (!router_.IsUsable(way) && !router_.IsUsable(-way)) return false;
  const uint32_t category = router_.Cache()->Category(element);
  if (!query_.allKinds && (category == 6 || category == 7 || category == 14)) return false;
  if (!query_.isInArea) return true;
  EdgeProjection at;
  return ProjectOnEdge(query_.position, router_.Source(), element, kAnyDistance, at) &&
         query_.isInArea(router_.Source().SheetToGeo(at.point));
}

bool NearestEdgeSearch::HasWithin(double distance) {
  EdgeProjection projection;
  return std::ranges::any_of(usable_, [&](uint32_t element) {
    return ProjectOnEdge(query_.position, router_.Source(), element, distance, projection);
  });
}

// The distance itself for a road that runs with the heading, many times as much for one that runs against it.
double Score(double distance, double cosine, double radius) {
  return (distance + (1 - cosine) * 0.5 * radius * 0.3) / ((cosine + 1.01) / 2.01);
}

void NearestEdgeSearch::Choose(std::optional<double> headingDeg, double radius, NearestEdge& best) {
  double bestScore = kAnyDistance;
  const double preference = std::clamp(query_.preference, 1.0, 1000.0);
  const auto take = [&](double score, const EdgeProjection& projection, uint32_t element, bool along, bool against) {
    if (score >= bestScore) return;
    bestScore = score;
    best = {element, along, against, projection};
  };
  for (auto element = usable_.rbegin(); element != usable_.rend(); ++element) {
    const bool isPreferred = *element == query_.preferred;
    EdgeProjection projection;
    const double limit = isPreferred ? bestScore * preference : bestScore;
    if (!ProjectOnEdge(query_.position, router_.Source(), *element, limit, projection)) continue;
    double distance = projection.distance;
    if (isPreferred) {
      distance /= preference;
    } else if (query_.preferred != 0) {
      distance += preference;
    }
    const int32_t way = static_cast<int32_t>(*element);
    const bool along = router_.IsUsable(way), against = router_.IsUsable(-way);
    if (headingDeg && projection.bearingDeg) {
      const double turn = NormalizeDeg180(*headingDeg - *projection.bearingDeg) * kRadPerDeg;
      if (along) take(Score(distance, std::cos(turn), radius), projection, *element, true, false);
      if (against) take(Score(distance, -std::cos(turn), radius), projection, *element, false, true);
    } else {
      take(distance, projection, *element, along, against);
    }
  }
}

}  // namespace

void FindElementsIn(jRouteMapSource& source, const MapRect& rect, std::vector<uint32_t>& elements) {
  ChartSheet* sheet = source.Sheet();
  if (!sheet || !sheet->SetView(rect)) return;
  ChartCursor object;
  while (sheet->NextVisible(object)) {
    if (!object->part.rect.Overlaps(rect) || !object.ReadAttributes() || !IsRoad(object.Attributes())) continue;
    for (uint32_t part = 0; part < object->partCount && object.SelectPart(part); ++part) {
      SheetElement element;
      while (object.NextElementRect(element)) {
        if (element.rect.Overlaps(rect)) elements.push_back(element.geometry);
      }
    }
  }
}

bool NearEdgeCache::IsAround(const jRouteMapSource& source, PointD position, double radius) const {
  return map_ == source.Identity() && radius <= radius_ &&
         DistanceSquared(position, centre_) <= 0.36 * radius_ * radius_;
}

double NearEdgeCache::Reach(PointD position) const {
  return radius_ - std::max(std::abs(position.x - centre_.x), std::abs(position.y - centre_.y));
}

void NearEdgeCache::Read(jRouteMapSource& source, PointD position, double radius) {
  map_ = source.Identity();
  centre_ = position;
  radius_ = radius;
  elements_.clear();
  FindElementsIn(source, BoxAround(position, radius), elements_);
}

bool FindNearestEdge(MapRouter& router, const NearestEdgeQuery& query, NearEdgeCache& cache, NearestEdge& result) {
  jRouteMapSource& source = router.Source();
  if (!router.Graph() || !source.Sheet()) return false;
  const PointD position = query.position;
  if (query.log) LogPrintf("GNEE: (%.1f,%.1f)", position.x, position.y);

  NearestEdgeSearch search(router, query);
  NearestEdge best;
  const auto choose = [&](double radius) {
    search.Choose(cache.headingCounts ? query.headingDeg : std::nullopt, radius, best);
  };
  if (cache.IsAround(source, position, query.firstRadius)) {
    search.TakeUsable(cache.Elements());
    choose(query.firstRadius);
  }
  // Where the cache ends, something nearer may begin.
  const bool isKnown = best.projection.distance <= cache.Reach(position);
  if (query.log) LogPrintf(isKnown ? "GNEE: same pos" : "GNEE: new pos");
  if (!isKnown) {
    const MapRect& extent = source.Sheet()->Info().extent;
    if (!IsNearSheet(extent, position)) return false;
    cache.headingCounts = true;
    double radius = std::min(std::max(query.firstRadius, 1.0), query.maxRadius);
    for (int pass = 0;; ++pass) {
      cache.Read(source, position, radius);
      search.TakeUsable(cache.Elements());
      if (search.UsableCount() > 2 && search.HasWithin(radius)) break;
      if (search.UsableCount() == 0 && pass > 1) cache.headingCounts = false;
      const bool isLast = radius >= query.maxRadius || BoxAround(position, radius).Contains(extent);
      radius *= 3;
      if (isLast) break;
      radius = std::min(radius, query.maxRadius);
    }
    best = {};
    choose(radius);
  }
  if (query.log) LogPrintf("GNEE: %zu, edge %u", cache.Elements().size(), best.element);
  if (best.element == 0 || best.projection.distance > query.maxRadius) return false;

  EdgeProjection& projection = best.projection;
  projection.elementLength = router.Graph()->Length(best.element);
  const double along =
      LineLengthTo(source.ReadPoints(best.element), projection.segment, std::clamp(projection.t, 0.0, 1.0));
  projection.along = std::min(along, projection.elementLength);
  result = best;
  return true;
}
