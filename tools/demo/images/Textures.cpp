#include "images/Images.h"

namespace {

// Skies join at their left and right edges.
constexpr const char* kSkies[] = {"SKY_DAY", "SKY_NIGHT"};
constexpr int kSkyWidth = 480, kSkyHeight = 120;

// One window of one storey each. The last is drawn here and there among the ones before. The colour of the bare
// wall stays on roofs and cornices; between the windows each house has its own by day. Bars and frames would only flicker.
constexpr const char* kWalls[] = {"WALL_01_DAY", "WALL_01_NIGHT", "WALL_01_1_NIGHT"};
constexpr int kWallSize = 32;  // pixels, ten of them a metre

std::string Texture(const char* name, int width, int height, bool dither) {
  SvgPicture picture(width, height);
  picture.Paint(ReadDrawing(std::string("textures/") + name));
  return picture.SurfaceBmp(dither);
}

}  // namespace

void AddTextures(Pack& pack) {
  for (const auto& [folder, scale] : kScreenFolders) {
    for (const char* name : kSkies) {
      pack.push_back({std::string(folder) + name + ".bmp",
                      Texture(name, static_cast<int>(kSkyWidth * scale), static_cast<int>(kSkyHeight * scale), true)});
    }
  }
  for (const char* name : kWalls) {
    pack.push_back({std::string("Textures/") + name + ".bmp", Texture(name, kWallSize, kWallSize, false)});
  }
}
