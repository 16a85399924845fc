// The receiver on a COM port: a thread of its own reads the port and hands fixes to the sink.
//
// One thread, the host's, starts and stops it. The sink hears fixes on the reader thread and a stop on the
// caller's, never both at once. A receiver that is unplugged counts as stopped, and is opened again when it is back.
#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "gpsrx/NmeaStream.h"
#include "platform/Serial.h"

class GpsReceiver {
public:
  explicit GpsReceiver(FixSink sink) : sink_(sink), stream_(std::move(sink)) {}
  ~GpsReceiver() { EndThread(); }
  GpsReceiver(const GpsReceiver&) = delete;
  GpsReceiver& operator=(const GpsReceiver&) = delete;

  // A baud of 1 to 9 is an index into the usual rates, and 0 leaves the rate as it is. While the receiver runs, only the
  // clock settings change. Returns false, at once, when the port can't be opened.
  bool Start(int port, int baud, ClockSyncSettings clockSync);
  // Waits for the reader thread; then the sink gets kGpsStopped.
  void Stop();
  bool IsRunning() const { return thread_.joinable(); }

private:
  void ThreadProc(int port, int baud);
  bool WaitToRetry();
  void EndThread();

  FixSink sink_;
  NmeaStream stream_;
  platform::SerialPort port_;
  std::atomic<ClockSyncSettings> clockSync_;
  std::atomic<bool> running_ = false;
  std::mutex mutex_;
  std::condition_variable stopped_;
  std::thread thread_;
};
