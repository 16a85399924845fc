// The device's memory.
//
// Caches size themselves by the figures below, so they don't follow the machine's load: they are constant, 512 MiB
// unless device.ini ("memory=") or a test sets another size. Any thread may call these.
#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

struct MemoryStatus {
  uint32_t loadPercent = 0;
  uint32_t totalPhysical = 0;
  uint32_t availablePhysical = 0;
  uint32_t totalVirtual = 0;
  uint32_t availableVirtual = 0;
};
MemoryStatus GetMemoryStatus();
void SetMemoryMiB(uint32_t mib);

// Fresh zeroed pages outside the heap; null when there are none. Unmap with the same size.
void* MapPages(size_t size);
void UnmapPages(void* pages, size_t size);

// Gives unused heap memory back to the machine. True when that freed any.
bool CompactHeap();

}  // namespace platform
