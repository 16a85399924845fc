#include "device/MakeLangPack.h"

#include <fstream>
#include <iterator>
#include <stdexcept>

#include "TrUtils/files/Paths.h"
#include "images/Images.h"
#include "packer/SkinPacker.h"

std::string ReadDrawing(std::string_view name) {
  const std::string path = DEMO_ICON_FOLDER "/" + std::string(name) + ".svg";
  std::ifstream file(path);
  if (!file) throw std::runtime_error("No drawing " + path);
  return {std::istreambuf_iterator<char>(file), {}};
}

bool WriteLangPack() {
  Pack pack;
  AddObjectIcons(pack);
  AddScreenImages(pack);
  AddManeuverImages(pack);
  AddTextures(pack);
  AddSkin(pack);
  return WriteZip(ProgramPath(u"LangPack.rsr"), pack);
}
