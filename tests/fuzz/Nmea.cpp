// Any lines, once as they are and once with a fitting checksum: a fix is always a place on the earth.
#include <cmath>
#include <sstream>

#include "gpsrx/GpsState.h"
#include "gpsrx/NmeaStream.h"
#include "platform/Clock.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  platform::TestClock clock(1, 0);
  GpsState state;
  NmeaStream stream([&](const GpsFix& fix) {
    if (!(std::fabs(fix.latitude) <= 90 && std::fabs(fix.longitude) <= 180)) __builtin_trap();
    state.OnFix(fix);
    clock.Advance(700);
    GpsFixRecord position;
    if (state.GetPosition(position) && std::isnan(position.latitude + position.longitude)) __builtin_trap();
  });
  const std::string bytes(reinterpret_cast<const char*>(data), size);
  stream.Feed(bytes);
  std::istringstream lines(bytes);
  for (std::string line; std::getline(lines, line);) {
    for (const std::string& body : {"GPRMC," + line, "GPGGA," + line, "GPGSA," + line, "GPRMC,1,A,1,N," + line}) {
      unsigned sum = 0;
      for (const char c : body) sum ^= static_cast<uint8_t>(c);
      stream.Feed((std::ostringstream() << '$' << body << '*' << std::hex << sum << '\n').str(), {1});
    }
  }
  return 0;
}
