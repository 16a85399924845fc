#include "LibMain/GpsPort.h"

#include <cstdio>
#include <mutex>

#include "core/CoreContext.h"

namespace {

// The receiver's state in an event that carries no fix.
constexpr int32_t kPortOpen = -1, kPortClosed = -3;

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
  AddSystemMessage(SystemMessageId::kOnGps, 0, 0, 0,
                   receiver_.Start(port_, baud_, clockSync_) ? kPortOpen : kPortClosed);
}

void GpsPort::Close() {
  receiver_.Stop();
  AddSystemMessage(SystemMessageId::kOnGps, 0, 0, 0, kPortClosed);
}
