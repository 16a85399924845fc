#include "TrFind/Dlg/SplashScreen.h"

#include <algorithm>

#include "TrUtils/TimeUtils.h"
#include "TrUtils/files/Paths.h"
#include "TrUtils/files/UtilFile.h"
#include "TrUtils/files/ZipArchive.h"
#include "TrUtils/text/CodePage.h"
#include "TrUtils/text/Format.h"
#include "TrUtils/text/WideString.h"
#include "VmJCore/Graphics/jGraphics.h"
#include "VmJCore/Graphics/text/drawText.h"
#include "core/CoreUtils.h"

namespace {

using Bytes = std::vector<uint8_t>;

constexpr int kStepPercent = 11, kMaxPercent = 99;
constexpr size_t kLogLines = 4;
constexpr std::u16string_view kFace = u"Tahoma";
constexpr uint32_t kBlack = 0, kWhite = 0xFFFFFF, kRed = 0x0000FF, kLogColor = 0xF1F1F1, kPercentColor = 0x717171;
constexpr FontStyle kBold = {.bold = true};

// The standard pictures have their button here, as fractions of their width and height.
constexpr double kButtonX = 0.18751171948246764, kButtonY = 0.7942811755361399;

// The standard pictures of the usual screens need these corrections, in pixels, by the length of the screen's side.
struct Shift {
  int side;
  int landscape;
  int portrait;
};
constexpr Shift kShiftsX[] = {{240, 0, 24}, {320, 10, 40}, {480, 0, 50}, {640, 30, 30}};
constexpr Shift kShiftsY[] = {{240, 2, 2}, {320, 8, 19}, {400, 37, 37}, {480, 7, 44}, {640, 41, 41}, {800, 70, 70}};
constexpr Shift kBarShifts[] = {{240, 2, 2}, {320, 3, 2}, {480, 3, 2}};

int ShiftFor(std::span<const Shift> shifts, int side, bool isPortrait, int otherwise = 0) {
  const auto found = std::ranges::find(shifts, side, &Shift::side);
  return found == shifts.end() ? otherwise : isPortrait ? found->portrait : found->landscape;
}

SplashLayout DefaultLayout(const SplashSizes& sizes) {
  const auto [width, height] = sizes.screen;
  const bool isPortrait = height > width;
  const ScreenPoint center = {static_cast<int>(sizes.background.x * kButtonX) + ShiftFor(kShiftsX, width, isPortrait),
                              static_cast<int>(sizes.background.y * kButtonY) + ShiftFor(kShiftsY, height, isPortrait)};
  return {.buttonCenter = center,
          .percentX = center.x,
          .logX = 12,
          .bar = {0, center.y + ShiftFor(kBarShifts, height, isPortrait, 3)},
          .barLength = width};
}

// Packages spell their folders with either slash.
Bytes ReadEntry(ZipArchive& package, std::u16string_view folder, std::u16string_view file) {
  Bytes bytes;
  for (const char16_t* format : {u"%s\\%s", u"%s/%s"}) {
    const std::string name = WcsToMb(FormatWide(format, folder, file));
    if (package.ReadMember({.name = name}, bytes, ChartSource::kMaxResource)) break;
  }
  return bytes;
}

ScreenPoint SizeOf(const jBitmap& bitmap) { return {bitmap.GetWidth(), bitmap.GetHeight()}; }

}  // namespace

SplashLayout ReadSplashLayout(std::u16string_view config, const SplashSizes& sizes) {
  std::vector<int> numbers;
  for (const std::u16string& line : WStringSplit(config, u"\r\n")) {
    constexpr int kFar = 30000;  // No screen is this large, and sums of such numbers can't overflow.
    numbers.push_back(std::clamp(WcsParseInt(line), -kFar, kFar));
  }
  if (numbers.size() < 4) return DefaultLayout(sizes);

  // The numbers come in pairs, and an incomplete pair is ignored.
  const auto pair = [&](size_t line, ScreenPoint otherwise) {
    return line + 1 < numbers.size() ? ScreenPoint{numbers[line], numbers[line + 1]} : otherwise;
  };
  const ScreenPoint center = {numbers[0] + sizes.button.x / 2, numbers[1] + sizes.button.y / 2};
  return {.buttonCenter = center,
          .percentX = pair(4, center).x,
          .logX = pair(6, {numbers[2], 0}).x,
          .clock = pair(8, SplashLayout::kOffScreen),
          .date = pair(10, SplashLayout::kOffScreen),
          .bar = pair(12, {0, center.y}),
          .barLength = numbers.size() > 14 ? numbers[14] : sizes.screen.x};
}

cSplashScreen::cSplashScreen() : TrDialog(nullptr) {
  const std::u16string size = FormatWide(u"%dx%d", GetRect().right, GetRect().bottom);
  FileRecord packageFile;
  ZipArchive package;
  if (GetFileRecord(ProgramPath(u"Splash.rsr"), packageFile) && package.Open(ProgramPath(u"Splash.rsr"))) {
    LoadPictures([&](std::u16string_view file) { return ReadEntry(package, size, file); });
    return;
  }
  for (const std::u16string_view folder : {std::u16string_view(size), std::u16string_view(u"uni")}) {
    const auto read = [&](std::u16string_view file) {
      Bytes bytes;
      return ReadWholeFile(ProgramPath(FormatWide(u"splash\\%s\\%s", folder, file)), bytes) ? std::move(bytes)
                                                                                            : Bytes();
    };
    if (LoadPictures(read)) return;
  }
}

template <class Read>
bool cSplashScreen::LoadPictures(Read read) {
  if (!background_.LoadFromMemory(read(u"bg.bmp"))) return false;
  jBitmap mask;
  if (button_.LoadFromMemory(read(u"button.bmp")) && mask.LoadFromMemory(read(u"button_mask.bmp"))) {
    button_.SetAlphaMask(mask);
  }
  bar_.LoadFromMemory(read(u"bar.bmp"));
  layout_ = ReadSplashLayout(Utf16Text(read(u"splash.cfg")),
                             {{GetRect().right, GetRect().bottom}, SizeOf(background_), SizeOf(button_)});
  return true;
}

void cSplashScreen::ShowProgress(std::u16string_view text) {
  percent_ = std::min(percent_ + kStepPercent, kMaxPercent);
  log_.emplace_back(text);
  ShowModeless();
  Paint();
}

void cSplashScreen::OnPaint() {
  jGraphics& g = *GetScreenSurface();
  g.SetClip(GetRect());
  background_.IsEmpty() ? DrawPlain(g) : DrawPictures(g);
}

// Stretching the background takes longer than most steps of the start-up, so it is done only once.
void cSplashScreen::DrawBackground(jGraphics& g) {
  if (!stretched_.IsEmpty()) return DrawBitmap16(g, 0, 0, stretched_);
  DrawBitmapInRect(g, GetRect(), background_);
  stretched_.GrabFromContext(g, 0, 0, GetRect().right, GetRect().bottom);
}

void cSplashScreen::DrawPictures(jGraphics& g) {
  DrawBackground(g);
  DrawLog(g);
  DrawBar(g);
  DrawBitmap(g, layout_.buttonCenter.x - button_.GetWidth() / 2, layout_.buttonCenter.y - button_.GetHeight() / 2,
             button_);
  DrawPercentage(g);
  DrawClock(g);
}

void cSplashScreen::DrawLog(jGraphics& g) const {
  const int size = ScaleToScreen(12);
  SetFont(g, kFace, {}, size, 0, kLogColor);
  SetTextAlign(g, kAlignLeft);
  for (size_t i = 0; i < std::min(kLogLines, log_.size()); ++i) {
    const std::u16string& text = log_[log_.size() - 1 - i];
    DrawText(g, layout_.logX, 8 + static_cast<int>(i) * size, i == 0 ? text : text + u" 100%");
  }
}

void cSplashScreen::DrawBar(jGraphics& g) const {
  constexpr int kSquare = 6;
  const int y = layout_.bar.y - bar_.GetHeight() / 2;
  const int end = layout_.bar.x + static_cast<int>(layout_.barLength * 0.01 * percent_);
  for (int x = layout_.bar.x; x < end; x += bar_.IsEmpty() ? kSquare : bar_.GetWidth()) {
    if (bar_.IsEmpty()) {
      g.FillRect({x, y, x + kSquare, y + kSquare}, kBlack);
      g.FillRect({x + 1, y + 1, x + 4, y + 4}, kRed);
    } else {
      DrawBitmap(g, x, y, bar_);
    }
  }
}

// The number and the percent sign stand one above the other in the button.
void cSplashScreen::DrawPercentage(jGraphics& g) const {
  const int height = button_.GetHeight();
  const auto share = [height](double part, int otherwise) {
    const int size = static_cast<int>(height * part);
    return size > 0 ? size : otherwise;
  };
  const int big = std::min(share(0.4081632653061224, 40), 65), small = share(0.17346053772766695, 16);
  const double ratio = height > 0 ? 0.4 * height / (small + big) : 0.7;
  SetFont(g, kFace, kBold, big, 0, kPercentColor);
  SetTextAlign(g, kAlignCenter);
  DrawText(g, layout_.percentX, static_cast<int>(layout_.buttonCenter.y - big * ratio), FormatWide(u"%d", percent_));
  SetFontSize(g, small);
  DrawText(g, layout_.percentX, static_cast<int>(layout_.buttonCenter.y + small * ratio), u"%");
}

void cSplashScreen::DrawClock(jGraphics& g) const {
  const auto draw = [&g](ScreenPoint at, const FontStyle& style, int size, std::u16string_view text) {
    if (at == SplashLayout::kOffScreen) return;
    SetFont(g, kFace, style, ScaleToScreen(size), 0, kWhite);
    SetTextAlign(g, kAlignCenter);
    DrawText(g, at.x, at.y, text);
  };
  const TimeParts now = NowLocal();
  draw(layout_.clock, kBold, 24, FormatWide(u"%02d:%02d", now.hour, now.minute));
  draw(layout_.date, {}, 12, FormatWide(u"%02d.%02d.%02d", now.day, now.month, now.year % 100));
}

void cSplashScreen::DrawPlain(jGraphics& g) const {
  constexpr std::u16string_view kName = u"Trovana";
  const int width = GetRect().right, height = GetRect().bottom;
  const auto part = [height](double share) { return static_cast<int>(height * share); };
  g.Clear(kBlack);
  const MapRect box = {0, part(0.3), width, part(0.3) + part(0.16)};
  SetFont(g, kFace, kBold, ScaleToScreen(30) * 1.6);
  DrawTextWrapped(g, box, kName, kAlignCenter | kAlignBaseline, kWhite, kBlack, kBold);

  const int nameWidth = MeasureText(g, kName).width, side = std::max(part(0.03), 1);
  const int left = (width - nameWidth) / 2, top = box.bottom + part(0.04);
  const int end = left + static_cast<int>(nameWidth * 0.01 * percent_);
  for (int x = left, n = 0; x < end; x += side, ++n) g.FillRect({x, top, x + side, top + side}, n % 2 ? kBlack : kRed);
}
