#include "VmJCore/Route/traffic/ForecastTable.h"

#include <algorithm>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/ByteStream.h"
#include "TrUtils/files/jStream.h"
#include "TrUtils/wire/Crc.h"

namespace {

constexpr uint32_t kMaxPeriods = 183, kMaxProfiles = 7, kMaxSlots = 1440;
constexpr uint32_t kMaxSlotSize = 0xFFFFFF;
constexpr size_t kRecordSize = 9;
constexpr size_t kSecondsPerDay = 86400;

#pragma pack(push, 1)
struct FileIdentity {
  uint32_t mapId;
  uint16_t version;
  int32_t zoneMinutes;
  uint32_t stamp;

  // What the chart leaves at 0 fits any file, and a forecast serves one stamp longer than it was made for.
  bool Fits(const jMapIdentity& chart) const {
    return (chart.mapId == 0 || chart.mapId == mapId) && (chart.version == 0 || chart.version == version) &&
           (chart.stamp == 0 || chart.stamp == stamp || chart.stamp == stamp + 1);
  }
};
#pragma pack(pop)
static_assert(sizeof(FileIdentity) == 14);

struct SlotHeader {
  uint32_t size;
  uint32_t crc;
};

template <class Value>
bool Read(jStream& file, Value& value) {
  return file.ReadExact(&value, sizeof value);
}

bool ReadTag(jStream& file) {
  char bytes[5];
  if (!Read(file, bytes)) return false;
  const std::string_view tag(bytes, sizeof bytes);
  double unused = 0;
  return tag == "JVS01" || (tag == "JVS02" && Read(file, unused));
}

bool ReadSlotHeader(jStream& file, SlotHeader& header) {
  return Read(file, header) && header.size <= kMaxSlotSize && uint64_t{file.Tell()} + header.size <= file.Size();
}

bool ReadProfile(jStream& file, std::vector<uint32_t>& slots) {
  uint16_t count = 0;
  if (!Read(file, count) || count == 0 || count > kMaxSlots) return false;
  while (slots.size() < count) {
    slots.push_back(file.Tell());
    SlotHeader header;
    if (!ReadSlotHeader(file, header) || !file.Seek(file.Tell() + header.size)) return false;
  }
  return true;
}

}  // namespace

std::optional<ForecastTable> ForecastTable::Load(jStream& file, const jMapIdentity& chart) {
  FileIdentity identity;
  uint8_t periods = 0;
  if (!ReadTag(file) || !Read(file, identity) || !identity.Fits(chart)) return {};
  if (!Read(file, periods) || periods == 0 || periods > kMaxPeriods) return {};
  ForecastTable table;
  table.zoneMinutes_ = identity.zoneMinutes;
  table.periods_.resize(periods);
  for (Period& period : table.periods_) {
    if (!ReadPeriod(file, period)) return {};
  }
  return table;
}

bool ForecastTable::ReadPeriod(jStream& file, Period& period) {
  uint8_t profiles = 0;
  if (!Read(file, profiles) || profiles > kMaxProfiles || !Read(file, period.profileOfWeekday)) return false;
  if (std::ranges::max(period.profileOfWeekday) >= profiles) return false;
  period.profiles.resize(profiles);
  return std::ranges::all_of(period.profiles, [&](Profile& profile) { return ReadProfile(file, profile); });
}

std::optional<uint32_t> ForecastTable::FindSlot(int64_t unixSeconds) const {
  const TimeParts time = UnixToUtc(unixSeconds + int64_t{zoneMinutes_} * 60);
  const size_t daysPerPeriod = (periods_.size() + 365) / periods_.size();
  const Period& period = periods_[static_cast<size_t>(time.yearDay) / daysPerPeriod];
  const Profile& slots = period.profiles[period.profileOfWeekday[static_cast<size_t>(time.weekday)]];
  const auto second = static_cast<size_t>(time.second + 60 * (time.minute + 60 * time.hour));
  const size_t slot = second / (kSecondsPerDay / slots.size());
  return slot < slots.size() ? std::optional(slots[slot]) : std::nullopt;
}

bool ForecastTable::ReadSlot(jStream& file, uint32_t slot, std::vector<JamRecord>& records) {
  records.clear();
  SlotHeader header;
  if (!file.Seek(slot) || !ReadSlotHeader(file, header)) return false;
  if (header.size == 0) return header.crc == 0;
  std::vector<uint8_t> bytes(header.size);
  if (!file.ReadExact(bytes.data(), bytes.size())) return false;
  MemoryReader data(bytes.data(), bytes.size());
  uint32_t count = 0;
  if (Crc32(bytes.data(), bytes.size()) != header.crc || !data.ReadCount(count, kRecordSize)) return false;
  records.resize(count);
  for (JamRecord& record : records) {
    data.ReadValue(record.way);
    data.ReadValue(record.nextWay);
    data.ReadValue(record.speedKmh);
  }
  return true;
}
