#include "platform/Memory.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(MemoryTest, TheFiguresFitSignedNumbers) {
  SetMemoryMiB(64);
  EXPECT_EQ(GetMemoryStatus().availableVirtual, 64u << 20);
  SetMemoryMiB(100000);
  EXPECT_GT(static_cast<int32_t>(GetMemoryStatus().totalPhysical), 2000 << 20);
  SetMemoryMiB(0);
}

TEST(MemoryTest, PagesAreZeroedOrRefused) {
  constexpr size_t kSize = 300000;
  auto* pages = static_cast<uint8_t*>(MapPages(kSize));
  ASSERT_NE(pages, nullptr);
  EXPECT_EQ(pages[0] | pages[kSize - 1], 0);
  pages[kSize - 1] = 1;
  UnmapPages(pages, kSize);
  EXPECT_EQ(MapPages(SIZE_MAX / 2), nullptr);
}
