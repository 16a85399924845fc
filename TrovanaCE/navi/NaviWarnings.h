// The warnings as the navigation view has them: the search for dangers with its voice, what is in force, the panel and the
// pictures that show it, and the lanes of the next junction.
//
// It warns of nothing until it has the maps' objects. Core thread only.
#pragma once

#include <utility>

#include "guidance/lanes/LaneAggregator.h"
#include "guidance/lanes/RouteLaneSource.h"
#include "guidance/warnings/TrWarnings.h"
#include "poidata/warnings/DynPoiWarnSource.h"
#include "poidata/warnings/WarnPanel.h"
#include "poidata/warnings/WarnPictures.h"

class WorkSpace;

class NaviWarnings final : public TrMapLayer {
public:
  // Both outlive it. The work space knows the warner meanwhile.
  NaviWarnings(WorkSpace& workSpace, const TrDinPoiLayer& reports);
  ~NaviWarnings() override;
  // Once. The objects outlive it.
  void SetObjects(ObjectLayers& objects);

  TrWarnings& Warner() { return warner_; }
  DynPoiWarnSource& Reports() { return reports_; }
  // Null before SetObjects.
  const DinPoiStore* Store() const { return store_ ? &*store_ : nullptr; }

  // For each position of the car. The manager may be null.
  void Check(GeoPoint position, double courseDeg, double speedKmh, jRouteManager* routes);
  // The car has no position any more, or starts elsewhere. True when an object was being warned of.
  bool Forget();
  // True once after there was something new to see.
  bool TakeRedrawWish() { return std::exchange(wantsRedraw_, false); }

  // Tells the skin what is in force.
  void Publish();
  // What the user wants to see of the next junction's lanes. The route may be null.
  std::optional<LaneRecord> FindLanes(const jRouteResult* route);
  // The panel, if the user wants it. A layout can give it a place with an "extRC" cell of the class "Warnings".
  void Draw(MapOutputDevice& device, TrDrawParams& params, const TrCamera& camera, TrDeclutterGrid& grid) override;

private:
  WorkSpace& workSpace_;
  DynPoiWarnSource reports_;
  TrWarnings warner_;
  std::optional<DinPoiStore> store_;
  std::optional<WarnPanel> panel_;
  WarnPictures pictures_;
  RouteLaneSource routeLanes_;
  LaneAggregator lanes_;
  bool wantsRedraw_ = false;
};
