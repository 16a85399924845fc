// Holds everything that the navigation view needs for warnings: the search for dangers ahead, the store of active
// warnings, the panel and pictures that show them, and the lanes of the next junction.
//
// It warns of nothing before SetObjects. Core thread only.
#pragma once

#include <utility>

#include "guidance/lanes/LaneAggregator.h"
#include "guidance/lanes/RouteLaneSource.h"
#include "guidance/warnings/TrWarnings.h"
#include "navi/DynPoiWarnSource.h"
#include "overlays/WarnPanel.h"
#include "poidata/warnings/WarnPictures.h"

class WorkSpace;

class NaviWarnings final : public TrMapLayer {
public:
  // Both arguments must outlive it. It registers its warner in the work space for its own lifetime.
  NaviWarnings(WorkSpace& workSpace, const TrDinPoiLayer& reports);
  ~NaviWarnings() override;
  // Only the first call counts. The objects must outlive it.
  void SetObjects(ObjectLayers& objects);

  TrWarnings& Warner() { return warner_; }
  DynPoiWarnSource& Reports() { return reports_; }
  // Null before SetObjects.
  const DinPoiStore* Store() const { return store_ ? &*store_ : nullptr; }

  // Looks for dangers ahead. It is called for each position of the car. The manager may be null.
  void Check(GeoPoint position, double courseDeg, double speedKmh, jRouteManager* routes);
  // Drops all warnings, because the car has lost its position or jumped. True when an object was being warned of.
  bool Forget();
  // True once after the warnings have changed, so that the map must be redrawn.
  bool TakeRedrawWish() { return std::exchange(wantsRedraw_, false); }

  // Publishes the pictures of the active warnings to the skin.
  void Publish();
  // Returns the lanes of the next junction, from the sources that the user has enabled. The route may be null.
  std::optional<LaneRecord> FindLanes(const jRouteResult* route);
  // The panel, if the user wants it. A layout can give it a place with an "extRC" cell of the class "Warnings".
  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
            TrDeclutterGrid& grid) override;
  // What the panel covers of the map. It may be empty.
  MapRect Covered() const;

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
