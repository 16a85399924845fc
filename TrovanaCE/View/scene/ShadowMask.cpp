#include "View/scene/ShadowMask.h"

#include "VmJCore/Graphics/jGraphics.h"

void TrShadowMask::BeginFrame(int width, int height) {
  picture_ = {0, 0, width, height};
  mask_.Reset(width, height);
}

void TrShadowMask::AddPolygon(std::span<const ScreenPoint> points) {
  scanner_.Scan(points, {}, picture_,
                [this](int y, int first, int end) { mask_.Take(y, first, end, [](int, int) {}); });
}

void TrShadowMask::Draw(jGraphics& graphics, MapRect rect) {
  constexpr uint16_t kBlack = 0;
  constexpr uint32_t kOpacity = 64;
  constexpr int kSpareColumns = 5;
  if (mask_.IsEmpty()) return;
  rect.Intersect(picture_);
  rect.left += kSpareColumns;
  rect.right -= kSpareColumns;
  rect.Intersect(graphics.GetClip());
  for (int y = rect.top; y < rect.bottom; ++y) {
    uint16_t* const row = graphics.GetRow(y);
    mask_.ForEachTaken(y, rect.left, rect.right, [row](int first, int end) {
      for (int x = first; x < end; ++x) row[x] = BlendRgb565(row[x], kBlack, kOpacity);
    });
  }
}
