// Reads and writes the atlas (AtlasFormat.h). Core thread only.
#pragma once

#include <string_view>
#include <vector>

#include "TrUtils/files/jStream.h"
#include "mapdata/ChartTable.h"

// Returns false, and no charts, when the file is empty or any of its charts is damaged.
bool ReadAtlas(jStream& stream, std::vector<ChartRecord>& charts);
// Returns false when the atlas can't be written; the old file then stays.
[[nodiscard]] bool WriteAtlas(std::u16string_view path, const ChartTable& charts);
