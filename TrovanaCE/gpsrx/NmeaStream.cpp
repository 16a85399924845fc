#include "gpsrx/NmeaStream.h"

#include "platform/Clock.h"

namespace {

constexpr size_t kMaxSentence = 2048;
// A fix that says nothing new is repeated no more often than this.
constexpr uint32_t kRepeatMs = 1000;

}  // namespace

void NmeaStream::Feed(std::string_view bytes, ClockSyncSettings clockSync) {
  for (const char c : bytes) {
    // A '$' always begins a sentence, so that one in the noise can't swallow the real one behind it.
    if (c == '$' || c == '\n') {
      if (!sentence_.empty()) OnSentence(clockSync);
      sentence_.assign(c == '$' ? 1 : 0, '$');
    } else if (!sentence_.empty() && sentence_.size() < kMaxSentence) {
      sentence_ += c;
    }
  }
}

void NmeaStream::OnSentence(ClockSyncSettings clockSync) {
  const NmeaResult result = parser_.NmeaParseSentence(sentence_);
  if (const std::optional<NmeaTime> time = parser_.GetDatedTime()) GpsClockSync(*time, clockSync);
  if (result == NmeaResult::kRmc) HandOverFix();
  if (result == NmeaResult::kUnusable && lastResult_ == NmeaResult::kNothing) sink_({.status = kGpsNoFix});
  // Satellites are counted without a fix too, so that says nothing about the others.
  if (result != NmeaResult::kGsa) lastResult_ = result;
}

void NmeaStream::HandOverFix() {
  const GpsFix fix = parser_.GetFix();
  const uint32_t now = platform::TickCount();
  const bool same =
      fix.latitude == posted_.latitude && fix.longitude == posted_.longitude && fix.speedMs == posted_.speedMs;
  if (same && now - postedTick_ <= kRepeatMs) return;
  posted_ = fix;
  postedTick_ = now;
  sink_(fix);
}
