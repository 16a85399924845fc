#include "TrUtils/CoreThread.h"

#include <gtest/gtest.h>

#include <future>

TEST(CoreThread, ShutsOtherThreadsOutOnlyWhileTheCoreRuns) {
  const auto anotherThreadMay = [] { return std::async(std::launch::async, IsCoreThread).get(); };
  EXPECT_TRUE(anotherThreadMay());
  {
    const CoreThreadClaim claim;
    EXPECT_TRUE(IsCoreThread());
    EXPECT_FALSE(anotherThreadMay());
    {
      const CoreThreadParked parked;
      EXPECT_TRUE(anotherThreadMay());
    }
    EXPECT_TRUE(IsCoreThread());
    EXPECT_FALSE(anotherThreadMay());
  }
  EXPECT_TRUE(anotherThreadMay());
}
