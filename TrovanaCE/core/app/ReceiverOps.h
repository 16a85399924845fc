// The GPS receiver, the voice, and the device's battery and phone.
//
// A part of core/TrApp.h, whose rules hold here.
#pragma once

#include "core/AppOptions.h"
#include "core/AppTypes.h"

class TrackLog;

class ReceiverOps {
public:
  virtual ~ReceiverOps() = default;

  // The receiver.
  virtual bool IsGpsOn() const = 0;
  virtual void SetGpsOn(bool) = 0;
  virtual bool IsTrackOn() const = 0;  // the drive is recorded
  virtual void SetTrackOn(bool) = 0;
  virtual TrackLog* GetTrackLog() = 0;
  virtual double GetGpsState() const = 0;  // its HDOP; below 0 no fix, at -2 no data
  virtual GpsStatus GetGpsStatus() const = 0;
  virtual bool IsGpsReceiving() const = 0;
  virtual bool IsGpsScanning() const = 0;  // the ports are searched for one
  virtual void SetGpsOpenFailed(bool) = 0;

  // Sound.
  virtual bool IsSoundOn() const = 0;
  virtual void SetSoundOn(bool) = 0;
  virtual std::vector<std::u16string> GetVoicePacks() const = 0;
  virtual std::u16string GetVoicePack() const = 0;
  virtual void SetVoicePack(std::u16string_view) = 0;
  virtual void SetDefaultVoice() = 0;  // looks for the voices of the current language
  virtual void PlaySound(std::u16string_view name, bool moreFollows = false) = 0;
  virtual void OnSoundPlayed(std::u16string_view name) = 0;
  virtual void Vibrate() = 0;

  // The device.
  virtual void SetBacklight(bool) = 0;
  virtual void OnBattery(int percent, bool charging) = 0;
  virtual int GetBatteryIcon() const = 0;   // 1 to 6
  virtual int GetBatteryLevel() const = 0;  // percent; below 0: unknown
  virtual bool IsCharging() const = 0;
  virtual void OnPhoneLine(int percent) = 0;
  virtual int GetPhoneSignalIcon() const = 0;  // 0 to 4
  virtual int GetPhoneLine() const = 0;        // percent; below 0: no phone
  virtual void OpenUrl(std::u16string_view) = 0;
  virtual void CallPhone(std::u16string_view number) = 0;
  virtual void OpenHwKeys() = 0;
  virtual void CloseHwKeys() = 0;
};
