// The digest and the scrambling of the wire protocol. They keep casual readers and broken frames out, no more: nothing
// secret may rely on them.
#pragma once

#include <array>
#include <cstdint>
#include <span>

using Digest = std::array<uint8_t, 16>;
using ByteSpan = std::span<const uint8_t>;

// The pieces count as one sequence of bytes.
Digest DigestPieces(std::span<const ByteSpan> pieces);
inline Digest DigestBytes(ByteSpan bytes) { return DigestPieces({&bytes, 1}); }
// Returns the checksum of the bytes' digest, which is what frames carry.
uint32_t DigestCrc32(ByteSpan bytes);

// The same call with the same seed restores the bytes.
void ScrambleBuffer(uint32_t seed, std::span<uint8_t> bytes);
