#include "poidata/ads/AdDisplayStats.h"

#include <utility>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "platform/Clock.h"

double AdDisplayStats::LocalNow() { return OleNow() + TimeZoneBiasMin() / 1440.0; }

uint16_t AdDisplayStats::CurrentSlot() {
  const TimeParts now = NowLocal();
  return static_cast<uint16_t>((now.hour * 60 + now.minute) / kSlotMinutes);
}

void AdDisplayStats::Place::CloseInterval(uint32_t now) {
  if (state) totalsMs[state] += now - since;
  since = now;
}

void AdDisplayStats::Record(std::u16string_view key, uint32_t id, uint32_t state) {
  if (state == 0) return;
  auto chart = charts_.find(key);
  if (chart == charts_.end()) chart = charts_.try_emplace(std::u16string(key)).first;
  Place& place = chart->second[id];
  if (place.state == state) return;
  place.CloseInterval(platform::TickCount());
  place.state = state;
}

std::vector<AdStatsReport> AdDisplayStats::TakeFinishedSlot() {
  const uint16_t finished = std::exchange(slot_, CurrentSlot());
  if (finished == slot_) return {};
  const uint32_t now = platform::TickCount();
  std::vector<AdStatsReport> pages;
  for (auto& [key, places] : charts_) {
    MemoryByteStream payload;
    payload.WriteValue(static_cast<uint32_t>(places.size()));
    for (auto& [id, place] : places) {
      place.CloseInterval(now);
      payload.WriteValue(id);
      payload.WriteValue(static_cast<uint32_t>(place.totalsMs.size()));
      for (const auto& [state, ms] : std::exchange(place.totalsMs, {})) {
        payload.WriteValue(ms);
        payload.WriteValue(state);
      }
    }
    pages.push_back({key, finished, std::move(payload.Bytes())});
  }
  return pages;
}
