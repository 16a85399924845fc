#include "guidance/warnings/RouteAhead.h"

#include <algorithm>
#include <cmath>

#include "TrUtils/Geo.h"
#include "VmJCore/Route/RouteManager.h"
#include "geo/camera/TrCamera.h"
#include "guidance/warnings/Sight.h"

namespace {

constexpr size_t kMaxPieces = 5001;
constexpr double kStretchM = 250;

// The tests are joined without branches, which scattered objects would make the processor guess wrong.
bool Contains(const MapRect& box, MapPoint point) {
  return (point.x >= box.left) & (point.x <= box.right) & (point.y >= box.top) & (point.y <= box.bottom);
}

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
  box_ = kNoBounds;
  if (car.record >= route.size() || car.point == kNoIndex || fraction == kUnset) return;
  if (routeNumber != routeNumber_ || car < car_ || car >= next_) Clear(car);
  routeNumber_ = routeNumber;
  Advance(car);
  if (pieces_.empty()) Extend(route, endM_);
  if (pieces_.empty()) return;
  const Piece& first = pieces_.front();
  carM_ = first.startM + (first.segment == car ? first.lengthM * fraction : 0);
  Extend(route, *carM_ + lookAheadM);
  for (const Stretch& stretch : stretches_) box_.Extend(stretch.box);
}

void jRouteAhead::Clear(Segment start) {
  pieces_.clear();
  stretches_.clear();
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
  std::erase_if(stretches_, [this](const Stretch& stretch) { return stretch.end <= dropped_; });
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
  isWhole_ = next_.record >= route.size() || pieces_.size() >= kMaxPieces;
}

void jRouteAhead::AddPiece(Segment segment, MapPoint from, MapPoint to) {
  if (from == to) return;
  const double cosLat = std::cos(from.y * kRadPerMapUnit);
  const GroundOffset way = OffsetBetween(from, to, cosLat);
  const double lengthM = std::hypot(way.east, way.north);
  MapRect box = MapBoxAround(from, halfWidthM_, cosLat);
  box.Extend(MapBoxAround(to, halfWidthM_, cosLat));
  const size_t number = dropped_ + pieces_.size();
  if (stretches_.empty() || endM_ - stretches_.back().startM > kStretchM) stretches_.push_back({box, endM_, number, 0});
  stretches_.back().box.Extend(box);
  stretches_.back().end = number + 1;
  pieces_.push_back({box, segment, from, cosLat, way.east / lengthM, way.north / lengthM, lengthM, endM_});
  endM_ += lengthM;
}

bool jRouteAhead::IsNear(MapPoint point) const {
  if (!Contains(box_, point)) return false;
  return std::ranges::any_of(stretches_, [point](const Stretch& stretch) { return Contains(stretch.box, point); });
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
  for (const Stretch& stretch : stretches_) {
    if (!Contains(stretch.box, point)) continue;
    for (known.piece = std::max(known.piece, stretch.first); known.piece < stretch.end; ++known.piece) {
      const std::optional<Location> location = LocateOn(pieces_[known.piece - dropped_], point);
      if (!location) continue;
      known.onPiece = *location;
      return LookBehindTurn(known, point);
    }
  }
  known.piece = dropped_ + pieces_.size();
}

// An object right behind a turn lies in the corridor of the road before it as well. It belongs to the nearer one, which
// isn't known before the corridor reaches so far.
void jRouteAhead::LookBehindTurn(Known& known, MapPoint point) const {
  const Piece& first = pieces_[known.piece - dropped_];
  const double untilM = first.startM + first.lengthM + 2 * halfWidthM_;
  const bool isNearTurn = first.lengthM - known.onPiece.alongM <= 3 * halfWidthM_;
  known.isFound = isWhole_ || !isNearTurn || endM_ > untilM;
  if (!known.isFound) return;
  for (size_t next = known.piece - dropped_ + 1; next < pieces_.size() && pieces_[next].startM <= untilM; ++next) {
    const std::optional<Location> location = LocateOn(pieces_[next], point);
    if (!location || std::abs(location->lateralM) >= std::abs(known.onPiece.lateralM)) continue;
    known.piece = dropped_ + next;
    known.onPiece = *location;
  }
}

// The distance along the route counts from the start of the piece.
std::optional<jRouteAhead::Location> jRouteAhead::LocateOn(const Piece& piece, MapPoint point) const {
  if (!Contains(piece.box, point)) return {};
  const GroundOffset offset = OffsetBetween(piece.from, point, piece.cosLat);
  const double alongM = offset.east * piece.east + offset.north * piece.north;
  const double lateralM = offset.east * piece.north - offset.north * piece.east;
  if (alongM < 0 || alongM > piece.lengthM || std::abs(lateralM) > halfWidthM_) return {};
  return Location{alongM, std::fmod(std::atan2(piece.east, piece.north) * kDegPerRad + 360, 360), lateralM};
}
