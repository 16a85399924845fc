// Shows where the car is: an arrow in the direction of travel, a dot at the last fix, and if wanted the zone ahead in which
// warnings look for objects. It takes the car from the draw parameters. Core thread only.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "View/MapLayer.h"

class TrRouteOverlay final : public TrMapLayer {
public:
  // Sets how far ahead the zone reaches. With 0 it isn't drawn.
  void SetApproachDistance(uint32_t metres) { approachM_ = metres; }

  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
            TrDeclutterGrid& grid) override;

private:
  using Facets = std::array<uint32_t, 4>;
  static constexpr Facets kFixFacets = {0x0000FF, 0x030389, 0x4444F2, 0x0000A7};

  void DrawApproachZone(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera);
  void DrawVehicleMarker(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera) const;

  uint32_t approachM_ = 0;
  Facets facets_ = kFixFacets;  // They keep their colours while the receiver searches.
  std::vector<ScreenPoint> zone_;
  std::vector<ScreenPoint> spare_;
};
