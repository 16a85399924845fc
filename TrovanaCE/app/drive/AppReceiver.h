// The GPS receiver, the voice, and the device's battery and phone. The device is reached only through commands for the host.
//
// A group of the application object (app/Application.h). Core thread only, but for SetGpsOpenFailed.
#pragma once

#include <atomic>
#include <optional>

#include "core/TrApp.h"

class AppReceiver : public virtual TrApp {
public:
  bool IsGpsOn() const override { return gpsOn_; }
  // With port 0 it searches: ports 1 to 9 at 4800 baud, then at each higher speed, ten seconds each. The port that answers
  // becomes the setting.
  void SetGpsOn(bool on) override;
  // Choosing a port ends a search.
  void SetComPort(int port) override;
  bool IsTrackOn() const override;
  void SetTrackOn(bool on) override;
  TrackLog* GetTrackLog() override;
  double GetGpsState() const override;
  GpsStatus GetGpsStatus() const override;
  bool IsGpsReceiving() const override;
  bool IsGpsScanning() const override { return searchTick_.has_value(); }
  void SetGpsOpenFailed(bool failed) override { openFailed_ = failed; }

  bool IsSoundOn() const override;
  void SetSoundOn(bool on) override;
  std::vector<std::u16string> GetVoicePacks() const override;
  std::u16string GetVoicePack() const override;
  void SetVoicePack(std::u16string_view name) override;
  void SetDefaultVoice() override;
  void PlaySound(std::u16string_view name, bool moreFollows = false) override;
  void Vibrate() override;

  void SetBacklight(bool on) override;
  void OnBattery(int percent, bool charging) override;
  int GetBatteryIcon() const override;
  int GetBatteryLevel() const override { return batteryPercent_; }
  bool IsCharging() const override { return charging_; }
  void OnPhoneLine(int percent) override { phonePercent_ = percent; }
  int GetPhoneSignalIcon() const override;
  int GetPhoneLine() const override { return phonePercent_; }
  void OpenUrl(std::u16string_view url) override;
  void ShowHelp() override;  // It has an effect only on a device whose device.ini names a "help_url".
  void CallPhone(std::u16string_view number) override;
  void OpenHwKeys() override;
  void CloseHwKeys() override;

protected:
  // Runs on every tick. It advances the port search, and has the port opened again when its settings have changed. Of a port
  // that can't be opened the user is told on the map.
  void WatchReceiver();

private:
  struct PortSettings {
    int port = 0;
    int speed = 0;
    bool setsClock = false;
    int zoneMin = 0;
    bool pauses = false;
    bool operator==(const PortSettings&) const = default;
  };

  PortSettings GetPortSettings() const;
  void OpenPort();
  void FollowSettings();
  void ScanNextGpsPort();
  void EndSearch();
  void SaveComSettings(int port, int speed);

  bool gpsOn_ = false;
  PortSettings opened_;                 // the port was opened with these
  std::optional<uint32_t> searchTick_;  // The port that is being tried was opened at this tick.
  std::optional<uint32_t> heardTick_;   // The open port had a receiver then.
  std::atomic<bool> openFailed_ = false;
  int batteryPercent_ = -1;
  bool charging_ = false;
  int phonePercent_ = -1;
};
