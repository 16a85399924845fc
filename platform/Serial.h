// The device's COM ports.
//
// device.ini says what stands behind each: "COM1=/dev/ttyUSB0", a pseudo-terminal, or a file that was recorded from a
// receiver. A recording arrives at the speed that the port has been set to; "\" at the start makes it a device path.
// With "loop:" before its name it begins again whenever it has ended.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>

namespace platform {

// One thread reads. Open and Close may come from other threads.
class SerialPort {
public:
  SerialPort() = default;
  ~SerialPort() { Close(); }
  SerialPort(const SerialPort&) = delete;
  SerialPort& operator=(const SerialPort&) = delete;

  // 8 data bits, no parity, one stop bit, no flow control. Baud 0 leaves the speed as it is set.
  // False when the port is missing, in use, or can't be set to that speed; what was open before is closed.
  bool Open(int number, int baud);
  // Ends a pending Read. Harmless when nothing is open.
  void Close();
  bool IsOpen() const;

  // Waits for data, at most that long. Returns the number of bytes, 0 on a timeout, and -1 when the port is closed or
  // the device is gone.
  int Read(void* buffer, size_t size, uint32_t timeoutMs);

private:
  struct Line;
  std::shared_ptr<Line> Current() const;

  mutable std::mutex mutex_;
  std::shared_ptr<Line> line_;
};

}  // namespace platform
