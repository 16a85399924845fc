// What a tilted view shows above the ground: the sky, which turns with the map, and a soft band over the horizon. Both
// draw nothing in a flat view. Core thread only.
#pragma once

#include <optional>

#include "View/MapLayer.h"
#include "VmJCore/Graphics/StyleRecords.h"

class TrSkyLayer final : public TrMapLayer {
public:
  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
            TrDeclutterGrid& grid) override;

  // Forgets the cached sky picture. Call it after the device's textures have changed.
  void ResetImage() { picture_ = {}; }
  // Returns the colour just above the horizon in the sky picture drawn last, or nothing without a picture.
  std::optional<uint32_t> GetBottomColour(const MapOutputDevice& device);

private:
  void DrawTiles(MapOutputDevice& device, const TrCamera& camera, int32_t top, int32_t horizon);

  IconStyle picture_;
};

class TrHorizonLayer final : public TrMapLayer {
public:
  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
            TrDeclutterGrid& grid) override;
};
