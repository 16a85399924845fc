// The screen that lists the downloads with their progress, refreshed each second, and lets the user stop one. Core
// thread only.
#pragma once

#include <string>

class MapUpdateClient;
class TrDialog;

// True when the menu that led here is to close. The action that ended the screen, unless it was the way back, is left in
// `next`, which may be null.
bool RunDownloadStatusDlg(TrDialog* owner, MapUpdateClient& client, std::u16string* next);
