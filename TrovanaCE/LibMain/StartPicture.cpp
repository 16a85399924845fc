#include "LibMain/StartPicture.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace {

constexpr uint16_t kPaper = 0x2967, kInk = 0xBDF7;

constexpr std::string_view kText[] = {
    "#   #  ###      #   #  ###  #### ",  //
    "##  # #   #     ## ## #   # #   #",  //
    "# # # #   #     # # # #   # #   #",  //
    "#  ## #   #     # # # ##### #### ",  //
    "#   # #   #     #   # #   # #    ",  //
    "#   # #   #     #   # #   # #    ",  //
    "#   #  ###      #   # #   # #    ",  //
};

}  // namespace

void ShowStartPicture(platform::Window& window) {
  const platform::Size size = window.ClientSize();
  const int columns = static_cast<int>(kText[0].size()), rows = static_cast<int>(std::size(kText));
  const int dot = std::max(1, std::min(size.width / (4 * columns), size.height / (4 * rows)));
  const int left = (size.width - columns * dot) / 2, top = (size.height - rows * dot) / 2;

  std::vector<uint16_t> pixels(static_cast<size_t>(size.width) * size.height, kPaper);
  for (int y = std::max(top, 0); y < std::min(top + rows * dot, size.height); ++y) {
    for (int x = std::max(left, 0); x < std::min(left + columns * dot, size.width); ++x) {
      if (kText[(y - top) / dot][(x - left) / dot] == '#') pixels[static_cast<size_t>(y) * size.width + x] = kInk;
    }
  }
  window.Present(pixels.data(), size.width, {0, 0, size.width, size.height});
}
