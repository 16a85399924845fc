#include "VmJCore/jMem.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cstring>
#include <random>
#include <string>
#include <thread>
#include <vector>

#include "TrUtils/logs/ErrorLog.h"
#include "platform/Clock.h"

namespace {

struct Block {
  uint8_t* data = nullptr;
  size_t size = 0;
  uint8_t mark = 0;

  void Fill(uint8_t value) { std::memset(data, mark = value, size); }
  bool IsIntact() const {
    return reinterpret_cast<uintptr_t>(data) % alignof(std::max_align_t) == 0 &&
           std::all_of(data, data + size, [this](uint8_t byte) { return byte == mark; });
  }
};

// Mostly small, some from the heap, a few of their own pages.
size_t SomeSize(std::minstd_rand& random) {
  const uint32_t kind = random() % 100;
  return 1 + random() % (kind < 90 ? 200 : kind < 99 ? 5000 : 200000);
}

std::vector<std::string> logged;
void CatchLog(const char* text) { logged.emplace_back(text); }

// Catches what is logged, on a clock that stands still.
class CaughtLog {
public:
  CaughtLog() {
    logged.clear();
    jMemSetLog(CatchLog);
  }
  ~CaughtLog() {
    jMemSetLog([](const char* text) { LogText(std::string_view(text)); });
  }
  platform::TestClock clock{0, 1'700'000'000'000'000};
};

}  // namespace

TEST(jMem, BlocksKeepTheirContentThroughAnySequence) {
  std::minstd_rand random(1);
  std::vector<Block> blocks(10000);
  for (int step = 0; step < 150000; ++step) {
    Block& block = blocks[random() % blocks.size()];
    ASSERT_TRUE(block.IsIntact());
    const size_t size = SomeSize(random);
    if (!block.data) {
      block = {static_cast<uint8_t*>(jMemNew(size)), size, 0};
    } else if (random() % 4 == 0) {
      block.data = static_cast<uint8_t*>(jMemRealloc(block.data, size, "test", 1));
      const size_t kept = std::min(size, block.size);
      block.size = kept;
      ASSERT_TRUE(block.IsIntact()) << "resized to " << size;
      block.size = size;
    } else {
      jMemDelete(block.data);
      block = {};
      continue;
    }
    ASSERT_NE(block.data, nullptr);
    block.Fill(static_cast<uint8_t>(step));
  }
  for (const Block& block : blocks) jMemDelete(block.data);
}

TEST(jMem, ThreadsAllocateAndFreeEachOthersBlocks) {
  constexpr int kThreads = 4;
  std::array<std::atomic<uint8_t*>, 4096> shared = {};
  std::atomic<int> damaged = 0;
  std::vector<std::thread> threads;
  for (int number = 0; number < kThreads; ++number) {
    threads.emplace_back([&shared, &damaged, number] {
      std::minstd_rand random(number + 1);
      for (int step = 0; step < 100000; ++step) {
        const size_t size = std::min<size_t>(SomeSize(random) + 1, 255);
        uint8_t* fresh = static_cast<uint8_t*>(jMemNew(size));
        std::memset(fresh, static_cast<int>(size), size);  // the first byte tells the rest
        uint8_t* old = shared[random() % shared.size()].exchange(fresh);
        if (!old) continue;
        damaged += !std::all_of(old, old + old[0], [old](uint8_t byte) { return byte == old[0]; });
        jMemDelete(old);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  for (const auto& block : shared) jMemDelete(block);
  EXPECT_EQ(damaged, 0);
}

TEST(jMem, EdgesOfTheInterface) {
  CaughtLog log;
  EXPECT_EQ(jMemNew(0), nullptr);
  jMemDelete(nullptr);
  EXPECT_EQ(jMemRealloc(jMemNew(10), 0, "test", 1), nullptr);

  uint8_t* zeroes = static_cast<uint8_t*>(jMemCalloc(3, 100, "test", 1));
  EXPECT_TRUE(std::all_of(zeroes, zeroes + 300, [](uint8_t byte) { return byte == 0; }));
  jMemDelete(zeroes);
  EXPECT_TRUE(logged.empty());
}

TEST(jMem, WhatCantBeHadIsLoggedOnceAMinuteForEachPlace) {
  CaughtLog log;
  const auto fail = [](int line) { return jMemCalloc(SIZE_MAX / 2, 3, "..\\TrUtils\\Utils", line); };
  EXPECT_EQ(fail(7), nullptr);
  const std::vector<std::string> first = std::move(logged);
  ASSERT_GE(first.size(), 2u);
  EXPECT_NE(first[first.size() - 2].find("bytes in Utils at 7"), std::string::npos);
  EXPECT_NE(first.back().find("MemLoad="), std::string::npos);

  logged.clear();
  fail(7);
  EXPECT_TRUE(logged.empty());
  fail(8);
  EXPECT_EQ(logged.size(), 2u);
  log.clock.Advance(60'000);
  logged.clear();
  fail(7);
  EXPECT_GE(logged.size(), 2u);
}

#ifndef __SANITIZE_ADDRESS__  // there big blocks come from the heap
TEST(jMem, MoreBigBlocksThanPlacesComeFromTheHeap) {
  CaughtLog log;
  std::vector<void*> blocks;
  for (int i = 0; i < 257; ++i) blocks.push_back(jMemNew(65536));
  ASSERT_EQ(logged.size(), 1u);
  EXPECT_EQ(logged[0], "Big memory is failed 65536\r\n");
  for (void* block : blocks) {
    ASSERT_NE(block, nullptr);
    std::memset(block, 1, 65536);
    jMemDelete(block);
  }
}
#endif
