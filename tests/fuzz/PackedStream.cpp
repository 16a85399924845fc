// Packed items with any headers and blocks.
#include "TrUtils/files/PackedReader.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const auto reader = PackedReader::Open(std::make_unique<jMemStream>(std::span(data, size)));
  if (!reader) return 0;
  std::vector<uint8_t> whole;
  if (!reader->ReadBytes(whole, reader->Size())) return 0;
  // What arrives whole arrives in pieces too.
  if (!reader->Rewind()) __builtin_trap();
  for (size_t at = 0; at < whole.size();) {
    const std::span<const uint8_t> piece = reader->ReadTemp(1 + at % 4099);
    if (piece.empty() || !std::equal(piece.begin(), piece.end(), whole.begin() + at)) __builtin_trap();
    at += piece.size();
  }
  return 0;
}
