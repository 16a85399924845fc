// The application, as everything above the core reaches it: GetApp().IsRoute().
//
// Its operations stand in groups, one header each in core/app. The program's own application object, in app/, has a
// class for each group and knows every library. A test derives from FakeApp and overrides the few that it watches.
//
// Core thread only. Points are in degrees, and an unset one means that there is none. Operations that open a screen
// take the screen that asks, if one does. They answer true when the menu that led there is to close; when it is to go on
// elsewhere instead, they leave the next command's name in `next`, which may be null.
//
// A setting is a getter and a setter. The setter makes its value effective at once, but doesn't mark the settings as
// changed: the settings screens do that when they apply a list. Numbers without a unit are positions in the list of
// choices that the user sees.
#pragma once

#include "core/Settings.h"
#include "core/app/CommunityOps.h"
#include "core/app/DeviceOps.h"
#include "core/app/DrivingOps.h"
#include "core/app/MapOps.h"
#include "core/app/NoEffectOps.h"
#include "core/app/PlaceOps.h"
#include "core/app/PlainSettings.h"
#include "core/app/ProgramOps.h"
#include "core/app/ReceiverOps.h"
#include "core/app/RouteOps.h"
#include "core/app/ScreenOps.h"
#include "core/app/SettingsOps.h"
#include "core/app/SoundOps.h"
#include "core/app/TrafficOps.h"
#include "core/app/WarningOps.h"

class TrApp : public SettingsOps,
              public ProgramOps,
              public DeviceOps,
              public MapOps,
              public ScreenOps,
              public RouteOps,
              public ReceiverOps,
              public SoundOps,
              public DrivingOps,
              public PlaceOps,
              public WarningOps,
              public TrafficOps,
              public CommunityOps,
              public NoEffectOps,
              public PlainSettings {
public:
  // GetApp returns the most recently constructed application that is still alive.
  TrApp();
  ~TrApp() override;
  TrApp(const TrApp&) = delete;
  TrApp& operator=(const TrApp&) = delete;

  // The application's own list is empty except while the settings are saved or shown in the menus.
  SettingsList& GetSettingsList() { return settings_; }

  // These helpers combine operations of the groups.
  bool IsRotated() const { return GetRotation() != 0; }
  // What others may be told. It is unset during a simulated drive, when nobody knows where the car really is.
  GeoPoint GetRealPosition() const { return GetReplayState() ? GeoPoint() : GetCarPosition().point; }
  void ToggleGps() { SetGpsOn(!IsGpsOn()); }
  void OnSearchResult(FoundPlace, GeoPoint);  // nothing with an unset point
  void SetStartAtCursor() { OnSearchResult(FoundPlace::kStart, GetSelectedPoint()); }
  void SetFinishAtCursor() { OnSearchResult(FoundPlace::kFinish, GetSelectedPoint()); }
  void AddPointAtCursor() { OnSearchResult(FoundPlace::kVia, GetSelectedPoint()); }
  void PlayTick();  // a tap was taken: as the user wants to hear or feel it

private:
  SettingsList settings_;
};

// Requires that there is an application.
TrApp& GetApp();
