#include "VmJCore/Route/traffic/JamPacket.h"

#include <algorithm>
#include <cstring>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/wire/JamScramble.h"

namespace {

constexpr uint32_t kMaxRecords = 0xFFFFF;
enum Coding : uint8_t { kRaw, kOffsets, kSteps };

#pragma pack(push, 1)
struct Header {
  char magic[2];
  char kind;
  char version[2];
  uint8_t unused[16];
  uint32_t count;
};
#pragma pack(pop)
static_assert(sizeof(Header) == 25);

// Least significant bit first. What lies past the end reads as zeros, and is noted.
class BitReader {
public:
  explicit BitReader(std::span<const uint8_t> bytes) : bytes_(bytes) {}

  uint32_t Read(uint32_t width) {
    const size_t first = position_ / 8;
    uint64_t bits = 0;
    if (first + sizeof bits <= bytes_.size()) {
      std::memcpy(&bits, bytes_.data() + first, sizeof bits);
    } else {
      for (size_t i = first; i < bytes_.size(); ++i) bits |= uint64_t{bytes_[i]} << 8 * (i - first);
    }
    bits >>= position_ % 8;
    position_ += width;
    return static_cast<uint32_t>(bits & ((uint64_t{1} << width) - 1));
  }
  // Negative numbers wrap.
  uint32_t ReadVarInt() {
    constexpr uint32_t kWidths[] = {2, 13, 21, 32};
    const bool isPositive = Read(1) != 0;
    const uint32_t size = Read(kWidths[Read(2)]);
    return isPositive ? size : 0u - size;
  }
  bool StayedInside() const { return position_ <= bytes_.size() * 8; }

private:
  std::span<const uint8_t> bytes_;
  size_t position_ = 0;
};

// Packed values are multiples of a step above a base, and stand in reverse order.
bool DecodeIntArray(std::span<const uint8_t> coded, std::span<uint32_t> values) {
  BitReader bits(coded);
  const uint32_t coding = bits.Read(8);
  if (coding == kRaw) {
    for (uint32_t& value : values) value = bits.Read(32);
    return bits.StayedInside();
  }
  if (coding != kOffsets && coding != kSteps) return false;
  const uint32_t base = bits.ReadVarInt();
  const uint32_t step = bits.ReadVarInt();
  const size_t firstPacked = coding == kSteps ? 1 : 0;
  if (coding == kSteps) values[0] = bits.ReadVarInt();
  const uint32_t width = bits.Read(5);
  for (size_t i = values.size(); i-- > firstPacked;) values[i] = base + bits.Read(width) * step;
  if (coding == kSteps) {
    for (size_t i = 1; i < values.size(); ++i) values[i] += values[i - 1];
  }
  return bits.StayedInside();
}

// Appends the block's records, of which there may be no more than `most`.
bool ReadBlock(std::span<const uint8_t> body, MemoryReader& reader, size_t most, std::vector<JamRecord>& records) {
  const auto count = reader.Get<uint32_t>();
  if (!reader.Good() || count > most) return false;
  if (count == 0) return true;
  records.resize(records.size() + count);
  const std::span<JamRecord> block = std::span(records).last(count);
  std::vector<uint32_t> values(count);
  const auto readField = [&]<class Value>(Value JamRecord::*field) {
    uint32_t size = 0;
    if (!reader.ReadCount(size, 1) || !DecodeIntArray(body.subspan(reader.Tell(), size), values)) return false;
    for (size_t i = 0; i < count; ++i) block[i].*field = static_cast<Value>(values[i]);
    return reader.Seek(reader.Tell() + size);
  };
  return readField(&JamRecord::way) && readField(&JamRecord::nextWay) && readField(&JamRecord::endMinutes) &&
         readField(&JamRecord::speedKmh);
}

constexpr auto kJamRecordLess = [](const JamRecord& a, const JamRecord& b) {
  if (a.way != b.way) return a.way < b.way;
  return b.nextWay != 0 && (a.nextWay == 0 || a.nextWay < b.nextWay);
};

// Servers send each block sorted, which makes this a merge.
void Sort(std::vector<JamRecord>& records, size_t firstBlockSize) {
  for (const std::span block : {std::span(records).first(firstBlockSize), std::span(records).subspan(firstBlockSize)}) {
    if (!std::ranges::is_sorted(block, kJamRecordLess)) std::ranges::sort(block, kJamRecordLess);
  }
  std::ranges::inplace_merge(records, records.begin() + static_cast<ptrdiff_t>(firstBlockSize), kJamRecordLess);
}

}  // namespace

bool DecodeJamPacket(std::span<const uint8_t> packet, std::vector<JamRecord>& records) {
  records.clear();
  Header header;
  if (!MemoryReader(packet.data(), packet.size()).ReadValue(header)) return false;
  if (std::memcmp(header.magic, "JA", 2) != 0 || (header.kind != 'C' && header.kind != 'M')) return false;
  if (header.count == 0) return true;
  if (header.count > kMaxRecords || std::memcmp(header.version, "05", 2) != 0) return false;

  std::vector<uint8_t> body(packet.begin() + sizeof header, packet.end());
  if (header.kind == 'C') DescrambleJamBody(body);
  MemoryReader reader(body.data(), body.size());
  records.reserve(header.count);
  if (!ReadBlock(body, reader, header.count, records)) return false;
  const size_t firstBlockSize = records.size();
  if (!ReadBlock(body, reader, header.count - firstBlockSize, records) || records.size() != header.count) return false;
  Sort(records, firstBlockSize);
  return true;
}
