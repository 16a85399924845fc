// Raises footprints to buildings and draws them: a roof, and the walls that face the eye.
//
// They are drawn from the nearest to the farthest through a coverage mask, so that each pixel is drawn or blended once,
// whatever lies behind it. A building with a corner behind the eye is left out. Core thread only; once warmed up, a frame
// allocates nothing.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "View/lines/ClipPolyline.h"
#include "View/scene/BuildingOrder.h"
#include "View/scene/CoverageMask.h"
#include "View/scene/ScanFill.h"
#include "View/scene/WallTextures.h"
#include "VmJCore/Graphics/StyleRecords.h"

class MapOutputDevice;
class TrCamera;
class jGraphics;

struct Footprint {
  // The rings in eighths of a flat pixel, the outer one first. Each ends with its first point again.
  std::span<const ClipPoint> points;
  std::span<const uint32_t> sizes;
  int32_t heightM = 0;
  uint32_t color = 0;
  uint32_t wallColor = kNoColor;  // of textured walls; without one they keep that of the texture
  bool mayHaveTextures = true;
  uint32_t key = 0;            // varies the lit windows
  int32_t cutRow = INT32_MAX;  // the flat row at which the rings were cut off, below the screen
};

struct BuildingStyle {
  bool isTextured = false;
  bool isTranslucent = false;
};

class TrBuildingRenderer {
public:
  void InvalidateTextures() { textures_.Invalidate(); }

  bool IsEmpty() const { return buildings_.empty(); }
  void Clear();
  void AddBuilding(const Footprint& footprint);
  void Draw(MapOutputDevice& device, const TrCamera& camera, BuildingStyle style, bool isNight);

private:
  struct Building {
    Footprint footprint;  // without its rings
    uint32_t firstPoint;
    uint32_t pointCount;
    uint32_t firstRing;
    uint32_t ringCount;
  };
  // A point at some height, as it is seen.
  struct Corner {
    PointD screen;
    double depth;
  };
  struct Wall {
    float distance;   // of its middle from below the eye, squared
    uint32_t point;   // at which it begins, counted in its building
    double light;     // -1 to 1
    Corner from, to;  // on the ground
  };

  // ---- The building at hand
  void DrawBuilding(const Building& building);
  bool Project(PointD flat, double height, Corner& corner) const;
  bool ProjectRoof();
  void FindWalls(uint32_t first, uint32_t count, bool isHole);
  void DrawRoof();
  void DrawWall(const Wall& wall);
  bool DrawTexturedWall(const Wall& wall, const std::array<ScreenPoint, 4>& corners);
  WallTiles TilesOf(const Wall& wall, const Corner& upper, const Corner& upperEnd, double top) const;

  // ---- Through the mask
  void Fill(std::span<const ScreenPoint> points, std::span<const uint32_t> sizes, uint32_t color);
  void FillTextured(std::span<const ScreenPoint> points, const WallTiles& tiles);
  void Outline(std::span<const ScreenPoint> ring);

  std::vector<Building> buildings_;
  std::vector<PointD> points_;
  std::vector<uint32_t> sizes_;
  WallTextures textures_;
  BuildingOrder order_;
  CoverageMask mask_;
  PolygonScanner scanner_;

  // Of the frame.
  jGraphics* graphics_ = nullptr;
  const TrCamera* camera_ = nullptr;
  BuildingStyle style_;
  bool hasTextures_ = false;
  uint32_t share_ = 0;  // that a building has in a pixel, of 64
  double metre_ = 0;    // pixels
  PointD eye_;          // the place below it
  double eyeHeight_ = 0;

  // Of the building at hand.
  const Footprint* footprint_ = nullptr;
  std::span<const PointD> ground_;
  std::span<const uint32_t> rings_;
  double height_ = 0;         // pixels
  bool isFlat_ = true;        // it is drawn without textures
  std::vector<Corner> tops_;  // of its points
  std::vector<ScreenPoint> roof_;
  std::vector<uint32_t> roofSizes_;
  std::vector<Wall> walls_;
};
