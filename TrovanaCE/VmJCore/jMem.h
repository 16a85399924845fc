// The program's allocator for buffers and records.
//
// Small blocks come from pools of fixed block sizes, blocks of 64 KB and more from pages outside the heap, the rest
// from the C heap. Any thread may allocate and free; one lock guards the tables. Whoever allocates here frees here.
// Blocks are aligned for any type. Ordinary containers use the standard allocator.
//
// When memory runs out the heap is compacted once, then the failure is logged against the caller's file and line, and
// the answer is null: callers test for it.
#pragma once

#include <cstddef>
#include <cstdint>

void* jMemAlloc(size_t size, const char* file, int line);
void* jMemCalloc(size_t count, size_t size, const char* file, int line);
// Null frees nothing, size 0 frees the block. On failure the old block is freed and null returned.
void* jMemRealloc(void* block, size_t size, const char* file, int line);
void jMemFree(void* block);

inline void* jMemNew(size_t size) { return jMemAlloc(size, "jMem", 0); }
inline void jMemDelete(void* block) { jMemFree(block); }

// Where failures are reported: the error log sets itself here. It must not allocate from jMem.
using jMemLog = void (*)(const char* text);
void jMemSetLog(jMemLog log);

// Instances of a class that derives from this one live in jMem.
struct jMemObject {
  static void* operator new(size_t size);
  static void operator delete(void* block) { jMemFree(block); }
};
