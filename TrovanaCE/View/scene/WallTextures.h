// The pictures of house fronts, and how they are laid on a wall in perspective. A picture is one tile of a front, and is
// repeated. By night there is a second one, with a lit window, for about one tile in five. Core thread only.
#pragma once

#include <cstdint>
#include <vector>

#include "geo/camera/TrPerspective.h"

class MapOutputDevice;

// Where a wall's tiles lie, as the eye sees it.
struct WallTiles {
  EyePoint origin;  // the upper corner of the first tile
  EyePoint along;   // the sides of one tile
  EyePoint down;
  double columns = 0;  // how many of them the wall has, also a part of one
  double rows = 0;
  uint32_t pattern = 0;  // tells which windows are lit
  uint16_t tint = 0;     // replaces the pixels that have the key colour
};

class WallTextures {
public:
  // Reads the pictures, unless that has been done since the last Invalidate. Those that are missing are left out.
  void Load(const MapOutputDevice& device, bool isNight);
  void Invalidate() { isLoaded_ = false; }

  bool IsEmpty() const { return texels_.empty(); }
  // Only when there is a picture. Sizes are texels.
  int Width() const { return width_; }
  int Height() const { return height_; }
  uint16_t KeyPixel() const { return keys_[0]; }  // the bare wall

  // Tells the texels that the pixels of one wall show.
  class Sampler {
  public:
    // Rays go from the eye through the screen, whose anchor lies straight ahead at the eye distance.
    Sampler(const WallTextures& textures, const WallTiles& tiles, ScreenPoint anchor, double eyeDistance);
    // The texels of so many pixels of a row, from a column on. Up to three more are written.
    void Sample(int x, int y, int count, uint16_t* texels) const;

  private:
    // Something that is linear on the screen.
    struct Plane {
      float perColumn, perRow, atAnchor;
    };

    const WallTextures& textures_;
    ScreenPoint anchor_;
    Plane column_, row_, divisor_;  // a pixel shows the tiles at column / divisor and row / divisor
    float lastColumn_, lastRow_;
    uint32_t pattern_;
    uint16_t tint_;
    bool hasLights_;
  };

private:
  bool isLoaded_ = false;
  int width_ = 0;
  int height_ = 0;
  std::vector<uint16_t> texels_;  // of the pictures, one after another, all in the size of the first
  std::vector<uint16_t> keys_;
};
