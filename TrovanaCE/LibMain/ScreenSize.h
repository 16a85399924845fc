// The pictures that the map is drawn into follow the size of the window.
#pragma once

// Makes the drawing devices for the core's current screen size and hands them to the map view, if there is one. When
// memory runs out it reports that and returns false, and the view keeps its old devices. Core thread only.
bool ApplyScreenSize();
