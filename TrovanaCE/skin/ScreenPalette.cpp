#include "skin/ScreenPalette.h"

#include "core/CoreUtils.h"

std::u16string_view GetPaletteForScreen() {
  constexpr struct {
    int64_t mostPixels;
    std::u16string_view name;
  } kSizes[] = {{108'100, u"day"}, {296'100, u"day_1.5x"}, {503'500, u"day_2x"}, {1'800'000, u"day_3x"}};
  const GraphicsDevice screen = GetGraphicsDevice();
  for (const auto& size : kSizes) {
    if (int64_t{screen.width} * screen.height <= size.mostPixels) return size.name;
  }
  return u"day_4x";
}

MapRect GetScreenRect() {
  const GraphicsDevice screen = GetGraphicsDevice();
  return {0, 0, screen.width, screen.height};
}

std::u16string_view GetOrientationName() {
  const GraphicsDevice screen = GetGraphicsDevice();
  return screen.width > screen.height ? u"hor" : u"vert";
}

std::u16string GetLayoutVariantName(std::u16string_view layout) {
  if (layout.empty()) return {};
  return std::u16string(layout).append(u"_").append(GetOrientationName());
}
