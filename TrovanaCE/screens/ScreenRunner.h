// The loop behind every menu that opens from the map.
//
// It shows the skin's menus and pages of settings one after another, each as the action of the one before says, and keeps
// one history for the way back. An action that is neither a menu, a page nor a setting's key is a command of the
// application. What the user changed on a page is applied when the page is left. Core thread only.
#pragma once

#include <string_view>

class TrDialog;

// An empty name begins with the main menu, and "null" shows nothing.
void RunScreens(TrDialog* owner, std::u16string_view startName);
