#include "LibMain/host/GpsPort.h"

#include <cstdio>
#include <mutex>

#include "core/CoreContext.h"
#include "platform/Clock.h"

namespace {

// An event that carries no fix reports the port's state with these values.
constexpr int32_t kPortOpen = -1, kPortClosed = -3;
constexpr uint32_t kRetryMs = 1000;

std::mutex sinkMutex;
FixSink fixSink;

}  // namespace

void SetFixSink(FixSink sink) {
  std::lock_guard lock(sinkMutex);
  fixSink = std::move(sink);
}

void PostGpsFix(const GpsFix& fix) {
  std::lock_guard lock(sinkMutex);
  if (!fixSink) return;
  fixSink(fix);
  SystemMessage event = {.id = SystemMessageId::kOnGps, .p = {fix.status, fix.altitudeM, fix.flags}};
  event.SetDouble(5, fix.latitude);
  event.SetDouble(7, fix.longitude);
  event.SetDouble(9, fix.speedMs);
  event.SetDouble(11, fix.courseDeg);
  AddSystemMessage(std::move(event));
}

void GpsPort::SwitchOn(std::string_view command) {
  int pauses = 0;
  port_ = baud_ = 0;
  clockSync_ = {};
  std::sscanf(std::string(command).c_str(), "GPSOn COM%9d baud%9d timeSync%9d timeSyncMin%9d pause%9d", &port_, &baud_,
              &clockSync_.timeSync, &clockSync_.timeSyncMin, &pauses);
  pauses_ = pauses != 0;
  Open();
}

void GpsPort::SwitchOff() {
  pauses_ = false;
  Close();
}

void GpsPort::Pause() {
  if (pauses_) Close();
}

void GpsPort::Resume() {
  if (pauses_) Open();
}

void GpsPort::Open() {
  failedTick_.reset();
  if (!TryToOpen()) failedTick_ = platform::TickCount();
}

void GpsPort::RetryWhenDue() {
  if (!failedTick_ || platform::TickCount() - *failedTick_ < kRetryMs) return;
  failedTick_.reset();
  if (TryToOpen()) return;
  PostGpsFix({.status = kGpsOpenFailed});
  AddSystemMessage(SystemMessageId::kOnGps, 0, 0, 0, kPortClosed);
}

bool GpsPort::TryToOpen() {
  if (!receiver_.Start(port_, baud_, clockSync_)) return false;
  AddSystemMessage(SystemMessageId::kOnGps, 0, 0, 0, kPortOpen);
  return true;
}

void GpsPort::Close() {
  failedTick_.reset();
  receiver_.Stop();
  AddSystemMessage(SystemMessageId::kOnGps, 0, 0, 0, kPortClosed);
}
