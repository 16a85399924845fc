// The host's side of the GPS: it opens and closes the receiver as the core commands, and passes its fixes to the core.
#pragma once

#include <optional>
#include <string_view>

#include "gpsrx/GpsReceiver.h"

// Sets the function that receives each fix at once, on the thread that delivers it. Without a sink, fixes are dropped.
// When this returns, the previous sink is no longer being called. Any thread may call it.
void SetFixSink(FixSink sink);
// Gives a fix or a status to that sink, and posts it as an event. Any thread.
void PostGpsFix(const GpsFix& fix);

// Host thread only.
class GpsPort {
public:
  // The command is "GPSOn COM%d baud%d timeSync%d timeSyncMin%d pause%d", and is read as far as it fits.
  void SwitchOn(std::string_view command);
  void SwitchOff();
  // These are called when the window is minimised and restored. The port is closed in between if the command asked for
  // that.
  void Pause();
  void Resume();

  // A wireless port may need a moment to appear, so one that can't be opened gets a second try a second later. This makes
  // that try when it is due; waiting for it would freeze the window.
  void RetryWhenDue();
  bool IsActive() const { return receiver_.IsRunning(); }

private:
  void Open();
  bool TryToOpen();
  void Close();

  GpsReceiver receiver_{PostGpsFix};
  int port_ = 0;
  int baud_ = 0;
  ClockSyncSettings clockSync_;
  std::optional<uint32_t> failedTick_;  // The first try failed at this tick, and the second is still to come.
  bool pauses_ = false;                 // This is false while the GPS is off.
};
