// How large the device's screen is, and how fine.
#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdio>

#include "platform/DeviceIni.h"
#include "platform/Window.h"
#include "platform/machine/Display.h"

namespace platform {

namespace {

// A screen of which nobody knows the dots per inch is taken to be as large as this one, but no coarser.
constexpr int kUsualDpi = 96;
constexpr Size kUsualSize = {800, 480};

std::atomic<Size> displaySize{kUsualSize};

}  // namespace

void SetDisplaySize(Size size) { displaySize = size; }

Size ScreenSize() {
  Size size;
  const std::string text = DeviceSetting("screen");
  const bool valid = std::sscanf(text.c_str(), "%5dx%5d", &size.width, &size.height) == 2 && size.width > 1 &&
                     size.height > 1 && size.width <= kMaxSide && size.height <= kMaxSide;
  return valid ? size : displaySize.load();
}

int ScreenDpi() {
  if (const int dpi = DeviceNumber("dpi", 0); dpi > 0) return dpi;
  const auto diagonal = [](Size size) { return std::hypot(size.width, size.height); };
  return std::max(kUsualDpi, static_cast<int>(kUsualDpi * diagonal(ScreenSize()) / diagonal(kUsualSize)));
}

}  // namespace platform
