// The screen that lists the saved routes: one of them becomes the current route, or "delete" removes it. Core thread only.
#pragma once

#include <string>

class SavedRoutes;
class TrDialog;

// Saves the store if it has changed. True when the menus are to close; `next` takes any other action that ended the screen.
bool ShowSavedRoutes(TrDialog* owner, SavedRoutes& routes, std::u16string* next);
