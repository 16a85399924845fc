#include "guidance/warnings/RouteAhead.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "VmJCore/Route/RouteManager.h"
#include "geo/TrCamera.h"
#include "guidance/warnings/Sight.h"

namespace {

constexpr size_t kMaxPieces = 5001;

}  // namespace

void jRouteAhead::SetWidth(uint32_t metres) {
  if (metres / 2.0 != halfWidthM_) routeNumber_.reset();
  halfWidthM_ = metres / 2.0;
}

void jRouteAhead::Update(const jRouteManager& routes, double lookAheadM) {
  const jRouteResult& view = routes.GetRouteView();
  Update(routes.GetRouteAccess().Records(), routes.GetMakeCounter(),
         {view.GetRecordIndex(), view.GetPolylinePosition()}, view.GetSegmentFraction(), lookAheadM);
}

void jRouteAhead::Update(std::span<const jRouteRecord> route, uint32_t routeNumber, Segment car, double fraction,
                         double lookAheadM) {
  carM_.reset();
  if (car.record >= route.size() || car.point == kNoIndex || fraction == kUnset) return;
  if (routeNumber != routeNumber_ || car < car_ || car >= next_) Clear(car);
  routeNumber_ = routeNumber;
  Advance(car);
  if (pieces_.empty()) Extend(route, endM_);
  if (pieces_.empty()) return;
  const Piece& first = pieces_.front();
  carM_ = first.startM + (first.segment == car ? first.lengthM * fraction : 0);
  Extend(route, *carM_ + lookAheadM);
}

void jRouteAhead::Clear(Segment start) {
  pieces_.clear();
  known_.clear();
  dropped_ = 0;
  endM_ = 0;
  next_ = start;
}

void jRouteAhead::Advance(Segment car) {
  car_ = car;
  const auto first = std::ranges::lower_bound(pieces_, car, {}, &Piece::segment);
  dropped_ += first - pieces_.begin();
  pieces_.erase(pieces_.begin(), first);
  std::erase_if(known_, [](const Known& known) { return !known.isWanted; });
  for (Known& known : known_) known.isWanted = false;
}

void jRouteAhead::Extend(std::span<const jRouteRecord> route, double untilM) {
  while (endM_ <= untilM && pieces_.size() < kMaxPieces && next_.record < route.size()) {
    const jRouteRecord& record = route[next_.record];
    if (size_t{next_.point} + 1 >= record.points.size()) {
      next_ = {next_.record + 1, 0};
      continue;
    }
    AddPiece(next_, GeoToMap(record.ToGeo(record.points[next_.point])),
             GeoToMap(record.ToGeo(record.points[next_.point + 1])));
    ++next_.point;
  }
}

void jRouteAhead::AddPiece(Segment segment, MapPoint from, MapPoint to) {
  if (from == to) return;
  const double cosLat = std::cos(from.y * kRadPerMapUnit);
  const GroundOffset way = OffsetBetween(from, to, cosLat);
  const double lengthM = std::hypot(way.east, way.north);
  MapRect box = MapBoxAround(from, halfWidthM_, cosLat);
  const MapRect end = MapBoxAround(to, halfWidthM_, cosLat);
  box.Extend(end.left, end.top);
  box.Extend(end.right, end.bottom);
  pieces_.push_back({box, segment, from, cosLat, way.east / lengthM, way.north / lengthM, lengthM, endM_});
  endM_ += lengthM;
}

std::optional<jRouteAhead::Location> jRouteAhead::Locate(DangerId id, MapPoint point) {
  if (!carM_) return {};
  auto known = std::ranges::lower_bound(known_, id, {}, &Known::id);
  if (known == known_.end() || known->id != id) known = known_.insert(known, {id});
  known->isWanted = true;
  if (known->piece < dropped_) *known = {id, dropped_};
  if (!known->isFound) Search(*known, point);
  if (!known->isFound) return {};
  Location location = known->onPiece;
  location.alongM += pieces_[known->piece - dropped_].startM - *carM_;
  return location;
}

void jRouteAhead::Search(Known& known, MapPoint point) const {
  size_t i = known.piece - dropped_;
  for (; i < pieces_.size(); ++i) {
    const Piece& piece = pieces_[i];
    const MapRect& box = piece.box;
    if (point.x < box.left || point.x > box.right || point.y < box.top || point.y > box.bottom) continue;
    const GroundOffset offset = OffsetBetween(piece.from, point, piece.cosLat);
    const double alongM = offset.east * piece.east + offset.north * piece.north;
    const double lateralM = offset.east * piece.north - offset.north * piece.east;
    if (alongM < 0 || alongM > piece.lengthM || std::abs(lateralM) > halfWidthM_) continue;
    known.isFound = true;
    known.onPiece = {alongM, std::fmod(std::atan2(piece.east, piece.north) / kRadPerDeg + 360, 360), lateralM};
    break;
  }
  known.piece = dropped_ + i;
}
