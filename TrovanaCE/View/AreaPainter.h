// Fills the areas of the map: water, woods, buildings. Core thread only.
#pragma once

#include <vector>

#include "View/DrawPass.h"
#include "View/StyleString.h"

class AreaPainter {
public:
  void Draw(DrawPass& pass);

private:
  std::vector<StyleItem> fills_;
};
