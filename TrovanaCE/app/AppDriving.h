// The driving view: the car, the panels, simulated drives and the screens about the drive.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class AppDriving : public virtual TrApp {
public:
  CarPosition GetCarPosition() const override;
  void RememberCarPosition() override { rememberedCar_ = GetCarPosition().point; }

  void ShowBottomPanel() override;
  bool IsBottomPanelHidden() const override { return bottomPanelHidden_; }
  void SetBottomPanelHidden(bool hidden) override { bottomPanelHidden_ = hidden; }

private:
  GeoPoint rememberedCar_;
  bool bottomPanelHidden_ = false;
};
