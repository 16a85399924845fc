// The last searches in settings.ini, so that a search page opens where the user left it, also after a restart.
//
// These only set and read the keys of the open store: the caller opens and saves it, once for all settings. A missing key
// leaves its field as it is. Core thread only.
#pragma once

class TrApp;

void SaveLastSearches(const TrApp& app);
// After a rescan of the maps, the searches that refer to charts and their objects are not restored.
void LoadLastSearches(TrApp& app);
