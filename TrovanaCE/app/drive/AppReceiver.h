// The GPS receiver, which is opened and closed through commands for the host, and the recording of drives.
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
  double GetGpsState() const override;
  GpsStatus GetGpsStatus() const override;
  bool IsGpsReceiving() const override;
  bool IsGpsScanning() const override { return searchTick_.has_value(); }
  void SetGpsOpenFailed(bool failed) override { openFailed_ = failed; }

  bool IsTrackOn() const override;
  void SetTrackOn(bool on) override;
  TrackLog* GetTrackLog() override;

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
};
