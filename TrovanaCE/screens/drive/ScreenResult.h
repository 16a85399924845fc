// Translates the way in which a list screen ended into the answer for the menu that opened it.
#pragma once

#include "controls/dialogs/TrMenuDialog.h"

// True when the screen has done its work, so that the menus close. After Back the menu stays; any other action goes to
// `next`, which may be null.
inline bool ClosesMenus(const TrMenuDialog& screen, std::u16string* next) {
  if (screen.GetResultText() == u"menu_back") return false;
  if (next) *next = screen.GetResultText();
  return screen.GetResultText().empty();
}
