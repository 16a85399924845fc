// The broad bent arrows that show the next two maneuvers on the map, over the line of the route. Core thread only.
#pragma once

#include <vector>

#include "View/MapLayer.h"
#include "geo/lines/Polylines.h"

class jRouteResult;
struct RouteItem;
struct RouteLook;

class ManeuverArrows {
public:
  // Nothing is drawn at scales above the parameters' scaleDrawRouteManeuver.
  void DrawManeuverArrows(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
                          const jRouteResult& route);

private:
  void DrawManeuverArrow(MapOutputDevice& device, const TrCamera& camera, const RouteItem& item, const RouteLook& look);
  void BuildManeuverArrowOutline(PointD head, PointD junction, PointD tail, double halfWidth);

  // These are kept so that a frame allocates nothing.
  std::vector<PointD> side_;
  std::vector<PointD> outline_;
  std::vector<ScreenPoint> projected_;
};
