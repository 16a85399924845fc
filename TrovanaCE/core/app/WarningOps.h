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
  virtual bool IsRadarWarned(WarnBy) const = 0;
  virtual void SetWarnRadars(WarnBy, bool) = 0;
  virtual bool IsTrafficSignWarned(WarnBy) const = 0;
  virtual void SetWarnTrafficSigns(WarnBy, bool) = 0;
  virtual bool IsShowRadars() const = 0;
  virtual void SetShowRadars(bool) = 0;
  virtual bool IsShowTraffic() const = 0;  // traffic signs
  virtual void SetShowTraffic(bool) = 0;
  virtual void FillPoiWarnList(SettingsList&) = 0;  // a choice for each category of road events
  virtual void ApplyPoiWarnList(const SettingsList&) = 0;

  // The search for dangers ahead.
  virtual int GetWarnApproach() const = 0;  // metres ahead; 0 none
  virtual void SetWarnApproach(int) = 0;
  virtual uint32_t GetDinPoiWarnings() const = 0;  // road events to warn of, as OnlineChannel's lowest bits
  virtual void SetDinPoiWarnings(uint32_t) = 0;
  virtual int GetViewTraffSignZones() const = 0;
  virtual void SetViewTraffSignZones(int) = 0;
  virtual bool IsViewCarZone() const = 0;
  virtual void SetViewCarZone(bool) = 0;
  virtual int GetViewWarnPanel() const = 0;
  virtual void SetViewWarnPanel(int) = 0;
  virtual int GetCodirDetectedAngle() const = 0;  // degrees between the car's direction and a sign's
  virtual void SetCodirDetectedAngle(int) = 0;
  virtual int GetRouteDetectionDist() const = 0;  // metres from the route
  virtual void SetRouteDetectionDist(int) = 0;
};
