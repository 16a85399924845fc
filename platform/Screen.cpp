#include <atomic>
#include <cstdio>

#include "platform/DeviceIni.h"
#include "platform/Display.h"
#include "platform/Window.h"

namespace platform {

namespace {

constexpr int kUsualDpi = 96;

std::atomic<Size> displaySize{Size{800, 480}};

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
  const int dpi = DeviceNumber("dpi", kUsualDpi);
  return dpi > 0 ? dpi : kUsualDpi;
}

}  // namespace platform
