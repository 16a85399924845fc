// The pictures of the language pack, painted from the SVG files in icons/ at every size that the program asks for.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "SvgPicture.h"
#include "ZipWriter.h"

using Pack = std::vector<ZipMember>;

// Places, signs, cameras, reports and friends on the map: the classes of ObjectClasses.h.
void AddObjectIcons(Pack& pack);

// icons/NAME.svg
std::string ReadDrawing(std::string_view name);
