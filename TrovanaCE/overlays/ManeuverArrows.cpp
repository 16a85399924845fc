#include "overlays/ManeuverArrows.h"

#include <array>
#include <cmath>
#include <optional>

#include "TrUtils/NumCast.h"
#include "View/lines/OffsetDash.h"
#include "VmJCore/Graphics/MapOutputDevice.h"
#include "VmJCore/Route/result/RouteResult.h"
#include "geo/camera/TrCamera.h"
#include "overlays/RouteLook.h"

namespace {

// The arm lengths are multiples of the route's base width.
constexpr double kHeadArm = 4;
constexpr double kTailArm = 6;

bool IsInView(const TrDrawParams& params, PointD flat) {
  return params.flatRect.HasInside(flat) && params.flatRect.bottom - flat.y <= params.depths.route;
}

// Returns the point at this distance from the junction towards the other point, or nothing when the two coincide.
std::optional<PointD> ArmEnd(const TrCamera& camera, MapPoint junction, MapPoint towards, double length) {
  constexpr double kShortPixels = 3;
  constexpr double kStretch = 256;
  const PointD from = camera.MapToScreenF(junction);
  PointD to = camera.MapToScreenF(towards);
  if (std::fabs(to.x - from.x) < kShortPixels && std::fabs(to.y - from.y) < kShortPixels) {
    // The arm is too short on the screen to have a direction, so it is lengthened on the map.
    to = camera.MapToScreenF({WrapCast(junction.x + kStretch * (double(towards.x) - junction.x)),
                              SaturateCast<int32_t>(junction.y + kStretch * (double(towards.y) - junction.y))});
  }
  if (to == from) return {};
  return Lerp(from, to, length / std::sqrt(DistanceSquared(from, to)));
}

}  // namespace

void ManeuverArrows::DrawManeuverArrows(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                                        const jRouteResult& route) {
  if (params.scale > params.scaleDrawRouteManeuver || route.GetNextNode() == kNoIndex16) return;
  const RouteLook look(device, params, camera);
  const double apart = 2 * std::trunc((kHeadArm + kTailArm) * look.baseWidth);
  std::optional<PointD> earlier;
  for (const uint32_t node : {route.GetNextNode(), route.GetAfterNode()}) {
    const RouteItem* item = route.GetRouteItem(node);
    if (!item || item->itemsAfter == 0) continue;
    const PointD junction = camera.MapToScreenF(item->junctionPoint);
    if (!IsInView(params, junction) || (earlier && DistanceSquared(*earlier, junction) < apart * apart)) continue;
    earlier = junction;
    RouteItem shown = *item;
    if (!params.junctions3D) shown.junctionTag = 0;  // The arrow lies flat where the roads do.
    DrawManeuverArrow(device, camera, shown, look);
  }
}

void ManeuverArrows::DrawManeuverArrow(MapOutputDevice& device, const TrCamera& camera, const RouteItem& item,
                                       const RouteLook& look) {
  const auto head = ArmEnd(camera, item.junctionPoint, item.departurePoint, kHeadArm * look.baseWidth);
  const auto tail = ArmEnd(camera, item.junctionPoint, item.approachPoint, kTailArm * look.baseWidth);
  if (!head || !tail) return;
  BuildManeuverArrowOutline(*head, camera.MapToScreenF(item.junctionPoint), *tail, look.lineWidth / 2);

  const double lift = camera.ScaleLength(item.junctionTag / 10.0);  // Heights are in tenths of a metre.
  projected_.clear();
  for (const PointD flat : outline_) {
    PointD screen;
    if (!camera.Perspective().ProjectPointHeight(flat, lift, screen)) return;
    projected_.push_back({RoundCast<int32_t>(screen.x), RoundCast<int32_t>(screen.y)});
  }
  const uint32_t ring[] = {static_cast<uint32_t>(projected_.size())};
  device.FillPolygon({projected_, ring, look.colors.arrow});
  device.StrokeOutline({projected_, ring, look.colors.arrowBorder});
}

// The outline runs down one side of the band, up the other, and round the tip.
void ManeuverArrows::BuildManeuverArrowOutline(PointD head, PointD junction, PointD tail, double halfWidth) {
  OffsetPolyline(std::array{head, junction, tail}, halfWidth, outline_);
  OffsetPolyline(std::array{tail, junction, head}, halfWidth, side_);
  if (outline_.empty() || side_.empty()) return outline_.clear();
  outline_.insert(outline_.end(), side_.begin(), side_.end());
  const PointD firstBarb = Lerp(head, outline_.back(), 2), secondBarb = Lerp(head, outline_.front(), 2);
  outline_.insert(outline_.end(), {firstBarb, Lerp(junction, head, 2), secondBarb});
}
