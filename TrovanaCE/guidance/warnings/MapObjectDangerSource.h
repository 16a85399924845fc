// Gives the search for dangers the signs, cameras and places around the car that the user wants to be warned of: those of
// the charts and the user's own. Core thread only.
#pragma once

#include <unordered_map>

#include "View/places/OnlineCursor.h"
#include "guidance/warnings/Dangers.h"

class TrResCatalog;

class jMapObjectDangerSource final : public jDangerSource {
public:
  // Both outlive it.
  jMapObjectDangerSource(ObjectLayers& layers, TrResCatalog& catalog)
      : layers_(layers), catalog_(catalog), cursor_(layers) {}

  bool Begin(const Query& query) override;
  bool Next(DangerId& id, MapPoint& point) override;
  DangerTraits Record() override;

  // Returns the code, the acronym and the present flags of a class.
  DangerTraits ClassOf(ObjectLayer layer, uint16_t code);

private:
  ObjectLayers& layers_;
  TrResCatalog& catalog_;
  TrViewAux cursor_;
  std::unordered_map<uint32_t, int32_t> nodes_;  // It caches the dictionaries' nodes by layer and code.
  // The class of the last object. Those of a class follow one another.
  std::optional<ObjectLayer> layer_;
  DangerTraits class_;
  ObjectText text_;
};
