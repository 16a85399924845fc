// The layers that show what the online services send: road reports, short texts, advertised places and friends, each over
// the one before. The navigation view owns them. Core thread only.
#pragma once

#include "overlays/online/AdvDinPoiLayer.h"
#include "overlays/online/DinPoiLayer.h"
#include "overlays/online/MonObjLayer.h"
#include "overlays/online/TextDPoiLayer.h"

class NaviOnlineLayers final : public TrMapLayer {
public:
  // The catalogue outlives the layers; it may be null.
  explicit NaviOnlineLayers(TrResCatalog* catalog);

  TrDinPoiLayer& Reports() { return reports_; }
  TextDPoiLayer& Texts() { return texts_; }
  AdvDinPoiLayer& Ads() { return ads_; }

  void Draw(MapOutputDevice& device, const TrDrawParams& params, const TrCamera& camera,
            TrDeclutterGrid& grid) override;

private:
  TrDinPoiLayer reports_;
  TextDPoiLayer texts_;
  AdvDinPoiLayer ads_;
  TrMonObjLayer friends_;
};
