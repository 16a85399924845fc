#include "VmJCore/jMem.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <mutex>
#include <new>
#include <string_view>
#include <thread>

#include "platform/Clock.h"
#include "platform/Memory.h"

#ifndef __has_feature  // clang has it
#define __has_feature(name) 0
#endif

// Everything here is ready before any constructor runs and lives until the process ends: static objects allocate and
// free too.
namespace {

// The address sanitizer watches only what the C heap hands out, so under it as much as possible comes from there.
#if defined(__SANITIZE_ADDRESS__) || __has_feature(address_sanitizer)
constexpr bool kHeapOnly = true;
#else
constexpr bool kHeapOnly = false;
#endif

constexpr size_t kMaxHeapBlock = 0x7FFFFFF;
constexpr size_t kBigBlock = kHeapOnly ? kMaxHeapBlock + 1 : 0x10000;
constexpr size_t kPoolLimit = kHeapOnly ? 0 : 192;
constexpr size_t kPoolStep = 32;

// Guards all tables below. It is held very briefly and mostly one thread allocates, so it costs one atomic operation, and
// whoever finds it taken gives way until it is free.
class Lock {
public:
  void lock() {
    while (taken_.exchange(true, std::memory_order_acquire)) std::this_thread::yield();
  }
  void unlock() { taken_.store(false, std::memory_order_release); }

private:
  std::atomic<bool> taken_{false};
};
constinit Lock lock;

// ---- Pools: blocks of one size, cut from chunks of pages.

struct Chunk {
  void* free;      // blocks that came back; each begins with the address of the next
  uint8_t* fresh;  // blocks from here on were never used
  struct Pool* pool;
  uint32_t used;
  Chunk* previous;  // among the pool's chunks with room
  Chunk* next;
  void* pages;
};

struct Pool {
  uint32_t blockSize;
  uint32_t blocksPerChunk;
  Chunk* room = nullptr;   // chunks with a free block; the first one serves
  Chunk* spare = nullptr;  // a pool keeps at most one chunk that nobody uses

  void* Alloc();
  void Free(Chunk* chunk, void* block);

private:
  size_t ChunkBytes() const { return size_t{blockSize} * blocksPerChunk; }
  bool AddChunk();
  void RemoveChunk(Chunk* chunk);
  void Link(Chunk* chunk);
  void Unlink(Chunk* chunk);
};

// A request of n bytes goes to pool n / 32. Chunks are whole granules of 32 KB.
constinit Pool pools[] = {{32, 2048}, {64, 4096}, {96, 4096}, {128, 2048}, {160, 4096}, {192, 512}};

// Which chunk an address lies in: a table of tables by granule, so that a freed block finds its chunk in two steps,
// however many chunks there are. Processes get no addresses above 48 bits unless they ask for them.
constexpr int kGranuleBits = 15;
constexpr int kLeafBits = 16;
constexpr size_t kGranule = size_t{1} << kGranuleBits;
constexpr size_t kLeafSize = size_t{1} << kLeafBits;
using Leaf = Chunk* [kLeafSize];
constinit Leaf* chunkMap[size_t{1} << (48 - kGranuleBits - kLeafBits)] = {};

Chunk* FindChunk(const void* block) {
  const uintptr_t granule = reinterpret_cast<uintptr_t>(block) >> kGranuleBits;
  const Leaf* leaf = chunkMap[granule / kLeafSize % std::size(chunkMap)];
  return leaf ? (*leaf)[granule % kLeafSize] : nullptr;
}

// False when the table can't grow.
bool MapChunk(const uint8_t* begin, size_t size, Chunk* chunk) {
  const uintptr_t first = reinterpret_cast<uintptr_t>(begin) >> kGranuleBits;
  for (uintptr_t granule = first; granule < first + size / kGranule; ++granule) {
    Leaf*& leaf = chunkMap[granule / kLeafSize % std::size(chunkMap)];
    if (!leaf) leaf = static_cast<Leaf*>(platform::MapPages(sizeof(Leaf)));
    if (!leaf) return false;
    (*leaf)[granule % kLeafSize] = chunk;
  }
  return true;
}

void* Pool::Alloc() {
  if (!room && !AddChunk()) return nullptr;
  Chunk* chunk = room;
  void* block = chunk->free;
  if (block) {
    chunk->free = *static_cast<void**>(block);
  } else {
    block = chunk->fresh;
    chunk->fresh += blockSize;
  }
  if (chunk == spare) spare = nullptr;
  if (++chunk->used == blocksPerChunk) Unlink(chunk);
  return block;
}

void Pool::Free(Chunk* chunk, void* block) {
  *static_cast<void**>(block) = chunk->free;
  chunk->free = block;
  if (chunk->used-- == blocksPerChunk) Link(chunk);
  if (chunk->used > 0) return;
  if (spare) {
    RemoveChunk(chunk);
  } else {
    spare = chunk;
  }
}

// The first granule that lies whole in the pages.
uint8_t* ChunkBegin(void* pages) {
  return static_cast<uint8_t*>(pages) + (-reinterpret_cast<uintptr_t>(pages) & (kGranule - 1));
}

bool Pool::AddChunk() {
  // One granule more than needed leaves room to begin at a granule; pages that nobody touches cost nothing.
  void* pages = platform::MapPages(ChunkBytes() + kGranule);
  if (!pages) return false;
  Chunk* chunk = new (std::nothrow) Chunk{nullptr, ChunkBegin(pages), this, 0, nullptr, nullptr, pages};
  if (!chunk) {
    platform::UnmapPages(pages, ChunkBytes() + kGranule);
    return false;
  }
  Link(chunk);
  if (MapChunk(ChunkBegin(pages), ChunkBytes(), chunk)) return true;
  RemoveChunk(chunk);
  return false;
}

void Pool::RemoveChunk(Chunk* chunk) {
  Unlink(chunk);
  MapChunk(ChunkBegin(chunk->pages), ChunkBytes(), nullptr);
  platform::UnmapPages(chunk->pages, ChunkBytes() + kGranule);
  delete chunk;
}

void Pool::Link(Chunk* chunk) {
  chunk->previous = nullptr;
  chunk->next = room;
  if (room) room->previous = chunk;
  room = chunk;
}

void Pool::Unlink(Chunk* chunk) {
  (chunk->previous ? chunk->previous->next : room) = chunk->next;
  if (chunk->next) chunk->next->previous = chunk->previous;
}

// ---- Big blocks: pages of their own, so that they leave no holes in the heap.

struct BigBlock {
  void* pages;  // null: a free place
  size_t size;
};
constinit BigBlock bigBlocks[256] = {};

// With null, a free place.
BigBlock* FindBig(const void* pages) {
  if (reinterpret_cast<uintptr_t>(pages) % 4096) return nullptr;  // a block of the heap, and most are
  BigBlock* found = std::find_if(std::begin(bigBlocks), std::end(bigBlocks),
                                 [pages](const BigBlock& big) { return big.pages == pages; });
  return found == std::end(bigBlocks) ? nullptr : found;
}

// ---- Reports.

constinit std::atomic<jMemLog> logSink{nullptr};

struct Report {
  char place[24];
  int line;
  int64_t minute;
};
constinit Report reports[8] = {};

// A place that fails again and again is reported once a minute. More than eight places are all reported.
bool IsDue(std::string_view place, int line) {
  const int64_t minute = platform::UtcMicros() / 60'000'000;
  place = place.substr(place.find_last_of("\\/") + 1).substr(0, sizeof Report::place - 1);
  const std::lock_guard guard(lock);
  for (Report& report : reports) {
    const bool unused = report.minute == 0;
    if (!unused && (report.line != line || place != report.place)) continue;
    if (report.minute == minute) return false;
    place.copy(report.place, place.size());
    report.line = line;
    report.minute = minute;
    return true;
  }
  return true;
}

template <class... Args>
void Log(const char* format, Args... args) {
  char text[256];
  std::snprintf(text, sizeof text, format, args...);
  if (const jMemLog log = logSink) log(text);
}

void ReportFailure(size_t size, const char* file, int line) {
  if (!IsDue(file, line)) return;
  const std::string_view path = file;
  Log("no %zu bytes in %s at %d", size, file + path.find_last_of("\\/") + 1, line);
  const platform::MemoryStatus memory = platform::GetMemoryStatus();
  Log("    MemLoad=%u TotPhys=%u AvlPhys=%u TotVirt=%u AvlVirt=%u", memory.loadPercent, memory.totalPhysical,
      memory.availablePhysical, memory.totalVirtual, memory.availableVirtual);
}

// ---- The three tiers.

void* AllocBig(size_t size) {
  void* pages = platform::MapPages(size);
  if (pages) {
    const std::lock_guard guard(lock);
    if (BigBlock* place = FindBig(nullptr)) {
      *place = {pages, size};
      return pages;
    }
  }
  if (pages) platform::UnmapPages(pages, size);
  if (IsDue("big memory", 0)) Log("Big memory is failed %zu\r\n", size);
  return nullptr;
}

void* AllocSmall(size_t size) {
  if (size >= kPoolLimit) return size <= kMaxHeapBlock ? std::malloc(size) : nullptr;
  const std::lock_guard guard(lock);
  return pools[size / kPoolStep].Alloc();
}

}  // namespace

void jMemSetLog(jMemLog log) { logSink = log; }

void* jMemAlloc(size_t size, const char* file, int line) {
  size += size & 1;  // the pools' sizes are meant for even requests
  if (size == 0) return nullptr;
  if (size >= kBigBlock) {
    if (void* pages = AllocBig(size)) return pages;
  }
  void* block = AllocSmall(size);
  if (!block && platform::CompactHeap()) block = AllocSmall(size);
  if (!block) ReportFailure(size, file, line);
  return block;
}

void* jMemCalloc(size_t count, size_t size, const char* file, int line) {
  size_t total;
  if (__builtin_mul_overflow(count, size, &total)) total = PTRDIFF_MAX;  // fails, and is reported
  void* block = jMemAlloc(total, file, line);
  return block ? std::memset(block, 0, total) : nullptr;
}

void jMemFree(void* block) {
  if (!block) return;
  size_t mapped = 0;
  {
    const std::lock_guard guard(lock);
    if (Chunk* chunk = FindChunk(block)) return chunk->pool->Free(chunk, block);
    if (BigBlock* big = FindBig(block)) {
      mapped = big->size;
      *big = {};
    }
  }
  if (mapped) return platform::UnmapPages(block, mapped);
  std::free(block);
}

void* jMemRealloc(void* block, size_t size, const char* file, int line) {
  size += size & 1;
  if (!block) return jMemAlloc(size, file, line);
  if (size == 0) {
    jMemFree(block);
    return nullptr;
  }
  size_t held = 0;  // by a pool's block or a big one; the heap resizes its own
  {
    const std::lock_guard guard(lock);
    if (const Chunk* chunk = FindChunk(block)) {
      held = chunk->pool->blockSize;
    } else if (const BigBlock* big = FindBig(block)) {
      held = big->size;
    }
  }
  if (size <= held && held - size <= kPoolStep) return block;

  void* moved = nullptr;
  if (held) {
    moved = jMemAlloc(size, file, line);
    if (moved) std::memcpy(moved, block, std::min(size, held));
  } else {
    if (size <= kMaxHeapBlock) moved = std::realloc(block, size);
    if (moved) return moved;
    ReportFailure(size, file, line);
  }
  jMemFree(block);
  return moved;
}

void* jMemObject::operator new(size_t size) {
  if (void* block = jMemAlloc(size, "*newop", 0)) return block;
  throw std::bad_alloc();
}
