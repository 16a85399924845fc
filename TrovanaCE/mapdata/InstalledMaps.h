// The map files on the device, by what their headers say: for whoever compares them with what a service offers.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct MapFileInfo {
  int32_t version = 0;
  int32_t subversion = 0;
  int32_t mapId = -1;  // -1: it has none
  std::u16string path;
  std::u16string title;
};

// Lists the newest file of each map, sorted by id; files without an id come last, in reverse order of finding. It opens
// every chart in the user's map folder and in the program's own, so it is slow. Core thread only.
std::vector<MapFileInfo> ListMapFiles();
