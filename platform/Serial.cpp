#include "platform/Serial.h"

#include <asm/termbits.h>
#include <fcntl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <string>

#include "platform/Clock.h"
#include "platform/DeviceIni.h"
#include "platform/Files.h"
#include "platform/Text.h"
#include "platform/machine/DeviceRoot.h"

namespace platform {

namespace {

// Receivers start at this speed, so a recording plays at it unless the port sets another.
constexpr int kRecordedBaud = 4800;
constexpr int kBitsPerByte = 10;  // with start and stop bit

// Sets any speed, not only the standard ones. A speed of 0 keeps the current one.
bool Configure(int port, int baud) {
  termios2 settings;
  if (ioctl(port, TCGETS2, &settings) != 0) return false;
  const tcflag_t speed = baud > 0 ? BOTHER : settings.c_cflag & CBAUD;
  settings.c_iflag = IGNBRK;
  settings.c_oflag = 0;
  settings.c_lflag = 0;
  settings.c_cflag = CS8 | CREAD | CLOCAL | speed;
  if (baud > 0) settings.c_ispeed = settings.c_ospeed = static_cast<speed_t>(baud);
  if (ioctl(port, TCSETS2, &settings) != 0) return false;
  const int raised = TIOCM_DTR | TIOCM_RTS;
  // Some receivers draw their power from these lines. Pseudo-terminals lack them, so failure is ignored.
  ioctl(port, TIOCMBIS, &raised);
  return true;
}

}  // namespace

// What stands behind an open port: a device, or a recording that is let through at the port's speed. A Read that runs
// keeps it alive while Close lets go of it.
struct SerialPort::Line {
  Descriptor device;
  File recording;
  bool loops = false;
  Descriptor closing{eventfd(0, EFD_CLOEXEC)};  // readable from Close on
  uint32_t bytesPerSecond = 0;
  uint32_t lastTick = TickCount();
  uint64_t arrived = 0;  // This much of the recording has arrived and is unread, in thousandths of a byte.

  bool Open(const std::string& name, int baud);
  int ReadDevice(void* buffer, size_t size, uint32_t timeoutMs);
  int ReadRecording(void* buffer, size_t size, uint32_t timeoutMs);
  bool IsClosing() const {
    pollfd closed = {closing.Get(), POLLIN, 0};
    return poll(&closed, 1, 0) != 0;
  }
};

bool SerialPort::Line::Open(const std::string& name, int baud) {
  constexpr std::string_view kLoop = "loop:";
  if (name.starts_with(kLoop)) {
    loops = true;
    return Open(name.substr(kLoop.size()), baud);
  }
  if (name.empty()) return false;
  bytesPerSecond = static_cast<uint32_t>(std::max(baud > 0 ? baud : kRecordedBaud, kBitsPerByte) / kBitsPerByte);
  if (name[0] == '\\') {
    recording.reset(OpenFile(FromUtf8(name), "rb"));
    return recording != nullptr;
  }
  device = Descriptor(open(name.c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
  if (!device) device = Descriptor(open(name.c_str(), O_RDONLY | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
  struct stat status;
  if (!device || fstat(device.Get(), &status) != 0) return false;
  if (S_ISREG(status.st_mode)) {
    recording.reset(fdopen(device.Release(), "rb"));
    return recording != nullptr;
  }
  return flock(device.Get(), LOCK_EX | LOCK_NB) == 0 && Configure(device.Get(), baud);
}

int SerialPort::Line::ReadDevice(void* buffer, size_t size, uint32_t timeoutMs) {
  pollfd sources[] = {{device.Get(), POLLIN, 0}, {closing.Get(), POLLIN, 0}};
  const int ready = poll(sources, 2, static_cast<int>(std::min<uint32_t>(timeoutMs, INT32_MAX)));
  if (ready == 0 || (ready < 0 && errno == EINTR)) return 0;
  if (ready < 0 || sources[1].revents != 0) return -1;
  const ssize_t count = read(device.Get(), buffer, size);
  if (count > 0) return static_cast<int>(count);
  return count < 0 && (errno == EAGAIN || errno == EINTR) ? 0 : -1;
}

int SerialPort::Line::ReadRecording(void* buffer, size_t size, uint32_t timeoutMs) {
  constexpr uint32_t kStepMs = 10;
  for (uint32_t waited = 0;; waited += kStepMs) {
    if (IsClosing()) return -1;
    const uint32_t now = TickCount();
    arrived += static_cast<uint64_t>(now - lastTick) * bytesPerSecond;
    lastTick = now;
    if (loops && std::feof(recording.get())) std::rewind(recording.get());
    const size_t count = std::fread(buffer, 1, std::min<uint64_t>(size, arrived / 1000), recording.get());
    if (count > 0 || waited >= timeoutMs) {
      arrived -= count * 1000;
      return static_cast<int>(count);
    }
    Sleep(std::min(kStepMs, timeoutMs - waited));
  }
}

bool SerialPort::Open(int number, int baud) {
  Close();
  auto line = std::make_shared<Line>();
  if (!line->Open(DeviceSetting(("COM" + std::to_string(number)).c_str()), baud)) return false;
  std::lock_guard lock(mutex_);
  line_ = std::move(line);
  return true;
}

void SerialPort::Close() {
  std::lock_guard lock(mutex_);
  if (line_) eventfd_write(line_->closing.Get(), 1);
  line_.reset();
}

bool SerialPort::IsOpen() const { return Current() != nullptr; }

int SerialPort::Read(void* buffer, size_t size, uint32_t timeoutMs) {
  const std::shared_ptr<Line> line = Current();
  if (!line) return -1;
  return line->recording ? line->ReadRecording(buffer, size, timeoutMs) : line->ReadDevice(buffer, size, timeoutMs);
}

std::shared_ptr<SerialPort::Line> SerialPort::Current() const {
  std::lock_guard lock(mutex_);
  return line_;
}

}  // namespace platform
