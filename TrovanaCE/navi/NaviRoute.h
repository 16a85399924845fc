// Holds everything that the navigation view needs for a route: its points, the route manager, the jam store, and the
// layers for route, car, markers and track. The view owns one, and calls it at three stages of a frame.
//
// Core thread only.
#pragma once

#include <memory>
#include <utility>

#include "VmJCore/Route/RouteHooks.h"
#include "VmJCore/Route/RouteManager.h"
#include "VmJCore/Route/saved/SavedRoutes.h"
#include "guidance/Guidance.h"
#include "navi/RoutePlan.h"
#include "overlays/ManeuverArrows.h"
#include "overlays/MarkersLayer.h"
#include "overlays/RouteLineLayer.h"
#include "overlays/RouteOverlay.h"
#include "overlays/TrackLayer.h"

class JamStore;
class TariRecordList;
class WorkSpace;

class NaviRoute final : private RouteHooks {
public:
  // All three outlive it. The scene may be null.
  NaviRoute(WorkSpace& workSpace, const TrCamera& camera, TrScene3D* scene);
  ~NaviRoute() override;

  // Makes the jam store and the route manager anew. The maps document outlives them.
  void InitRouting(MapsDocument& maps);
  // Both are null before InitRouting.
  jRouteManager* Manager() { return manager_.get(); }
  JamStore* Jams() { return jams_.get(); }
  // Shows the jams of the chart at this place, until a route or a fix selects another chart.
  void ShowJamsAt(GeoPoint place);

  SavedRoutes& Points() { return points_; }
  RoutePlan& Plan() { return plan_; }
  TrMarkersLayer& Markers() { return markers_; }
  TrTrackLayer& Track() { return track_; }

  // True once after the route was made again while the map was in sight.
  bool TakeRedrawWish() { return std::exchange(wantsRedraw_, false); }

  // The arguments of a layer's Draw.
  struct Frame {
    MapOutputDevice& device;
    const TrDrawParams& params;
    const TrCamera& camera;
    TrDeclutterGrid& grid;

    void Draw(TrMapLayer& layer) const { layer.Draw(device, params, camera, grid); }
  };
  // While a screen has borrowed the map there are no overlays, so the route points are drawn with the line.
  void DrawRoute(const Frame& frame, bool isUserMove);
  void DrawRouteManager(const Frame& frame);
  // Draws the layers that lie over the places and the warnings.
  void DrawOverlays(const Frame& frame);

private:
  void DrawPoints(const Frame& frame);
  void OnRouteChanged() override;
  void OnRoutePointReached(GeoPoint point, std::u16string_view text) override;

  WorkSpace& workSpace_;
  SavedRoutes points_;
  RoutePlan plan_{points_};
  TrRouteLineLayer line_;
  ManeuverArrows arrows_;
  TrMarkersLayer markers_{u"markers"};
  TrRouteOverlay car_;
  TrTrackLayer track_;
  bool wantsRedraw_ = false;
  Guidance guidance_;
  std::unique_ptr<JamStore> jams_;
  // These two are destroyed first, because they use the other members.
  std::unique_ptr<jRouteManager> manager_;
  std::unique_ptr<TariRecordList> upload_;
};
