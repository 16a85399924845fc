#include "LibMain/FramePresenter.h"

#include <gtest/gtest.h>

#include "platform/Memory.h"

TEST(FramePresenter, TheGaugeShowsWhatIsLeft) {
  const auto picture = jGraphics::Create(nullptr, 480, 272);
  const auto greenAndRed = [&](uint32_t thresholdMb, uint32_t freeMb) {
    platform::SetMemoryMiB(freeMb);
    picture->Clear(0);
    DrawMemoryGauge(*picture, thresholdMb);
    int green = 0, red = 0;
    for (int x = 0; x < 480; ++x) {
      const uint16_t pixel = picture->GetRow(265)[x];
      green += (pixel & 0x07E0) != 0;
      red += (pixel & 0xF800) != 0;
    }
    EXPECT_EQ(picture->GetRow(259)[100], 0) << "above the bar";
    return std::pair(green, red);
  };
  EXPECT_EQ(greenAndRed(16, 20), std::pair(0, 0));
  EXPECT_EQ(greenAndRed(0, 1), std::pair(0, 0));
  const auto [green, red] = greenAndRed(16, 8);
  EXPECT_NEAR(green, 8 * 28, 8);
  EXPECT_NEAR(red, 8 * 28, 8);
  greenAndRed(100'000, 1);  // more segments than pixels
  platform::SetMemoryMiB(512);
}
