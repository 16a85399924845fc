#include "LibMain/FramePresenter.h"

#include <algorithm>

#include "TrUtils/NumCast.h"
#include "TrUtils/text/Format.h"
#include "VmJCore/Graphics/text/drawText.h"
#include "platform/Memory.h"

void FramePresenter::OnRepaint(jGraphics& picture) { Present(picture, picture.GetClip()); }

bool FramePresenter::Present(jGraphics& picture, const MapRect& clip) {
  const CoreContext& core = GetCoreContext();
  if (picture.GetWidth() != core.screenWidth || picture.GetHeight() != core.screenHeight) return false;
  if (core.memoryIndicatorMb > 0) {
    DrawMemoryTexts(picture);
    DrawMemoryGauge(picture, core.memoryIndicatorMb);
  }
  if (!clip.IsEmpty()) {
    present_(picture.GetRow(0), picture.GetWidth(), {clip.left, clip.top, clip.right, clip.bottom});
  }
  return true;
}

void DrawMemoryTexts(jGraphics& picture) {
  constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF;
  const platform::MemoryStatus memory = platform::GetMemoryStatus();
  const auto draw = [&](int y, std::u16string_view name, uint32_t bytes) {
    DrawTextOutlined(picture, 20, y,
                     FormatWide(u"%s free: %d.%03d.%03d", name, bytes / 1'000'000, bytes / 1000 % 1000, bytes % 1000),
                     kBlack, kWhite);
  };
  SetFont(picture, u"Tahoma", {}, 24);
  SetTextAlign(picture, kAlignLeft);
  draw(60, u"phys", memory.availablePhysical);
  draw(100, u"virt", memory.availableVirtual);
}

void DrawMemoryGauge(jGraphics& picture, uint32_t thresholdMb) {
  constexpr uint32_t kFree = 0x00FF00, kMissing = 0x0000FF;
  constexpr int kHalf = 128;  // Opacities run from 0 to 256.
  const platform::MemoryStatus memory = platform::GetMemoryStatus();
  const double free = std::min(memory.availablePhysical, memory.availableVirtual), limit = thresholdMb * 1048576.0;
  if (thresholdMb == 0 || free > limit) return;

  const int width = picture.GetWidth(), height = picture.GetHeight();
  const int shorter = std::min(width, height), gap = shorter / 200;
  const int level = SaturateCast<int>(width * free / limit);
  const int segments = static_cast<int>(std::min<uint32_t>(thresholdMb, width)), step = width / segments;
  const auto fill = [&](int left, int right, uint32_t color) {
    if (left < right) picture.FillRectAlpha({left, height - shorter / 20 + gap, right, height - gap}, color, kHalf);
  };
  for (int i = 0; i < segments; ++i) {
    const int left = i * step + gap, right = (i + 1) * step - gap;
    const int border = i * step >= level ? left : right + gap <= level ? right : std::clamp(level, left, right);
    fill(left, border, kFree);
    fill(border, right, kMissing);
  }
}
