// Reads and writes the atlas (AtlasFormat.h). Core thread only.
#pragma once

#include <string_view>
#include <vector>

#include "TrUtils/jStream.h"
#include "mapdata/ChartTable.h"

// False, and no charts, unless the file holds some and all of them are sound.
bool ReadAtlas(jStream& stream, std::vector<ChartRecord>& charts);
// False leaves the old file.
bool WriteAtlas(std::u16string_view path, const ChartTable& charts);
