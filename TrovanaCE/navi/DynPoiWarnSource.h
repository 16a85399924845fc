// Gives the search for dangers the road events that other drivers have reported around the car. Core thread only.
#pragma once

#include <vector>

#include "guidance/warnings/Dangers.h"
#include "overlays/online/OnlinePoints.h"

class TrDinPoiLayer;

class DynPoiWarnSource final : public jDangerSource {
public:
  // The layer outlives it.
  explicit DynPoiWarnSource(const TrDinPoiLayer& layer) : layer_(layer) {}

  // Bit k - 1 stands for the reports of kind k.
  void SetDPoiMask(uint32_t mask) { kindMask_ = mask; }
  uint32_t GetDPoiMask() const { return kindMask_; }

  bool Begin(const Query& query) override;
  // A report keeps its id when another driver confirms it, which makes it younger.
  bool Next(DangerId& id, MapPoint& point) override;
  DangerTraits Record() override;

private:
  const TrDinPoiLayer& layer_;
  uint32_t kindMask_ = 0xFFFFFF;
  std::vector<DinPoiHit> hits_;
  size_t next_ = 0;
};
