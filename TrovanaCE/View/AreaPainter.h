// Fills the areas of the map: water, woods, buildings. Near buildings of a tilted view go to the 3D scene instead.
// Core thread only.
#pragma once

#include <vector>

#include "View/DrawPass.h"
#include "View/StyleString.h"

class AreaPainter {
public:
  void Draw(DrawPass& pass);

private:
  // Hands the area to the 3D scene as a building. Returns false when it is to be drawn flat.
  static bool Raise(DrawPass& pass, uint32_t color);
  static void Fill(DrawPass& pass, uint32_t color);

  std::vector<StyleItem> fills_;
};
