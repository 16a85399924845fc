// The pictures that the map is drawn into follow the size of the window.
#pragma once

// Makes them for the core's present screen size and hands them to the map view, if there is one yet. False, and the reason
// is reported, when there is no memory for them: then the view keeps what it has. Core thread only.
bool ApplyScreenSize();
