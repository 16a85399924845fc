// Turns the bytes of a receiver into fixes. The bytes may be cut anywhere and mixed with noise. One thread at a time.
#pragma once

#include <functional>
#include <string>

#include "gpsrx/ClockSync.h"
#include "gpsrx/NmeaParser.h"

// Takes a fix, or a status without a position.
using FixSink = std::function<void(const GpsFix&)>;

class NmeaStream {
public:
  explicit NmeaStream(FixSink sink) : sink_(std::move(sink)) {}

  void Feed(std::string_view bytes, ClockSyncSettings clockSync = {});
  // The port was closed: what comes next continues neither the sentence that has begun nor the drive.
  void Break() {
    sentence_.clear();
    lastResult_ = NmeaResult::kNothing;
    parser_.ForgetMotion();
  }

private:
  void OnSentence(ClockSyncSettings clockSync);
  void HandOverFix();

  FixSink sink_;
  NmeaParser parser_;
  std::string sentence_;  // empty between sentences
  NmeaResult lastResult_ = NmeaResult::kNothing;
  GpsFix posted_;
  uint32_t postedTick_ = 0;
};
