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
  virtual CarPosition GetCarPosition() const { return {}; }
  virtual void RememberCarPosition() {}  // for the road event that the user is about to report
  virtual bool IsFollowCar() const { return false; }
  virtual void SetFollowCar(bool) {}
  virtual void SetRouteMode(FollowPause) {}
  virtual bool IsRotateMap() const { return false; }  // turns with the direction of travel
  virtual void SetRotateMap(bool) {}
  virtual AutoScale GetAutoScaleMode() const { return AutoScale::kNone; }
  virtual void SetAutoScaleMode(AutoScale) {}

  // The panels of the map screen.
  virtual TrMapScreen* GetMapScreen() { return nullptr; }
  virtual void InitPanels() {}
  virtual void UpdatePanelIcons() {}
  virtual void RefreshMapScreen() {}                        // hides the menu panel
  virtual void SetMapScreenFlag(bool /*keepMenuPanel*/) {}  // at the next refresh
  virtual void CloseJunctionView() {}
  virtual void ShowBottomPanel() {}
  virtual bool IsBottomPanelHidden() const { return false; }
  virtual void SetBottomPanelHidden(bool) {}
  virtual void InvokeNavPanel() {}                                      // its main field was tapped
  virtual std::u16string GetPagingIcon(RoadEvent) const { return {}; }  // a file of the skin

  // Simulated drives.
  virtual bool GetReplayState() const { return false; }  // one is under way
  virtual void ReplayRoute() {}
  virtual void ReplayTrackLog() {}
  virtual void StopReplay() {}
  virtual void StartDemo() {}

  // Screens.
  virtual bool ShowRouteList(TrDialog* /*owner*/, std::u16string* /*next*/) { return false; }
  virtual bool ShowRouteListing(TrDialog* /*owner*/, bool /*automatic*/, std::u16string* /*next*/) { return false; }
  virtual bool ShowTracks(TrDialog* /*owner*/, std::u16string* /*next*/) { return false; }
  virtual bool ShowTripComputer(TrDialog* /*owner*/) { return false; }
  virtual void SaveTripData() {}
};
