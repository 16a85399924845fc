// Checksums of the program's own files and of its wire protocol. They differ: files use a polynomial one bit off the
// standard and no inversion, and what was written with it has to go on reading.
#pragma once

#include <cstddef>
#include <cstdint>

// The checksum of files. Start with a state of 0, and pass each block the result of the one before.
uint32_t Crc32Update(uint32_t state, const void* data, size_t size);
inline uint32_t Crc32Plain(const void* data, size_t size) { return Crc32Update(0, data, size); }

// The checksum of the wire protocol, which is the standard CRC-32.
uint32_t Crc32(const void* data, size_t size);
