#include "VmJCore/Route/graph/jNdxCache.h"

#include <cstring>
#include <iterator>

#include "TrUtils/logs/ErrorLog.h"
#include "VmJCore/Route/graph/ReadRecords.h"

namespace {

// km/h by category.
constexpr uint8_t kUsualSpeeds[32] = {60,  60, 60, 60, 40, 5,  30, 7,  7,  90, 90, 90, 60, 60, 5,  0,
                                      110, 90, 80, 60, 60, 60, 60, 60, 60, 60, 60, 60, 60, 60, 60, 60};

// Few records are long, and nobody reads more of them than the part that all have. A record that the file doesn't have
// says nothing.
void ShortenRecords(std::vector<uint32_t>& records, const std::vector<LongRoadRecord>& longRecords) {
  for (uint32_t& record : records) {
    if (!(record & RoadRecord::kIsLong)) continue;
    const uint32_t place = record & ~RoadRecord::kIsLong;
    record = 0;
    if (place < longRecords.size()) std::memcpy(&record, longRecords[place].record, sizeof record);
    record &= ~RoadRecord::kIsLong;
  }
}

}  // namespace

bool jNdxCache::Load(jStream& stream, const jMapIdentity& identity) {
  CacheHeader header;
  if (!stream.ReadExact(&header, sizeof header) || std::memcmp(header.magic, CacheHeader::kMagic, 4) != 0 ||
      header.version != CacheHeader::kVersion) {
    LogPrintf("jNdxCache::load::wrong tag");
    return false;
  }
  if (const jMapIdentity own = header.identity; !own.Matches(identity)) {
    LogPrintf("jNdxCache::load::no same");
    return false;
  }
  if (header.elementCount == 0 || header.elementCount > CacheHeader::kMaxCount ||
      header.longRecordCount > CacheHeader::kMaxCount || header.turnUnit == 0 ||
      header.turnUnit > CacheHeader::kMaxTurnUnit) {
    LogPrintf("jNdxCache::load::wrong counts");
    return false;
  }
  std::vector<RoadSpeeds> speeds;
  std::vector<uint32_t> records;
  std::vector<LongRoadRecord> longRecords;
  if (!ReadRecords(stream, header.elementCount, speeds) || !ReadRecords(stream, header.elementCount, records) ||
      !ReadRecords(stream, header.longRecordCount, longRecords) ||
      stream.ReadTemp(header.freeBytes).size() != header.freeBytes) {
    LogPrintf("jNdxCache::load::read");
    return false;
  }
  ShortenRecords(records, longRecords);
  turnUnit_ = header.turnUnit;
  speeds_ = std::move(speeds);
  records_ = std::move(records);
  return true;
}

size_t jNdxCache::GetDataSize() const { return speeds_.size() * (sizeof(RoadSpeeds) + sizeof(uint32_t)); }

void jNdxCache::SetSpeed(int32_t way, uint32_t speedKmh) {
  uint8_t& direction = Direction(way);
  direction = speedKmh == 0
                  ? 0
                  : static_cast<uint8_t>((speedKmh & RoadSpeeds::kMaxSpeed) << 1 | (direction & RoadSpeeds::kOpen));
}

void jNdxCache::SetOpen(int32_t way, bool open) {
  uint8_t& direction = Direction(way);
  direction = static_cast<uint8_t>((direction & ~RoadSpeeds::kOpen) | (open ? RoadSpeeds::kOpen : 0));
}

void jNdxCache::DropClosed() {
  const auto keep = [](uint8_t direction) -> uint8_t {
    return (direction & RoadSpeeds::kOpen) && direction > RoadSpeeds::kOpen ? direction : 0;
  };
  for (RoadSpeeds& speeds : speeds_) {
    speeds.along = keep(speeds.along);
    speeds.against = keep(speeds.against);
  }
}

void jNdxCache::SetFlag(uint32_t element, uint8_t flag, bool on) {
  uint8_t& flags = speeds_[element].flags;
  flags = static_cast<uint8_t>(on ? flags | flag : flags & ~flag);
}

void jNdxCache::SetKind(uint32_t element, uint32_t kind) {
  records_[element] = (records_[element] & ~(31u << 19)) | (kind & 31) << 19;
}

void jNdxCache::SetCategory(uint32_t element, uint32_t category) {
  records_[element] = (records_[element] & ~(31u << 24)) | (category & 31) << 24;
}

bool jNdxCache::GetInfo(int32_t way, RoadElementInfo& info) const {
  const uint32_t element = static_cast<uint32_t>(std::abs(way));
  if (element >= ElementCount()) return false;
  info.kind = Kind(element);
  info.category = Category(element);
  info.speed = SpeedKmh(way);
  info.speedBack = SpeedKmh(-way);
  info.usualSpeed = kUsualSpeeds[info.category];
  info.street = Street(element);
  info.isOpen = IsOpen(way);
  info.isOpenBack = IsOpen(-way);
  return true;
}
