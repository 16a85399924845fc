// The small window that lies over other programs while this one is minimized and speaks. It shows the skin's screen
// "PopupWindow", which is drawn on the screen's picture and handed to the host. Core thread only.
#pragma once

#include "controls/dialogs/TrSkinDialog.h"

class PopupWindow : public TrSkinDialog {
public:
  PopupWindow() : TrSkinDialog(nullptr, u"PopupWindow") {}

  // Opens the window for a sound, unless the sound is a mere click or signal, or the popup is switched off.
  void OnSoundPlayed(std::u16string_view name);
  // Draws the window and hands it to the host. The first time it loads the screen; without one nothing is shown.
  void Refresh();
  void Close() { EndDialog(kDialogCancel); }

private:
  void FitToScreen() override {}  // It keeps its own place.
  void OnClose() override;

  bool shown_ = false;
};
