#include "VmJCore/Route/search/SearchQueue.h"

#include <gtest/gtest.h>

#include <random>

// Steps of all sizes: within a bucket, over some, and far beyond the last one.
TEST(SearchQueue, GivesBackWhatItGotInOrder) {
  SearchQueue queue;
  std::minstd_rand random(1);
  for (int round = 0; round < 3; ++round) {
    queue.Clear();
    std::vector<uint32_t> costs;  // by state
    size_t out = 0;
    const auto push = [&](uint32_t cost) {
      queue.Push(static_cast<uint32_t>(costs.size()), cost);
      costs.push_back(cost);
    };
    push(5'000'000);
    push(7);
    uint32_t floor = 0;
    for (auto some = queue.Pop(); !some.empty(); some = queue.Pop()) {
      EXPECT_GE(queue.Floor(), floor);
      floor = queue.Floor();
      for (const auto& [state, cost] : some) {
        ++out;
        EXPECT_GE(cost, floor);
        ASSERT_EQ(std::exchange(costs[state], 0), cost);  // once
        if (costs.size() < 20000) push(cost + 1 + static_cast<uint32_t>(random() % 200));
        if (costs.size() < 20000 && random() % 8 == 0) push(cost + (1u << random() % 24));
      }
    }
    EXPECT_TRUE(queue.Pop().empty());
    EXPECT_EQ(out, costs.size());
    EXPECT_GE(out, 20000u);
  }
}
