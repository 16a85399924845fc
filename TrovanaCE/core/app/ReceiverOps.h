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
  virtual bool IsGpsOn() const { return false; }
  virtual void SetGpsOn(bool) {}
  virtual bool IsTrackOn() const { return false; }  // the drive is recorded
  virtual void SetTrackOn(bool) {}
  virtual TrackLog* GetTrackLog() { return nullptr; }
  virtual double GetGpsState() const { return -2; }  // its HDOP; below 0 no fix, at -2 no data
  virtual GpsStatus GetGpsStatus() const { return GpsStatus::kNoReceiver; }
  virtual bool IsGpsReceiving() const { return false; }
  virtual bool IsGpsScanning() const { return false; }  // the ports are searched for one
  virtual void SetGpsOpenFailed(bool) {}

  // Sound.
  virtual bool IsSoundOn() const { return false; }
  virtual void SetSoundOn(bool) {}
  virtual std::vector<std::u16string> GetVoicePacks() const { return {}; }
  virtual std::u16string GetVoicePack() const { return {}; }
  virtual void SetVoicePack(std::u16string_view) {}
  virtual void SetDefaultVoice() {}  // looks for the voices of the current language
  virtual void PlaySound(std::u16string_view /*name*/, bool /*moreFollows*/ = false) {}
  virtual void OnSoundPlayed(std::u16string_view /*name*/) {}
  virtual void Vibrate() {}

  // The device.
  virtual void SetBacklight(bool) {}
  virtual void OnBattery(int /*percent*/, bool /*charging*/) {}
  virtual int GetBatteryIcon() const { return 1; }    // 1 to 6
  virtual int GetBatteryLevel() const { return -1; }  // percent; below 0: unknown
  virtual bool IsCharging() const { return false; }
  virtual void OnPhoneLine(int /*percent*/) {}
  virtual int GetPhoneSignalIcon() const { return 0; }  // 0 to 4
  virtual int GetPhoneLine() const { return -1; }       // percent; below 0: no phone
  virtual void OpenUrl(std::u16string_view) {}
  virtual void CallPhone(std::u16string_view /*number*/) {}
  virtual void OpenHwKeys() {}
  virtual void CloseHwKeys() {}
};
