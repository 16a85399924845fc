#include "platform/Memory.h"

#include <malloc.h>
#include <sys/mman.h>

#include <algorithm>
#include <atomic>

#include "platform/DeviceIni.h"

namespace platform {

namespace {

std::atomic<uint32_t> memoryMiB{0};  // 0: device.ini decides

uint32_t TotalBytes() {
  uint32_t mib = memoryMiB;
  if (mib == 0) mib = static_cast<uint32_t>(std::max(DeviceNumber("memory", 512), 1));
  return std::min<uint32_t>(mib, 2047) << 20;  // Callers keep the figure in a signed 32-bit integer.
}

}  // namespace

MemoryStatus GetMemoryStatus() {
  const uint32_t bytes = TotalBytes();
  return {.loadPercent = 0,
          .totalPhysical = bytes,
          .availablePhysical = bytes,
          .totalVirtual = bytes,
          .availableVirtual = bytes};
}

void SetMemoryMiB(uint32_t mib) { memoryMiB = mib; }

void* MapPages(size_t size) {
  void* pages = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  return pages == MAP_FAILED ? nullptr : pages;
}

void UnmapPages(void* pages, size_t size) { munmap(pages, size); }

bool CompactHeap() { return malloc_trim(0) != 0; }

}  // namespace platform
