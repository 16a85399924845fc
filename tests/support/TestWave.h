// Wave files for tests.
#pragma once

#include <cstdint>
#include <fstream>
#include <string>

// Silence: one channel, 8 bits, 8000 samples a second.
inline void WriteWave(const std::string& path, int ms) {
  struct {
    char riff[4] = {'R', 'I', 'F', 'F'};
    uint32_t size = 0;
    char wave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
    uint32_t formatSize = 16;
    uint16_t format = 1, channels = 1;
    uint32_t rate = 8000, bytesPerSecond = 8000;
    uint16_t block = 1, bits = 8;
    char data[4] = {'d', 'a', 't', 'a'};
    uint32_t dataSize = 0;
  } header;
  static_assert(sizeof header == 44);
  const std::string samples(static_cast<size_t>(ms) * 8, '\x80');
  header.dataSize = static_cast<uint32_t>(samples.size());
  header.size = header.dataSize + 36;
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(&header), sizeof header) << samples;
}
