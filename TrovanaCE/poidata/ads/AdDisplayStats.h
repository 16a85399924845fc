// How long advertised places were shown, for the service that places them.
//
// The layer tells at every frame how many points of a place it has drawn: that number is the place's state. The
// milliseconds in each state add up by chart and place, and are handed out for every half hour of local time. A place that
// isn't drawn any more stays in its last state. Core thread only.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

// The times of one chart in a half hour of the local day.
struct AdStatsReport {
  std::u16string key;
  int32_t slot = 0;
  // A u32 count of places; for each its id, a count of states, and for each state the milliseconds and the state.
  std::vector<uint8_t> payload;
};

class AdDisplayStats {
public:
  static constexpr int kSlotMinutes = 30;

  static double LocalNow();       // Days since 1899-12-30.
  static uint16_t CurrentSlot();  // 0 to 47.

  // A state of 0 is ignored.
  void Record(std::u16string_view key, uint32_t id, uint32_t state);
  // Once a new slot has begun: the pages of the finished one, which is then forgotten. Otherwise none.
  std::vector<AdStatsReport> TakeFinishedSlot();

private:
  struct Place {
    uint32_t state = 0;
    uint32_t since = 0;                     // a tick
    std::map<uint32_t, uint32_t> totalsMs;  // by state

    void CloseInterval(uint32_t now);
  };

  uint16_t slot_ = CurrentSlot();
  std::map<std::u16string, std::map<uint32_t, Place>, std::less<>> charts_;
};
