// The driving view: the car, the panels, simulated drives and the screens about the drive.
//
// A group of the application object (app/Application.h). Core thread only.
#pragma once

#include "core/TrApp.h"

class TripComputer;

class AppDriving : public virtual TrApp {
public:
  CarPosition GetCarPosition() const override;
  bool IsFollowCar() const override;
  void SetFollowCar(bool on) override;
  void SetRouteMode(FollowPause pause) override;
  bool IsRotateMap() const override;
  void SetRotateMap(bool on) override;
  AutoScale GetAutoScaleMode() const override;
  void SetAutoScaleMode(AutoScale mode) override;

  TrMapScreen* GetMapScreen() override;
  void InitPanels() override;
  void UpdatePanelIcons() override;
  void RefreshMapScreen() override;
  void SetMapScreenFlag(bool keepMenuPanel) override;
  void CloseJunctionView() override;
  void InvokeNavPanel() override;
  std::u16string GetPagingIcon(RoadEvent event) const override;
  void ShowBottomPanel() override;
  bool IsBottomPanelHidden() const override { return bottomPanelHidden_; }
  void SetBottomPanelHidden(bool hidden) override { bottomPanelHidden_ = hidden; }

  bool GetReplayState() const override;
  void ReplayRoute() override;
  void ReplayTrackLog() override;
  void StopReplay() override;
  void StartDemo() override;

  bool ShowRouteList(TrDialog* owner, std::u16string* next) override;
  bool ShowRouteListing(TrDialog* owner, bool automatic, std::u16string* next) override;
  bool ShowTracks(TrDialog* owner, std::u16string* next) override;
  bool ShowTripComputer(TrDialog* owner) override;
  void SaveTripData() override;

  // The start-up code owns the trip computer and sets this pointer for as long as it lives.
  TripComputer* tripComputer = nullptr;

protected:
  // Opens the panel that a command "showpanel_NAME" names. False for any other command.
  bool RunPanelCommand(std::u16string_view command);
  // False when no menu panel is shown.
  bool CloseMenuPanel();

private:
  bool bottomPanelHidden_ = false;
};
