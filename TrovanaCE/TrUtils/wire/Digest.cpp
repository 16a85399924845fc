#include "TrUtils/wire/Digest.h"

#include <bit>
#include <cstring>

#include "TrUtils/wire/Crc.h"
#include "TrUtils/wire/WireKeys.h"

namespace {

using State = std::array<uint32_t, 4>;
using Block = std::array<uint8_t, 64>;

// Runs the rounds of MD5, with constants of our own.
void AddBlock(State& state, const Block& block) {
  constexpr int kRotations[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
  std::array<uint32_t, 16> words;
  std::memcpy(words.data(), block.data(), sizeof words);
  auto [a, b, c, d] = state;
  for (int step = 0; step < 64; ++step) {
    uint32_t mixed = 0;
    int word = 0;
    switch (step / 16) {
      case 0:
        mixed = (b & c) | (~b & d);
        word = step;
        break;
      case 1:
        mixed = (d & b) | (~d & c);
        word = 5 * step + 1;
        break;
      case 2:
        mixed = b ^ c ^ d;
        word = 3 * step + 5;
        break;
      default:
        mixed = c ^ (b | ~d);
        word = 7 * step;
        break;
    }
    const uint32_t sum = a + mixed + words[word % 16] + kDigestConstants[step];
    a = d;
    d = c;
    c = b;
    b += std::rotl(sum, kRotations[step / 16][step % 4]);
  }
  state = {state[0] + a, state[1] + b, state[2] + c, state[3] + d};
}

}  // namespace

Digest DigestPieces(std::span<const ByteSpan> pieces) {
  State state = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
  Block block;
  size_t filled = 0;
  const auto add = [&](uint8_t byte) {
    block[filled++] = byte;
    if (filled < block.size()) return;
    AddBlock(state, block);
    filled = 0;
  };
  for (const ByteSpan piece : pieces) {
    for (const uint8_t byte : piece) add(byte);
  }
  // The last block is filled up with 0, 1, 2... A length is not appended.
  uint8_t padding = 0;
  while (filled > 0) add(padding++);
  return std::bit_cast<Digest>(state);
}

uint32_t DigestCrc32(ByteSpan bytes) {
  const Digest digest = DigestBytes(bytes);
  return Crc32(digest.data(), digest.size());
}

void ScrambleBuffer(uint32_t seed, std::span<uint8_t> bytes) {
  const auto mixed = std::bit_cast<std::array<uint8_t, 4>>(Crc32(&seed, sizeof seed));
  const Digest key = DigestBytes(mixed);
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] ^= key[i % key.size()];
}
