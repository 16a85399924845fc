#include "app/drive/AppReceiver.h"

#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "app/Shared.h"
#include "core/HostCommandQueue.h"
#include "gpsrx/BaudRate.h"
#include "gpsrx/GpsState.h"
#include "gpsrx/TrackLog.h"
#include "platform/Clock.h"

namespace {

constexpr int kUsualSpeed = 3, kLastSpeed = 8;  // 4800 and 115200 baud
constexpr int kAnyPort = 0, kLastPort = 9;
constexpr uint32_t kTryPortMs = 10000;

}  // namespace

void AppReceiver::SetGpsOn(bool on) {
  gpsOn_ = on;
  if (TrackLog* track = GetTrackLog()) on ? track->GpsStarted() : track->GpsStopped();
  if (on) {
    if (IsBluetoothGps()) PushHostCommand("BTHOn");
    opened_ = {};  // A port that couldn't be opened is tried again.
    FollowSettings();
  } else {
    if (IsGpsScanning()) EndSearch();
    PushHostCommand("GPSOff");
    if (IsBluetoothGps()) PushHostCommand("BTHOff");
  }
}

void AppReceiver::SetComPort(int port) {
  PlainSettings::SetComPort(port);
  if (port == kAnyPort || !searchTick_) return;
  searchTick_.reset();
  SetComSpeed(kUsualSpeed);  // not the one that was just being tried
}

AppReceiver::PortSettings AppReceiver::GetPortSettings() const {
  return {GetComPort(), GetComSpeed(), IsSyncGps(), GetSyncGpsGmt(), IsPauseGps()};
}

// An open port takes a new clock and pause as it is. Only another port or speed makes the position wait for the next fix.
void AppReceiver::OpenPort() {
  const PortSettings now = GetPortSettings();
  if (opened_.port != kAnyPort && (now.port != opened_.port || now.speed != opened_.speed)) PushHostCommand("GPSOff");
  PushHostCommand(WcsToMb(FormatWide(u"GPSOn COM%d baud%d timeSync%d timeSyncMin%d pause%d", now.port,
                                     BaudOf(now.speed), now.setsClock, now.zoneMin, now.pauses)));
  opened_ = now;
}

// An open port goes on as it was opened, and a receiver that answers needs no search.
void AppReceiver::FollowSettings() {
  if (!gpsOn_) return;
  if (GetComPort() == kAnyPort) {
    // Behind a simulated drive an open port needs a moment until its next fix.
    const uint32_t now = platform::TickCount();
    if (GetGpsStatus() != GpsStatus::kNoReceiver) {
      heardTick_ = now;
    } else if (opened_.port == kAnyPort || !heardTick_ || now - *heardTick_ > kTryPortMs) {
      ScanNextGpsPort();
    }
  } else if (GetPortSettings() != opened_) {
    OpenPort();
  }
}

// After the last port at the last speed the search begins again, so that a receiver is found whenever it is plugged in.
void AppReceiver::ScanNextGpsPort() {
  const int port = GetComPort(), speed = GetComSpeed();
  if (port > kAnyPort && port < kLastPort) {
    SaveComSettings(port + 1, speed);
  } else {
    SaveComSettings(1, port > kAnyPort && speed < kLastSpeed ? speed + 1 : kUsualSpeed);
  }
  searchTick_ = platform::TickCount();
  OpenPort();
  RedrawMap(true);
}

void AppReceiver::EndSearch() {
  SaveComSettings(kAnyPort, kUsualSpeed);
  searchTick_.reset();
  RedrawMap(true);
}

void AppReceiver::SaveComSettings(int port, int speed) {
  PlainSettings::SetComPort(port);
  SetComSpeed(speed);
  SetSettingsChanged();
}

void AppReceiver::WatchReceiver() {
  if (!searchTick_) {
    FollowSettings();
    if (IsMapCovered() || !openFailed_.exchange(false)) return;
    ShowMessage(u"@ERR_unable2openCOM");
    return RedrawMap(true);
  }
  openFailed_ = false;  // a search also tries ports that aren't there
  if (GetReplayState()) {
    EndSearch();  // Simulated fixes say nothing about the port. The search begins again behind the drive.
  } else if (GetGpsStatus() != GpsStatus::kNoReceiver) {
    searchTick_.reset();
    SaveSettings(false);  // In a car the power goes with the ignition, and the search takes long.
    RedrawMap(true);
  } else if (platform::TickCount() - *searchTick_ > kTryPortMs) {
    ScanNextGpsPort();
  }
}

double AppReceiver::GetGpsState() const {
  return Work() && Work()->GetGpsState() ? Work()->GetGpsState()->GetStatus() : kGpsStopped;
}

GpsStatus AppReceiver::GetGpsStatus() const {
  const double state = GetGpsState();
  return GetReplayState() || state >= 0 ? GpsStatus::kFix : state >= -1 ? GpsStatus::kNoFix : GpsStatus::kNoReceiver;
}

bool AppReceiver::IsGpsReceiving() const {
  return GetReplayState() || (gpsOn_ && GetGpsStatus() != GpsStatus::kNoReceiver);
}

TrackLog* AppReceiver::GetTrackLog() { return Work() ? Work()->GetTrackLog() : nullptr; }
bool AppReceiver::IsTrackOn() const { return Work() && Work()->GetTrackLog() && Work()->GetTrackLog()->IsRecording(); }

void AppReceiver::SetTrackOn(bool on) {
  if (TrackLog* track = GetTrackLog()) on ? track->UserStarted() : track->UserStopped();
}
