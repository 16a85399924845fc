// The arrows of a lane, as layers of the skin's images. Any thread may call it.
#pragma once

#include "guidance/lanes/Lanes.h"
#include "guidance/panels/PanelImage.h"

// An arrow for each direction, with the recommended one on top. Empty for a lane without any.
ImageLayers LaneLayers(const LaneEntry& entry);
