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

// Of each map the newest file, by id; files without an id come last, the last found first. Looks into the folder that the
// user chose and into the program's own, and opens every chart there, so it takes its time. Core thread only.
std::vector<MapFileInfo> ListMapFiles();
