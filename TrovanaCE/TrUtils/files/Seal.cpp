#include "TrUtils/files/Seal.h"

#include <cstring>

#include "TrUtils/wire/Crc.h"

namespace {

constexpr uint32_t kMark = 'S' | 'E' << 8 | 'A' << 16 | 'L' << 24;

}  // namespace

void AppendSeal(std::vector<uint8_t>& file) {
  const uint32_t seal[] = {kMark, Crc32(file.data(), file.size())};
  AppendBytes<uint32_t>(file, seal);
}

bool IsSealBroken(std::span<const uint8_t> file) {
  uint32_t seal[2];
  if (file.size() < kSealBytes) return false;
  std::memcpy(seal, file.last(kSealBytes).data(), kSealBytes);
  return seal[0] == kMark && seal[1] != Crc32(file.data(), file.size() - kSealBytes);
}
