// What the driver is warned of, and how.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class SettingsList;

class WarningOps {
public:
  virtual ~WarningOps() = default;

  // Switches in the dictionaries of the maps' objects.
  virtual bool IsRadarWarned(WarnBy) const { return false; }
  virtual void SetWarnRadars(WarnBy, bool) {}
  virtual bool IsTrafficSignWarned(WarnBy) const { return false; }
  virtual void SetWarnTrafficSigns(WarnBy, bool) {}
  virtual bool IsShowRadars() const { return false; }
  virtual void SetShowRadars(bool) {}
  virtual bool IsShowTraffic() const { return false; }  // traffic signs
  virtual void SetShowTraffic(bool) {}
  virtual void FillPoiWarnList(SettingsList&) {}  // a choice for each category of road events
  virtual void ApplyPoiWarnList(const SettingsList&) {}

  // The search for dangers ahead.
  virtual int GetWarnApproach() const { return 500; }  // metres ahead; 0 none
  virtual void SetWarnApproach(int) {}
  virtual uint32_t GetDinPoiWarnings() const { return 0; }  // road events to warn of, as OnlineChannel's lowest bits
  virtual void SetDinPoiWarnings(uint32_t) {}
  virtual int GetViewTraffSignZones() const { return 0; }
  virtual void SetViewTraffSignZones(int) {}
  virtual bool IsViewCarZone() const { return false; }
  virtual void SetViewCarZone(bool) {}
  virtual int GetViewWarnPanel() const { return 0; }
  virtual void SetViewWarnPanel(int) {}
  virtual int GetCodirDetectedAngle() const { return 45; }  // degrees between the car's direction and a sign's
  virtual void SetCodirDetectedAngle(int) {}
  virtual int GetRouteDetectionDist() const { return 0; }  // metres from the route
  virtual void SetRouteDetectionDist(int) {}
};
