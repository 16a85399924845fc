// The map's layers of online data: what the services send for them, and the user's own reports from the road.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class AppOnlineLayers : public virtual TrApp {
public:
  int GetViewDpoiTime() const override;
  void SetViewDpoiTime(int mode) override;

  void RememberCarPosition() override;
  void SendRoadEvent(RoadEvent event) override;
  void SendEventText(TrDialog* owner) override;

  void DinPoiLayerAdd(int category, WireRecords records, size_t count, bool replace) override;
  void DinPoiLayerUpdate(WireRecords groups, WireRecords points) override;
  void TextDPoiLayerAdd(WireRecords groups, WireRecords texts) override;
  void TextDPoiLayerSet(std::vector<uint8_t>& request) override;
  void AdvPoiLayerAdd(WireRecords groups, WireRecords points) override;
  void AdvPoiLayerUpdate(const AdvPoiUpdate& update) override;
  std::vector<AdvPoiCode> AdvPoiLayerGet() const override;

private:
  GeoPoint TakeEventPosition();

  // Where the car was when the driver reached for the menu, and the tick of that moment.
  GeoPoint rememberedCar_;
  uint32_t rememberedTick_ = 0;
};
