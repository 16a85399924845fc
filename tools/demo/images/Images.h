// The pictures of the language pack, painted from the SVG files in icons/ at every size that the program asks for.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "images/SvgPicture.h"
#include "packer/ZipWriter.h"

using Pack = std::vector<ZipMember>;

// Places, signs, cameras, reports and friends on the map: the classes of ObjectClasses.h.
void AddObjectIcons(Pack& pack);
// The state of the device and of the journey, buttons over the map, marks in lists and menus.
void AddScreenImages(Pack& pack);
// The arrows of the next two maneuvers and of the lanes.
void AddManeuverImages(Pack& pack);
// The sky and the walls of the tilted map.
void AddTextures(Pack& pack);

// The folders of the screen's sizes; drawings for them are as large as their view box on the smallest screen.
struct ScreenFolder {
  const char* name;
  double scale;
};
constexpr ScreenFolder kScreenFolders[] = {
    {"day/", 1}, {"day_1.5x/", 1.5}, {"day_2x/", 2}, {"day_3x/", 3}, {"day_4x/", 4}};

// icons/NAME.svg
std::string ReadDrawing(std::string_view name);
// Adds the picture's colours and its opacity mask as two files.
inline void AddImage(Pack& pack, const std::string& name, const SvgPicture& picture) {
  pack.push_back({name + ".bmp", picture.ColorBmp()});
  pack.push_back({name + "_mask.bmp", picture.MaskBmp()});
}
