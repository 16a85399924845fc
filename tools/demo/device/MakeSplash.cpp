#include "device/MakeSplash.h"

#include <algorithm>
#include <string>

#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "images/Images.h"

namespace {

struct Size {
  int width;
  int height;
};
// Other screens get the pictures of the first size, from the folder "uni".
constexpr Size kScreens[] = {{320, 240}, {480, 272}, {800, 480}, {480, 800}, {1000, 600}, {1920, 1080}};

constexpr uint32_t kBackground = 0x101820, kAccent = 0x1868D0;

SvgPicture Plain(Size size, uint32_t color) {
  SvgPicture picture(size.width, size.height);
  picture.Paint(R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1" preserveAspectRatio="none">)"
                R"(<rect width="1" height="1" fill="currentColor"/></svg>)",
                color);
  return picture;
}

bool Write(const std::u16string& path, const std::string& bytes) {
  return WriteWholeFile(path, bytes.data(), bytes.size());
}

// A card with the name lies in the middle. The program writes the percentage into its right end, and the bar grows below it.
bool WriteFolder(std::u16string_view name, Size screen) {
  const int cardHeight = std::min({screen.height / 4, screen.width / 5, 160}), cardWidth = 4 * cardHeight;
  const int left = (screen.width - cardWidth) / 2, top = (screen.height - cardHeight) / 2;
  const int inset = cardHeight / 4, percentX = left + cardWidth - cardHeight / 2;
  constexpr int kLogX = 12, kOffScreen = 10000;
  // The file lists the points of the card, the log, the percentage, the log again, the clock, the date and the bar, and
  // then the length of the bar.
  const std::pair<int, int> points[] = {{left, top},
                                        {kLogX, 0},
                                        {percentX, 0},
                                        {kLogX, 0},
                                        {kOffScreen, kOffScreen},
                                        {kOffScreen, kOffScreen},
                                        {left + inset, top + cardHeight + inset}};
  std::u16string config;
  for (const auto& [x, y] : points) config += FormatWide(u"%d\r\n%d\r\n", x, y);
  config += FormatWide(u"%d\r\n", cardWidth - 2 * inset);

  SvgPicture card(cardWidth, cardHeight);
  card.Paint(ReadDrawing("splash/card"), kAccent);
  const std::u16string folder = ProgramPath(FormatWide(u"splash\\%s\\", name));
  MakeDirTree(folder);
  return Write(folder + u"bg.bmp", Plain({2, 2}, kBackground).SurfaceBmp()) &&
         Write(folder + u"button.bmp", card.ColorBmp()) && Write(folder + u"button_mask.bmp", card.MaskBmp()) &&
         Write(folder + u"bar.bmp", Plain({4, std::max(cardHeight / 16, 4)}, kAccent).SurfaceBmp()) &&
         WriteUtf16File(config, folder + u"splash.cfg");
}

}  // namespace

bool WriteSplash() {
  return WriteFolder(u"uni", kScreens[0]) && std::ranges::all_of(kScreens, [](Size screen) {
           return WriteFolder(FormatWide(u"%dx%d", screen.width, screen.height), screen);
         });
}
