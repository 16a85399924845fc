// The arrows of a lane, as layers of the skin's images. Any thread may call it.
#pragma once

#include "guidance/lanes/Lanes.h"
#include "guidance/panels/PanelImage.h"

// Returns an arrow for each direction, with the recommended one on top. A lane without directions gives none.
ImageLayers LaneLayers(const LaneEntry& entry);
