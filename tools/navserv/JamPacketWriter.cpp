#include "navserv/JamPacketWriter.h"

#include <bit>

#include "TrUtils/files/ByteStream.h"
#include "TrUtils/wire/JamScramble.h"

namespace navserv {
namespace {

enum Coding : uint8_t { kRaw, kOffsets, kSteps };
constexpr int kWidest = 31;

// Writes bits, the least significant first, behind a byte that names the coding.
class BitWriter {
public:
  explicit BitWriter(Coding coding) : bytes_{coding} {}

  void Put(uint32_t value, int width) {
    for (int bit = 0; bit < width; ++bit, ++count_) {
      if (count_ % 8 == 0) bytes_.push_back(0);
      bytes_.back() |= static_cast<uint8_t>((value >> bit & 1) << count_ % 8);
    }
  }
  void PutVarInt(int32_t value) {
    constexpr int kWidths[] = {2, 13, 21, 32};
    const uint32_t size = value < 0 ? 0u - static_cast<uint32_t>(value) : static_cast<uint32_t>(value);
    uint32_t widthClass = 0;
    while (static_cast<int>(std::bit_width(size)) > kWidths[widthClass]) ++widthClass;
    Put(value >= 0, 1);
    Put(widthClass, 2);
    Put(size, kWidths[widthClass]);
  }
  Bytes Take() { return std::move(bytes_); }

private:
  Bytes bytes_;
  size_t count_ = 0;
};

Bytes CodeRaw(std::span<const int32_t> values) {
  BitWriter bits(kRaw);
  for (const int32_t value : values) bits.Put(static_cast<uint32_t>(value), 32);
  return bits.Take();
}

// Codes the values as offsets from the smallest one. When `first` is given, the values are the steps between the real
// ones. The result is empty when the values lie too far apart.
Bytes CodePacked(std::span<const int32_t> values, std::optional<int32_t> first) {
  if (values.empty()) return {};
  const auto [low, high] = std::ranges::minmax(values);
  const auto offset = [low](int32_t value) { return static_cast<uint32_t>(value) - static_cast<uint32_t>(low); };
  const int width = static_cast<int>(std::bit_width(offset(high)));
  if (width > kWidest) return {};
  BitWriter bits(first ? kSteps : kOffsets);
  bits.PutVarInt(low);
  bits.PutVarInt(1);
  if (first) bits.PutVarInt(*first);
  bits.Put(static_cast<uint32_t>(width), 5);
  for (size_t i = values.size(); i-- > 0;) bits.Put(offset(values[i]), width);
  return bits.Take();
}

Bytes CodeShortest(std::span<const int32_t> values) {
  std::vector<int32_t> steps;
  for (size_t i = 1; i < values.size(); ++i) steps.push_back(static_cast<int32_t>(int64_t{values[i]} - values[i - 1]));
  Bytes best = CodeRaw(values);
  for (const Bytes& other : {CodePacked(values, std::nullopt), CodePacked(steps, values[0])}) {
    if (!other.empty() && other.size() < best.size()) best = other;
  }
  return best;
}

void WriteBlock(ByteStream& out, std::span<const Jam> jams) {
  out.WriteValue(static_cast<uint32_t>(jams.size()));
  if (jams.empty()) return;
  const auto writeField = [&](auto field) {
    std::vector<int32_t> values;
    for (const Jam& jam : jams) values.push_back(static_cast<int32_t>(jam.*field));
    const Bytes coded = CodeShortest(values);
    out.WriteValue(static_cast<uint32_t>(coded.size()));
    out.Write(coded.data(), coded.size());
  };
  writeField(&Jam::way);
  writeField(&Jam::nextWay);
  writeField(&Jam::minutes);
  writeField(&Jam::speedKmh);
}

}  // namespace

Bytes WriteJamPacket(std::vector<Jam> jams) {
  MemoryByteStream packet;
  packet.Write("JAC05", 5);
  packet.WriteValue(std::array<uint8_t, 16>{});
  packet.WriteValue(static_cast<uint32_t>(jams.size()));
  const size_t headerSize = packet.Size();

  // Jams of whole roads go into the first block, where their next ways take no bits.
  std::ranges::stable_sort(jams, {}, &Jam::way);
  const auto turns = std::ranges::stable_partition(jams, [](const Jam& jam) { return jam.nextWay == 0; });
  WriteBlock(packet, {jams.begin(), turns.begin()});
  WriteBlock(packet, turns);
  ScrambleJamBody(std::span(packet.Bytes()).subspan(headerSize));
  return std::move(packet.Bytes());
}

}  // namespace navserv
