// What the user sees while the program loads: a picture, the last messages of the start-up, a bar and a percentage.
//
// The pictures and splash.cfg, which places the rest, come from the folder named after the screen's size in Splash.rsr;
// without that package, from splash\800x480\ or else splash\uni\ in the program's folder. Without a background picture the
// screen shows the product's name and a row of squares. It has no loop: the start-up paints it after each step.
// Core thread only.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "VmJCore/Graphics/jBitmap.h"
#include "controls/dialogs/TrDialog.h"

// Where the parts lie, in pixels.
struct SplashLayout {
  static constexpr ScreenPoint kOffScreen = {10000, 10000};

  ScreenPoint buttonCenter;
  int percentX = 0;
  int logX = 0;
  ScreenPoint clock = kOffScreen;
  ScreenPoint date = kOffScreen;
  ScreenPoint bar;    // This is the bar's left end, on its middle line.
  int barLength = 0;  // This is its length at 100 percent.
};

struct SplashSizes {
  ScreenPoint screen;
  ScreenPoint background;
  ScreenPoint button;
};

// Reads the text of splash.cfg, one number a line. With fewer than four lines the layout follows from the sizes alone.
SplashLayout ReadSplashLayout(std::u16string_view config, const SplashSizes& sizes);

class cSplashScreen : public TrDialog {
public:
  cSplashScreen();  // Loads the pictures.

  // One more step of the start-up begins: the bar grows, the text is added, and the screen is shown.
  void ShowProgress(std::u16string_view text);

private:
  void OnPaint() override;

  template <class Read>
  bool LoadPictures(Read read);
  void DrawPictures(jGraphics& g);
  void DrawBackground(jGraphics& g);
  void DrawLog(jGraphics& g) const;
  void DrawBar(jGraphics& g) const;
  void DrawPercentage(jGraphics& g) const;
  void DrawClock(jGraphics& g) const;
  void DrawPlain(jGraphics& g) const;

  jBitmap background_;  // When it is empty, the plain picture is drawn.
  jBitmap stretched_;   // This is the background at the size of the screen.
  jBitmap button_;
  jBitmap bar_;  // This is one tile of the bar.
  SplashLayout layout_;
  int percent_ = 0;
  std::vector<std::u16string> log_;
};
