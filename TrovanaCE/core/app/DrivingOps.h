// The driving view: following the car, the panels, simulated drives and the screens about the drive.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class TrDialog;
class TrMapScreen;

class DrivingOps {
public:
  virtual ~DrivingOps() = default;

  // Following the car.
  virtual CarPosition GetCarPosition() const = 0;
  virtual void RememberCarPosition() = 0;  // for the road event that the user is about to report
  virtual bool IsFollowCar() const = 0;
  virtual void SetFollowCar(bool) = 0;
  virtual void SetRouteMode(FollowPause) = 0;
  virtual bool IsRotateMap() const = 0;  // turns with the direction of travel
  virtual void SetRotateMap(bool) = 0;
  virtual AutoScale GetAutoScaleMode() const = 0;
  virtual void SetAutoScaleMode(AutoScale) = 0;

  // The panels of the map screen.
  virtual TrMapScreen* GetMapScreen() = 0;
  virtual void InitPanels() = 0;
  virtual void UpdatePanelIcons() = 0;
  virtual void RefreshMapScreen() = 0;                    // hides the menu panel
  virtual void SetMapScreenFlag(bool keepMenuPanel) = 0;  // at the next refresh
  virtual void CloseJunctionView() = 0;
  virtual void ShowBottomPanel() = 0;
  virtual bool IsBottomPanelHidden() const = 0;
  virtual void SetBottomPanelHidden(bool) = 0;
  virtual void InvokeNavPanel() = 0;                          // its main field was tapped
  virtual std::u16string GetPagingIcon(RoadEvent) const = 0;  // a file of the skin

  // Simulated drives.
  virtual bool GetReplayState() const = 0;  // one is under way
  virtual void ReplayRoute() = 0;
  virtual void ReplayTrackLog() = 0;
  virtual void StopReplay() = 0;
  virtual void StartDemo() = 0;

  // Screens.
  virtual bool ShowRouteList(TrDialog* owner, std::u16string* next) = 0;
  virtual bool ShowRouteListing(TrDialog* owner, bool automatic, std::u16string* next) = 0;
  virtual bool ShowTracks(TrDialog* owner, std::u16string* next) = 0;
  virtual bool ShowTripComputer(TrDialog* owner) = 0;
  virtual void SaveTripData() = 0;
};
