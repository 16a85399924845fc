// The host's side of the GPS: it opens and closes the receiver as the core commands, and passes its fixes to the core.
#pragma once

#include <string_view>

#include "gpsrx/GpsReceiver.h"

// Names who takes the fixes at once, on the thread that brings them. While there is nobody, fixes are dropped. When this
// returns, the sink before it is no longer being called. Any thread.
void SetFixSink(FixSink sink);
// Gives a fix or a status to that sink, and posts it as an event. Any thread.
void PostGpsFix(const GpsFix& fix);

// Host thread only.
class GpsPort {
public:
  // The command is "GPSOn COM%d baud%d timeSync%d timeSyncMin%d pause%d", and is read as far as it fits.
  void SwitchOn(std::string_view command);
  void SwitchOff();
  // The window goes out of sight and comes back. The port rests meanwhile if the command asked for that.
  void Pause();
  void Resume();

  bool IsActive() const { return receiver_.IsRunning(); }

private:
  void Open();
  void Close();

  GpsReceiver receiver_{PostGpsFix};
  int port_ = 0;
  int baud_ = 0;
  ClockSyncSettings clockSync_;
  bool pauses_ = false;  // also false while the GPS is off
};
