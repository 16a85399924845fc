// The layer of the user's friends: each at the place of their last report, with their name and its time.
//
// It only draws what the users list holds, and leaves nobody out for lack of room. Core thread only.
#pragma once

#include <string>

#include "View/MapLayer.h"

class TrResCatalog;

class TrMonObjLayer final : public TrMapLayer {
public:
  // The catalogue outlives the layer. Without one nothing is drawn.
  explicit TrMonObjLayer(TrResCatalog* catalog) : catalog_(catalog) {}

  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera, TrDeclutterGrid&) override;

private:
  TrResCatalog* const catalog_;
  std::u16string label_;  // It is a member so that a frame allocates nothing.
};
