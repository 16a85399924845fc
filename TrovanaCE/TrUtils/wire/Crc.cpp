#include "TrUtils/wire/Crc.h"

#include <array>
#include <cstring>

namespace {

// Row k of the table moves a byte's remainder on by k more bytes, so sixteen bytes take sixteen look-ups that don't wait
// for each other.
template <uint32_t kPolynomial>
class Remainders {
public:
  constexpr Remainders() {
    for (uint32_t byte = 0; byte < 256; ++byte) {
      uint32_t state = byte;
      for (int bit = 0; bit < 8; ++bit) state = state >> 1 ^ (state & 1 ? kPolynomial : 0);
      rows_[0][byte] = state;
    }
    for (size_t row = 1; row < rows_.size(); ++row) {
      for (uint32_t byte = 0; byte < 256; ++byte) rows_[row][byte] = Next(rows_[row - 1][byte], 0);
    }
  }

  uint32_t Update(uint32_t state, const void* data, size_t size) const {
    const auto* bytes = static_cast<const uint8_t*>(data);
    for (; size >= 16; size -= 16, bytes += 16) {
      std::array<uint32_t, 4> words;
      std::memcpy(words.data(), bytes, 16);
      words[0] ^= state;
      state = 0;
      for (int i = 0; i < 4; ++i) {
        const auto* rows = &rows_[12 - 4 * i];
        const uint32_t word = words[i];
        state ^= rows[3][word & 0xFF] ^ rows[2][word >> 8 & 0xFF] ^ rows[1][word >> 16 & 0xFF] ^ rows[0][word >> 24];
      }
    }
    for (; size > 0; --size) state = Next(state, *bytes++);
    return state;
  }

private:
  constexpr uint32_t Next(uint32_t state, uint8_t byte) const { return state >> 8 ^ rows_[0][(state ^ byte) & 0xFF]; }

  std::array<std::array<uint32_t, 256>, 16> rows_{};
};

constexpr Remainders<0xEDB88321> kFiles;
constexpr Remainders<0xEDB88320> kWire;

}  // namespace

uint32_t Crc32Update(uint32_t state, const void* data, size_t size) { return kFiles.Update(state, data, size); }

uint32_t Crc32(const void* data, size_t size) { return ~kWire.Update(0xFFFFFFFF, data, size); }
