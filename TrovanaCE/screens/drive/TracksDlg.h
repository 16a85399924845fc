// The screen that lists the recorded tracks: "load" puts one on the map, and "replay" drives along it. Core thread only.
#pragma once

#include <string>

class TrDialog;
class TrTrackLayer;
class TrackLog;

// True when the menus are to close; `next` takes any other action that ended the screen.
bool ShowTracksScreen(TrDialog* owner, TrackLog& log, TrTrackLayer& layer, std::u16string* next);

// Returns "2009.05.17" for a day's track, and otherwise the name without its extension.
std::u16string TrackTitle(std::u16string_view fileName);
