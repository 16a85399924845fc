#include "gpsrx/GpsReceiver.h"

#include <algorithm>
#include <chrono>

#include "gpsrx/BaudRate.h"

namespace {

constexpr uint32_t kPassMs = 300;
constexpr size_t kReadBytes = 2048;

}  // namespace

bool GpsReceiver::Start(int port, int baud, ClockSyncSettings clockSync) {
  clockSync_ = clockSync;
  if (IsRunning()) return true;
  const int rate = std::max(BaudOf(baud), 0);
  if (!port_.Open(port, rate)) return false;
  running_ = true;
  try {
    thread_ = std::thread(&GpsReceiver::ThreadProc, this, port, rate);
  } catch (const std::system_error&) { Stop(); }
  return IsRunning();
}

void GpsReceiver::Stop() {
  EndThread();
  sink_({.status = kGpsStopped});
}

void GpsReceiver::EndThread() {
  {
    std::lock_guard lock(mutex_);
    running_ = false;
  }
  stopped_.notify_all();
  port_.Close();
  if (thread_.joinable()) thread_.join();
  port_.Close();  // the thread may just have opened it again
}

void GpsReceiver::ThreadProc(int port, int baud) {
  char bytes[kReadBytes];
  while (running_) {
    const int count = port_.Read(bytes, sizeof bytes, kPassMs);
    if (count >= 0) {
      stream_.Feed({bytes, static_cast<size_t>(count)}, clockSync_);
      continue;
    }
    stream_.Break();
    const bool isUnplugged = port_.IsOpen();
    port_.Close();
    if (isUnplugged && running_) sink_({.status = kGpsStopped});
    if (WaitToRetry()) port_.Open(port, baud);
  }
  stream_.Break();
}

// False when the receiver is stopped meanwhile.
bool GpsReceiver::WaitToRetry() {
  std::unique_lock lock(mutex_);
  return !stopped_.wait_for(lock, std::chrono::milliseconds(kPassMs), [this] { return !running_; });
}
