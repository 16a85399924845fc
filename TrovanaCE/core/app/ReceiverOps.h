// The GPS receiver, and the recording of drives.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class TrackLog;

class ReceiverOps {
public:
  virtual ~ReceiverOps() = default;

  virtual bool IsGpsOn() const = 0;
  virtual void SetGpsOn(bool) = 0;
  virtual double GetGpsState() const = 0;  // its HDOP; below 0 no fix, at -2 no data
  virtual GpsStatus GetGpsStatus() const = 0;
  virtual bool IsGpsReceiving() const = 0;
  virtual bool IsGpsScanning() const = 0;  // the ports are searched for one
  virtual void SetGpsOpenFailed(bool) = 0;

  virtual bool IsTrackOn() const = 0;  // the drive is recorded
  virtual void SetTrackOn(bool) = 0;
  virtual TrackLog* GetTrackLog() = 0;
};
